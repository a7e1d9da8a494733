// What the player sees while vehicles are made ready.
#include <numbers>

#include "challenges/demo/ZELK_Demo.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/render/Texture.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Element.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UIFonts.h"

using namespace engine;

namespace {

constexpr int kInterfaceLayer = 5, kOrder = 500;

// A ring that grows from nothing to full strength, once around.
std::shared_ptr<Texture> DrawSpinner() {
    constexpr int kSize = 128;
    // The middle lies between pixels 63 and 64. The ring has full strength from 51.5 to 60.5
    // pixels and fades over one pixel on either side.
    constexpr float kMiddle = 63.5f, kInner = 50.5f, kOuter = 61.5f;  // pixels
    std::vector<Color> pixels;
    for (int row = 0; row < kSize; ++row)
        for (int column = 0; column < kSize; ++column) {
            const Vector2 at = Vector2(column, row) - kMiddle;
            // The angle from -pi to pi becomes 0 to 1: 0.5 along +x, 0.75 along +y. The jump from
            // 1 to 0 lies along -x.
            const float r = glm::length(at), around = 0.5f + std::atan2(at.y, at.x) / (2 * std::numbers::pi_v<float>);
            // White everywhere, with the strength in alpha, cut down to steps of 1/255: a strength
            // of 0.5 gives 127/255.
            pixels.emplace_back(1, 1, 1, std::trunc(255 * Clamp01(kOuter - r) * Clamp01(r - kInner) * around) / 255);
        }
    return Texture::FromPixels(kSize, kSize, pixels, Texture::Wrap::Clamp);
}

SceneObject& AddPart(SceneObject& overlay, std::string name, Vector2 size, float y) {
    SceneObject& part = overlay.AddChild(std::move(name));
    part.layer = kInterfaceLayer;
    auto& element = part.Add<Element>();
    element.sizeDelta = size;
    element.position.y = y;
    return part;
}

Text& Inscribe(SceneObject& part, std::string_view words, float size, Color color) {
    auto& text = part.Add<Text>();
    text.style = {.font = ZELK_UIFonts::TextFont(), .size = size, .align = {0.5f, 0.5f}};
    text.color = color;
    text.Set(words);
    return text;
}

}

void ZELK_Demo::ShowOverlay() {
    // Built at the first use and then kept, so the main label's text is read only once.
    if (!loadingOverlay) BuildOverlay();
    loadingOverlay->SetActive(true);
}

void ZELK_Demo::BuildOverlay() {
    SceneObject& overlay = World::Create("ZELK_SpawnLoadingOverlay");
    loadingOverlay = &overlay;
    // Kept hidden while its parts are added; ShowOverlay switches it on when it is complete.
    overlay.SetActive(false);
    overlay.layer = kInterfaceLayer;
    auto& canvas = overlay.Add<Canvas>();
    canvas.order = kOrder;
    canvas.reference = {1920, 1080};

    SceneObject& dim = AddPart(overlay, "Dim", {}, 0);
    dim.Get<Element>()->Fill();
    dim.Add<Image>().color = {0.1f, 0.1f, 0.1f, 0.8f};

    loadingSpinner = &AddPart(overlay, "Spinner", {72, 72}, 52);
    auto& spinner = loadingSpinner->Add<Image>();
    spinner.texture = DrawSpinner();
    spinner.color = {1, 0.478f, 0, 1};
    spinner.catchesPointer = false;

    Inscribe(AddPart(overlay, "Label", {800, 50}, -18), loadingIndicatorTextString, 34, {0.92f, 0.92f, 0.95f, 1}).style.bold = true;
    // Made even with an empty text if the pool is to be warmed up, because PreWarm writes its
    // count here.
    if (!loadingIndicatorSubText.empty() || (useVehiclePool && preWarmVehiclesOnStart))
        loadingSubLabel = &Inscribe(AddPart(overlay, "SubLabel", {800, 30}, -52), loadingIndicatorSubText, 18, {0.62f, 0.64f, 0.7f, 1});
}

void ZELK_Demo::OnFrame() {
    constexpr float kSpin = -270;  // degrees/s
    // Unscaled time keeps the ring turning while the game is paused. A full turn takes 1.33 s,
    // which is 4.5 degrees a frame at 60 frames/s.
    if (widgets::Seen(loadingSpinner))
        loadingSpinner->SetLocalRotation(loadingSpinner->LocalRotation() * TurnAbout(kForward, kSpin * Time::UnscaledDelta()));
}
