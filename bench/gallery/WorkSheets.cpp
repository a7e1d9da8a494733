// Winch, trailer, minibus and inspection: at the start, under way and done.
#include "Gallery.h"
#include "challenges/minibus_route/MinibusRouteChallenge.h"
#include "challenges/trailer_delivery/TrailerDeliveryChallenge.h"
#include "challenges/vehicle_inspection/VehicleInspectionCamera.h"
#include "challenges/vehicle_inspection/VehicleInspectionHinge.h"
#include "challenges/winch_recovery/WinchRecoveryEquipment.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor;

namespace {

void AddLater(gallery::Sheet& sheet, gallery::Studio& studio, float seconds) {
    studio.RunSeconds(seconds);
    sheet.Add(studio, "");
}

void AddWinch(gallery::Sheet& sheet) {
    gallery::Studio studio("Scenes/Winch");
    AddLater(sheet, studio, 2);
    auto& winch = *World::Find<WinchRecovery::WinchRecoveryEquipment>();
    // The spool runs one way for 11 s before the load is attached, and then the other way for 9 s.
    // Attaching has to come between the two, or the winch would pull in nothing.
    winch.SetWinchSpool(1);
    AddLater(sheet, studio, 11);
    winch.TryAttachWinchLoad();
    winch.SetWinchSpool(-1);
    AddLater(sheet, studio, 9);
}

void AddTrailer(gallery::Sheet& sheet) {
    gallery::Studio studio("Scenes/TrailerDelivery");
    AddLater(sheet, studio, 2);
    auto& delivery = *World::Find<TrailerDelivery::TrailerDeliveryChallenge>();
    ZELK_CarController* const car = delivery.TowVehicle();
    // The car gets a second to settle at the new place before the trailer is attached. The two
    // later moves come after that, so both of their pictures follow the hitching.
    ZELK::Transport(car, {0, 0.6f, -30}, {});
    studio.RunSeconds(1);
    delivery.Trailer()->AttachTrailer(car);
    ZELK::Transport(car, {0, 0.6f, -6}, {});
    AddLater(sheet, studio, 2);
    ZELK::Transport(car, {-2, 0.6f, 12}, Facing(kRight));
    AddLater(sheet, studio, 2.5f);
}

void AddMinibus(gallery::Sheet& sheet) {
    gallery::Studio studio("Scenes/Minibus");
    AddLater(sheet, studio, 2);
    auto& route = *World::Find<MinibusRoute::MinibusRouteChallenge>();
    // The stops are visited in order, and the number already served tells when to go on: at stop 2
    // the loop waits while StopsServed() is still 2. After 1000 frames it moves on regardless, so
    // a stop that isn't served can't hang the sheet.
    for (int i = 0; i < route.StopCount(); ++i) {
        ZELK::Transport(route.Vehicle(), route.GetStop(i)->Host().Position(), route.GetStop(i)->Host().Rotation());
        // Only the first stop is photographed, 3.6 s after arrival, while the frames below finish
        // serving it if need be.
        if (i == 0) AddLater(sheet, studio, 3.6f);
        for (int frames = 1000; frames > 0 && route.StopsServed() == i; --frames) studio.Run(1);
    }
    AddLater(sheet, studio, 1);
}

void AddInspection(gallery::Sheet& sheet) {
    gallery::Studio studio("Scenes/Inspection");
    AddLater(sheet, studio, 1);
    // All hinges are opened before the camera changes its view, so both views show the vehicle
    // open.
    World::Each<VehicleInspection::VehicleInspectionHinge>([](auto& hinge) { hinge.Open(); });
    for (const int view : {2, 3}) {
        World::Find<VehicleInspection::VehicleInspectionCamera>()->ShowView(view);
        // The second before the picture gives the hinges and the camera time to move.
        AddLater(sheet, studio, 1);
    }
}

void Photograph(const std::string& name, int width, int height) {
    gallery::Sheet sheet(name, 3, width, height);
    // Each function adds three pictures and so fills one row of three; one that added more or
    // fewer would shift the rows after it. Its studio closes on return, before the next scene is
    // loaded.
    for (const auto add : {&AddWinch, &AddTrailer, &AddMinibus, &AddInspection}) add(sheet);
}

const gallery::Entry desktop{"work", [] { Photograph("work", 960, 540); }};
const gallery::Entry phone{"work-phone", [] { gallery::OnPhone(&Photograph, "work-phone"); }};

}
