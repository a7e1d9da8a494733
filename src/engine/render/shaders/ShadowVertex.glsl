// Depth as the sun sees it.

layout(location = 0) in vec3 inPosition;
uniform vec4 object[4];
void main() {
    vec4 place = vec4(inPosition, 1.0);
    gl_Position = eyeToShadow * vec4(dot(object[0], place), dot(object[1], place), dot(object[2], place), 1.0);
}
