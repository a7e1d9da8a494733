// How the benches word what they found: Join("Stopped in ", F1(distance), " m after ", count, " steps")
#pragma once

#include <string>
#include <string_view>
#include <type_traits>

#include "engine/core/Strings.h"

namespace ZELK_BenchText {

// With so many decimals
inline std::string F0(float value) { return engine::ToText(value, "F0"); }
inline std::string F1(float value) { return engine::ToText(value, "F1"); }
inline std::string F2(float value) { return engine::ToText(value, "F2"); }
inline std::string F3(float value) { return engine::ToText(value, "F3"); }
inline std::string F4(float value) { return engine::ToText(value, "F4"); }
inline std::string F5(float value) { return engine::ToText(value, "F5"); }
inline std::string F6(float value) { return engine::ToText(value, "F6"); }
inline std::string F7(float value) { return engine::ToText(value, "F7"); }
inline std::string F9(float value) { return engine::ToText(value, "F9"); }

inline std::string G3(float value) { return engine::ToText(value, "G3"); }  // with so many significant digits
inline std::string G4(float value) { return engine::ToText(value, "G4"); }
inline std::string E3(float value) { return engine::ToText(value, "E3"); }    // 1.234E-003
inline std::string Exact(float value) { return engine::ToText(value, "R"); }  // reads back to the same number

// Texts as they are; numbers, flags and enumerators as ToText writes them.
template <class... Pieces>
std::string Join(const Pieces&... pieces) {
    std::string text;
    const auto append = [&text]<class Piece>(const Piece& piece) {
        if constexpr (std::is_convertible_v<Piece, std::string_view>) text += piece;
        else text += engine::ToText(piece);
    };
    (append(pieces), ...);
    return text;
}

}
