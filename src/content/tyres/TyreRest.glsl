// The round tyre. Its records are packed, which std430 does not allow for vec3, so they are read word by word.

layout(std430, binding = 1) readonly buffer _Rest { float restWords[]; };

vec2 RestPair(int vertex, int word) { return vec2(restWords[14 * vertex + word], restWords[14 * vertex + word + 1]); }
vec4 RestFour(int vertex, int word) { return vec4(RestPair(vertex, word), RestPair(vertex, word + 2)); }

vec3 RestPosition(int vertex) { return RestFour(vertex, 0).xyz; }
vec2 RestUv(int vertex) { return RestPair(vertex, 10); }
vec2 RestShape(int vertex) { return RestPair(vertex, 12); }  // its weight, and the middle of its tyre

void Restore(int vertex) {
    SetPosition(vertex, RestPosition(vertex));
    SetFrame(vertex, RestFour(vertex, 3).xyz, RestFour(vertex, 6));
}
