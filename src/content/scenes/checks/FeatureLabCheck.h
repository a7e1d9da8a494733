#pragma once

namespace content {

void AddFeatureLabCheck();  // the scene "CheckFeatureLab"

}
