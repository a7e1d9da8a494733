// A pool of light as a decal, which follows whatever shape the ground has.
vec4 pool = texture(Base_Map, uv);
surface.color = pool.rgb * _Intensity.x;
surface.alpha = pool.a;
