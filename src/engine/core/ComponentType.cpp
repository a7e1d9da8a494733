#include "engine/core/ComponentType.h"

namespace engine {

std::uint32_t ComponentType::NextNumber() {
    static std::uint32_t next = 0;
    return next++;
}

}
