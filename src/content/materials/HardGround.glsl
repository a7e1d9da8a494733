// Follows Asphalt.glsl: slabs, dry or wet.

surface.roughness = mix(surface.roughness, 0.12 + 0.3 * wear, _Wet.x);

// Joints between slabs of eight metres tell speed where nothing else does. Far away they are thinner than a pixel.
vec2 toJoint = 4.0 - abs(mod(place, 8.0) - 4.0), pixels = max(fwidth(place), 0.001);
vec2 joints = clamp(0.5 + (0.02 - toJoint) / pixels, 0.0, 1.0) * min(0.04 / pixels, 1.0);
surface.color *= 1.0 - 0.35 * max(joints.x, joints.y) * (1.0 - _Wet.x);
