// Follows Paint.glsl: all that a body panel has besides its paint. The alpha of the vertex colour is a Coating.

const float kLinedPaint = 1.0, kOwnPaint = 2.0, kPlastic = 3.0, kPolished = 4.0, kLens = 5.0, kMatt = 6.0, kUpholstery = 7.0;

float coating = floor(vertexColor.a + 0.5);
vec3 own = vertexColor.rgb;
if (!seesFront) {
    bool lined = coating == kLinedPaint || coating == kOwnPaint;
    own = lined ? _LiningColor.rgb : coating == kUpholstery ? own : vec3(0.19, 0.19, 0.2);
    coating = lined || coating == kUpholstery ? kUpholstery : kMatt;
}

if (coating >= kOwnPaint) surface.color = own;
if (coating >= kPlastic) {
    surface.normal = normalize(seesFront ? meshNormal : -meshNormal);
    surface.metal = coating == kPolished ? 1.0 : 0.0;
    surface.roughness = coating == kPolished ? 0.12 : coating >= kMatt ? 0.85 : 0.45;
    surface.clearCoat = coating == kLens ? 1.0 : 0.0;
    surface.emission = coating == kUpholstery ? own * LightIndoors(surface.normal) : vec3(0);
}

// Lamps, grilles and plates are part of the skin, so no dent can swallow them. Both pictures are premultiplied by their alpha.
// The bias keeps them sharp where the car is seen from the end.
vec2 onLivery = uv * _LiveryFrame.xy + _LiveryFrame.zw;
vec4 inlay = texture(_LiveryColor, onLivery, -0.8), finish = texture(_LiveryFinish, onLivery, -0.8);
if (seesFront && uv.y > 0.0) {
    surface.color = surface.color * (1.0 - inlay.a) + inlay.rgb;
    surface.metal = surface.metal * (1.0 - finish.a) + finish.r;
    surface.roughness = surface.roughness * (1.0 - finish.a) + finish.g;
    surface.clearCoat = surface.clearCoat * (1.0 - finish.a) + finish.b;
    surface.normal = normalize(mix(surface.normal, normalize(meshNormal), inlay.a));
    surface.emission *= 1.0 - inlay.a;
}
