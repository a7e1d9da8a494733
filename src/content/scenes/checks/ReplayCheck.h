#pragma once

namespace content {

// The scenes "CheckReplay", the full run; "CheckReplayFleet", the same on two vehicles; and "CheckReplayExperiments", every other
// entry point of the probe in turn. The environment can choose other vehicles, or one entry:
//
//     ZELK_FLEET=Sedan,ZELK_PoliceSedan01 ./run --headless --scene CheckReplayFleet
//     ZELK_ENTRY=RunClips ./run --headless --scene CheckReplayExperiments
void AddReplayChecks();

}
