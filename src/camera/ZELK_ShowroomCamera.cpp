/*
 * Keeps a camera on a sphere around its target. Drags and the slow turn only change two angles;
 * after the frame's other work, OnLateFrame limits the pitch, derives the pose from both angles
 * and moves the host there. It counts in unscaled time, so a paused game does not stop it.
 */
#include "camera/ZELK_ShowroomCamera.h"

#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/ui/PointerEvent.h"
#include "input/ZELK_InputManager.h"

using engine::Quaternion;
using engine::Vector3;

void ZELK_ShowroomCamera::OnDrag(engine::PointerEvent& event) {
    // At a dragSpeed of 10 this is 0.2 degrees per pixel.
    orbitX += event.delta.x * dragSpeed * 0.02f;
    orbitY -= event.delta.y * dragSpeed * 0.02f;
}

void ZELK_ShowroomCamera::OnFrame() { ZELK_InputManager::Instance(); }  // a showroom may have nobody else who wakes it

void ZELK_ShowroomCamera::OnLateFrame() {
    if (!target) {
        engine::Log::Warning("Camera target not found!");
        return SetEnabled(false);
    }
    const float dt = engine::Time::UnscaledDelta();
    if (orbitingNow) orbitX += orbitSpeed * dt;
    orbitY = engine::Clamp(orbitY, minY, maxY);

    constexpr float kRate = 10;  // 1/s
    const Quaternion rotation = engine::FromEuler({orbitY, orbitX, 0});
    // Stepping back along the view direction keeps the target in the centre.
    const Vector3 position = target->Position() - rotation * engine::kForward * distance;
    const float step = smooth ? kRate * dt : 1;
    Host().SetRotation(engine::Mix(Host().Rotation(), rotation, step));
    Host().SetPosition(engine::Mix(Host().Position(), position, step));
}
