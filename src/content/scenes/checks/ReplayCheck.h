#pragma once

namespace content {

// The scenes "CheckReplay", the full run, and "CheckReplayExperiments", every other entry point of the probe in turn.
// To run one of those alone: ZELK_ENTRY=RunClips ./run --headless --scene CheckReplayExperiments
void AddReplayChecks();

}
