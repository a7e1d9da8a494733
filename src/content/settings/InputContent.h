#pragma once

namespace content {

// What the player can do, and which keys and buttons do it: the asset "ZELK_InputActions".
void AddInputActions();

}
