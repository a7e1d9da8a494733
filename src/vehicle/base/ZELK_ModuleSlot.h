#pragma once

#include <cstdint>

#include "engine/core/Ref.h"
#include "engine/core/World.h"

// A vehicle's place for one kind of module. A vehicle without it is not searched again and again: only when there are new components.
template <class Module>
class ZELK_ModuleSlot : public engine::Ref<Module> {
public:
    using engine::Ref<Module>::operator=;

    template <class Search>
    Module* Resolve(Search search) {
        Module* const module = this->get();
        return module || missingSince == engine::World::Additions() ? module : Fill(search);
    }

private:
    template <class Search>
    [[gnu::cold]] Module* Fill(Search search) {
        Module* const module = search();
        if (!module) missingSince = engine::World::Additions();
        *this = module;
        return module;
    }

    std::uint64_t missingSince = 0;  // World::Additions() at the last search in vain
};
