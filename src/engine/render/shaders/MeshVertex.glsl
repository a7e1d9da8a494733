// The vertex stage of all surfaces, camera-relative.

layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec4 inTangent;
layout(location = 3) in vec2 inUv;
layout(location = 4) in vec4 inColor;
layout(location = 5) in float inPart;
uniform vec4 objects[4 * MAX_PARTS];        // for each part three rows from its mesh to the eye; then: receives shadows
invariant gl_Position;
out vec3 fromEye;
out vec3 objectPosition;
out vec3 meshNormal;
out vec4 meshTangent;
out vec2 uv;
out mediump vec4 vertexColor;
flat out int part;
out vec3 inShadowMap;
out vec3 inShelter;
void main() {
    part = int(inPart);
    vec4 object[3] = vec4[](objects[4 * part], objects[4 * part + 1], objects[4 * part + 2]);
    vec4 place = vec4(inPosition, 1.0);
    fromEye = vec3(dot(object[0], place), dot(object[1], place), dot(object[2], place));
    mat3 turn = transpose(mat3(object[0].xyz, object[1].xyz, object[2].xyz));
    // Normals turn by the cofactors, which are also right under uneven scale; mirrored objects change their sign.
    mat3 cofactors = mat3(cross(turn[1], turn[2]), cross(turn[2], turn[0]), cross(turn[0], turn[1]));
    vec3 normal = cofactors * inNormal * sign(dot(cofactors[0], turn[0]));
    meshNormal = normal * inversesqrt(max(dot(normal, normal), 1e-30));
    meshTangent = vec4(turn * inTangent.xyz, inTangent.w);
    objectPosition = inPosition;
    uv = inUv;
    vertexColor = inColor;
#if LIT_PER_VERTEX
    vertexColor.rgb = Scatter(inColor.rgb, fromEye, inTangent.w);
#endif
    // Asking a little above the surface keeps it from shadowing itself. Much more, and the road would look over a car's floor.
    float facing = dot(meshNormal, toSun);
    inShadowMap = objects[4 * part + 3].x == 0.0 ? vec3(-1) :
        InShadowMap(fromEye + meshNormal * shadowTexelMetres * (0.6 + 1.1 * sqrt(max(1.0 - facing * facing, 0.0))));
    inShelter = InShelter(fromEye);
    gl_Position = (SHADOW == 1 ? eyeToShadow : eyeToClip) * vec4(fromEye, 1.0);
}
