#include "engine/core/Routines.h"

#include "engine/core/Lifecycle.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"

namespace engine {

// Refused without a word where nothing could go on: cameras and panels ask in normal use.
RoutineHandle Routines::Start(Component& owner, Routine routine) {
    RoutineHandle handle;
    if (!Lifecycle::MayRunRoutines(owner)) return handle;

    handle.started = std::make_shared<Started>(Started{.routine = std::move(routine), .owner = &owner});
    all.push_back(handle.started);
    ++owner.routines;
    Advance(*handle.started);
    return handle;
}

void Routines::Advance(Started& started) {
    started.advancing = true;
    bool goesOn = false;
    try {
        goesOn = started.routine->Advance();
    } catch (...) {
        Log::CurrentException();
    }
    started.advancing = false;
    if (!goesOn || started.stopped) return End(started);

    started.wait = started.routine->Pending();
    switch (started.wait.kind) {
        case Wait::Kind::Frame: started.since = Time::FrameCount(); break;
        case Wait::Kind::PhysicsStep: started.since = step; break;
        case Wait::Kind::FrameEnd: started.since = frameEnd; break;
        case Wait::Kind::Time: started.since = Time::FrameCount(), started.due = Time::Now() + started.wait.seconds; break;
        case Wait::Kind::UnscaledTime: started.since = Time::FrameCount(), started.due = Time::UnscaledNow() + started.wait.seconds; break;
    }
}

void Routines::End(Started& started) {
    if (!started.routine) return;
    --started.owner->routines;
    const auto routine = std::exchange(started.routine, std::nullopt);  // its guards see it as ended
}

void Routines::Stop(Started& started) {
    if (started.advancing) started.stopped = true;
    else End(started);
}

void Routines::StopAll(Component& owner) {
    if (owner.routines == 0) return;
    for (std::size_t i = 0; i < all.size(); ++i)
        if (const auto started = all[i]; started->owner == &owner) Stop(*started);
}

bool Routines::Due(const Started& started) {
    if (started.since >= Time::FrameCount()) return false;
    switch (started.wait.kind) {
        case Wait::Kind::Frame: return true;
        case Wait::Kind::Time: return started.due <= Time::Now();
        case Wait::Kind::UnscaledTime: return started.due <= Time::UnscaledNow();
        default: return false;
    }
}

template <class Condition>
void Routines::Resume(Condition due) {
    for (std::size_t i = 0, end = all.size(); i < end; ++i)
        if (const auto started = all[i]; started->routine && due(*started)) Advance(*started);
    std::erase_if(all, [](const auto& started) { return !started->routine; });
}

void Routines::AfterFrameHooks() { Resume(Due); }

void Routines::BeginStep() { ++step; }

void Routines::AfterStep() {
    Resume([](const Started& started) { return started.wait.kind == Wait::Kind::PhysicsStep && started.since < step; });
}

void Routines::AtFrameEnd() {
    ++frameEnd;
    Resume([](const Started& started) { return started.wait.kind == Wait::Kind::FrameEnd && started.since < frameEnd; });
}

}
