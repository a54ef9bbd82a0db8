#pragma once

#include <string>

#include "engine/bitmap.h"

struct SDL_Window;

namespace engine {

struct DeviceFacts;
enum class Graphics;

// The screen and its OpenGL ES context. Every frame is drawn into a picture of our own, which a window only copies:
// so it is the same with a window and without.
class Display {
 public:
  // A window of 0 x 0 fills most of its monitor. NotSupportedError without OpenGL ES 3.2, or when no window can be
  // opened; SDL_VIDEODRIVER=offscreen works without one.
  // Keeps the size, safe area, dpi and refresh rates in `facts` up to date.
  Display(Graphics graphics, int width, int height, DeviceFacts& facts);
  ~Display();
  Display(const Display&) = delete;
  Display& operator=(const Display&) = delete;

  Graphics Kind() const { return kind; }
  int Width() const { return width; }  // in pixels
  int Height() const { return height; }
  void Resize(int width, int height);  // also offscreen and without graphics
  void SetTitle(const std::string& title);

  // The last finished frame, opaque, bottom row first. NotSupportedError without graphics.
  Bitmap ReadScreen() const;

  // Called by the frame loop.
  void FollowWindow();  // adopts the size that the player has given the window
  void ReadMonitor();   // for when the window has moved to another monitor
  void Show();

  bool isMinimised = false;  // then the screen keeps its picture

 private:
  bool Open(Graphics graphics, bool fillsMonitor);
  void Close();
  void TakeSize(int width, int height);

  DeviceFacts& facts;
  Graphics kind;
  int width = 0, height = 0;
  SDL_Window* window = nullptr;
  void* context = nullptr;
};

}  // namespace engine
