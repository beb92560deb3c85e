#include "runtime/render/Context.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <SDL_video.h>
#include <cstring>
#include <optional>
#include <stdexcept>

namespace {

EGLDisplay display = EGL_NO_DISPLAY;
EGLContext offscreen = EGL_NO_CONTEXT;
EGLContext lastEntered = EGL_NO_CONTEXT;
unsigned contextsEntered = 0;

EGLDisplay displayWithoutScreen() {
  const char* extensions = eglQueryString(EGL_NO_DISPLAY, EGL_EXTENSIONS);
  if (extensions && std::strstr(extensions, "EGL_MESA_platform_surfaceless"))
    return eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
  return eglGetDisplay(EGL_DEFAULT_DISPLAY);
}

// Returns a configuration for drawing without a window, or nothing if the machine has none.
std::optional<EGLConfig> findConfig() {
  const EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT, EGL_SURFACE_TYPE,
                           EGL_PBUFFER_BIT, EGL_NONE};
  EGLConfig config;
  constexpr EGLint one = 1;
  EGLint found = 0;
  if (!eglChooseConfig(display, wanted, &config, one, &found) || found == 0) return {};
  return config;
}

void createOffscreen() {
  display = displayWithoutScreen();
  if (eglInitialize(display, nullptr, nullptr) && eglBindAPI(EGL_OPENGL_ES_API)) {
    const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
    if (const auto config = findConfig())
      offscreen = eglCreateContext(display, *config, EGL_NO_CONTEXT, version);
  }
  if (offscreen == EGL_NO_CONTEXT)
    throw std::runtime_error("this machine doesn't support OpenGL ES 2");
}

void enterOffscreen() {
  if (offscreen == EGL_NO_CONTEXT) createOffscreen();
  if (!eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, offscreen))
    throw std::runtime_error("OpenGL ES can't draw without a window here");
}

void destroyOffscreen() {
  if (offscreen != EGL_NO_CONTEXT) eglDestroyContext(display, offscreen);
  offscreen = EGL_NO_CONTEXT;
}

// Returns the context that is in use, or EGL_NO_CONTEXT.
EGLContext currentContext() {
  const EGLContext current = eglGetCurrentContext();
  if (current != EGL_NO_CONTEXT) return current;
  return SDL_GL_GetCurrentContext();  // EGL doesn't know the context of a GLX window
}

// Returns the context of the window or, if there is no window, one for pictures in memory.
EGLContext contextForDrawing() {
  const EGLContext current = currentContext();
  if (current == EGL_NO_CONTEXT) {
    enterOffscreen();
    return offscreen;
  }

  const bool belongsToWindow = current != offscreen;
  if (belongsToWindow) destroyOffscreen();  // no longer needed
  return current;
}

}  // namespace

unsigned Context::enter() {
  const EGLContext context = contextForDrawing();
  if (context != lastEntered) {
    lastEntered = context;
    ++contextsEntered;
  }
  return contextsEntered;
}

void Context::closed() { lastEntered = EGL_NO_CONTEXT; }
