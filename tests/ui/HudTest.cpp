/*
 * Tests the HUD against a whole car and scene: a test sets fields on the car or calls a widget,
 * lets time pass, and reads back texts, colours and active flags. Where OnLateFrame is called
 * directly, the dashboard updates without a frame of the world, so values just written to the car
 * are what it shows. The graph test at the end needs no car and builds a bare canvas in its own
 * world.
 */
#include "damage/ZELK_Damage.h"
#include "effects/rig/ZELK_SeatedDriver.h"
#include "engine/core/Allocations.h"
#include "engine/math/Curve.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Texture.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Image.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Text.h"
#include "tests/ui/DrivingScreen.h"
#include "ui/hud/ZELK_SportyDamageUI.h"
#include "ui/hud/ZELK_UI_DashboardSlider.h"
#include "ui/hud/ZELK_UI_DriverCamera.h"
#include "ui/hud/ZELK_UI_Informer.h"
#include "ui/hud/ZELK_UI_ThemeApplier.h"
#include "ui/telemetry/ZELK_Telemetry.h"
#include "ui/telemetry/ZELK_UIGraph.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Style = ZELK_UI_ModernDashboard::GaugeStyle;

struct Hud : testing::Test, DrivingScreen {};

TEST_F(Hud, TheScaleFitsTheEngine) {
    struct Case {
        float redLine;
        int divisions;
        const char* lastLabel;
    };
    // Labels count thousands, and there is one more of them than divisions because both ends have
    // one. A red line of 7500 is rounded up to 8; 60000 gets 12 divisions, thus steps of 5, and
    // 900 gets 4, thus quarters. A red line of 0 takes the same scale as 7500.
    for (const Case& expected : {Case{7500, 8, "8"}, {60000, 12, "60"}, {900, 4, "1"}, {3000, 6, "3"}, {0, 8, "8"}}) {
        car.maxEngineRPM = expected.redLine;
        dashboard.OnLateFrame();
        std::vector<Text*> labels;
        dashboard.gaugeStyleRoots[0]->Each<Text>([&](Text& label) { labels.push_back(&label); });
        ASSERT_EQ(std::ssize(labels), expected.divisions + 1) << expected.redLine;
        EXPECT_EQ(labels.back()->Value(), expected.lastLabel);
        const Vector2 place = labels.back()->Host().Get<Element>()->position;
        EXPECT_NEAR(glm::degrees(std::atan2(place.y, place.x)), -30, 0.01f);
    }
    // The last case left the red line at 0, whose scale ends at 8000, so 9000 must stop at the
    // end. The fill stops at 5/6 of a circle, 300 degrees. A needle at 240 has turned by -120,
    // which takes one that points up at 90 to the -30 of the last label.
    car.engineRPM = 9000;
    dashboard.OnLateFrame();
    EXPECT_FLOAT_EQ(dashboard.rpmFill->amount, 5.0f / 6);
    EXPECT_NEAR(ToEuler(dashboard.needlePivot->Host().LocalRotation()).z, 240, 0.01f);
}

TEST_F(Hud, TellsSpeedAndGearWithoutAllocating) {
    car.speed = -100;
    car.direction = -1;
    dashboard.OnLateFrame();
    EXPECT_EQ(dashboard.speedText->Value() + dashboard.speedUnitText->Value() + dashboard.gearText->Value(), "100KM/HR");

    car.direction = 1;
    car.NGearNow = false;
    car.currentGear = 0;
    dashboard.ZELKSettings().useMPH = true;
    // The count is taken after the setting changes and compared before the strings are joined,
    // because joining them may allocate too. 100 km/h is 62.1 mph, shown as 62, and gear index 0
    // going forward reads D1.
    const std::int64_t before = Allocations::ThisThread();
    dashboard.OnLateFrame();
    EXPECT_EQ(Allocations::ThisThread(), before);
    EXPECT_EQ(dashboard.speedText->Value() + dashboard.speedUnitText->Value() + dashboard.gearText->Value(), "62MPHD1");

    dashboard.ZELK_UIManager::OnLateFrame();
    EXPECT_EQ(dashboard.gearText->Value(), "1");
}

TEST_F(Hud, AMissingStyleFallsBackAndAStyleChosenInAMenuWaitsForIt) {
    dashboard.hudRoots = {dashboard.legacyClusterRoot, dashboard.telemetryRoot};
    dashboard.ToggleSettings();
    world.Run(1);
    // The number 99 ends up on telemetryRoot, which style 4 shows too. While the menu is open both
    // roots stay off; the choice takes effect after the second toggle.
    dashboard.SetGaugeStyle(99);
    EXPECT_FALSE(dashboard.legacyClusterRoot->Active() || dashboard.telemetryRoot->Active());
    dashboard.ToggleSettings();
    world.Run(15);
    EXPECT_TRUE(dashboard.telemetryRoot->Active() && !dashboard.legacyClusterRoot->Active());

    // Without these two roots style 4 has nothing to show, so Analog is used and its number 1 is
    // stored, not the requested 4.
    dashboard.telemetryRoot = dashboard.gaugeStyleRoots[0] = nullptr;
    dashboard.SetGaugeStyle(4);
    EXPECT_EQ(dashboard.gaugeStyle, Style::Analog);
    EXPECT_EQ(Preferences::Int("ZELK_ModernGaugeStyle"), 1);
}

TEST_F(Hud, TheLeverShowsTheGearThatTheCarHas) {
    using Selector = ZELK_Gearbox::SemiAutomaticDNRPGear;
    ZELK_Gearbox& gearbox = *car.Gearbox();
    gearbox.transmissionType = ZELK_Gearbox::TransmissionType::Automatic_DNRP;
    Slider& lever = *Find<ZELK_UI_DashboardSlider>().Host().Get<Slider>();
    // The held round has to come first, as it expects the selector still at D. There the lever
    // springs back from 2 to 0; in the second round it stays at 2, which is R in the order D, N,
    // R, P.
    for (const bool held : {true, false}) {  // as at a bus stop
        car.canControl = !held;
        world.Run(2);
        lever.Set(2);
        world.Run(2);
        EXPECT_EQ(gearbox.automaticGearSelector, held ? Selector::D : Selector::R);
        EXPECT_EQ(lever.Value(), held ? 0 : 2);
    }
}

TEST_F(Hud, AThemeComesOffAgain) {
    auto& themes = Find<ZELK_UI_ThemeApplier>();
    const auto plain = dashboard.rpmFill->texture;
    const Color plainGear = dashboard.gearText->color;
    for (const int theme : {1, 7}) {
        themes.SetTheme(theme);
        world.Run(1);
        EXPECT_NE(dashboard.rpmFill->texture, plain);
        EXPECT_NE(dashboard.gearText->color, plainGear);
    }
    // SetTheme(7) gave a theme, but a stored 7 read on enabling gives none, so the texture and
    // colour from before the first theme must return.
    Preferences::SetInt("ZELK_ModernUITheme", 7);
    themes.OnEnable();
    world.Run(1);
    EXPECT_EQ(dashboard.rpmFill->texture, plain);
    EXPECT_EQ(dashboard.gearText->color, plainGear);
}

TEST_F(Hud, ANewMessageStaysItsFullTime) {
    const auto& informer = Find<ZELK_UI_Informer>();
    ZELK_Events::Event_OnZELKUIInformer("First");
    world.RunSeconds(0.5f);
    ZELK_Events::Event_OnZELKUIInformer("Second");
    EXPECT_EQ(informer.informerText->Value(), "Second");
    // The wait counts from the second message. Had the first one's timer gone on, about 2.5
    // seconds would be left instead of 3.
    EXPECT_NEAR(world.RunUntil([&] { return !informer.cGroup->Host().Active(); }), 3, 0.05f);
}

TEST_F(Hud, DamageShowsForAWhileAndAFlatTyreUntilItIsMended) {
    const auto& display = Find<ZELK_SportyDamageUI>();
    world.RunSeconds(1);
    EXPECT_EQ(display.canvasGroup->alpha, 0);
    car.Damage()->zoneHealth[0] = 50;
    world.RunSeconds(1);
    EXPECT_EQ(display.canvasGroup->alpha, 1);
    EXPECT_LT(glm::length(display.frontZoneGlow->color - Color(1, 0.92f, 0.016f, 0.5f)), 0.01f);
    // One second has already passed since the damage, so the display goes about 5.33 seconds after
    // it. The 6 seconds run after the tyre is deflated are longer than that, which shows that the
    // flat tyre keeps it up.
    EXPECT_NEAR(world.RunUntil([&] { return display.canvasGroup->alpha == 0; }), 4.33f, 0.1f);

    for (int i = 0; i < 4; ++i) {  // each sign stands where its wheel is
        const Vector3 wheel = car.Host().PointToLocal(car.AllWheelColliders()[i]->Host().Position());
        EXPECT_EQ(glm::sign(display.wheelFlatIcons[i]->Host().Get<Element>()->position), glm::sign(Vector2(wheel.x, wheel.z)));
    }
    car.AllWheelColliders()[1]->Deflate();
    world.RunSeconds(6);
    EXPECT_EQ(display.canvasGroup->alpha, 1);
    EXPECT_TRUE(display.wheelFlatIcons[1]->Host().Active() && !display.wheelFlatIcons[0]->Host().Active());
}

TEST_F(Hud, TheDriversPictureIsDrawnAtItsRateAndGoesWithTheDriver) {
    auto& picture = Find<ZELK_UI_DriverCamera>();
    car.Host().Each<ZELK_SeatedDriver>([](ZELK_SeatedDriver& own) { own.SetEnabled(false); });
    EXPECT_FALSE(picture.Open());

    SceneObject& seat = car.Host().AddChild("Seat");
    seat.Add<ZELK_SeatedDriver>();
    seat.Add<MeshVisual>();
    picture.textureWidth = 2000;
    picture.refreshRate = 3;
    ASSERT_TRUE(picture.Open());
    // The two requests are not taken literally: 576 is the height for a width of 1024 at 16:9,
    // where 2000 would need 1125, and one second brings 5 captures although the rate asked for is
    // 3.
    EXPECT_EQ(picture.Texture()->Height(), 576);
    world.RunSeconds(1);
    EXPECT_EQ(picture.captureCount, 5);

    seat.SetActive(false);
    world.RunSeconds(0.6f);
    EXPECT_FALSE(picture.IsOpen() || picture.panelRoot->Active() || picture.toggleButton->interactable);
}

TEST_F(Hud, TelemetryWritesItsLinesAndFeedsItsGraph) {
    const SceneObject& panel = World::Instantiate(*dashboard.ZELKSettings().ZELKTelemetry);
    world.Run(20);
    const ZELK_Telemetry& telemetry = *panel.Get<ZELK_Telemetry>();
    EXPECT_EQ(telemetry.wheelInfos[3].GroundHit_Wheel->Value(), "Hit: Ground");
    EXPECT_EQ(telemetry.throttle_P->Value(), "Player Throttle: 0.00");
    // The throttle stays at 0.00, so a panel that merely compared the new value with its last one
    // would leave the scribble standing.
    telemetry.throttle_P->Set("scribbled");
    world.Run(1);
    EXPECT_EQ(telemetry.throttle_P->Value(), "Player Throttle: 0.00");
    EXPECT_GE(panel.FindBelow<ZELK_UIGraph>()->series[0].count, 20);
}

TEST(Graph, KeepsTheLastSamplesAndDrawsBuffersOfAnyLength) {
    TestWorld world;
    SceneObject& canvas = World::Create("Canvas");
    canvas.Add<Canvas>();
    auto& graph = Element::On(canvas.AddChild("Graph")).Host().Add<ZELK_UIGraph>();
    graph.series.resize(2);
    graph.maxSamples = 11;
    // Sixteen samples go into room for 11, so -5 to -1 drop out and the oldest is 0. The range 0
    // to 10 is widened by a twentieth of its span at both ends, to -0.5 and 10.5.
    for (int i = -5; i <= 10; ++i) graph.PushSample(0, static_cast<float>(i));
    EXPECT_EQ(graph.series[0][0], 0);
    EXPECT_EQ(graph.Range(), Vector2(-0.5f, 10.5f));

    graph.SetStaticCurve(1, Curve::Line(0, 3, 1, 3), 0, 1, 64);
    graph.autoRange = false;
    graph.fixedRange = {1, 1};
    world.Run(1);  // the first series still has its short buffer
    EXPECT_EQ(graph.series[0][10], 10);
    // The 64-sample curve left the 11 old samples readable, but the next push starts series 0
    // again with a count of 1.
    graph.PushSample(0, 3);
    EXPECT_EQ(graph.series[0].count, 1);
}
