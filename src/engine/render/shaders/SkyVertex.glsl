// One triangle over the whole screen, at the far plane.

out vec3 direction;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0;
    vec4 far = clipToEye * vec4(corner, 1.0, 1.0), near = clipToEye * vec4(corner, -1.0, 1.0);
    direction = far.xyz / far.w - near.xyz / near.w;
    gl_Position = vec4(corner, 1.0, 1.0);
}
