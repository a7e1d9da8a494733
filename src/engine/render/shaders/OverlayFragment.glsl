// Images, and text from a signed distance field (Green 2007).

in vec2 uv;
in mediump vec4 color;
flat in int image;
uniform int distanceFields;     // a bit for each image
layout(binding = 4) uniform sampler2D images[8];
out mediump vec4 result;

vec4 Read(sampler2D from) {
    vec4 texel = texture(from, uv);
    if ((distanceFields >> image & 1) == 0) return texel;
    // 0.5 lies on the outline, 0 and 1 four texels away; the edge is one pixel wide at any size.
    float texelsPerPixel = length(dFdx(uv * vec2(textureSize(from, 0))));
    return vec4(1, 1, 1, clamp((texel.a - 0.5) / clamp(texelsPerPixel / 8.0, 0.001, 1.0) + 0.5, 0.0, 1.0));
}

void main() {
    switch (image) {        // an index into samplers would have to be the same for the whole draw
        case 0: result = Read(images[0]); break;
        case 1: result = Read(images[1]); break;
        case 2: result = Read(images[2]); break;
        case 3: result = Read(images[3]); break;
        case 4: result = Read(images[4]); break;
        case 5: result = Read(images[5]); break;
        case 6: result = Read(images[6]); break;
        default: result = Read(images[7]); break;
    }
    result *= color;
    result.rgb *= result.a;
}
