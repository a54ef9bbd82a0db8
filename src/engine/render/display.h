#pragma once

#include <memory>
#include <string>

#include "engine/render/image.h"

struct SDL_Window;

namespace engine {

enum class Graphics { Window, Offscreen, None };

// The screen and its OpenGL ES context. Every frame is drawn into a picture of our own, which a window only copies:
// so it is the same with a window and without.
class Display {
 public:
  // Where no window can be opened it is offscreen. NotSupportedError without OpenGL ES 3.2.
  Display(Graphics graphics, int width, int height, const std::string& title);
  ~Display();
  Display(const Display&) = delete;
  Display& operator=(const Display&) = delete;

  Graphics Kind() const { return kind; }
  int Width() const { return width; }  // in pixels
  int Height() const { return height; }
  void Resize(int width, int height);  // also offscreen and without graphics
  float RefreshRate() const;           // 0: unknown
  float Dpi() const;                   // 0: unknown
  SDL_Window* Window() const { return kind == Graphics::Window ? window : nullptr; }

  // The last finished frame, opaque, bottom row first. NotSupportedError without graphics.
  Image ReadScreen() const;

  // For the frame.
  void FollowWindow();  // takes the size that the player has given it
  void Show();

 private:
  bool Open(const char* driver, const std::string& title);
  void Close();

  Graphics kind;
  int width, height;
  SDL_Window* window = nullptr;
  void* context = nullptr;
};

}  // namespace engine
