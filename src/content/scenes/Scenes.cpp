/*
 * Registers the scenes under their names, so that they can be opened by name later. The hub and
 * the night drive are added here directly, each with the address of its build function; the others
 * come through functions of their own, which for a card, as in the showroom, also pass on title,
 * texts and view.
 */
#include "content/scenes/Scenes.h"

#include "content/scenes/CrashYard.h"
#include "content/scenes/DemoMenu.h"
#include "content/scenes/FeatureLab.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/Hub.h"
#include "content/scenes/Showroom.h"
#include "content/scenes/challenges/Challenges.h"
#include "content/scenes/checks/CameraAndSoundChecks.h"
#include "content/scenes/checks/DamageCheck.h"
#include "content/scenes/checks/DrivingChecks.h"
#include "content/scenes/checks/FeatureLabCheck.h"
#include "content/scenes/checks/ReplayCheck.h"
#include "engine/core/Scenes.h"

void content::AddScenes() {
    // Only the address is passed on; nothing is built here.
    engine::Scenes::Add(kHub, &BuildHub);
    AddFreeDriveCard();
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
    AddShowroomCard();
    AddCrashYardCard();
    AddFeatureLabCard();

    engine::Scenes::Add(kNightDrive, &BuildNightDrive);
    AddDemoScenes();
    AddDamageCheck();
    AddReplayChecks();
    AddDrivingChecks();
    AddCameraAndSoundChecks();
    AddFeatureLabCheck();
}
