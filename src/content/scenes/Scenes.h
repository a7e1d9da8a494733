/*
 * Declares the one call that makes the scenes known.
 */
#pragma once

namespace content {

void AddScenes();

}
