// The light of a lens, added to the triangles that the lens is painted on. "_Span" and "_Heights" hold its Livery::Frame.

vec3 painted = texture(_LiveryColor, uv * _LiveryFrame.xy + _LiveryFrame.zw, -0.8).rgb;
float along = (uv.x - _Span.x) / max(_Span.y - _Span.x, 1e-4);
vec2 heights = mix(_Heights.xy, _Heights.zw, along);
vec2 fromMiddle = abs(vec2(along, (uv.y - heights.x) / max(heights.y - heights.x, 1e-4)) * 2.0 - 1.0);
float reach = _Span.z > 0.0 ? length(fromMiddle) : max(fromMiddle.x, fromMiddle.y);
float inside = clamp((1.0 - reach) / max(fwidth(reach), 1e-4) + 0.5, 0.0, 1.0);

// The pattern of the lens shows in its light, and the bulb behind its middle burns toward white.
float clear = _Span.y > _Span.x ? inside * smoothstep(0.1, 0.5, max(painted.r, painted.g)) : 1.0;
vec3 light = _EmissionColor.rgb * _EMISSION.x;
float bulb = _Span.y > _Span.x ? 1.0 - smoothstep(0.0, 1.1, length(fromMiddle)) : 0.4;
surface.color = clear * (light + 0.3 * bulb * light.r * light.r * vec3(1.0, 0.8, 0.5));
