#pragma once

#include <cstdint>

#include "engine/core/Ref.h"

// A vehicle's place for one of its modules. While it is empty, every read looks for the module again.
template <class Module> struct ZELK_ModuleSlot {
    engine::Ref<Module> module;

    template <class Search> Module* Get(Search search) {
        Module* found = module.get();
        if (!found && (found = search())) module = found;
        return found;
    }
};
