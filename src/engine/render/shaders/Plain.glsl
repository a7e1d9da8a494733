// A surface of one colour.

surface.color = _BaseColor.rgb * vertexColor.rgb;
surface.roughness = _Roughness.x;
surface.metal = _Metal.x;
surface.emission = surface.color * sqrt(mix(shelterAmbient.g, skyHorizon.g, daylight)) * _Indoors.x;
