// The interface, in pixels from the upper left.

layout(location = 0) in vec2 inPosition;
layout(location = 1) in vec2 inUv;
layout(location = 2) in vec4 inColor;
layout(location = 3) in float inImage;
uniform vec2 size;
out vec2 uv;
out mediump vec4 color;
flat out int image;
void main() {
    image = int(inImage);
    uv = inUv;
    color = inColor;
    gl_Position = vec4(inPosition.x / size.x * 2.0 - 1.0, 1.0 - inPosition.y / size.y * 2.0, 0.0, 1.0);
}
