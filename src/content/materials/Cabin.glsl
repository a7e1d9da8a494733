// All that is inside a vehicle, in the colours of its vertices. Their alpha is a Coating; a lens shines by itself, as dials do.

const float kPolished = 4.0, kLens = 5.0, kUpholstery = 7.0;

float coating = floor(vertexColor.a + 0.5);
float grain = coating == kUpholstery ? Detail(objectPosition.xz + objectPosition.yy * vec2(0.7, 1.3), 700.0) : 0.5;
surface.color = vertexColor.rgb * (0.97 + 0.06 * grain);
surface.metal = coating == kPolished ? 1.0 : 0.0;
surface.roughness = coating == kPolished ? 0.2 : coating < kPolished ? 0.5 : 0.85;
surface.emission = surface.color * LightIndoors(surface.normal) * (1.0 - 0.5 * surface.metal);
if (coating == kLens) {
    surface.emission = surface.color * mix(0.9, 1.0, min(skyHorizon.g * daylight * 2.0, 1.0));
    surface.color *= 0.2;
    surface.shine = 0.0;
}
