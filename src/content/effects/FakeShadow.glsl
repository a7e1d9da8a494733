// The ground below a vehicle, which little light from the sky reaches.
surface.color = vec3(0);
surface.alpha = vertexColor.a * _Intensity.x;
