// The customizer and its managers, on the vehicles that the program offers.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <random>

#include "content/workshop/Catalog.h"
#include "content/workshop/Customizing.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/particles/ZELK_WheelSlipParticles.h"
#include "engine/core/Files.h"
#include "engine/core/Finally.h"
#include "engine/core/Preferences.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Decal.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/ParticleSystem.h"
#include "tests/support/TestWorld.h"
#include "ui/customization/Managers.h"
#include "ui/customization/ZELK_PreferenceArrays.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace content;
using Tuner = ZELK_VehicleUpgrade_CustomizationManager;

namespace {

constexpr Color kRed{1, 0, 0, 1};

// A vehicle that leaves nothing in the store.
struct Customized : TestDriver {
    // car belongs to the base and is therefore ready here. The vehicle has to have a customizer,
    // since the pointer is dereferenced unchecked.
    ZELK_Customizer& customizer = *car.Customizer();

    // A second vehicle in the same world needs another x, or it would start inside the first. The
    // recovery truck is set down from higher up.
    explicit Customized(Vehicle vehicle = kSedan, float x = 20)
        : TestDriver(*ZELK_DemoVehicles::Instance()->vehicles[vehicle], {x, vehicle == kRecoveryTruck ? 0.8f : 0.6f, 0}) {}
    // The name is read from the customizer, so the stored text has to go before the car does. Left
    // behind, it would be fitted to the next vehicle with that name. Destroying at once frees the
    // place for a successor in the same world.
    ~Customized() {
        Preferences::Remove(customizer.saveFileName);
        World::DestroyNow(&car.Host());
    }

    // The front right wheel stands for the others wherever a test looks at a wheel.
    ZELK_WheelCollider& Wheel() { return *car.FrontAxle()->rightWheelCollider; }

    void ChangeEverything() {
        customizer.PaintManager()->Paint(kRed);
        customizer.WheelManager()->UpdateWheel(catalog::WheelSetIndex(0, 0.35f));
        // Fitted over the set from the line before, so what is stored and restored has to be the
        // later choice.
        customizer.WheelManager()->UpdateWheel(catalog::WheelSetIndex(1, 0.4f));
        customizer.SpoilerManager()->Upgrade(catalog::kWing);
        customizer.SirenManager()->Upgrade(0);
        customizer.DecalManager()->Upgrade(2, catalog::Decals()[1].material);
        customizer.NeonManager()->Upgrade(catalog::Neons()[3].material);
        customizer.UpgradeManager()->UpgradeEngine();
        customizer.UpgradeManager()->UpgradeBrake();
        customizer.UpgradeManager()->UpgradeSpeed();
        customizer.CustomizationManager()->SetFrontSuspensionsSpringForce(60000);
        customizer.CustomizationManager()->SetFrontCambers(3);
        customizer.CustomizationManager()->SetAllSuspensionsTargetPos(0.25f);
        customizer.CustomizationManager()->SetHeadlightsColor(kRed);
    }

    // All that the workshop can change, as numbers.
    std::vector<float> State() {
        // States are compared entry by entry and exactly, so values must come back without any
        // rounding.
        std::vector<float> state{Wheel().Radius(),
                                 Wheel().camber,
                                 Wheel().SuspensionSpring(),
                                 Wheel().SuspensionTargetPosition(),
                                 car.Engine()->maximumTorqueAsNM,
                                 car.RearAxle()->maxBrakeTorque,
                                 car.Differentials().front()->finalDriveRatio,
                                 car.Lights()->Headlights().back()->GetLightColor().b};
        // Adds two entries for each visual that has a first material, and below one for each
        // decal. A part too many or too few therefore changes the length and makes two states
        // unequal as well.
        car.Host().Each<MeshVisual>([&](const MeshVisual& visual) {
            for (const char* property : {"_BaseColor", "_RimColor"})
                if (!visual.materials.empty() && visual.materials[0]) state.push_back(visual.materials[0]->GetColor(property).r);
        });
        car.Host().Each<Decal>([&](const Decal& decal) { state.push_back(decal.material->GetColor("_BaseColor").g); });
        return state;
    }

    void ExpectToRestAndDrive(TestWorld& world, float metres) {
        inputs->handbrakeInput = 1;  // with one end raised it would roll
        world.RunSeconds(4);
        EXPECT_LT(glm::length(car.Rigid()->Velocity()), 0.05f);
        for (const Ref<ZELK_WheelCollider>& wheel : car.AllWheelColliders()) EXPECT_TRUE(wheel->IsGrounded());
        inputs->handbrakeInput = 0;
        inputs->throttleInput = 1;
        // RunUntil returns less than 25 only if the vehicle got there. Vehicles start at z = 0
        // with heading 0, so z is the distance driven.
        EXPECT_LT(world.RunUntil([&] { return Position().z > metres; }, 25), 25);
        // 0.9 is the cosine of about 26 degrees: a vehicle that leans further counts as tipped
        // over.
        EXPECT_GT(car.Host().Up().y, 0.9f);
    }
};

std::string Mutated(std::string text, std::mt19937& random) {
    constexpr std::string_view kPieces[] = {"1e38", "-1e38", "1e-40", "1e999", "-7",  "0", "2147483647", "-2147483648", "99999", "null",
                                            "true", "\"x\"", "[]",    "{}",    "NaN", "3", "////",       "AAAA",        "|"};
    // One to three edits; fewer if one of them empties the text, which would leave no place to
    // choose.
    for (auto edits = 1 + random() % 3; edits > 0 && !text.empty(); --edits) {
        const std::size_t place = random() % text.size(), colon = text.find(':', place);
        const std::string_view piece = kPieces[random() % std::size(kPieces)];
        // One edit in 16 cuts the text off and one in 16 changes a single character; the others
        // put in a piece, after the next colon if there is one. In {"wheel":2,"siren":1} with
        // place 0, the colon is at 8 and the comma at 10, so the one character between them is
        // replaced. Where no comma or brace follows, replace stops at the end of the text.
        if (const auto kind = random() % 16; kind == 0) text.resize(place);
        else if (kind == 1) text[place] = static_cast<char>(random() % 128);
        else if (colon == text.npos) text.replace(place, piece.size(), piece);
        else text.replace(colon + 1, text.find_first_of(",}", colon) - colon - 1, piece);
    }
    return text;
}

int Mutations() {  // ZELK_MUTATIONS=100000 for a long run
    // A value that is not a number reads as 0, and the loops then run no round at all.
    const char* const asked = std::getenv("ZELK_MUTATIONS");
    return asked ? std::atoi(asked) : 400;
}

}

TEST(Loadout, IsStoredUnderTheNamesOfItsFieldsAndOlderTextsKeepTheDefaults) {
    const std::string text = ZELK_CustomizationLoadout().ToJson();
    // Texts that users have stored are read by these names, so a renamed field would lose its
    // value. Comparing the beginning also fixes the order.
    EXPECT_TRUE(text.starts_with(R"({"paint":{"r":1.0,"g":1.0,"b":1.0,"a":0.0},"spoiler":-1,"siren":-1,"wheel":-1,"engineLevel":0,)"))
        << text;
    EXPECT_NE(text.find(R"("neonIndex":-1,"customizationData":{"initialized":false,"suspensionDistanceFront":0.2,)"), text.npos);

    // Three cases in one text: a field that is missing and one of the wrong type keep their
    // defaults, and the inner object is merged field by field, so the rear damper stays at 3500
    // beside the camber that is given.
    const auto older = ZELK_CustomizationLoadout::FromJson(R"({"wheel":2,"siren":"x","customizationData":{"cambersRear":4}})");
    EXPECT_EQ(older->wheel, 2);
    EXPECT_EQ(older->siren, -1);
    EXPECT_EQ(older->customizationData->cambersRear, 4);
    EXPECT_EQ(older->customizationData->suspensionDamperRear, 3500);
}

TEST(Customizer, BringsEveryChangeBackOnTheNextVehicleButNotOnARivalAndDeletesThemAll) {
    using Method = ZELK_Customizer::InitializeMethod;
    TestWorld world;
    Customized first;
    world.Run(3);
    const std::vector<float> stock = first.State();
    // Merely creating a vehicle must not write anything.
    EXPECT_FALSE(Preferences::Has("Sedan"));
    first.ChangeEverything();
    const std::vector<float> changed = first.State();
    const std::string stored = Preferences::Text("Sedan");

    // The setting is made on the shared template before the copy exists, because a method that
    // acts during creation would miss a later change.
    ZELK_Customizer& authored = *ZELK_DemoVehicles::Instance()->vehicles[kSedan]->Customizer();
    for (const Method method : {Method::WhenCreated, Method::WhenEnabled, Method::AfterFirstPhysicsStep, Method::BeforeFirstFrame}) {
        // Stored anew each round, as the destructor of next removes the text.
        Preferences::SetText("Sedan", stored);
        authored.initializeMethod = method;
        Customized next(kSedan, 40);
        world.Run(3);
        EXPECT_EQ(next.State(), changed) << static_cast<int>(method);
    }

    // The text has to be there again, or the rival would stay stock for lack of one. It keeps a
    // radius of 0.32 and does not get the stored 0.4.
    Preferences::SetText("Sedan", stored);
    TestDriver rival(*ZELK_DemoVehicles::Instance()->vehicles[kSedan], {60, 0.5f, 0});
    WithoutLoadout(rival.car, Color{0, 1, 0, 1});
    world.Run(3);
    EXPECT_FALSE(rival.car.Customizer());
    EXPECT_EQ(rival.car.FrontAxle()->leftWheelCollider->Radius(), 0.32f);

    first.customizer.Delete();
    EXPECT_FALSE(Preferences::Has("Sedan"));
    // Deleting acts on the standing vehicle too and not only on the store.
    EXPECT_EQ(first.State(), stock);

    // Neither the old decal nor the old paint comes back with the next choice.
    first.customizer.DecalManager()->Upgrade(0, catalog::Decals()[0].material);
    first.customizer.SpoilerManager()->Upgrade(catalog::kWing);
    EXPECT_EQ(first.customizer.loadout.decalIndexLeft, -1);
    // A spoiler that is fitted after the deletion shows whether the red paint is still remembered
    // somewhere.
    EXPECT_NE(first.customizer.SpoilerManager()->spoilers[catalog::kWing]->bodyRenderer->materials[0]->GetColor("_BaseColor"), kRed);
    // The message is evaluated only on failure, so front() is not called on an empty log.
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST(Customizer, GivesEachPainterItsOwnStockColourBack) {
    TestWorld world;
    Customized sedan;
    auto& manager = *sedan.customizer.PaintManager();
    // A painter without a material goes to the front. If one stock colour were taken from the
    // first painter for all, the real ones would get the wrong colour back; the extra one is
    // expected to give exactly one warning.
    manager.paints.insert(manager.paints.begin(), &manager.Host().Add<ZELK_VehicleUpgrade_Paint>());
    world.Run(2);
    const std::vector<float> stock = sedan.State();
    manager.Paint(kRed);
    sedan.customizer.Delete();
    EXPECT_EQ(sedan.State(), stock);
    EXPECT_EQ(TestWorld::Logged("Body material is not selected"), 1);
}

TEST(Upgrades, ReachTheirEfficiencyAtTheFifthLevelAndNeverCompound) {
    TestWorld world;
    Customized truck(kRecoveryTruck);
    // Otherwise the ratio could be recalculated from the engine, and the comparison with drive
    // would no longer show the upgrade alone.
    truck.car.Engine()->autoCalculateDifferentialRatio = false;
    auto& axles = truck.car.AxleManager()->Axles();
    // The last axle is missing when the vehicle starts and joins after the third click, when
    // brakes have been upgraded already. It has to end with the same torque as the rest.
    const Ref<ZELK_Axle> last = axles.back();
    axles.pop_back();
    world.Run(2);
    const float drive = truck.car.Differentials().front()->finalDriveRatio;

    auto& upgrades = *truck.customizer.UpgradeManager();
    // Six clicks for five levels: the sixth must change nothing.
    for (int click = 0; click < 6; ++click) {
        upgrades.UpgradeEngine();
        upgrades.UpgradeBrake();
        upgrades.UpgradeSpeed();
        if (click == 2) truck.car.AxleManager()->Add(*last);
    }
    EXPECT_EQ(truck.customizer.loadout.engineLevel, 5);
    // 1400 * 1.15 = 1610 Nm. Steps of 3 percent that built on each other would give 1.03^5 = 1.159
    // and miss it.
    EXPECT_FLOAT_EQ(truck.car.Engine()->maximumTorqueAsNM, 1400 * 1.15f);
    EXPECT_FLOAT_EQ(truck.car.Differentials().front()->finalDriveRatio, drive / 1.1f);
    // axles refers to the manager's own list, so the axle that was added later is checked too.
    for (const Ref<ZELK_Axle>& axle : axles) EXPECT_FLOAT_EQ(axle->maxBrakeTorque, 24000);
}

TEST(Suspension, RecordsWhatIsInForce) {
    TestWorld world;
    ZELK_Settings& settings = ZELK_Services::ZELKSettings();
    // Set before the vehicle is created, so that its stock values are already recorded with the
    // multiplier.
    settings.behaviorTypes[settings.behaviorSelectedIndex].suspensionSpringMultiplier = 2;
    Customized sedan;
    world.Run(3);
    Tuner& tuner = *sedan.customizer.CustomizationManager();
    const ZELK_CustomizationData& data = *sedan.customizer.loadout.customizationData;
    // The record holds the force after the multiplier: 32000 * 2 = 64000. Setting 60000
    // accordingly leaves 60000 / 2 = 30000 as the base of the wheel.
    EXPECT_EQ(data.suspensionSpringForceFront, 64000);

    tuner.SetFrontSuspensionsSpringForce(60000);
    // A negative force is ignored, so the 60000 from before stays in both places.
    tuner.SetFrontSuspensionsSpringForce(-1);
    // 0.005 is raised to the smallest travel of 0.05, and the 0 after it must not get below that
    // either.
    tuner.SetFrontSuspensionsDistances(0.005f);
    tuner.SetFrontSuspensionsDistances(0);
    // Recorded as 1, the upper end, at which the wheel itself reports a target position of 0.
    tuner.SetFrontSuspensionsTargetPos(1.4f);
    EXPECT_EQ(sedan.Wheel().BaseSuspensionSpring, 30000);
    EXPECT_EQ(data.suspensionSpringForceFront, 60000);
    EXPECT_EQ(data.suspensionDistanceFront, 0.05f);
    EXPECT_EQ(data.suspensionTargetFront, 1);
    EXPECT_EQ(sedan.Wheel().SuspensionTargetPosition(), 0);

    ZELK_WheelSlipParticles& smoke = *sedan.car.Particles()->wheelParticles[0].allWheelParticles[0];
    // Smoke is made before and after the change of colour, so a value kept from the first time
    // would show. The record takes red, but with an alpha of 0.35 and not the 1 of kRed.
    smoke.SetSmokeDensity(1);
    tuner.SetSmokeColor(kRed);
    smoke.SetSmokeDensity(1);
    EXPECT_EQ(data.wheelSmokeColor, Color(1, 0, 0, 0.35f));
    EXPECT_EQ(smoke.WheelParticles()->startColor.max, data.wheelSmokeColor) << "a tyre that has smoked before";
}

TEST(Suspension, IsAppliedToAVehicleThatWasPutAwayInItsFirstFrame) {
    struct PutAway : Component {
        void OnLateFrame() override {
            // Switches itself off first, so that it acts once. Otherwise it would put the vehicle
            // away again as soon as the test brings it back.
            SetEnabled(false);
            Host().SetActive(false);
        }
    };
    TestWorld world;
    // Stored before the vehicle exists, so the camber of 4 can come only from loading and not from
    // a setter.
    Preferences::SetText("Sedan", R"({"customizationData":{"initialized":true,"cambersFront":4}})");
    Customized sedan;
    sedan.car.Host().Add<PutAway>();
    world.Run(2);
    sedan.car.Host().SetActive(true);
    // A single frame has to be enough to catch up on what the first one could not finish.
    world.Run(1);
    EXPECT_EQ(sedan.Wheel().camber, 4);
}

TEST(Customizer, FitsWhatIsStoredAsSoonAsTheStoreCanBeRead) {
    const std::filesystem::path before = Files::DataFolder(), folder = before / "unread", file = folder / "preferences.json";
    std::filesystem::create_directories(file);  // as unreadable as one of another user
    // Declared before the world and the car, and so destroyed after them: the folder is still
    // there when the car removes its text, and it goes away even if a check fails.
    const Finally tidyUp{[&] {
        Files::SetDataFolder(before);
        std::filesystem::remove_all(folder);
    }};
    Files::SetDataFolder(folder);
    TestWorld world;
    Customized sedan;
    world.Run(2);
    // A change made while the store is unreadable; it must not keep the stored loadout from being
    // fitted later.
    sedan.customizer.PaintManager()->Paint(kRed);

    std::filesystem::remove(file);
    // The loadout is a text inside the JSON of the store, hence the escaped quotes.
    Files::WriteText(file, R"({"Sedan":"{\"engineLevel\":2}"})");
    world.Run(2);
    sedan.customizer.UpgradeManager()->UpgradeEngine();
    // The stored level 2 plus one click gives 3. Without reading the store again it would be 0 + 1
    // = 1.
    EXPECT_EQ(ZELK_CustomizationLoadout::FromJson(Preferences::Text("Sedan"))->engineLevel, 3);
}

TEST(Customizer, ABadLoadoutGivesACarThatDrives) {
    // Each text comes with the number of log lines that it has to cause. Suspension values far out
    // of range are expected to cause none.
    const std::pair<const char*, int> cases[] = {
        {R"({"paint":{"r":1,)", 1},
        {R"({"wheel":1e999})", 1},
        {R"({"wheel":12,"spoiler":2,"siren":-2,"decalIndexLeft":4,"decalIndexBack":99,"neonIndex":4,"engineLevel":6})", 6},
        {R"({"customizationData":{"initialized":true,"suspensionDistanceFront":1e30,"suspensionSpringForceRear":1e38,"cambersFront":-9e9,
             "suspensionDamperFront":1e20,"suspensionSpringForceFront":-1,"suspensionDamperRear":0,"suspensionTargetRear":-5}})",
         0}};
    for (const auto& [text, warnings] : cases) {
        SCOPED_TRACE(text);
        // A new world for each text empties the log, so the warnings can be counted from zero.
        TestWorld world;
        Preferences::SetText("Sedan", text);
        Customized sedan;
        sedan.ExpectToRestAndDrive(world, 20);
        // 240 Nm is the torque without upgrades, so the engine level of 6 must not count as any
        // gain.
        EXPECT_EQ(sedan.car.Engine()->maximumTorqueAsNM, 240);
        EXPECT_EQ(std::ssize(TestWorld::log), warnings);
    }
}

TEST(Customizer, SurvivesMutatedLoadouts) {
    TestWorld world;
    Customized sedan;
    world.Run(2);
    sedan.ChangeEverything();
    // The mutations start from a text that the customizer wrote itself, so most fields are filled
    // and worth damaging.
    const std::string good = Preferences::Text("Sedan");
    // The fixed seed makes each run try the same texts, so a failure can be repeated.
    std::mt19937 random(1);
    // Keeps the car rolling, so that bad values act on moving wheels. The same car goes through
    // all rounds and carries what earlier ones left.
    sedan.inputs->throttleInput = 0.2f;
    for (int left = Mutations(); left > 0; --left) {
        const std::string text = Mutated(good, random);
        Preferences::SetText("Sedan", text);
        // Load reads the text and Initialize fits it, in this order; the frame after them lets the
        // physics work with the result.
        sedan.customizer.Load();
        sedan.customizer.Initialize();
        world.Run(1);
        ASSERT_TRUE(Finite(sedan.Position()) && glm::length(sedan.car.Rigid()->Velocity()) < 100) << text;
        // Warnings are expected here and would only pile up. Exceptions have a count of their own,
        // which the check after the loop reads.
        TestWorld::log.clear();
    }
    EXPECT_EQ(TestWorld::exceptions, 0);
}

// Every wheel set and the ends of every slider. All of it takes long: by default each vehicle gets a share, ZELK_ALL_SETUPS=1 gives it all.
TEST(Customizer, EveryVehicleRestsAndDrivesWhateverIsFitted) {
    using Set = void (Tuner::*)(float);
    struct Slider {
        Set front, rear;
        float low, high;
        // If set, low and high are factors of this stock value and not values themselves: with a
        // stock force of 32000, 15 / 32 means 15000 and 90 / 32 means 90000.
        float ZELK_CustomizationData::*perStock = nullptr;
    };
    const Slider sliders[] = {{&Tuner::SetFrontCambers, &Tuner::SetRearCambers, -8, 8},
                              {&Tuner::SetFrontSuspensionsTargetPos, &Tuner::SetRearSuspensionsTargetPos, 0, 0.9f},
                              {&Tuner::SetFrontSuspensionsDistances, &Tuner::SetRearSuspensionsDistances, 0.05f, 0.4f},
                              {&Tuner::SetFrontSuspensionsSpringForce, &Tuner::SetRearSuspensionsSpringForce, 15 / 32.0f, 90 / 32.0f,
                               &ZELK_CustomizationData::suspensionSpringForceFront},
                              {&Tuner::SetFrontSuspensionsSpringDamper, &Tuner::SetRearSuspensionsSpringDamper, 10 / 28.0f, 80 / 28.0f,
                               &ZELK_CustomizationData::suspensionDamperFront}};
    // Three wheel sets and, for each of the five sliders, two ends on the front, the rear or both:
    // 3 + 6 * 5 = 33.
    constexpr int kSets = 3, kSetups = kSets + 6 * std::size(sliders);
    // Being set is enough: the value is not looked at, so 0 asks for all set-ups too.
    const bool all = std::getenv("ZELK_ALL_SETUPS");
    TestWorld world;
    // By default a vehicle starts at the set-up with its own number and goes on in steps of 12, as
    // vehicle 1 with 1, 13 and 25, so that neighbouring vehicles cover different ones.
    for (int vehicle = kSedan; vehicle < std::ssize(kVehicles); ++vehicle)
        for (int setup = all ? 0 : vehicle; setup < kSetups; setup += all ? 1 : 12) {
            SCOPED_TRACE("vehicle " + std::to_string(vehicle) + ", set-up " + std::to_string(setup));
            Customized fitted(static_cast<Vehicle>(vehicle));
            world.Run(25);
            if (setup < kSets) {
                // The set is looked up for the radius that the vehicle has already, so only the
                // kind of wheel changes.
                fitted.customizer.WheelManager()->UpdateWheel(catalog::WheelSetIndex(setup, fitted.Wheel().Radius()));
            } else {
                Tuner& tuner = *fitted.customizer.CustomizationManager();
                // Set-up 22 is number 19 after the wheel sets: 19 / 6 = 3 picks the spring force,
                // the even number its high end, and 19 % 6 / 2 = 0 the front alone.
                const Slider& slider = sliders[(setup - kSets) / 6];
                const float value =
                    (setup % 2 ? slider.low : slider.high) * (slider.perStock ? tuner.customizationDataDefault.*slider.perStock : 1);
                const int ends = (setup - kSets) % 6 / 2;  // front, rear, both
                if (ends != 1) (tuner.*slider.front)(value);
                if (ends != 0) (tuner.*slider.rear)(value);
            }
            fitted.ExpectToRestAndDrive(world, all ? 100 : 20);
        }
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST(Upgrades, MakeAVehicleQuickerUntilTheyAreDeleted) {
    TestWorld world;
    for (int vehicle = kSedan; vehicle <= (std::getenv("ZELK_ALL_SETUPS") ? kPolice : kSedan); ++vehicle) {
        enum { kStock, kUpgraded, kDeleted };
        float seconds[3];
        for (const int state : {kStock, kUpgraded, kDeleted}) {
            Customized car(static_cast<Vehicle>(vehicle));
            world.Run(25);
            auto& upgrades = *car.customizer.UpgradeManager();
            // The deleted state is upgraded fully as well, so that the deletion has something to
            // undo.
            for (int level = 0; state != kStock && level < 5; ++level) {
                upgrades.UpgradeEngine();
                upgrades.UpgradeSpeed();
            }
            if (state == kDeleted) car.customizer.Delete();
            world.Run(25);
            car.inputs->throttleInput = 1;
            // Seconds from the start to 100 km/h, up to RunUntil's limit of 60. If neither state
            // got there, both times would be equal and the comparison below would fail.
            seconds[state] = world.RunUntil([&] { return car.Speed() >= 100; });
        }
        // Goes into the test report and has no influence on the result.
        RecordProperty("vehicle" + std::to_string(vehicle),
                       std::to_string(seconds[kStock]) + " s, upgraded " + std::to_string(seconds[kUpgraded]));
        EXPECT_LT(seconds[kUpgraded], seconds[kStock]);
        // Times are multiples of 0.02 s, so 0.05 lets the two runs differ by two steps.
        EXPECT_NEAR(seconds[kDeleted], seconds[kStock], 0.05f);
    }
}

TEST(PreferenceArrays, KeepTheirStoredFormsAndReadThemBack) {
    using Arrays = ZELK_PreferenceArrays;
    TestWorld world;
    Arrays::SetIntArray("a", {});
    // Compared literally, here and below, because texts stored by users must stay readable:
    // reading back alone would not notice a changed format.
    EXPECT_EQ(Preferences::Text("a"), "AQ==");
    Arrays::SetIntArray("a", std::array{1, -2});
    EXPECT_EQ(Preferences::Text("a"), "AQEAAAD+////");
    EXPECT_EQ(Arrays::GetIntArray("a"), (std::vector{1, -2}));
    // The key holds integers. Asking for another type gives an empty array and a warning, not
    // reinterpreted numbers.
    EXPECT_TRUE(Arrays::GetFloatArray("a").empty());
    EXPECT_EQ(TestWorld::Logged("a is not a Float array"), 1);

    // Nine bits need a second byte, and the last one is set, so losing it would show.
    const std::vector<bool> bits{true, false, false, false, false, false, false, true, true};
    Arrays::SetBoolArray("a", bits);
    EXPECT_EQ(Preferences::Text("a"), "AgkAAACBAQ==");
    EXPECT_EQ(Arrays::GetBoolArray("a"), bits);

    Arrays::SetStringArray("a", std::vector<std::string>{"a", "bc"});
    EXPECT_EQ(Preferences::Text("a"), "AwEC|abc");
    // Characters of several bytes, an empty text and the very separator of the stored form: the
    // parts have to be told apart by their lengths.
    const std::vector<std::string> words{"😀é", "", "|"};
    Arrays::SetStringArray("a", words);
    // 256 characters are refused, and the refusal leaves what was stored before, as the next line
    // shows.
    EXPECT_FALSE(Arrays::SetStringArray("a", std::vector{std::string(256, 'x')}));
    EXPECT_EQ(Arrays::GetStringArray("a"), words);

    // The quaternion is constructed with w first but stored as x, y, z, w, which the colour reads
    // as 1, 2, 3, 4.
    Arrays::SetQuat("a", Quaternion(4, 1, 2, 3));
    EXPECT_EQ(Arrays::GetColor("a"), Color(1, 2, 3, 4));
    Arrays::SetVec2("a", {1, 2});
    // Two numbers are not enough for three. The result is zero and not the default of 7.
    EXPECT_EQ(Arrays::GetVec3("a", Vector3{7}), Vector3{0});
    // Needs more than 32 bits, so both halves and the sign have to survive.
    Arrays::SetLong("a", -5'000'000'000);
    EXPECT_EQ(Arrays::GetLong("a"), -5'000'000'000);
    // A key that does not exist gives the default value 3, repeated to the asked size of 2.
    EXPECT_EQ(Arrays::GetFloatArray("missing", 3, 2), (std::vector{3.0f, 3.0f}));
}

TEST(PreferenceArrays, RefuseDamagedData) {
    using Arrays = ZELK_PreferenceArrays;
    TestWorld world;
    for (const char* text : {"Av///38B", "Av////8B", "AgkAAAAB", "Ag!AAAAB", ""}) {  // counts of 2^31 - 1, -1 and 9 for one byte
        Preferences::SetText("a", text);
        EXPECT_TRUE(Arrays::GetBoolArray("a").empty()) << text;
    }
    // One world serves the whole loop, so each of the five texts has to have left its own warning.
    EXPECT_EQ(TestWorld::Logged("Corrupt preference file for a"), 5);

    std::mt19937 random(1);
    for (int left = Mutations(); left > 0; --left) {
        // The three stored forms take turns. They have no colon, so Mutated usually writes its
        // piece over the place it picked.
        const std::string text = Mutated(std::array{"AgkAAACBAQ==", "AwEC|abc", "AQEAAAD+////"}[left % 3], random);
        Preferences::SetText("a", text);
        // Each text is read as all three types, whatever it was. A byte holds at most eight
        // booleans, so no result may exceed what the text can carry, however large a count it
        // claims.
        EXPECT_LE(Arrays::GetBoolArray("a").size() + Arrays::GetStringArray("a").size() + Arrays::GetIntArray("a").size(), 8 * text.size());
        TestWorld::log.clear();
    }
}
