#pragma once

#include <memory>
#include <string>
#include <vector>

#include "challenges/WendmoorTaskNotification.h"
#include "engine/core/AtStart.h"
#include "engine/math/Rectangle.h"

namespace engine {
class Button;
struct SceneLoad;
class Texture;
}

namespace QuorvanGames::Wendmoor {

// The main menu, and the way back to it. It stays when the scene changes, and each scene begins with time and sound running.
class WendmoorDemoHub : public engine::Component {
public:
    struct Module {
        std::string Key, Title, Description, Controls;
        std::string ScenePath;  // empty: it cannot be played
        std::shared_ptr<engine::Texture> Thumbnail;
    };

    // All are required.
    std::vector<Module> modules;
    std::string menuScenePath;
    engine::Ref<engine::SceneObject> menuPanel, gamePanel, loadingPanel;
    engine::Ref<engine::Image> previewImage;
    engine::Ref<engine::Text> previewTitle, previewDescription, previewControls, gameTitle, loadingLabel;
    engine::Ref<engine::Text> statusLabel, gameStatusLabel;  // for errors: in the menu, over a scene
    engine::Ref<engine::Button> playButton, homeButton;
    std::vector<engine::Ref<engine::Button>> moduleButtons;  // one for each module, with a child "Title"
    int cardsPerRow = 5;

    engine::Color selectedCardColor = WendmoorTaskNotification::WarningColor;
    engine::Color normalCardColor{0.149f, 0.161f, 0.176f, 1};
    engine::Color normalTitleColor = WendmoorTaskNotification::PrimaryColor;

    const std::vector<Module>& Modules() const { return modules; }
    bool IsLoading() const { return isLoading; }
    int SelectedIndex() const { return selectedIndex; }
    bool IsAtMenu() const;

    // For buttons. While a scene loads they do nothing.
    void SelectModule(int index);
    void PlaySelected();
    void ReturnToMenu();

    void ConfigureMenuNavigation();  // again when the rows have changed

    static engine::Rectangle PreviewCrop(const engine::Texture* texture);  // its middle, at 16:9
    static void ResetInstance() { instance = nullptr; }

    void OnCreate() override;
    void OnDestroy() override;

private:
    bool IsComplete() const;
    void WireButtons();
    void PaintCards();
    void LoadScene(const std::string& path, const std::string& title);
    engine::Routine WaitForScene(std::shared_ptr<const engine::SceneLoad> operation, std::string path, std::string title);
    void OnSceneLoaded() { ShowCurrentScene(); }
    void ShowCurrentScene();
    void ShowTitleOfScene();
    void ShowLoadError(const std::string& message);
    static void RestoreNavigationState();

    inline static engine::Ref<WendmoorDemoHub> instance;
    inline static const engine::AtStart resetAtStart{&ResetInstance};

    int selectedIndex = 0;
    bool isLoading = false;
};

}
