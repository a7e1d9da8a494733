#include "content/scenes/Scenes.h"

#include "content/scenes/FreeDrive.h"
#include "content/scenes/challenges/Challenges.h"
#include "content/scenes/checks/CameraAndSoundChecks.h"
#include "content/scenes/checks/DamageCheck.h"
#include "content/scenes/checks/DrivingChecks.h"
#include "engine/core/Scenes.h"

void content::AddScenes() {
    engine::Scenes::Add(kFreeDrive, &BuildFreeDrive);
    AddTimedStageCard();
    AddDriftCard();
    AddDragRaceCard();
    AddDerbyCard();
    AddStuntArenaCard();
    AddRockCrawlCard();
    AddTrailerDeliveryCard();
    AddWinchCard();
    AddMinibusCard();
    AddInspectionCard();

    engine::Scenes::Add(kNightDrive, &BuildNightDrive);
    AddDamageCheck();
    AddDrivingChecks();
    AddCameraAndSoundChecks();
}
