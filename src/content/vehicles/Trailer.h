#pragma once

class ZELK_TrailerController;

namespace content {

// A template: an open trailer on two axles, made for vehicles whose hitch is 0.6 m high.
ZELK_TrailerController& BuildTrailer();

}
