/*
 * On enabling, jumps to the far side of the target and takes its first heading from there; late
 * frames then advance that heading and stand back along the view.
 */
#include "camera/ZELK_CameraCarSelection.h"

#include "engine/core/Time.h"
#include "engine/math/Rotation.h"

void ZELK_CameraCarSelection::OnEnable() {
    if (!target) return;
    Host().SetPosition(target->Position() + Host().Forward() * distance + Host().Right() * (distance / 2));
    Host().LookAt(target->Position());
    x = engine::ToEuler(Host().Rotation()).y;
}

void ZELK_CameraCarSelection::OnLateFrame() {
    if (!target) return;
    x += speed * 0.5f * engine::Time::Delta();
    Host().SetRotation(engine::FromEuler({angle, x, 0}));
    Host().SetPosition(target->Position() - Host().Forward() * distance);
}
