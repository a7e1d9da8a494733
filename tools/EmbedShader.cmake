# Turns a shader file into a header: content/materials/Paint.glsl becomes the text glsl::kPaint in "content/materials/Paint.glsl.h".
# The text begins with a #line directive, by which the renderer names file and line of a fault.
get_filename_component(name ${SHADER} NAME_WE)
file(READ ${SHADER} text)
file(WRITE ${HEADER} "#pragma once
namespace glsl {
inline constexpr char k${name}[] = R\"glsl(\n#line 1 \"${SHADER}\"\n${text})glsl\";
}
")
