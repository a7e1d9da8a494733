#pragma once

#include "vehicle/base/ZELK_Component.h"

// Leans the body in corners.
class ZELK_BodyTilt : public ZELK_Component {
public:
    engine::SceneObject& _tiltRoot() { return Host(); }
    static engine::Collider* CopyCollider(const engine::Collider&, engine::SceneObject&) { return nullptr; }
};
