// Images, and text from a signed distance field (Green 2007).

in vec2 uv;
in vec4 color;
uniform bool distances;
layout(binding = 3) uniform sampler2D image;
out vec4 result;
void main() {
    vec4 texel = texture(image, uv);
    if (distances) {
        // 0.5 lies on the outline, 0 and 1 four texels away; the edge is one pixel wide at any size.
        float texelsPerPixel = length(dFdx(uv * vec2(textureSize(image, 0))));
        texel = vec4(1, 1, 1, clamp((texel.a - 0.5) / clamp(texelsPerPixel / 8.0, 0.001, 1.0) + 0.5, 0.0, 1.0));
    }
    result = texel * color;
    result.rgb *= result.a;
}
