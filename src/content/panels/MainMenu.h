#pragma once

namespace engine {
class SceneObject;
}
namespace QuorvanGames::Wendmoor {
class WendmoorDemoHub;
}

namespace content {

float CornerWidth();  // of Home with the title, in the upper left, and of what a scene puts below
float BelowHome();    // where that begins, from the top

// The hub with its three panels: the cards, Home over a scene, and the curtain between them.
QuorvanGames::Wendmoor::WendmoorDemoHub& AddMainMenu(engine::SceneObject& scene);

}
