#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class ParentConstraint;
}

// For hosts: an object put above others to make them follow something, which can take itself out again.
class ZELK_ParentConst : public ZELK_GenericComponent {
public:
    engine::ParentConstraint& ParentConstraint();  // on its object; added when there is none
    void Restore();                                // hands its children to its parent, where they stand, and destroys its object

private:
    engine::Ref<engine::ParentConstraint> parentConstraint;
};
