// A surface of one colour.

surface.color = _BaseColor.rgb * vertexColor.rgb;
surface.roughness = _Roughness.x;
surface.metal = _Metal.x;
