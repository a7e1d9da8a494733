/*
 * Operates the replay panel as a player would and checks the replay director, the HUD and the
 * saved clips behind it. ReplayScreen adds the director and the panel to a driving screen, and
 * TestUser acts through one device at a time. A test first drives for a while, since a replay
 * needs recorded frames, then starts the replay, works the panel, and lets some frames pass where
 * labels or fading need them. Where a TestScreen sets the size, it is created before the
 * ReplayScreen laid out on it.
 */
#include <filesystem>
#include <fstream>

#include "camera/ZELK_Camera.h"
#include "engine/ui/Button.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Text.h"
#include "replay/ZELK_ReplayCapture.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "replay/panel/ZELK_UI_ReplaySurfaces.h"
#include "tests/support/LayoutCheck.h"
#include "tests/ui/DrivingScreen.h"
#include "ui/ZELK_UI_PhotoMode.h"
#include "ui/hud/ZELK_UI_Informer.h"

using namespace engine;
using Means = TestUser::Means;
using Panel = ZELK_UI_ReplayPanel;
using Shot = Panel::Shot;

namespace {

struct ReplayScreen : DrivingScreen {
    ZELK_ReplayDirector& director = Find<ZELK_ReplayDirector>();
    Panel& panel = Find<Panel>();

    const Panel::Controls& Controls() const { return panel.IsMobileLayout() ? panel.mobile : panel.desktop; }
    bool HudShown() const { return dashboard.hudRoots[0]->Active(); }

    // Six seconds, with hard knocks at about 2, 2.1 and 5.
    void OpenWithImpacts() {
        // Two knocks 0.1 s apart share one marker while the third has its own, so three events
        // give two markers.
        for (const float seconds : {2.0f, 0.1f, 2.9f}) {
            world.RunSeconds(seconds);
            director.Buffer()->AddEvent({.frame = director.Buffer()->NewestFrame(), .localImpulse = {0, 0, 600}});
        }
        world.RunSeconds(1);
        // A failed ASSERT leaves this function but not the test that called it.
        ASSERT_EQ(director.StartReplay(), ZELK_ReplayStartResult::Started);
        world.Run(15);
    }
};

// Area is in the element's own coordinates, and pointers need screen coordinates.
Vector2 MiddleOf(const Component& widget) {
    const Element& element = *widget.Host().Get<Element>();
    const Rectangle area = element.Area();
    return element.ToScreen({area.x + area.width / 2, area.y + area.height / 2});
}

void Open(TestUser& user) {
    if (user.means == Means::Keys) user.Tap("p");
    else if (user.means == Means::Gamepad) user.Tap("buttonWest");
    else user.Press("Instant Replay");
    user.Wait(2);
}

// The panel reads its keys itself, so a user cannot find them on its buttons.
void Press(TestUser& user, std::string_view button, std::string_view key) {
    if (user.means == Means::Keys) user.Tap(key);
    else user.Press(button);
    user.Wait(1);
}

void HoldRewind(TestUser& user, const ReplayScreen& screen, bool held) {
    if (user.means == Means::Keys) user.Hold("leftArrow", held);
    else if (user.means == Means::Gamepad) user.Hold("leftTrigger", held);
    else user.Point(MiddleOf(*screen.Controls().rewindButton), held);
}

}

TEST(ReplayPanel, IsOperatedByEachDeviceAlone) {
    for (const Means means : {Means::Mouse, Means::Keys, Means::Gamepad, Means::Touch}) {
        SCOPED_TRACE(static_cast<int>(means));
        const TestScreen size(means == Means::Touch ? TestScreen::kPhone : TestScreen::kDesktop);
        ReplayScreen screen;
        ZELK_ReplayDirector& director = screen.director;
        TestUser user = screen.User(means);

        // Opening at once must be refused with a message, as next to nothing has been recorded
        // yet.
        Open(user);
        const Text& informer = *screen.Find<ZELK_UI_Informer>().informerText;
        EXPECT_TRUE(informer.ActiveAndEnabled() && informer.Value() == "Less than 1 second has been recorded.");

        screen.world.RunSeconds(3);
        Open(user);
        ASSERT_TRUE(screen.panel.IsShown() && director.IsPaused());
        EXPECT_FALSE(screen.HudShown() || screen.dashboard.mobileControllers->Active());

        HoldRewind(user, screen, true);
        // A wait of 100 frames at 0.02 s rewinds by 2 s, and letting go leaves the replay paused.
        user.Wait(100);
        HoldRewind(user, screen, false);
        EXPECT_NEAR(director.TimelineLength() - director.TimelinePosition(), 2, 0.1f);
        EXPECT_FALSE(director.IsStepping());

        Press(user, "Speed", "rightBracket");
        EXPECT_EQ(screen.Controls().speedLabel->Value(), "2x");
        Press(user, "Play", "space");
        EXPECT_TRUE(director.IsStepping() && screen.Controls().pauseIcon->Active());
        Press(user, "Play", "space");

        if (means == Means::Touch) user.Press("Shots");
        // The else belongs to this check alone: a touch user opens Shots and then presses Orbit
        // too. The gamepad user reaches the same shot by stepping three times.
        if (means == Means::Gamepad)
            for (int i = 0; i < 3; ++i) user.Press("Next Shot");
        else user.Press("Orbit");
        EXPECT_EQ(screen.Controls().tagLabel->Value(), "REPLAY | ORBIT");

        const std::size_t clips = ZELK_ReplayClipIO::List().size();
        user.Press("Save");
        EXPECT_EQ(screen.Controls().tagLabel->Value(), "Saved");
        EXPECT_EQ(ZELK_ReplayClipIO::List().size(), clips + 1);

        Press(user, "Resume", "enter");
        EXPECT_EQ(director.ResumesUsed(), 1);
        user.Wait(15);
        // Only 15 frames have been driven since the resume, less than the second a replay needs,
        // so it must still have what was recorded before.
        Open(user);
        ASSERT_TRUE(director.IsReplaying());
        Press(user, "Exit", "escape");
        user.Wait(15);
        // With keys, Exit is Escape: the press has to close the replay without opening the menu as
        // well.
        EXPECT_FALSE(director.IsReplaying() || screen.panel.panelRoot->Active() || screen.dashboard.IsMenuOpen());
        EXPECT_TRUE(screen.HudShown());
        EXPECT_EQ(screen.dashboard.mobileControllers->Active(), means == Means::Touch);
        EXPECT_EQ(TestWorld::log, std::vector<std::string>());
    }
}

TEST(ReplayPanel, TheRightArrowSkipsAheadAndEscapeDiscardsNothing) {
    ReplayScreen screen;
    TestUser user = screen.User(Means::Keys);
    screen.world.RunSeconds(8);
    Open(user);
    screen.director.Seek(1);
    // The arrow skips 5 s, from 1 to 6, which the 8 s recorded leave room for.
    user.Tap("rightArrow");
    EXPECT_NEAR(screen.director.TimelinePosition(), 6, 0.05f);
    user.Tap("escape");
    EXPECT_FALSE(screen.director.IsReplaying());
    EXPECT_EQ(screen.director.ResumesUsed(), 0);
}

TEST(ReplayPanel, FitsEveryScreenAndTellsWhyASaveFailed) {
    for (const TestScreen::Size& size : TestScreen::kLandscape) {
        const TestScreen testScreen(size);
        ReplayScreen screen;
        screen.director.maxResumes = 2;
        screen.world.RunSeconds(2);
        screen.director.StartReplay();

        std::filesystem::remove_all(ZELK_ReplayClipIO::Folder());
        // A plain file in the place of the folder makes the save fail. It is removed again so that
        // later saves find the path free.
        std::ofstream(ZELK_ReplayClipIO::Folder()) << "in the folder's place";
        screen.panel.SaveReplay();
        std::filesystem::remove(ZELK_ReplayClipIO::Folder());
        // The popup is opened before the layout check, so its contents are measured too.
        screen.panel.ToggleShotPopup();
        screen.world.Run(15);

        EXPECT_EQ(TestWorld::Logged("the replay clip was not saved"), 1);
        EXPECT_TRUE(screen.Controls().tagLabel->Value().ends_with("..."));
        EXPECT_EQ(screen.Controls().resumeLabel->Value(), "RESUME (2)");
        EXPECT_EQ(LayoutFaults(), "") << size.name;
    }
}

TEST(ReplayPanel, MarkersSeekWhenTappedAndScrubWhenDragged) {
    const TestScreen size(TestScreen::kPhone);
    ReplayScreen screen;
    screen.OpenWithImpacts();
    ZELK_ReplayDirector& director = screen.director;
    TestUser finger = screen.User(Means::Touch);
    ASSERT_EQ(screen.panel.ActiveImpactMarkerCount(), 2);
    EXPECT_EQ(screen.panel.ActiveImpactMarker(0)->Host().FindBelow<Text>()->Value(), "2");

    finger.Press("ImpactMarker 1");
    // Marker 1 is the third impact, as the first marker holds two. A tap lands 1.5 s ahead of it,
    // at about 3.5 s, whereas the drag below ends on the impact itself.
    EXPECT_NEAR(director.TimelinePosition(), director.ImpactTime(2) - 1.5f, 0.02f);

    // Playing before the drag shows that scrubbing pauses the replay and that letting go resumes
    // it.
    director.SetPaused(false);
    const Vector2 from = MiddleOf(*screen.panel.ActiveImpactMarker(1)), to = MiddleOf(*screen.panel.ActiveImpactMarker(0));
    for (const float share : {0.0f, 0.5f, 1.0f}) finger.Point(Mix(from, to, share), true);
    EXPECT_TRUE(director.IsPaused());
    finger.Point(to, false);
    EXPECT_FALSE(director.IsPaused());
    EXPECT_NEAR(director.TimelinePosition(), director.ImpactTime(0), 0.05f);
}

TEST(ReplayPanel, FadesWhenLeftAloneAndTheFirstTapOnlyBringsItBack) {
    const TestScreen size(TestScreen::kPhone);
    ReplayScreen screen;
    screen.OpenWithImpacts();
    screen.director.autoHideSeconds = 0.5f;
    screen.world.Run(50);
    EXPECT_EQ(screen.panel.Visibility(), 1);  // while paused

    // From the start there are about 6 s to play, so the 50 frames that follow do not reach the
    // end.
    screen.director.Seek(0);
    screen.director.SetPaused(false);
    screen.world.Run(50);
    EXPECT_EQ(screen.panel.canvasGroup->alpha, 0);

    TestUser finger = screen.User(Means::Touch);
    // The tap is on Exit, yet the replay goes on: the faded panel takes it as a wake-up and not as
    // a press.
    for (const bool pressed : {true, false}) finger.Point(MiddleOf(*screen.Controls().exitButton), pressed);
    EXPECT_TRUE(screen.director.IsReplaying());
    EXPECT_EQ(screen.panel.canvasGroup->alpha, 1);
}

TEST(ReplayPanel, TwoFingersZoomTheOrbitAndAThirdReplacesALostOne) {
    ReplayScreen screen;
    screen.OpenWithImpacts();
    screen.director.SelectShot(Shot::Orbit);
    const float distance = screen.director.CameraDirector()->DebugOrbitAppliedDistance();

    auto& surface = screen.Find<ZELK_UI_ReplayDragSurface>();
    PointerEvent first{.id = 0, .position = {500, 500}}, second{.id = 1, .position = {700, 500}}, third{.id = 2};
    surface.OnPointerDown(first);
    surface.OnPointerDown(second);
    // The fingers move from 200 to 300 pixels apart, and spreading them brings the camera nearer,
    // by 0.15 here.
    for (int i = 0; i < 4; ++i) second.position.x += 25, surface.OnDrag(second);
    screen.world.Run(1);
    EXPECT_NEAR(screen.director.CameraDirector()->DebugOrbitAppliedDistance(), distance - 0.15f, 1e-4f);

    surface.OnPointerDown(third);  // the canvas knows neither of the others
    // A pinchDistance of -1 means that no pinch is being measured.
    EXPECT_TRUE(surface.hasA && surface.pointerA == 2 && !surface.hasB && surface.pinchDistance == -1);
}

TEST(ReplayPanel, IsReachedFromTheSettingsAndGivesTheHudBackFromPhotoMode) {
    ReplayScreen screen;
    TestUser user = screen.User(Means::Gamepad);
    screen.world.RunSeconds(2);
    user.Press("Options");
    user.Choose("Slow Motion", 1);
    EXPECT_EQ(screen.director.crashSlowMoScale, 0.25f);
    user.Press("Replay");
    ASSERT_TRUE(screen.panel.IsShown() && !screen.dashboard.IsMenuOpen());

    screen.Find<ZELK_UI_PhotoMode>().TogglePhotoMode();
    user.Wait(2);
    EXPECT_EQ(screen.panel.canvasGroup->alpha, 0);
    // The replay ends while photo mode is still on; the HUD must come back all the same.
    screen.director.StopReplay();
    user.Wait(3);
    EXPECT_TRUE(screen.HudShown());
}
