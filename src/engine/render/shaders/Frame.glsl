// What every program knows of the frame. FrameBlock in gl/Renderer_Passes.cpp mirrors it. Colours are linear.

precision highp usampler2D;

layout(std140, binding = 0) uniform Frame {
    mat4 eyeToClip;
    mat4 clipToEye;
    mat4 eyeToShadow;               // to -1..1 on each axis of the shadow map
    mat4 eyeToShelter;              // to -1..1 on each axis of its box; beyond it without one
    vec3 eye;                       // in the world, m
    float seconds;                  // of the game's clock, anew each hour
    vec3 toSun;
    float shadowTexel;              // share of the shadow map; 0 without shadows
    mediump vec3 sun;
    float shadowTexelMetres;
    mediump vec3 skyAbove;
    mediump float fogDensity;       // 0..1
    mediump vec3 skyHorizon;
    bool toneCurve;
    mediump vec3 skyBelow;
    mediump float probeLevels;      // mipmaps of the reflection probe; 0 without one
    vec3 probePosition;             // from the eye, m
    vec3 probeHalfSize;             // m
    mediump vec3 shelterAmbient;
    float shelterDimming;           // of daylight between an end and the middle, as a power of 2
    mediump vec3 sunlight;          // on what faces the sun
    mediump vec3 ambient;           // light from all sides on what stands upright
    mediump vec3 ambientRise;       // what faces up gets more, and what faces down less
    mediump vec3 hazeLow;           // fog toward the horizon, and higher up
    mediump vec3 hazeHigh;
    vec2 tilesPerPixel;             // of the light culling
};
