#pragma once

namespace content {

// What an engine sounds like.
enum class EngineKind { InlineFour, FlatSix, V8, DieselFive, TruckDiesel };

}
