#pragma once

#include <SDL.h>

#include <memory>
#include <string>

#include "engine/input/SdlDevices.h"

namespace engine {

class Application;
class Texture;

// The program's window with its drawing context, its devices and its news from the operating system.
class Window {
public:
    static std::unique_ptr<Window> Open(const std::string& title);  // null without a display; throws when it cannot be drawn in
    ~Window();
    Window(const Window&) = delete;

    SDL_Window* Handle() const { return window; }
    void SetIcon(const Texture& icon);
    void Attach(Application& application);  // which hears of everything from now on
    void HandleEvents();                    // between two frames
    void ShowFrame();

    static void UseUsersDataFolder(const std::string& program);  // without one, it warns and the temporary folder stays

private:
    explicit Window(SDL_Window* window) : window(window) {}
    static int Notice(void* self, SDL_Event* event);
    void FollowSize();
    void FollowTyping();
    void RenewContext();
    void Sleep(bool asleep);

    SDL_Window* window = nullptr;
    SDL_GLContext context = nullptr;
    Application* application = nullptr;
    std::unique_ptr<SdlDevices> devices;
    int verticalSync = -1;  // as the driver was told; -1: not yet
    bool asleep = false;
    bool typing = true;  // as SDL begins on a desktop
};

}
