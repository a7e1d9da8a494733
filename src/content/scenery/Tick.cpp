/*
 * Builds a board with a tick on both faces, in units of its own width, and scales it to size at
 * the end. A component on the holder asks `done` in each late frame and switches the child sign to
 * match, so the object that asks is not the one it hides.
 */
#include "content/scenery/Tick.h"

#include "content/scenery/Course.h"
#include "engine/core/Component.h"
#include "engine/math/Rotation.h"

using namespace engine;

namespace {

class ShownWhileDone : public Component {
public:
    Ref<SceneObject> sign;
    std::function<bool()> done;

    void OnLateFrame() override {
        if (done() != sign->Active()) sign->SetActive(!sign->Active());
    }
};

}

void content::AddTick(SceneObject& scene, Vector3 place, Vector3 forward, float size, std::function<bool()> done) {
    constexpr Color kBright{0.10f, 0.70f, 0.30f, 1};
    StaticBatch look;
    look.StandAt({});
    look.Box({0, 0.5f, 0}, {1, 1, 0.1f}, kBright);
    for (const float heading : {0.0f, 180.0f}) {
        const Quaternion face = TurnAbout(kUp, heading);
        // Both bars start from one corner, and the 45 degree turn makes the tick of them. They lie
        // on the board's face, from 0.05 to 0.07 out.
        look.StandAt(face * Vector3(-0.08f, 0.26f, -0.06f), face * TurnAbout(kForward, 45));
        look.Box({0.27f, 0, 0}, {0.68f, 0.14f, 0.02f}, Course::kWhite);
        look.Box({0, 0.14f, 0}, {0.14f, 0.36f, 0.02f}, Course::kWhite);
    }

    SceneObject& holder = scene.AddChild("Tick");
    auto& shown = holder.Add<ShownWhileDone>();
    shown.sign = &holder.AddChild("Sign");
    shown.done = std::move(done);
    look.Finish(*shown.sign);
    holder.SetPosition(place);
    holder.SetRotation(Facing(forward));
    holder.SetLocalScale(Vector3(size));
}
