/*
 * Opens SDL's video, a window and an OpenGL ES context, and keeps the size and monitor data in the
 * shared device facts current. The constructor records a size first and then calls Open, which may
 * replace it with what the window really got. Offscreen, a hidden window carries the context;
 * without graphics SDL is not touched and only the size exists. For each frame Show either copies
 * the screen to the window or just waits for the GPU.
 */
#include "engine/render/display.h"

#include <SDL.h>

#include <algorithm>

#include "engine/device/device_facts.h"
#include "engine/engine.h"
#include "engine/render/gpu/gpu.h"
#include "runtime/log.h"

namespace engine {
namespace {

constexpr std::string_view OffscreenDriver = "offscreen";
// Assumed for monitors that do not report their size, and offscreen, so that the pictures are the same as in a window.
constexpr float OrdinaryMonitorDpi = 96;

// True when SDL runs offscreen, which it also chooses by itself when there is no display.
bool IsHidden() { return SDL_GetCurrentVideoDriver() == OffscreenDriver; }
// SDL_GetHint also looks at the environment variable, and gives null when nobody set either.
bool IsAskedToHide() {
  const char* wanted = SDL_GetHint(SDL_HINT_VIDEODRIVER);
  return wanted && wanted == OffscreenDriver;
}

// Nine tenths of the width and height that the desktop's panels leave free.
std::pair<int, int> MostOfTheMonitor(std::pair<int, int> otherwise) {
  SDL_Rect free{};
  if (SDL_GetDisplayUsableBounds(0, &free) != 0) return otherwise;
  // A free area of 1920 x 1040 gives 1728 x 936.
  return {std::max(free.w * 9 / 10, 1), std::max(free.h * 9 / 10, 1)};
}

}  // namespace

Display::Display(Graphics graphics, int width, int height, DeviceFacts& facts) : facts(facts), kind(graphics) {
  RequireMainThread("Opening the display");
  constexpr int UsualWidth = 1280, UsualHeight = 720;
  // Only 0 x 0 has this meaning; a single 0 goes to Resize, which throws.
  const bool fillsMonitor = width == 0 && height == 0;
  fillsMonitor ? Resize(UsualWidth, UsualHeight) : Resize(width, height);
  // The destructor does not run after a throwing constructor, so Open cleans up after itself
  // before it reports failure.
  if (graphics == Graphics::None || Open(graphics, fillsMonitor)) return;
  const char* problem = graphics == Graphics::Window ? "No window can be opened: " : "OpenGL ES 3.2 is needed: ";
  throw NotSupportedError(Concat(problem, std::string_view(SDL_GetError())));
}

Display::~Display() {
  if (kind != Graphics::None) Close();
}

bool Display::Open(Graphics graphics, bool fillsMonitor) {
  kind = graphics;
  const bool offscreen = kind == Graphics::Offscreen;
  if (offscreen) {
    // The override priority is needed to win over an SDL_VIDEODRIVER in the environment.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, OffscreenDriver.data(), SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  }
  SDL_SetHint(SDL_HINT_APP_NAME, program_invocation_short_name);  // the volume control shows it
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");  // the desktop keeps its effects
  // Only with EGL can textures come in beside the frame.
  SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
  const bool started = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  // The hint was meant for the start above only; afterwards the environment's value counts again.
  if (offscreen) SDL_ResetHint(SDL_HINT_VIDEODRIVER);
  if (!started) return false;
  if (IsHidden()) kind = Graphics::Offscreen;
  // A window was wanted but SDL fell back to offscreen. That is a failure unless the user asked
  // for that driver, in which case we go on without a window.
  if (kind != graphics && !IsAskedToHide()) {
    Close();
    SDL_SetError("there is no display");
    return false;
  }

  // SDL picks the window's pixel format from these attributes, so they must be set before the
  // window is created.
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 2);
  for (const SDL_GLattr channel : {SDL_GL_RED_SIZE, SDL_GL_GREEN_SIZE, SDL_GL_BLUE_SIZE})
    SDL_GL_SetAttribute(channel, 8);
  // The window only receives a finished picture and needs no depth.
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  std::pair size(width, height);
  if (fillsMonitor) size = MostOfTheMonitor(size);
  // Offscreen the window only carries the context, and nothing is ever drawn into it.
  window = kind == Graphics::Window
               ? SDL_CreateWindow("", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.first, size.second,
                                  SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI)
               : SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
  context = window ? SDL_GL_CreateContext(window) : nullptr;
  if (!context) {
    // Closing may overwrite SDL's error text, so it is copied and set again for the constructor's
    // message.
    const std::string problem = SDL_GetError();
    Close();
    SDL_SetError("%s", problem.c_str());
    return false;
  }
  if (kind == Graphics::Window) {
    SDL_GL_SetSwapInterval(1);
    ReadMonitor();
    // The desktop may give another size than was asked for, and on dense screens the drawable has
    // more pixels than the window has units.
    FollowWindow();
  } else {
    facts.dpi = OrdinaryMonitorDpi;
  }
  return true;
}

void Display::Close() {
  // The order matters: the context goes before its window, and both before the video system.
  // Members are nulled on the way, and a display that was only half opened can be closed too.
  if (context) SDL_GL_DeleteContext(std::exchange(context, nullptr));
  if (window) SDL_DestroyWindow(std::exchange(window, nullptr));
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Display::ReadMonitor() {
  if (kind != Graphics::Window) return;
  const int monitor = SDL_GetWindowDisplayIndex(window);
  if (SDL_GetDisplayDPI(monitor, &facts.dpi, nullptr, nullptr) != 0) facts.dpi = facts.isPhone ? 0 : OrdinaryMonitorDpi;
  SDL_DisplayMode mode{};
  const auto addRate = [&] {
    const auto rate = static_cast<float>(mode.refresh_rate);
    // SDL reports 0 for an unknown rate. Many modes differ only in their size, so repeated rates
    // are dropped.
    if (rate > 0 && std::ranges::count(facts.refreshRates, rate) == 0) facts.refreshRates.push_back(rate);
  };
  facts.refreshRates.clear();
  // The current mode is read first, which puts its rate, when known, at the front of the list.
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
  // Size and facts change together here, so they cannot drift apart.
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
  // A size of 0 is ignored, and the screen keeps its last one.
  if (newWidth > 0 && newHeight > 0 && (newWidth != width || newHeight != height)) TakeSize(newWidth, newHeight);
}

Bitmap Display::ReadScreen() const {
  const RenderTexture* screen = Gpu::Require("Reading the screen").LastScreen();
  if (!screen) throw InvalidOperationError("No frame was drawn yet");
  Bitmap bitmap{screen->Width(), screen->Height(), ReadPixels(*screen)};
  // Pixels have four bytes, so alpha sits at 3, 7, 11 and so on.
  for (std::size_t alpha = 3; alpha < bitmap.pixels.size(); alpha += 4) bitmap.pixels[alpha] = 255;
  return bitmap;
}

void Display::Show() {
  if (kind == Graphics::Window && !isMinimised) {
    Gpu::Current()->CopyScreenToWindow();
    // With a swap interval of 1 this normally waits for the monitor and so paces the frames.
    SDL_GL_SwapWindow(window);
  } else if (kind != Graphics::None) {
    Gpu::Current()->Finish();  // nothing else keeps frames from piling up
  }
}

}  // namespace engine
