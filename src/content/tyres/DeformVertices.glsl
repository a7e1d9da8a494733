// Flattens and bulges the rubber, by the formula of ZELK_TireDeformationMath::Deform.

uniform mat4 _ToWorld, _ToLocal;
uniform vec4 _ContactNormal, _Contact, _Axle, _Center;  // in the world
uniform vec4 _Shape;                                    // radius, compression, bulge
uniform float _BeadRatio;

float Smooth(float t) { return smoothstep(0.0, 1.0, t); }

vec3 Offset(vec3 point, float axleCenterRatio) {
    float radius = _Shape.x, compression = _Shape.y, bulgeRatio = _Shape.z;
    vec3 normal = _ContactNormal.xyz, contact = _Contact.xyz, axle = _Axle.xyz, center = _Center.xyz;

    float band = min(max(0.6 * radius, 3.0 * compression), dot(normal, center - contact));
    float height = dot(normal, point - contact);
    if (radius <= 0.0 || compression >= band || height >= band) return vec3(0.0);

    float axial = dot(point - center, axle);
    float beyondBead = length(point - center - axle * axial) / radius - _BeadRatio;
    if (beyondBead <= 0.0) return vec3(0.0);

    float nearGround = Smooth((band - height) / (band - compression));
    float upSidewall = Smooth(beyondBead / max(0.05, 1.05 - _BeadRatio));
    float towardTread = Smooth(beyondBead / max(0.01, 1.0 - _BeadRatio));
    float side = clamp(4.0 * (axial / radius - axleCenterRatio), -1.0, 1.0);
    float bulge = compression * bulgeRatio * nearGround * (4.0 * upSidewall * (1.0 - upSidewall)) * side;

    vec3 offset = axle * bulge - normal * (compression * nearGround * towardTread);
    return offset - normal * min(height + dot(normal, offset), 0.0);
}

void main() {
    int vertex = Thread();
    if (vertex >= _VertexCount) return;

    vec3 rest = RestPosition(vertex);
    vec2 shape = RestShape(vertex);
    if (_Shape.y <= 0.0) Restore(vertex);  // the kernels for normals and tangents will not follow
    else if (shape.x > 0.0) SetPosition(vertex, rest + mat3(_ToLocal) * Offset((_ToWorld * vec4(rest, 1.0)).xyz, shape.y));
}
