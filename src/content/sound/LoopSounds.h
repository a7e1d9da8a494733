#pragma once

#include "content/sound/Signal.h"

namespace content {

Clip MakeWind();
Clip MakeNitrousHiss();
Clip MakeTurboWhistle();
Clip MakeReverseWhine();
Clip MakeBrakeSqueal();
Clip MakeHydraulicPump();
Clip MakeWinchMotor();

// The settings have no place for these; all vehicles get the same clip.
Clip TransmissionWhine();
Clip SuperchargerWhine();  // as at 4000 rpm

}
