// The picture of the scene at the size of the screen.

in vec2 uv;
layout(binding = 4) uniform mediump sampler2D picture;
out mediump vec4 result;
void main() { result = texture(picture, uv); }
