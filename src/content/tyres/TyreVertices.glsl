// What all tyre kernels share: the vertices of the shown mesh, as plain words.

layout(local_size_x = 128) in;
layout(std430, binding = 0) buffer _Vertices { float vertexWords[]; };

uniform int _VertexCount;
uniform int _Stride, _PositionOffset, _NormalOffset, _TangentOffset;  // bytes

int Thread() { return int(gl_GlobalInvocationID.x); }
int WordOf(int vertex, int offset) { return (vertex * _Stride + offset) / 4; }

vec3 Position(int vertex) {
    int at = WordOf(vertex, _PositionOffset);
    return vec3(vertexWords[at], vertexWords[at + 1], vertexWords[at + 2]);
}

void SetPosition(int vertex, vec3 position) {
    for (int i = 0; i < 3; ++i) vertexWords[WordOf(vertex, _PositionOffset) + i] = position[i];
}

void SetFrame(int vertex, vec3 normal, vec4 tangent) {
    for (int i = 0; i < 3; ++i) vertexWords[WordOf(vertex, _NormalOffset) + i] = normal[i];
    for (int i = 0; i < 4; ++i) vertexWords[WordOf(vertex, _TangentOffset) + i] = tangent[i];
}
