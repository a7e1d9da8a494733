#include "engine/core/Json.h"

#include "engine/core/JsonLimits.h"

namespace engine {

std::string Json::ToText(const Tree& tree, Layout layout) {
    return tree.dump(layout == Layout::Indented ? 4 : -1, ' ', false, Tree::error_handler_t::replace);  // replaces broken UTF-8
}

Json::Tree Json::FromText(std::string_view text) { return WithinJsonLimits(text) ? Tree::parse(text, nullptr, false) : Tree(); }

}
