#pragma once

namespace content {

void AddReplayCheck();  // the scene "CheckReplay"

}
