#pragma once

namespace content {

void AddCameraAndSoundChecks();  // the scenes CheckCameraModes, CheckCrashCamera, CheckAudio and CheckTimeScale

}
