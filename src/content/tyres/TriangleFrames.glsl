// For each deformed triangle: its normal, as long as twice its area, and the directions in which u and v grow (Lengyel 2001).

layout(std430, binding = 2) readonly buffer _Indices { int indices[]; };
layout(std430, binding = 3) writeonly buffer _Frames { float frameWords[]; };

uniform int _TriangleCount;

void main() {
    int triangle = Thread();
    if (triangle >= _TriangleCount) return;

    int a = indices[3 * triangle], b = indices[3 * triangle + 1], c = indices[3 * triangle + 2];
    vec3 edge1 = Position(b) - Position(a), edge2 = Position(c) - Position(a);
    vec2 uv1 = RestUv(b) - RestUv(a), uv2 = RestUv(c) - RestUv(a);
    float area = uv1.x * uv2.y - uv2.x * uv1.y, scale = area == 0.0 ? 0.0 : 1.0 / area;

    mat3 frame = mat3(cross(edge1, edge2), (edge1 * uv2.y - edge2 * uv1.y) * scale, (edge2 * uv1.x - edge1 * uv2.x) * scale);
    for (int i = 0; i < 9; ++i) frameWords[9 * triangle + i] = frame[i / 3][i % 3];
}
