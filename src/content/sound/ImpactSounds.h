/*
 * Declares makers of one-shot clips, in vectors where one sound has several takes.
 */
#pragma once

#include "content/sound/Signal.h"

namespace content {

std::vector<Clip> MakeGearChanges();
std::vector<Clip> MakeCrashes();
std::vector<Clip> MakeExhaustPops();
std::vector<Clip> MakeBlowOffs();
Clip MakeIndicatorTick();

}
