#pragma once

// Each adds its card and its scene, in the source of its name.
namespace content {

void AddTimedStageCard();
void AddDriftCard();
void AddDragRaceCard();
void AddDerbyCard();
void AddStuntArenaCard();
void AddRockCrawlCard();
void AddTrailerDeliveryCard();
void AddWinchCard();
void AddMinibusCard();
void AddInspectionCard();

}
