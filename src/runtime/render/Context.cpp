#include "runtime/render/Context.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <SDL_video.h>
#include <cstring>
#include <optional>
#include <stdexcept>

namespace {

EGLDisplay display = EGL_NO_DISPLAY;
EGLContext offscreen = EGL_NO_CONTEXT, known = EGL_NO_CONTEXT;
unsigned number = 0;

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

}  // namespace

unsigned Context::enter() {
  EGLContext current = eglGetCurrentContext();
  if (current == EGL_NO_CONTEXT) current = SDL_GL_GetCurrentContext();  // a GLX context
  if (current == EGL_NO_CONTEXT) {
    if (offscreen == EGL_NO_CONTEXT) createOffscreen();
    if (!eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, offscreen))
      throw std::runtime_error("OpenGL ES can't draw without a window here");
    current = offscreen;
  } else if (offscreen != EGL_NO_CONTEXT && current != offscreen) {
    eglDestroyContext(display, offscreen);
    offscreen = EGL_NO_CONTEXT;
  }
  if (current != known) ++number;
  known = current;
  return number;
}

void Context::closed() { known = EGL_NO_CONTEXT; }
