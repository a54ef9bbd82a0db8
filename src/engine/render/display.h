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
  // A window of 0 x 0 takes most of its monitor. NotSupportedError without OpenGL ES 3.2, or where no window can be
  // opened; SDL_VIDEODRIVER=offscreen does without one.
  // It keeps size, safe area, dpi and refresh rates in the facts current.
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

  // For the frame.
  void FollowWindow();  // takes the size that the player has given it
  void ReadMonitor();   // after the window has come to another one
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
