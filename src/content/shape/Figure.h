// A seated person of capsules, about its eyes, with the hands closed round a rim.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/math/Vector.h"

namespace engine {
class Mesh;
}

namespace content::figure {

enum ArmBone { kUpperArm, kForearm, kHand, kKnuckles, kFingertips, kThumb, kArmBoneCount };
enum Bone { kPelvis, kUpperChest, kNeck, kHead, kLeftArm, kRightArm = kLeftArm + static_cast<int>(kArmBoneCount) };  // an arm's first

// At rest no bone is turned. A hand points along z, with its back up.
struct Joint {
    std::string name;
    int parent;             // an earlier one; -1: none
    engine::Vector3 place;  // m from the eyes
};
std::vector<Joint> Skeleton();

inline constexpr engine::Vector3 kGrasp{0, -0.03f, 0.082f};  // m from a wrist to the middle of what its hand holds

// For the cabin's material
std::shared_ptr<engine::Mesh> BuildBody(engine::Color jacket, float floor);  // skinned to the skeleton; the feet stand at that y
std::shared_ptr<engine::Mesh> BuildHead(engine::Color cap);                  // about its joint

}
