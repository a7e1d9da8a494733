// Tinted glass.

surface.color = _BaseColor.rgb;
surface.alpha = _BaseColor.a;
surface.roughness = 0.03;
