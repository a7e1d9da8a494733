// The full run on one vehicle after the other, each in the place of the player's, which is put away meanwhile.

#include <algorithm>

#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "vehicle/ZELK.h"

using namespace engine;
using namespace ZELK_ReplayBench;

namespace {

constexpr Gate kTimeout{"fleet-timeout", "A section threw or hung."};
constexpr float kLift = 0.3f;                                              // m
constexpr float kSettleSeconds = 3, kPauseSeconds = 2, kLongestRun = 900;  // of real time

// Cuts at each comma and trims the pieces, so "a, b" gives "a" and "b". The loop ends after the
// piece for which find returns npos, and substr clips that overlong count to the end of the list.
// An empty list or a trailing comma yields an empty name, which is looked up like the others.
std::vector<std::string> NamesIn(std::string_view list) {
    std::vector<std::string> names;
    for (std::size_t begin = 0, end = 0; end != list.npos; begin = end + 1) {
        end = list.find(',', begin);
        names.emplace_back(Trim(list.substr(begin, end - begin)));
    }
    return names;
}

// Without a player vehicle the result is a default Pose, and the fleet spawns there. The entries
// go into the caller's undo, so the resident stays away for the whole fleet and not for one
// vehicle.
ZELK_ReplayProbe::Pose PutResidentAway(ZELK_Undo& undo) {
    const Ref<ZELK_CarController> resident = PlayerVehicle();
    if (!resident) return {};
    undo.Add([resident] {
        if (resident) ZELK::RegisterPlayerVehicle(resident.get());
    });
    undo.SetActive(&resident->Host(), false);
    return {resident->Host().Position(), resident->Host().Rotation()};
}

// An object is destroyed at the end of the frame. By then the resident vehicle must be the player's for good.
void RemoveAtOnce(SceneObject& object, ZELK_Undo& undo) {
    undo.Add([kept = Ref(&undo.Own(object))] {
        if (kept) kept->SetActive(false);
    });
}

}

void ZELK_ReplayProbe::RunFleet(std::string_view commaSeparatedNames) { Start(RunFleetRoutine(NamesIn(commaSeparatedNames))); }

// Takes the names by value because the routine runs on over many frames after RunFleet has
// returned.
Routine ZELK_ReplayProbe::RunFleetRoutine(std::vector<std::string> names) {
    ZELK_Undo undo;
    const Pose start = PutResidentAway(undo);
    int index = 0;
    for (const std::string& name : names) {
        // Counted before the lookup, so a name without a template keeps its number: in "a,x,b" the
        // last is 3/3 even if x is unknown.
        const std::string position = Join(++index, "/", static_cast<int>(names.size()));
        const ZELK_CarController* model = name == "prototype" ? PrototypeTemplate(*this) : FindDemoVehicle(name);
        if (model) co_await RunFleetVehicle(*model, start, name, position);
        else Log::Warning(Join("ZELK_ReplayProbe: FLEET no template '", name, "'"));
    }
    undo.Restore();
    Say("FLEET DONE");
}

Routine ZELK_ReplayProbe::RunFleetVehicle(const ZELK_CarController& model, Pose start, std::string name, std::string position) {
    ZELK_Undo vehicleUndo, probeUndo;
    if (auto* vehicle = ZELK::SpawnKWEP(&model, start.position + kUp * kLift, start.rotation, true, true, true))
        RemoveAtOnce(vehicle->Host(), vehicleUndo);
    co_await UnscaledSeconds(kSettleSeconds);

    const Ref<ZELK_ReplayProbe> probe = &World::Create("ZELK_ReplayProbe_Fleet_" + name).Add<ZELK_ReplayProbe>();
    RemoveAtOnce(probe->Host(), probeUndo);
    // The label is set before RunAll so that the vehicle's whole run has it; "my car" becomes
    // "my_car".
    probe->reportLabel = name;
    std::ranges::replace(probe->reportLabel, ' ', '_');
    Say("FLEET ", position, " '", name, "' player=", NameOf(PlayerVehicle()));
    probe->RunAll();
    // The probe may vanish while it is being waited for, hence the test of the Ref in front of
    // each use.
    for (const Timer timer; probe && !probe->Finished() && timer.Elapsed() < kLongestRun;) co_await NextFrame();
    if (probe && !probe->Finished())
        probe->ReportFailure(kTimeout, "The full run did not finish within 15 minutes: a section never ended.");

    // The probe goes first and the vehicle a frame later, so the probe's own cleanup does not meet
    // a vehicle that is already inactive.
    probeUndo.Restore();
    co_await NextFrame();
    vehicleUndo.Restore();
    co_await UnscaledSeconds(kPauseSeconds);
}
