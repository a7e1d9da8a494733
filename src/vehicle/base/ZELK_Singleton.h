#pragma once

#include <string>

#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "vehicle/base/ZELK_GenericComponent.h"

// Base of services of which a scene has one: found in the scene, or made on first use.
template <class T>
class ZELK_Singleton : public ZELK_GenericComponent {
public:
    static T& Instance() {
        if (T* present = instance.get()) return *present;
        T* found = engine::World::Find<T>();
        if (!found) found = &engine::World::Create(std::string(engine::TypeName(typeid(T)))).template Add<T>();
        instance = found;
        return *found;
    }

private:
    inline static engine::Ref<T> instance;
};
