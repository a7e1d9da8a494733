// A tongue of fire. As it dies, wisps eat it from the outside; where it is thick it burns toward white.
vec4 puff = texture(_Puff, uv);
vec2 place = uv * 2.0 - 1.0;
float ball = max(1.0 - dot(place, place), 0.0);
float heat = max(mix(ball * ball, puff.a * (0.5 + puff.b), 0.4) - 0.2 * (1.0 - vertexColor.a), 0.0);
surface.color = vertexColor.rgb * (1.0 + 0.8 * heat) + 0.4 * heat * vertexColor.a * vertexColor.a;
surface.alpha = smoothstep(0.0, 0.8, heat) * vertexColor.a * 0.75 * smoothstep(0.0, 0.08, meshTangent.w);
