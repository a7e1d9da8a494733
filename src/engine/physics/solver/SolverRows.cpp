#include "engine/physics/solver/SolverRows.h"

namespace engine {

namespace {

void Write(btScalar* target, Vector3 v) {
    target[0] = v.x;
    target[1] = v.y;
    target[2] = v.z;
}

}

SolverRows::SolverRows(btRigidBody& body, btRigidBody& other) : btTypedConstraint(D6_CONSTRAINT_TYPE, body, other) {
    setJointFeedback(&forces);
}

void SolverRows::getInfo1(btConstraintInfo1* info) {
    info->m_numConstraintRows = count;
    info->nub = 0;
}

void SolverRows::getInfo2(btConstraintInfo2* info) {
    for (int i = 0; i < count; ++i) {
        const Row& row = rows[i];
        const int at = i * info->rowskip;
        Write(info->m_J1linearAxis + at, row.linear);
        Write(info->m_J1angularAxis + at, row.angular);
        Write(info->m_J2linearAxis + at, -row.linear);
        Write(info->m_J2angularAxis + at, -row.otherAngular);
        info->m_constraintError[at] = row.velocity;
        info->m_lowerLimit[at] = row.low;
        info->m_upperLimit[at] = row.high;
        info->cfm[at] = row.softness;
    }
}

}
