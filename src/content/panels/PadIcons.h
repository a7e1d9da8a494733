#pragma once

class ZELK_GamepadIcons;

namespace content {

void GivePadPictures(ZELK_GamepadIcons& icons);  // of the four buttons and the direction pad; all else keeps its name

}
