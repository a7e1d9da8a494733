// A puff: brighter on the side that slopes toward the light, and fading where it would cut into the ground.
vec4 puff = texture(_Puff, uv);
float radius = length(meshTangent.xyz);
vec2 slope = puff.rg * 2.0 - 1.0;
vec3 facing = meshTangent.xyz / radius * slope.x + normalize(meshNormal) * slope.y;
surface.color = vertexColor.rgb * (0.93 + 0.17 * dot(facing, 0.6 * toSun + vec3(0.0, 0.5, 0.0)));
surface.alpha = vertexColor.a * puff.a * smoothstep(0.0, min(0.5 * radius, 0.4), meshTangent.w);
