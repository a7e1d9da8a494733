/*
 * Offers the modules in a menu, loads the scene of the chosen one and leads back again, all from
 * one object that is kept across scenes. SelectModule sets selectedIndex, PlaySelected and
 * ReturnToMenu hand a path to LoadScene, and WaitForScene holds the loading panel until the load
 * is done. ShowCurrentScene then picks the menu or the game panel by the path of the active scene.
 * While isLoading is set, selecting and loading are blocked.
 */
#include "challenges/hub/WendmoorDemoHub.h"

#include <algorithm>

#include "engine/audio/Audio.h"
#include "engine/core/Log.h"
#include "engine/core/Scenes.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "engine/render/Texture.h"
#include "engine/ui/Button.h"
#include "engine/ui/CanvasInput.h"
#include "ui/Widgets.h"

using namespace engine;

namespace QuorvanGames::Wendmoor {

bool WendmoorDemoHub::IsAtMenu() const { return Scenes::ActivePath() == menuScenePath; }

void WendmoorDemoHub::OnCreate() {
    // The first hub stays. A later one, such as a copy in a menu scene that is loaded again, goes
    // before it has wired anything.
    if (instance && instance != this) {
        Host().SetActive(false);
        return World::Destroy(&Host());
    }
    if (!IsComplete()) {
        Log::Error(
            "Demo Hub is incomplete. Assign the empty fields on the Wendmoor Demo Hub component, or import the Wendmoor package again.");
        return SetEnabled(false);
    }
    // Set after the check, so that an incomplete hub does not take the place of a complete one.
    instance = this;
    World::KeepAcrossScenes(Host());
    WireButtons();
    ConfigureMenuNavigation();
    Scenes::changed.Add(*this, &WendmoorDemoHub::OnSceneLoaded);
    loadingPanel->SetActive(false);
    // Fills the preview even when the program starts in another scene, where ShowCurrentScene
    // selects no module.
    SelectModule(0);
    ShowCurrentScene();
}

void WendmoorDemoHub::OnDestroy() {
    // A surplus or incomplete hub was not subscribed, and must leave the instance of the working
    // one alone.
    if (instance != this) return;
    Scenes::changed.Remove(*this, &WendmoorDemoHub::OnSceneLoaded);
    ResetInstance();
}

// The cards are counted but not tested one by one, so code that goes through moduleButtons has to
// expect null.
bool WendmoorDemoHub::IsComplete() const {
    return !modules.empty() && moduleButtons.size() == modules.size() && !menuScenePath.empty() && menuPanel && gamePanel && loadingPanel &&
           previewImage && previewTitle && previewDescription && previewControls && gameTitle && loadingLabel && statusLabel &&
           gameStatusLabel && playButton && homeButton;
}

void WendmoorDemoHub::WireButtons() {
    // Each handler holds its own copy of i, as the loop variable is gone by the time of a click.
    for (int i = 0; i < std::ssize(moduleButtons); ++i)
        if (moduleButtons[i]) moduleButtons[i]->clicked.Add(*this, [this, i] { SelectModule(i); });
    playButton->clicked.Add(*this, &WendmoorDemoHub::PlaySelected);
    homeButton->clicked.Add(*this, &WendmoorDemoHub::ReturnToMenu);
}

// Every way out of the grid leads to Play.
void WendmoorDemoHub::ConfigureMenuNavigation() {
    const int count = static_cast<int>(moduleButtons.size());
    // The flag keeps a step within its row or column, and the index catches the gap after an
    // unfinished last row. With 5 cards in rows of 3, card 4 has card 3 on its left and card 1
    // above; right and down would be 5 and 7, so both lead to Play.
    const auto cardOrPlay = [&](bool inGrid, int index) { return inGrid && index < count ? moduleButtons[index].get() : playButton.get(); };
    for (int i = 0; i < count; ++i) {
        Button* const card = moduleButtons[i].get();
        if (!card) continue;
        const int column = i % cardsPerRow;
        card->navigation = Control::Navigation::Explicit;
        card->left = cardOrPlay(column > 0, i - 1);
        card->right = cardOrPlay(column < cardsPerRow - 1, i + 1);
        card->up = cardOrPlay(i >= cardsPerRow, i - cardsPerRow);
        card->down = cardOrPlay(true, i + cardsPerRow);
    }
    playButton->navigation = Control::Navigation::Explicit;
    playButton->up = moduleButtons.back().get();
    playButton->down = moduleButtons.front().get();
    playButton->left = playButton->right = nullptr;
}

void WendmoorDemoHub::SelectModule(int index) {
    if (isLoading || index < 0 || index >= std::ssize(modules)) return;
    selectedIndex = index;
    const Module& module = modules[index];
    previewTitle->Set(Upper(module.Title));
    previewTitle->color = selectedCardColor;
    previewDescription->Set(module.Description);
    previewControls->Set(module.Controls);
    previewImage->texture = module.Thumbnail;
    previewImage->region = PreviewCrop(module.Thumbnail.get());
    statusLabel->Set("");
    // A module without a scene can be looked at but not started.
    playButton->interactable = !module.ScenePath.empty();
    PaintCards();
}

void WendmoorDemoHub::PaintCards() {
    for (int i = 0; i < std::ssize(moduleButtons); ++i) {
        const Button* const card = moduleButtons[i].get();
        if (!card) continue;
        const bool selected = i == selectedIndex;
        widgets::Paint(card->target, selected ? selectedCardColor : normalCardColor);
        const SceneObject* const title = card->Host().FindChild("Title");
        if (Text* label = title ? title->Get<Text>() : nullptr) label->color = selected ? selectedCardColor : normalTitleColor;
    }
}

// Cuts the largest centred 16:9 piece out of the picture, in fractions of its size, so that it is
// not stretched. A square one keeps its width and 0.5625 of its height, starting at 0.21875.
// Without a texture, or with a height of 0, the full region is returned and the division avoided.
Rectangle WendmoorDemoHub::PreviewCrop(const Texture* texture) {
    constexpr float kAspect = 16.0f / 9;
    if (!texture || texture->Height() == 0) return {0, 0, 1, 1};
    const float aspect = static_cast<float>(texture->Width()) / static_cast<float>(texture->Height());
    if (aspect > kAspect) return {(1 - kAspect / aspect) / 2, 0, kAspect / aspect, 1};
    return {0, (1 - aspect / kAspect) / 2, 1, aspect / kAspect};
}

void WendmoorDemoHub::PlaySelected() {
    if (isLoading || !IsAtMenu() || selectedIndex >= std::ssize(modules)) return;
    LoadScene(modules[selectedIndex].ScenePath, modules[selectedIndex].Title);
}

void WendmoorDemoHub::ReturnToMenu() {
    if (!isLoading && !IsAtMenu()) LoadScene(menuScenePath, "Main Menu");
}

void WendmoorDemoHub::LoadScene(const std::string& path, const std::string& title) {
    // Refused before isLoading is set, so the hub stays usable after a bad path.
    if (path.empty() || !Scenes::Has(path))
        return ShowLoadError(
            "Scene unavailable. Select Tools > Quorvan Games > Wendmoor > Demo Hub > Configure Build Scenes… in the Editor.");
    std::shared_ptr<const SceneLoad> operation = Scenes::Load(path);
    isLoading = true;
    RestoreNavigationState();
    loadingPanel->SetActive(true);
    StartRoutine(WaitForScene(std::move(operation), path, title));
}

// The path and title are taken by value, because the routine outlives the call and references
// might dangle by the time it resumes.
Routine WendmoorDemoHub::WaitForScene(std::shared_ptr<const SceneLoad> operation, std::string path, std::string title) {
    loadingLabel->Set("Loading " + title + "...");
    while (!operation->done) co_await NextFrame();
    // Cleared before ShowCurrentScene, whose call to SelectModule would otherwise return at once.
    isLoading = false;
    loadingPanel->SetActive(false);
    // Has to precede the error check, since it blanks both status texts and would wipe the
    // message.
    ShowCurrentScene();
    // A scene that cannot be built leaves the old one in place.
    if (Scenes::ActivePath() != path && Scenes::ActiveName() != path) ShowLoadError("Could not open " + title + ". Please try again.");
}

// Goes to both panels, since a load can fail from the menu as well as from a game.
void WendmoorDemoHub::ShowLoadError(const std::string& message) {
    statusLabel->Set(message);
    gameStatusLabel->Set(message);
}

void WendmoorDemoHub::ShowCurrentScene() {
    const bool atMenu = IsAtMenu();
    menuPanel->SetActive(atMenu);
    gamePanel->SetActive(!atMenu);
    gameStatusLabel->Set("");
    if (atMenu) {
        statusLabel->Set("");
        // Returning from a module brings its card and preview back, as ShowTitleOfScene has moved
        // selectedIndex to it.
        SelectModule(selectedIndex);
    } else {
        ShowTitleOfScene();
    }
    // In the menu the focus starts on the selected card; in a game it is dropped.
    const Button* const card = atMenu ? moduleButtons[selectedIndex].get() : nullptr;
    if (CanvasInput* input = CanvasInput::Current()) input->Select(card ? &card->Host() : nullptr);
    RestoreNavigationState();
}

void WendmoorDemoHub::ShowTitleOfScene() {
    const auto module = std::ranges::find(modules, Scenes::ActivePath(), &Module::ScenePath);
    // A scene that belongs to no module leaves the title and the selection as they were.
    if (module == modules.end()) return;
    selectedIndex = static_cast<int>(module - modules.begin());
    gameTitle->Set(Upper(module->Title));
    gameTitle->color = selectedCardColor;
}

// Undoes what a game may leave behind, such as stopped time, paused sound or a captured cursor. It
// runs when a load begins and again on arrival, so neither the loading panel nor the next scene
// inherits it.
void WendmoorDemoHub::RestoreNavigationState() {
    Time::scale = 1;
    Audio::paused = false;
    Input::FreeCursor();
}

}
