// Light in the air, drawn on the skin of a cone; and, without soft edges, the pool that it makes on the road.
// A ray that grazes the cone crosses little of it, so the glow fades towards the silhouette.
float thickness = _EdgeSoftness.x > 0.0 ? pow(max(abs(dot(surface.normal, toEye)), 1e-4), 0.25 * _EdgeSoftness.x) : 1.0;

// Eyes that are used to daylight do not see it.
float darkness = 1.0 - 0.85 * daylight * smoothstep(0.1, 0.5, skyHorizon.g);

surface.color = _TintColor.rgb * (_Intensity.x * darkness);
surface.alpha = vertexColor.a * thickness;
