// Normal and tangent of each vertex, from the frames of its triangles.

layout(std430, binding = 1) readonly buffer _Ranges { ivec2 ranges[]; };  // start and count in the adjacency
layout(std430, binding = 2) readonly buffer _Adjacency { int adjacency[]; };
layout(std430, binding = 3) readonly buffer _Frames { float frameWords[]; };

vec3 NormalizedOrZero(vec3 v) { return length(v) > 1e-5 ? normalize(v) : vec3(0.0); }

void main() {
    int vertex = Thread();
    if (vertex >= _VertexCount) return;

    mat3 sum = mat3(0.0);
    for (int n = 0; n < ranges[vertex].y; ++n) {
        int triangle = adjacency[ranges[vertex].x + n];
        for (int i = 0; i < 9; ++i) sum[i / 3][i % 3] += frameWords[9 * triangle + i];
    }
    vec3 normal = NormalizedOrZero(sum[0]), alongU = sum[1], alongV = sum[2];
    vec3 tangent = NormalizedOrZero(alongU - normal * dot(alongU, normal));
    SetFrame(vertex, normal, vec4(tangent, dot(cross(normal, tangent), alongV) < 0.0 ? -1.0 : 1.0));
}
