#pragma once

class ZELK_Settings;

namespace content {

void AddLightShaders();  // of headlight beams, their pools and contact shadows, under the names that those look for
void SetLightMaterials(ZELK_Settings& settings);

}
