/*
 * Builds a country road with a proving ground, traffic and the player's car, by day or by night.
 * Places are given as metres along one shared RoadLine plus an offset to its right, which
 * PlaceOnRoad turns into a point and a direction. BuildFreeDrive puts the parts together in order:
 * services, dashboard, ground, player, traffic. BuildNightDrive runs it first and then changes the
 * result. Ground, traffic and start are separate functions so that other scenes can reuse them.
 */
#include "content/scenes/FreeDrive.h"

#include <optional>

#include "challenges/demo/ZELK_Demo.h"
#include "challenges/demo/ZELK_Teleporter.h"
#include "challenges/hub/WendmoorDemoHub.h"
#include "content/panels/DrivingCanvas.h"
#include "content/panels/SettingsSheet.h"
#include "content/scenery/Course.h"
#include "content/scenery/DriversPath.h"
#include "content/scenery/Land.h"
#include "content/scenery/RoadLine.h"
#include "content/scenery/Scenery.h"
#include "content/scenes/Cards.h"
#include "content/scenes/Hub.h"
#include "content/scenes/ProvingGround.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/Showroom.h"
#include "content/scenes/Stations.h"
#include "content/scenes/challenges/Marshal.h"
#include "content/settings/DayNight.h"
#include "content/settings/Grounds.h"
#include "content/settings/Settings.h"
#include "content/vehicles/Driver.h"
#include "content/workshop/Customizing.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/ui/Text.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"

using namespace engine;

namespace {

// Has to hold the whole road, whose points span 421 m in x (-213 to 208) and 722 m in z (-370 to
// 352), with land left over beside it.
constexpr Vector2 kSize{600, 900};  // m

// A long straight, two bends, a hill with a slope of 10 % on either side, and a winding way back.
constexpr Vector3 kRoad[] = {
    {-210, 0, -250},   {-210, 0, -180},   {-210, 0, -110},    {-210, 0, -40},     {-210, 0, 30},      {-210, 0, 100},    {-210, 0, 165},
    {-209, 0, 222},    {-186, 0.3f, 274}, {-134, 0.9f, 297},  {-78, 1.6f, 296},   {-22, 2.2f, 306},   {36, 2.6f, 334},   {96, 2.8f, 352},
    {152, 3.2f, 326},  {172, 4, 268},     {150, 5.2f, 214},   {114, 7.2f, 164},   {98, 11, 108},      {108, 16.8f, 50},  {136, 22.6f, -6},
    {162, 26.4f, -60}, {184, 27, -118},   {200, 23.5f, -178}, {208, 17.5f, -240}, {203, 11.2f, -302}, {170, 6.4f, -350}, {112, 3, -360},
    {62, 1.4f, -330},  {12, 0.6f, -304},  {-46, 0.2f, -318},  {-92, 0, -350},     {-144, 0, -370},    {-192, 0, -350},   {-213, 0, -302}};

// Offsets along the road's right-hand vector, hence the minus sign for the left lane.
constexpr float kRightLane = 2.1f, kLeftLane = -2.4f;  // m from the middle

// Direction comes from the road alone, so a place in the left lane also faces along the road and
// not against it.
content::RoadPlace PlaceOnRoad(float along, float lane) {
    const content::RoadLine::RoadSample sample = content::FreeDriveRoad().At(along);
    return {sample.position + sample.right * lane, sample.forward};
}

ZELK_CarController& AddOnRoad(SceneObject& scene, content::Vehicle vehicle, float along, float lane) {
    const content::RoadPlace place = PlaceOnRoad(along, lane);
    return content::SceneKit::AddVehicle(scene, vehicle, place.ground, place.forward);
}

// Goes by itself. It would slide off the road with the preset "Drift", which the player may choose for all who have none of their own.
void AddTraffic(SceneObject& scene, content::Vehicle vehicle, float along, std::optional<Color> paint = {}) {
    ZELK_CarController& car = content::WithoutLoadout(AddOnRoad(scene, vehicle, along, kRightLane), paint);
    car.useCustomBehavior = true;
    car.customBehaviorIndex = content::kBalanced;
    if (ZELK_FuelTank* const tank = car.Addon(&ZELK_OtherAddons::FuelTank)) tank->stopEngine = false;  // nobody would refuel it
    content::AddDriver(car);
}

void AddStart(SceneObject& scene, const content::Land& land) {
    constexpr float kArch = 100, kBeside = 14;  // m along the road, and from its middle: a truck fits between flag and arch
    content::AddStartArch(scene, content::FreeDriveRoad(), kArch);
    content::Course course(scene);
    for (int i = -2; i <= 2; ++i)
        for (const float side : {-1.0f, 1.0f}) {
            // Five pairs of banners, 8 m apart and centred on the arch: at 84, 92, 100, 108 and
            // 116 m. The middle and outer pairs are orange and the two between are white, as i % 2
            // is -1 or 1 there and both count as true.
            const content::RoadLine::RoadSample place = content::FreeDriveRoad().At(kArch + 8 * static_cast<float>(i));
            const Vector3 foot = place.position + place.right * side * kBeside;
            // Only x and z of the foot are used. The height comes from the land, which 14 m beside
            // the road need not be level with it.
            course.At(land.OnGround({foot.x, foot.z}), place.forward).Banner(i % 2 ? content::Course::kWhite : content::Course::kOrange);
        }
    course.Finish();
}

// Links a portal at the given ground with an arrival point on the road. The arrival lies 0.9 m
// above the surface so that a vehicle drops onto its wheels and does not start inside the road. It
// faces along the road, ready to drive on.
void AddWayToHilltop(SceneObject& scene, Vector3 ground) {
    constexpr float kHilltop = 1240, kDrop = 0.9f;  // m along the road, and above it
    const content::RoadLine::RoadSample top = content::FreeDriveRoad().At(kHilltop);
    SceneObject& arrival = scene.AddChild("Hilltop");
    arrival.SetPosition(top.position + top.right * kLeftLane + kUp * kDrop);
    arrival.SetRotation(Facing(top.forward));
    content::AddPortal(scene, ground, kForward, "To the hill").Add<ZELK_Teleporter>().spawnPoint = &arrival;
}

// A row of the settings.
void AddVehicleSwap(SceneObject& scene, ZELK_UI_ModernDashboard& dashboard) {
    // Choosing from the list only tells the demo which vehicle is meant, and nothing changes on
    // the road until Swap is pressed. That press spawns first and then closes the settings. The
    // dashboard gets both controls as well, and the list is created without entries.
    auto& demo = scene.AddChild("Demo").Add<ZELK_Demo>();
    SceneObject& row = content::sheet::AddRow(*content::sheet::FindPage(dashboard, "Driving"), "Another vehicle");
    row.Parent()->SetSiblingIndex(2);  // first of its section
    Dropdown& choice = content::kit::AddDropdown(row, {}, "Vehicles");
    choice.changed.Wire(demo, &ZELK_Demo::SelectVehicle);
    Button& swap = content::kit::AddButton(row, "Swap");
    content::kit::Fix(swap.Host(), {100, -1});
    swap.clicked.Wire(demo, &ZELK_Demo::Spawn);
    swap.clicked.Wire(dashboard, &ZELK_UI_ModernDashboard::CloseSettings);
    dashboard.spawnVehicles = &choice.Host();
    dashboard.spawnButton = &swap.Host();
}

}

const content::RoadLine& content::FreeDriveRoad() {
    // Built on the first call and kept until the program ends, so references to it stay valid from
    // scene to scene and all callers measure along the same line.
    static const RoadLine road(kRoad);
    return road;
}

// 40 m before the start arch, which stands at 100 m. The feature lab takes the same place for its
// own start.
content::RoadPlace content::FreeDriveStart() { return PlaceOnRoad(60, kRightLane); }

void content::AddFreeDriveGround(SceneObject& scene) {
    const RoadLine& road = FreeDriveRoad();
    constexpr Vector2 kGround{-170, -250};
    // Two areas the land has to leave room for: the proving ground, from its corner by its full
    // size, and the strip that joins it to the road. The strip must match the block added below.
    const std::vector<Yard> yards{{kGround, kGround + kProvingGround}, {{-205, -115}, {-170, -105}}};
    // Made before everything else because road, start, tunnel and woods all ask it for the ground.
    // It knows the road and the yards from the beginning, so a change to either belongs here and
    // not after it.
    const Land land(kSize, road, yards, {{{-90, 60}, 32, Patch::Gravel}, {{-20, 150}, 38, Patch::Sand}, {{40, -254}, 40, Patch::Gravel}});
    land.AddGround(scene);
    land.AddHorizon(scene);
    AddRoad(scene, road, land);
    AddRoadside(scene, road);
    AddStart(scene, land);
    AddTunnel(scene, land, road, kTunnelEntrance, kTunnelExit);
    // The hamlet is an argument, so it is built before the woods, which receive its result.
    AddWoods(scene, land, AddHamlet(scene, land, {40, -275}, road, {56, -326}));
    AddProvingGround(scene, {kGround.x, 0, kGround.y});
    // The access from the road. Centred on x = -187.5 and 35 m long, it runs from -205 to -170,
    // where the proving ground begins. In z it covers -115 to -105, just as its yard does. Its top
    // lies at -0.5 + 0.5 = 0, level with the road there.
    SceneKit::AddBlock(scene, {-187.5f, -0.5f, -110}, {35, 1, 10});

    // Given from the corner of the proving ground, so it moves along with it: -170 + 138 and -250
    // + 110 put the portal at x = -32, z = -140.
    AddWayToHilltop(scene, {kGround.x + 138, 0, kGround.y + 110});

    AddDriversPath(scene, road, kRoadEdge + 6);
}

// All of one pace, the police car of the night too. One that caught up would swerve for the car before it, and for nobody else.
void content::AddFreeDriveTraffic(SceneObject& scene) {
    // The first car starts 700 m ahead of the player, the second 740 m beyond it.
    AddTraffic(scene, kSedan, 760, Color{0.5f, 0.06f, 0.05f, 1});
    AddTraffic(scene, kSedan, 1500, Color{0.55f, 0.57f, 0.58f, 1});
}

// The ground is laid before any vehicle is placed on it. Dashboard rows are added before the way
// home, which also adds a main menu if no menu exists yet.
void content::BuildFreeDrive(SceneObject& scene) {
    SceneKit::AddServices(scene);
    ZELK_UI_ModernDashboard& dashboard = AddDrivingCanvas(scene);
    AddVehicleSwap(scene, dashboard);
    AddWayHome(scene, &dashboard);

    // A truck that has climbed onto the end of a rail may hang there for good.
    dashboard.Host().Add<Marshal>().stuck.words = {"Stuck? Press Esc, then Restart.", "Stuck? Press Start, then Restart.",
                                                   "Stuck? Tap the menu, then Restart."};

    AddFreeDriveGround(scene);
    const RoadPlace start = FreeDriveStart();
    ZELK_CarController& car = SceneKit::AddVehicle(scene, ChosenVehicle(), start.ground, start.forward);
    // Not each vehicle has a tank, so the result is checked before it is used.
    if (ZELK_FuelTank* const tank = car.Addon(&ZELK_OtherAddons::FuelTank)) tank->fuelTankFillAmount = 0.5f;  // for the filling station
    AddFreeDriveTraffic(scene);
}

// Everything here changes what BuildFreeDrive has made, so that call must come first: DayNight is
// used without a check. The hub is checked, as the scene may have none, and then there is no title
// to set. The police car starts at 82 m, 22 m ahead of the player and in the same lane. It is
// given no paint.
void content::BuildNightDrive(SceneObject& scene) {
    BuildFreeDrive(scene);
    scene.FindBelow<DayNight>()->SetHour(DayNight::kNight);
    if (auto* hub = scene.FindBelow<QuorvanGames::Wendmoor::WendmoorDemoHub>()) hub->gameTitle->Set("NIGHT DRIVE");
    AddTraffic(scene, kPolice, 82);
}

// The fields of the card are filled by position: controls for keys, gamepad and touch, and the
// view as its own place, the point looked at and the field of view. Swapping two of these texts
// would still compile.
void content::AddFreeDriveCard() {
    AddCard(
        {.title = "Free Drive",
         .scene = kFreeDrive,
         .goal = "A country road over the hill, with no clock. Turn right at the start for fuel, repairs, the workshop and crash machines.",
         .controls = {"Swap the vehicle in the settings.\n{L}: lights  ·  {I}: engine", "Swap the vehicle in the settings.\nD-pad: lights",
                      "Swap the vehicle in the settings."},
         .view = {{-204.5f, 1.7f, -129}, {-207.1f, 1.5f, -108}, 30}},
        &BuildFreeDrive);
}
