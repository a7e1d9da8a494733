// Depth as the sun sees it.

layout(location = 0) in vec3 inPosition;
layout(location = 5) in float inPart;
uniform vec4 objects[4 * MAX_PARTS];
void main() {
    int row = 4 * int(inPart);
    vec4 place = vec4(inPosition, 1.0);
    gl_Position = eyeToShadow * vec4(dot(objects[row], place), dot(objects[row + 1], place), dot(objects[row + 2], place), 1.0);
}
