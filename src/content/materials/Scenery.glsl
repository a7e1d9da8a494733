// Follows Plain.glsl: leaves where the vertex colour's alpha is below 1, else weathered walls.

if (vertexColor.a < 0.99) {
    // Tufts of leaves, that melt together far away.
    float near = clamp(1.4 - length(fwidth(fromEye)) * 4.0, 0.0, 1.0), tufts = 0.5;
    if (near > 0.0) tufts = mix(0.5, 0.6 * Noise(position * 3.1) + 0.4 * Noise(position * 9.0), near);
    surface.color *= 0.7 + 0.6 * tufts;
    surface.normal = Bumped(surface.normal, tufts * 0.22 * near);
    surface.roughness = 0.95;
} else if (Seen(4.0) > 0.0) {
    surface.color *= 1.0 + Seen(4.0) * (0.24 * Noise(objectPosition * vec3(3.0, 11.0, 3.0)) - 0.12);       // weathered
}
