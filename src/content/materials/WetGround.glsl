// Follows Asphalt.glsl: under water or ice.
surface.color *= tone;
surface.roughness = 0.12 + 0.3 * wear;
