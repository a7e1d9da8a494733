// How a match finds its drivers and its ground, and gives them up again.

#include "challenges/SetUpWarning.h"
#include "challenges/destruction_derby/DerbyMatch.h"
#include "engine/navigation/Navigation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::DestructionDerby {

constexpr std::string_view kLabel = "Derby Match";

// SetUp gives the first problem as text, and an empty text sets initialized. After a failure the
// match gives up what it had prepared and disables itself; OnEnable then returns at once, because
// initialized stays false.
void DerbyMatch::OnCreate() {
    const std::string problem = SetUp();
    initialized = problem.empty();
    if (initialized) return;
    WarnOfSetUp(kLabel, *this, problem);
    // SetUp can fail after the mesh is built and added, as when a car stands too far from it, so
    // the mesh is dropped here too.
    navMesh->reset();
    // An empty element or a template asset may be the very problem reported, so only rivals that
    // exist in the scene are switched off.
    for (const Ref<ZELK_AI>& rival : rivals)
        if (rival && rival->Host().InScene()) rival->SetEnabled(false);
    SetEnabled(false);
}

void DerbyMatch::OnEnable() {
    if (!initialized) return;
    // The match that is already active keeps its place. The later one disables itself before it
    // has touched the cars or taken over active.
    if (active && active != this && active->ActiveAndEnabled()) {
        WarnOfSetUp(kLabel, *this,
                    "Another Derby Match ('" + active->Host().name +
                        "') is already active. Use one Derby Match for each scene. This match stays disabled.");
        return SetEnabled(false);
    }
    active = this;
    // Kept so that OnDisable can give the player back the control it had before this match.
    playerHadControl = player && player->CanControlWhenFree();
    // On the first enabling the mesh is already in place from BuildNavigationMesh. After OnDisable
    // has removed it, it has to be added again.
    if (!(*navMesh)->Added()) (*navMesh)->Add();
    ZELK_Events::OnZELKCollisionEnter.Add(*this, &DerbyMatch::EvaluateImpact);
    LetDriveWhoMay();
}

void DerbyMatch::OnDisable() {
    ZELK_Events::OnZELKCollisionEnter.Remove(*this, &DerbyMatch::EvaluateImpact);
    // A match that never became the active one stops here; otherwise it would halt the cars of the
    // match that is running.
    if (active != this) return;
    active = nullptr;
    for (Driver& driver : drivers) driver.SetDriving(false);
    // This comes after the loop, which also covers the player as drivers[0]; the other way round,
    // the loop would have the last word on the player's control.
    if (player) ZELK::SetControl(player.get(), playerHadControl);
    (*navMesh)->Remove();
}

void DerbyMatch::OnDestroy() { navMesh->reset(); }

// The order matters. The references are checked before they are followed, the player is added
// first because the getters read it as drivers[0], and the mesh comes last because it is tested
// against every driver's starting position.
std::string DerbyMatch::SetUp() {
    if (std::string problem = CheckReferences(); !problem.empty()) return problem;
    if (!AddDriver(player.get(), nullptr))
        return "Player must be an active, enabled ZELK vehicle with a rigid body. Enable the player vehicle.";
    for (int element = 0; element < std::ssize(rivals); ++element)
        if (std::string problem = AddRival(element); !problem.empty()) return problem;
    if (!BuildNavigationMesh())
        return "No navigation mesh could be built for all starting positions. Check that Arena Floor covers every starting vehicle and "
               "that the project has a navigation agent type.";
    // One entry for each ordered pair of drivers: a player and three rivals give 4 * 4 = 16.
    nextPairImpact.assign(drivers.size() * drivers.size(), 0);
    return {};
}

std::string DerbyMatch::CheckReferences() const {
    // The y of the floor's up vector is the cosine of its tilt, so 0.999 allows about 2.5 degrees.
    // A floor turned upside down gives -1 and is refused as well.
    constexpr float kLevel = 0.999f;  // cosine of the tilt
    if (!settings) return "Settings is not assigned. Assign a Derby Settings asset, for example Settings/Redoviz Derby Settings.";
    if (!player)
        return "Player is not assigned. Place the player vehicle in the scene before Play and drag it from the Hierarchy. The match "
               "reads the player only at startup.";
    if (!player->Host().InScene()) return "Player refers to a template asset. Drag the vehicle from the Hierarchy.";
    if (!arenaFloor) return "Arena Floor is not assigned. Assign the Box Collider of the flat arena floor.";
    if (!arenaFloor->Enabled()) return "Arena Floor is disabled. Enable the Box Collider of the arena floor.";
    if (arenaFloor->trigger) return "Arena Floor is a trigger. Clear Is Trigger on the floor Box Collider.";
    if (arenaFloor->Host().Up().y < kLevel) return "Arena Floor is tilted. Set the X and Z rotation of the floor and its parents to 0.";
    if (rivals.empty()) return "Rivals is empty. Drag the ZELK AI child of each rival vehicle into Rivals.";
    return {};
}

// Each check makes the next one possible: the name can be read only once the element is known to
// be set. Elements are counted from 0, as in the list.
std::string DerbyMatch::AddRival(int element) {
    ZELK_AI* const ai = rivals[element].get();
    const std::string numbered = "Rivals element " + std::to_string(element);
    if (!ai) return numbered + " is empty. Drag in the scene object that holds the ZELK AI component (the AI child of the rival vehicle).";
    if (!ai->Host().InScene()) return numbered + " refers to a template asset. Drag the AI child of the rival vehicle from the Hierarchy.";
    const std::string named = numbered + " ('" + ai->Host().name + "')";
    if (!ai->ActiveAndEnabled()) return named + " is disabled. Enable the ZELK AI component and its object.";
    if (ai->behaviour != ZELK_AI::BehaviourType::ChaseTarget)
        return named + " does not use Chase Target. Set Behaviour to Chase Target on its ZELK AI component.";
    if (!AddDriver(ai->CarController(), ai))
        return named + " needs its own active ZELK vehicle with a rigid body. It may not use the player's or another rival's vehicle.";
    return {};
}

// Registers a car under its rigid body. The index stored is the size of drivers before the push,
// so it equals the driver's place in the vector: 0 for the player, 1 for the first rival.
bool DerbyMatch::AddDriver(ZELK_CarController* car, ZELK_AI* ai) {
    if (!car || !car->ActiveAndEnabled() || !car->Rigid()) return false;
    // emplace refuses a body that is already known, which is how a vehicle shared by two drivers
    // is found. Nothing is pushed then, so map and vector stay in step.
    if (!bodyIndices.emplace(car->Rigid(), static_cast<int>(drivers.size())).second) return false;
    drivers.push_back({.Car = car,
                       .AI = ai,
                       .Body = car->Rigid(),
                       .Spawn = {car->Host().Position(), car->Host().Rotation()},
                       .RecoverWhenStuck = ai && ai->checkStuck});
    return true;
}

// The ground is one box, the floor itself, in world position, rotation and scale. False means that
// there is no agent type, no mesh, or a car out of reach of it.
bool DerbyMatch::BuildNavigationMesh() {
    constexpr Vector3 kMargin{1, 4, 1};  // m about the floor
    constexpr float kReach = 2;          // m from a car to the mesh
    if (Navigation::agentTypes.empty()) return false;

    const SceneObject& floor = arenaFloor->Host();
    const NavigationGround ground{
        .boxes = {{floor.PointToWorld(arenaFloor->center), floor.Rotation(), arenaFloor->size * floor.WorldScale()}}};
    // The margin is added to the half size, on both sides. A floor of 40 x 1 x 40 m has halves of
    // 20, 0.5 and 20, which grow to 21, 4.5 and 21.
    const Bounds box = arenaFloor->WorldBounds();
    *navMesh = NavigationMesh::Build(ground, Bounds(box.Center(), box.Half() + kMargin), Navigation::agentTypes.front());
    if (!*navMesh) return false;
    (*navMesh)->Add();

    Vector3 nearest;
    // The query goes through Navigation and not through the mesh object, so the mesh has to be
    // added first. A single car more than kReach away fails the whole set-up.
    return std::ranges::all_of(drivers,
                               [&](const Driver& driver) { return Navigation::NearestPoint(driver.Spawn.position, kReach, nearest); });
}

}
