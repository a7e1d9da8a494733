/*
 * Runs the engine on a simulated clock, where each frame is one physics step of 0.02 s, and puts
 * cars into it that obey written inputs. TestWorld passes the engine's stages to app, registers
 * the content, and listens to the log and to spawned vehicles as long as it lives. TestDriver
 * creates a car and adds a Hands component, which gives the car's input module the driver's record
 * on each frame. The log and the count of exceptions are static and cleared by each new world, so
 * two worlds at once would share them.
 */
#include "tests/support/TestWorld.h"

#include <algorithm>
#include <cmath>

#include "content/Content.h"
#include "content/vehicles/VehicleBuilder.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/audio/Audio.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasInput.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/control/ZELK_Input.h"

using namespace engine;

namespace {

// An exception goes into both places: its text into log, like all that is not Info, and one more
// into the count, which survives when a test clears the log.
void KeepLine(const std::string& text, const std::string&, Log::Kind kind) {
    if (kind != Log::Kind::Info) TestWorld::log.push_back(text);
    TestWorld::exceptions += kind == Log::Kind::Exception;
}

// Flattened tyres are only seen, and cost several times as much as the rest of a car.
void LeaveTyresRound(ZELK_CarController& car) {
    if (auto* tyres = car.Host().FindBelow<ZELK_TireDeformation>()) tyres->SetEnabled(false);
}

// An input module forgets the record that it was given whenever a preset is applied.
class Hands : public Component {
public:
    static constexpr int kExecutionOrder = -1;  // before the input modules
    Shared<ZELK_Inputs> inputs;
    Ref<ZELK_Input> module;

    void OnFrame() override { module->OverrideInputs(inputs); }
};

// Without leaving its template behind
ZELK_CarController& BuildOne(const content::VehicleSpec& spec, Vector3 position, float heading) {
    // The built vehicle serves only as a source for the placed copy. It is destroyed at once,
    // before a frame can run with both in the scene.
    ZELK_CarController& source = content::BuildVehicle(spec);
    ZELK_CarController& car = World::Instantiate(source, position, FromEuler({0, heading, 0}));
    World::DestroyNow(&source.Host());
    return car;
}

}

TestWorld::TestWorld()
    : app({.simulatedClock = true,
           .readDevices = &Input::Read,
           .beginStep = &Physics::BeginStep,
           .simulate = &Physics::Simulate,
           .showFrame = &Physics::ShowFrame,
           .handlePointers = &CanvasInput::HandleEvents,
           .layout = &Canvas::LayOutAll,
           .draw = &Graphics::DrawFrame,
           .mixSound = &Audio::MixFrame}) {
    // A static local is initialised once per process, so later worlds in the same test program
    // don't register the content again.
    static const bool registered = (content::RegisterContent(), true);
    static_cast<void>(registered);
    Audio::Start(false);
    log.clear();
    exceptions = 0;
    Log::written.Add(&KeepLine);
    // Has to be in place before the first car appears, since tyres are switched off at the moment
    // of spawning.
    ZELK_Events::OnZELKSpawned.Add(&LeaveTyresRound);
    ZELK_Events::OnZELKAISpawned.Add(&LeaveTyresRound);
    Time::frameLength = Time::stepLength = kStep;
    // One metre thick with its centre at -0.5, so that the upper face lies at height 0; it reaches
    // 3000 m in each direction.
    AddBox({0, -0.5f, 0}, {6000, 1, 6000}).name = "Ground";
}

// The events outlive the world. If the handlers stayed, the next world would add them a second
// time and count each line of the log twice.
TestWorld::~TestWorld() {
    Log::written.Remove(&KeepLine);
    ZELK_Events::OnZELKSpawned.Remove(&LeaveTyresRound);
    ZELK_Events::OnZELKAISpawned.Remove(&LeaveTyresRound);
}

void TestWorld::Run(int steps) {
    while (steps-- > 0) app.RunFrame();
}

// Rounds because 0.02 has no exact float: a quotient just below 250 would otherwise lose a step.
void TestWorld::RunSeconds(float seconds) { Run(static_cast<int>(std::lround(seconds / kStep))); }

// Returns 0 if it holds already. A result below atMost means that it was reached; the limit itself
// or more is what a caller gets for a failure.
float TestWorld::RunUntil(const std::function<bool()>& reached, float atMost) {
    int steps = 0;
    for (; !reached() && static_cast<float>(steps) * kStep < atMost; ++steps) app.RunFrame();
    return static_cast<float>(steps) * kStep;
}

SceneObject& TestWorld::AddBox(Vector3 center, Vector3 size, Quaternion rotation, content::Ground ground) {
    SceneObject& object = World::Create("Box");
    object.SetPosition(center);
    object.SetRotation(rotation);
    auto& box = object.Add<BoxCollider>();
    box.size = size;
    box.material = content::MaterialOf(ground);
    return object;
}

// Counts lines, not occurrences: a line that holds the part twice counts once.
int TestWorld::Logged(std::string_view part) {
    return static_cast<int>(std::ranges::count_if(log, [part](const std::string& line) { return line.find(part) != std::string::npos; }));
}

TestDriver::TestDriver(const content::VehicleSpec& spec, Vector3 position, float heading) : car(BuildOne(spec, position, heading)) {
    TakeTheWheel();
}

TestDriver::TestDriver(const ZELK_CarController& vehicleTemplate, Vector3 position, float heading)
    : car(World::Instantiate(vehicleTemplate, position, FromEuler({0, heading, 0}))) {
    TakeTheWheel();
}

void TestDriver::TakeTheWheel() {
    auto& hands = car.Host().Add<Hands>();
    // Both sides hold the same record, so what a test writes into inputs arrives without a further
    // call.
    hands.inputs = inputs;
    hands.module = car.Inputs();
}

Vector3 TestDriver::Position() const { return car.Host().Position(); }

// Speed times yaw rate is the sideways acceleration in a steady curve: 20 m/s at 0.5 rad/s gives
// 10 m/s², about 1 g where gravity is 9.81.
float TestDriver::LateralG() const {
    RigidBody& body = *car.Rigid();
    return glm::length(body.Velocity()) * std::abs(body.AngularVelocity().y) / glm::length(Physics::gravity);
}
