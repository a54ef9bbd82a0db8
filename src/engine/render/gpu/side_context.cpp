/*
 * Runs GL calls on a worker in a context that is created at the first Run, while a mutex keeps Run
 * and Close apart.
 */
#include "engine/render/gpu/side_context.h"

#define EGL_NO_X11
#include <EGL/egl.h>
#include <EGL/eglext.h>

#include "engine/render/gpu/gl.h"

namespace engine {

SideContext::SideContext() : display(eglGetCurrentDisplay()), main(eglGetCurrentContext()) {}

bool SideContext::Run(const std::function<void()>& work) {
  const std::lock_guard lock(gate);
  if (!main) return false;
  constexpr EGLint Version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 2, EGL_NONE};
  if (!side) side = eglCreateContext(display, EGL_NO_CONFIG_KHR, main, Version);
  const bool usable = side && eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, side);
  if (usable) {
    work();
    // Waits for the GPU, so that the main context finds the objects complete.
    glFinish();
  } else {
    main = nullptr;  // no further attempt, which would fail again
  }
  // Detaches the context from this thread, since another worker could not make it current
  // otherwise.
  eglReleaseThread();
  return usable;
}

void SideContext::Close() {
  const std::lock_guard lock(gate);
  if (side) eglDestroyContext(display, side);
  main = side = nullptr;
}

}  // namespace engine
