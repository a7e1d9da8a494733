// A lump with a rough outline, lit from above.
vec4 puff = texture(_Puff, uv);
vec2 place = uv * 2.0 - 1.0;
float top = normalize(meshTangent.xyz).y * place.x + normalize(meshNormal).y * place.y;
surface.color = vertexColor.rgb * (0.85 + 0.3 * top);
surface.alpha = vertexColor.a * smoothstep(0.3, 0.45, puff.a);
