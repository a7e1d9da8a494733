// The context, and what is made once for it.

#include "engine/render/gl/Renderer.h"

#include <epoxy/egl.h>
#include <epoxy/gl.h>

namespace engine {

namespace {

std::unique_ptr<Renderer> renderer;

}

Renderer* Renderer::Current() { return renderer.get(); }

bool Renderer::Open(SDL_Window* window) {
    Close();
    std::unique_ptr<Renderer> opened(new Renderer);
    if (!window && !opened->StartWithoutWindow()) return false;
    opened->device = GlHandle::DeviceOpened();
    opened->CreateSharedResources();
    renderer = std::move(opened);
    return true;
}

void Renderer::Close() {
    renderer.reset();
    GlHandle::DeviceClosed();
}

Renderer::~Renderer() {
    if (!display) return;
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    if (surface) eglDestroySurface(display, surface);
    if (context) eglDestroyContext(display, context);
    // The display stays open until the program ends, ready for the next renderer.
}

// A context without a surface where the device offers that, else with one of a single pixel.
bool Renderer::StartWithoutWindow() {
    const bool surfaceless = epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless");
    display = surfaceless ? eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr)
                          : eglGetDisplay(EGL_DEFAULT_DISPLAY);
    if (!display || !eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_ES_API)) return false;

    const EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_NONE};
    EGLConfig config = nullptr;
    EGLint count = 0;
    if (!eglChooseConfig(display, wanted, &config, 1, &count) || count == 0) return false;

    const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 1, EGL_NONE};
    context = eglCreateContext(display, config, EGL_NO_CONTEXT, version);
    if (!context) return false;
    if (!surfaceless) {
        const EGLint onePixel[] = {EGL_WIDTH, 1, EGL_HEIGHT, 1, EGL_NONE};
        surface = eglCreatePbufferSurface(display, config, onePixel);
    }
    return eglMakeCurrent(display, surface, surface, context);
}

void Renderer::CreateSharedResources() {
    int buffers = 0;
    glGetIntegerv(GL_MAX_COMPUTE_SHADER_STORAGE_BLOCKS, &buffers);
    computes = buffers >= 4;
    kernels.showsNames = epoxy_has_gl_extension("GL_KHR_debug");
    joinsSamples = epoxy_has_gl_extension("GL_EXT_multisampled_render_to_texture");
    CreateSharedPrograms();
    CreateFrameResources();
    CreateWhiteTexture();
    CreateNoiseTexture();
    CreateOverlayBuffers();
}

}
