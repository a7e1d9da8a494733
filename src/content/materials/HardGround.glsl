// Follows Asphalt.glsl: slabs.

// Joints between slabs of eight metres tell speed where nothing else does. Far away they are thinner than a pixel.
mediump vec2 toJoint = 4.0 - 8.0 * abs(fract(place / 8.0) - 0.5), perPixel = 1.0 / max(fwidth(place), 0.001);
mediump vec2 joints = clamp(0.5 + (0.02 - toJoint) * perPixel, 0.0, 1.0) * min(0.04 * perPixel, 1.0);
surface.color *= tone - 0.35 * max(joints.x, joints.y);
