#pragma once

#include "content/settings/Grounds.h"
#include "content/sound/Signal.h"

namespace content {

struct SkidSound {
    Clip clip;
    float volume = 0;  // 0..1, of one wheel in a full slide
};

SkidSound MakeSkidSound(Ground ground);

Clip MakeBump();
Clip MakeDeflation();
Clip MakeInflation();
Clip MakeFlatTire();

}
