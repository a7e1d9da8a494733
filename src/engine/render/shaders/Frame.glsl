// What every program knows of the frame. FrameBlock in gl/Renderer_Passes.cpp mirrors it. Colours are linear.

precision highp sampler2DShadow;
precision highp usampler2D;

layout(std140, binding = 0) uniform Frame {
    mat4 eyeToClip;
    mat4 clipToEye;
    mat4 eyeToShadow;
    mat4 eyeToShelter;
    vec3 eye;                   // in the world, m
    float seconds;              // of the game's clock, anew each hour
    vec3 toSun;
    float shadowTexel;          // share of the shadow map; 0 without shadows
    vec3 sun;
    float shadowTexelMetres;
    vec3 skyAbove;
    float fogDensity;           // 0..1
    vec3 skyHorizon;
    bool toneCurve;
    vec3 skyBelow;
    float probeLevels;          // mipmaps of the reflection probe; 0 without one
    vec3 probePosition;         // from the eye, m
    vec3 probeHalfSize;         // m
    vec3 shelterHalfSize;       // m; 0 without one
    float shelterDepth;         // m
    vec3 shelterAmbient;
    vec2 tilesPerPixel;         // of the light culling
};
