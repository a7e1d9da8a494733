/*
 * Sets up a program with a simulated clock, a keyboard, a gamepad and fresh input actions, so that
 * tests can play a person at the controls.
 */
#pragma once

#include "content/settings/InputContent.h"
#include "engine/core/Application.h"
#include "engine/input/Input.h"
#include "engine/input/InputActions.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasInput.h"
#include "input/ZELK_InputActions.h"
#include "input/ZELK_InputManager.h"

// A running program with a player's devices and the real controls.
struct Player {
    // First among the members, so the program exists before the devices, the actions and the
    // manager are set up, and goes last.
    engine::Application app{{.simulatedClock = true,
                             .readDevices = &engine::Input::Read,
                             .handlePointers = &engine::CanvasInput::HandleEvents,
                             .layout = &engine::Canvas::LayOutAll}};
    engine::InputDevice& keyboard = engine::Input::AddDevice("Keyboard");
    engine::InputDevice& gamepad = engine::Input::AddDevice("Gamepad");
    engine::InputActions& actions = FreshActions();
    ZELK_InputManager& manager = ZELK_InputManager::Instance();

    void Press(const char* key) { Set(key, 1); }
    void Release(const char* key) { Set(key, 0); }
    void Tap(const char* key) {
        Press(key);
        Release(key);
    }

private:
    // Runs a frame after each change. Without it, a Tap would set and clear the key before the
    // manager had seen it.
    void Set(const char* key, float value) {
        keyboard.Set(key, value);
        app.RunFrame();
    }
    // Adds the actions anew for each player, so that the manager does not start with bindings
    // changed by an earlier test.
    static engine::InputActions& FreshActions() {
        content::AddInputActions();
        return *ZELK_InputActions::Instance()->inputActions;
    }
};
