/*
 * Builds the skinned figure of a driver: its skeleton, its body and, as a mesh of its own, its
 * head. The Add functions set the Modeller's bone and then add capsules and pebbles, which follow
 * that bone rigidly. Finish turns the tags of these pieces into colours, bone weights and bind
 * poses. Bone numbers are places in the list from Skeleton, so its order and the constants for
 * bones have to change together.
 */
#include "content/shape/Figure.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

#include "content/shape/Livery.h"
#include "content/shape/MeshBuilder.h"
#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"

using namespace engine;

namespace {

using namespace content;
using namespace content::figure;

constexpr Vector3 kHips{0, -0.66f, 0}, kWaist{0, -0.48f, -0.07f}, kNape{0, -0.18f, -0.1f}, kSkull{0, -0.08f, -0.09f};

// Of the right arm; the last three from its wrist
constexpr Vector3 kShoulder{0.185f, -0.225f, -0.09f}, kElbow{0.275f, -0.45f, 0.11f}, kWrist{0.19f, -0.3f, 0.335f};
constexpr Vector3 kKnuckle{0, 0, 0.088f}, kFingerJoint{0, -0.026f, 0.112f}, kThumbRoot{-0.026f, -0.008f, 0.025f};

// Indices into the colours in Finish. kClothCount has to stay last, as it is also the stride
// between two bones in PartOf.
enum Cloth { kJacket, kTrousers, kGlove, kDark, kSkin, kHair, kClothCount };

// Each piece follows one bone. Until the mesh is done, the number of that bone stands in the alpha of its vertices.
class Modeller {
public:
    explicit Modeller(Color jacket) : jacket(jacket) {}

    int bone = kPelvis;  // of what is added next

    void Blob(Cloth cloth, Vector3 center, Vector3 size, float roundness = 1) { mesh.Pebble(PartOf(cloth), center, size, roundness); }

    // A tapered capsule
    void Limb(Cloth cloth, Vector3 from, float fromRadius, Vector3 to, float toRadius) {
        // Thin limbs such as fingers make do with fewer sides.
        const int sides = fromRadius > 0.02f ? 10 : 6;
        const Quaternion along = TurnFromTo(kForward, to - from);
        const auto point = [&](int side, int ring) {
            // Degrees from the limb's equator, for six rings: the first three round off its start,
            // the others its end. The two zeros, one at each end, span the tapered shaft between
            // them.
            constexpr float kLatitudes[]{-90, -45, 0, 0, 45, 90};
            const Vector3 spoke = TurnAbout(-kForward, 360.0f * static_cast<float>(side % sides) / static_cast<float>(sides)) *
                                  TurnAbout(kRight, kLatitudes[ring]) * kUp;
            return ring < 3 ? from + along * spoke * fromRadius : to + along * spoke * toRadius;
        };
        mesh.Grid(sides, 5, point, [&](int, int) { return PartOf(cloth); });
    }

    std::shared_ptr<Mesh> Finish(const std::vector<Joint>& skeleton) const {
        const Vector3 colors[kClothCount]{
            jacket, {0.17f, 0.2f, 0.28f}, {0.56f, 0.39f, 0.25f}, {0.09f, 0.09f, 0.1f}, {0.83f, 0.63f, 0.52f}, {0.27f, 0.19f, 0.13f}};
        std::vector<MeshBuilder::Look> looks;
        // One look for each pair of bone and cloth, undoing PartOf: skin on the neck, bone 2, is
        // part 2 * 6 + 4 = 16, and 16 % 6 gives the cloth 4, 16 / 6 the bone 2.
        for (std::size_t part = 0; part < skeleton.size() * kClothCount; ++part)
            looks.push_back({.color = {colors[part % kClothCount], part / kClothCount}});
        const std::shared_ptr<Mesh> result = mesh.Finish(80, looks);

        std::vector<Color> coated;
        for (const Color& color : result->Colors()) {
            // Reads the bone from the alpha before the coating takes its place. Weights are added
            // in the order of the vertices, one bone with full weight for each.
            result->boneWeights.push_back({{static_cast<int>(color.a)}, {1}});
            coated.emplace_back(Vector3(color), static_cast<float>(Coating::Matt));
        }
        result->SetColors(coated);
        // Takes a vertex from the figure's frame into that of the joint. The joints are bound
        // without any rotation, so a shift is enough.
        for (const Joint& joint : skeleton) result->bindPoses.push_back(glm::translate(Matrix4(1), -joint.place));
        return result;
    }

private:
    int PartOf(Cloth cloth) const { return bone * kClothCount + cloth; }

    const Color jacket;
    MeshBuilder mesh;
};

// Places are told for the right arm. Only points are mirrored, not finished shapes, so the faces
// of the left arm are not turned inside out.
Vector3 OnSide(Vector3 place, int arm) { return arm == kLeftArm ? place * Vector3(-1, 1, 1) : place; }

void AddTorso(Modeller& model) {
    model.bone = kPelvis;
    model.Blob(kTrousers, kHips, {0.36f, 0.2f, 0.27f}, 0.8f);
    // Reaches up past the waist into the chest's piece, so that no gap opens when the upper body
    // bends there.
    model.Blob(kJacket, {0, -0.52f, -0.04f}, {0.33f, 0.3f, 0.24f}, 0.7f);
    model.bone = kUpperChest;
    model.Blob(kJacket, {0, -0.35f, -0.08f}, {0.37f, 0.36f, 0.23f}, 0.68f);
    model.Limb(kJacket, OnSide(kShoulder, kLeftArm), 0.05f, kShoulder, 0.05f);
    model.Blob(kDark, kNape + kUp * 0.008f, {0.14f, 0.05f, 0.14f}, 0.7f);  // collar
    model.bone = kNeck;
    model.Limb(kSkin, kNape, 0.05f, kSkull, 0.046f);
}

// The thighs lie on the seat, and the shins reach for the floor.
void AddLeg(Modeller& model, float side, float floor) {
    constexpr float kShin = 0.43f, kAnkleHeight = 0.09f;  // m
    const Vector3 hip = kHips + kRight * (0.09f * side), knee = hip + Vector3(0.02f * side, 0.08f, 0.42f);
    // Keeps the shin 0.43 m long on any lower floor: with the floor at -1, the knee at -0.58
    // leaves a drop of 0.33, and the ankle goes 0.28 forward. If the floor is too deep, the shin
    // hangs straight down, and the limit keeps the root from turning negative.
    const float drop = std::min(knee.y - floor - kAnkleHeight, kShin);
    const Vector3 ankle = knee + Vector3(0, -drop, std::sqrt(kShin * kShin - drop * drop));
    // The legs have no joints of their own and stay as they are built.
    model.bone = kPelvis;
    model.Limb(kTrousers, hip, 0.085f, knee, 0.06f);
    model.Limb(kTrousers, knee, 0.058f, ankle, 0.042f);
    model.Limb(kDark, ankle - kUp * 0.035f, 0.045f, ankle + Vector3(0, 0.02f, 0.14f), 0.036f);
}

void AddArm(Modeller& model, int arm) {
    const Vector3 shoulder = OnSide(kShoulder, arm), elbow = OnSide(kElbow, arm), wrist = OnSide(kWrist, arm);
    // The arm is the number of its first joint, to which the constants for its bones are added.
    model.bone = arm + kUpperArm;
    model.Limb(kJacket, shoulder, 0.056f, elbow, 0.045f);
    model.bone = arm + kForearm;
    model.Limb(kJacket, elbow, 0.045f, Mix(elbow, wrist, 0.78f), 0.033f);
    model.Limb(kGlove, Mix(elbow, wrist, 0.8f), 0.028f, wrist, 0.024f);
}

void AddHand(Modeller& model, int arm) {
    constexpr float kFinger = 0.0098f;  // m, radius
    const auto at = [arm](Vector3 fromWrist) { return OnSide(kWrist + fromWrist, arm); };
    model.bone = arm + kHand;
    model.Blob(kGlove, at({0, -0.002f, 0.047f}), {0.078f, 0.034f, 0.105f}, 0.68f);
    for (const float x : {-0.0285f, -0.0095f, 0.0095f, 0.0285f}) {
        const Vector3 across = kRight * x, lastJoint(x, -0.056f, 0.094f);
        // All four fingers share this bone and the next, so they can only curl together. The last
        // two pieces of each finger are rigid, hooked back towards the palm.
        model.bone = arm + kKnuckles;
        model.Limb(kGlove, at(kKnuckle + across), 1.2f * kFinger, at(kFingerJoint + across), kFinger);
        model.bone = arm + kFingertips;
        model.Limb(kGlove, at(kFingerJoint + across), kFinger, at(lastJoint), kFinger);
        model.Limb(kGlove, at(lastJoint), kFinger, at({x, -0.056f, 0.074f}), 0.9f * kFinger);
    }
    const Vector3 thumbJoint(-0.05f, -0.028f, 0.054f);
    model.bone = arm + kThumb;
    model.Limb(kGlove, at(kThumbRoot), 0.018f, at(thumbJoint), 0.012f);
    model.Limb(kGlove, at(thumbJoint), 0.012f, at({-0.05f, -0.054f, 0.068f}), 0.01f);
}

}

std::vector<Joint> content::figure::Skeleton() {
    std::vector<Joint> joints{
        {"Pelvis", -1, kHips}, {"Upper Chest", kPelvis, kWaist}, {"Neck", kUpperChest, kNape}, {"Head", kNeck, kSkull}};
    // The left arm comes first and takes 4 to 9, the right one 10 to 15, and kLeftArm and
    // kRightArm have to agree. Parents stand before their children, and the places are the
    // figure's, not relative to the parent.
    for (const int arm : {kLeftArm, kRightArm}) {
        const auto add = [&](const char* name, int parent, Vector3 place) {
            joints.push_back({std::string(arm == kLeftArm ? "Left " : "Right ") + name, parent, OnSide(place, arm)});
        };
        add("Upper Arm", kUpperChest, kShoulder);
        add("Forearm", arm + kUpperArm, kElbow);
        add("Hand", arm + kForearm, kWrist);
        add("Knuckles", arm + kHand, kWrist + kKnuckle);
        add("Fingertips", arm + kKnuckles, kWrist + kFingerJoint);
        add("Thumb", arm + kHand, kWrist + kThumbRoot);
    }
    return joints;
}

std::shared_ptr<Mesh> content::figure::BuildBody(Color jacket, float floor) {
    Modeller model(jacket);
    AddTorso(model);
    for (const float side : {-1.0f, 1.0f}) AddLeg(model, side, floor);
    for (const int arm : {kLeftArm, kRightArm}) AddArm(model, arm), AddHand(model, arm);
    // The skeleton's head joint is bound too, though no piece here follows it.
    return model.Finish(Skeleton());
}

std::shared_ptr<Mesh> content::figure::BuildHead(Color cap) {
    // The cap takes the jacket's place among the colours, so kJacket means the cap below.
    Modeller model(cap);
    const auto add = [&](Cloth cloth, Vector3 center, Vector3 size, float roundness = 1) {
        // Centers are told in the figure's frame, as in the body, and moved so that the head's
        // joint becomes the origin.
        model.Blob(cloth, center - kSkull, size, roundness);
    };
    add(kSkin, {0, -0.008f, -0.078f}, {0.15f, 0.2f, 0.185f}, 0.9f);
    add(kSkin, {0, -0.07f, -0.045f}, {0.112f, 0.1f, 0.115f}, 0.9f);  // jaw
    add(kSkin, {0, -0.028f, 0.014f}, {0.028f, 0.046f, 0.036f});      // nose
    add(kHair, {0, -0.07f, 0.008f}, {0.042f, 0.006f, 0.012f});       // mouth
    add(kHair, {0, 0.005f, -0.108f}, {0.158f, 0.15f, 0.15f}, 0.85f);
    add(kJacket, {0, 0.056f, -0.08f}, {0.163f, 0.105f, 0.195f}, 0.85f);  // cap
    add(kJacket, {0, 0.04f, 0.015f}, {0.14f, 0.014f, 0.14f});
    for (const float side : {-1.0f, 1.0f}) {
        add(kSkin, {side * 0.076f, -0.015f, -0.082f}, {0.016f, 0.052f, 0.032f});  // ears
        add(kDark, {side * 0.031f, 0, 0.004f}, {0.062f, 0.036f, 0.026f}, 0.6f);   // sunglasses
        add(kDark, {side * 0.068f, 0.007f, -0.038f}, {0.012f, 0.008f, 0.09f}, 0.5f);
    }
    // One joint is enough, since the bone is left at its initial kPelvis, which is 0.
    return model.Finish({Joint{}});
}
