#include "engine/render/display.h"

#include <SDL.h>

#include <algorithm>

#include "engine/device/device_facts.h"
#include "engine/engine.h"
#include "engine/render/gpu/gpu.h"
#include "runtime/log.h"

namespace engine {

Display::Display(Graphics graphics, int width, int height, DeviceFacts& facts) : facts(facts), kind(graphics) {
  RequireMainThread("Opening the display");
  Resize(width, height);
  if (graphics == Graphics::None) return;
  if (graphics == Graphics::Window) {
    if (Open(Graphics::Window)) return;
    LogInfo("[Display] No window can be opened, drawing offscreen: ", std::string_view(SDL_GetError()));
  }
  if (!Open(Graphics::Offscreen)) throw NotSupportedError(std::string("OpenGL ES 3.2 is needed: ") + SDL_GetError());
}

Display::~Display() {
  if (kind != Graphics::None) Close();
}

bool Display::Open(Graphics graphics) {
  kind = graphics;
  const bool offscreen = kind == Graphics::Offscreen;
  if (offscreen) {
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  }
  const bool started = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  if (offscreen) SDL_ResetHint(SDL_HINT_VIDEODRIVER);
  if (!started) return false;
  if (std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen") kind = Graphics::Offscreen;

  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 2);
  for (const SDL_GLattr channel : {SDL_GL_RED_SIZE, SDL_GL_GREEN_SIZE, SDL_GL_BLUE_SIZE})
    SDL_GL_SetAttribute(channel, 8);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  // Offscreen the window only carries the context, and nothing is ever drawn into it.
  window = kind == Graphics::Window
               ? SDL_CreateWindow("", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                  SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI)
               : SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
  context = window ? SDL_GL_CreateContext(window) : nullptr;
  if (!context) {
    const std::string problem = SDL_GetError();
    Close();
    SDL_SetError("%s", problem.c_str());
    return false;
  }
  if (kind == Graphics::Window) {
    SDL_GL_SetSwapInterval(1);
    ReadMonitor();
    FollowWindow();
  } else {
    constexpr float ordinaryMonitorDpi = 96;  // so that the same pictures come out as in a window
    facts.dpi = ordinaryMonitorDpi;
  }
  return true;
}

void Display::Close() {
  if (context) SDL_GL_DeleteContext(std::exchange(context, nullptr));
  if (window) SDL_DestroyWindow(std::exchange(window, nullptr));
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Display::ReadMonitor() {
  const int monitor = SDL_GetWindowDisplayIndex(window);
  if (SDL_GetDisplayDPI(monitor, &facts.dpi, nullptr, nullptr) != 0) facts.dpi = 0;
  SDL_DisplayMode mode{};
  const auto addRate = [&] {
    const auto rate = static_cast<float>(mode.refresh_rate);
    if (rate > 0 && std::ranges::count(facts.refreshRates, rate) == 0) facts.refreshRates.push_back(rate);
  };
  facts.refreshRates.clear();
  if (SDL_GetCurrentDisplayMode(monitor, &mode) == 0) addRate();
  for (int i = 0; i < SDL_GetNumDisplayModes(monitor); ++i)
    if (SDL_GetDisplayMode(monitor, i, &mode) == 0) addRate();
}

void Display::Resize(int newWidth, int newHeight) {
  RequireMainThread("Resizing the display");
  if (std::min(newWidth, newHeight) < 1 || std::max(newWidth, newHeight) > LargestBitmapSide)
    throw ArgumentError("A screen cannot have this size", "width");
  if (window && kind == Graphics::Window) SDL_SetWindowSize(window, newWidth, newHeight);
  TakeSize(newWidth, newHeight);
}

void Display::TakeSize(int newWidth, int newHeight) {
  facts.width = width = newWidth;
  facts.height = height = newHeight;
  facts.safeArea = {0, 0, static_cast<float>(width), static_cast<float>(height)};
}

void Display::SetTitle(const std::string& title) {
  if (window) SDL_SetWindowTitle(window, title.c_str());
}

void Display::FollowWindow() {
  if (kind != Graphics::Window) return;
  int newWidth = 0, newHeight = 0;
  SDL_GL_GetDrawableSize(window, &newWidth, &newHeight);
  if (newWidth > 0 && newHeight > 0 && (newWidth != width || newHeight != height)) TakeSize(newWidth, newHeight);
}

Bitmap Display::ReadScreen() const {
  const RenderTexture* screen = Gpu::Require("Reading the screen").LastScreen();
  if (!screen) throw InvalidOperationError("No frame was drawn yet");
  Bitmap bitmap{screen->Width(), screen->Height(), ReadPixels(*screen)};
  for (std::size_t alpha = 3; alpha < bitmap.pixels.size(); alpha += 4) bitmap.pixels[alpha] = 255;
  return bitmap;
}

void Display::Show() {
  if (kind == Graphics::Window) {
    Gpu::Current()->CopyScreenToWindow();
    SDL_GL_SwapWindow(window);
  } else if (kind == Graphics::Offscreen) {
    Gpu::Current()->Finish();  // nothing else keeps frames from piling up
  }
}

}  // namespace engine
