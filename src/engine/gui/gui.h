#pragma once

#include <cstddef>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/gui/style.h"

namespace engine {
class Engine;
}

namespace engine::gui {

// The immediate-mode GUI, for developer panels and for windows drawn without elements. It lies above all panels.
// Components call it in their OnGui: a control draws itself and answers in the same call. Units count from the top
// left. A control is the same as in the last frame if its scope and its rectangle in it are.
class Gui {
 public:
  // What it began ends with it.
  class Scope {
   public:
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;
    ~Scope();

   private:
    friend class Gui;
    Scope(Gui& gui, std::size_t depth) : gui(gui), depth(depth) {}
    Gui& gui;
    std::size_t depth;
  };

  explicit Gui(Engine& engine);
  ~Gui();

  Skin skin = Skin::Standard();  // stays from frame to frame
  // These three start anew in each OnGui.
  Color tint{1, 1, 1, 1};
  bool enabled = true;  // false: takes no input; the look is the caller's tint
  float scale = 1;      // pixels per unit

  // No texture: the plain tint.
  void Picture(Rect rect, const Sprite& sprite, const PictureStyle& style = {});
  void Box(Rect rect, const Style& style);
  void Text(Rect rect, std::string_view text, const Style& style);
  bool Button(Rect rect, std::string_view text, const Style& style);
  // True: edited in this frame. `maxLength` counts 16-bit units, 0 is no limit. A style that wraps takes several lines.
  bool Field(Rect rect, std::string& text, int maxLength, const Style& style);
  // True: changed in this frame.
  bool Toggle(Rect rect, bool& on, std::string_view text, const Style& style);
  bool Slider(Rect rect, float& value, float low, float high);
  // An invisible button; where, from its corner.
  std::optional<Vec2> Tap(Rect rect);
  // This frame's movement of a press that began here.
  std::optional<Vec2> Drag(Rect rect);
  Vec2 Size(std::string_view text, const Style& style) const;
  float Height(std::string_view text, const Style& style, float width) const;

  // Inside, coordinates start at its corner.
  [[nodiscard]] Scope Clip(Rect rect);
  // Shows a bar without buttons, and moves by bar and wheel.
  [[nodiscard]] Scope Scroll(Rect view, Vec2 content, Vec2& offset);
  [[nodiscard]] Scope Turn(Vec2 pivot, float degrees);
  // Controls under each other: Next gives each its place.
  [[nodiscard]] Scope Column(Rect rect);
  // The next line of the column. A width of 0 is an equal share of the rest.
  [[nodiscard]] Scope Row(float height, std::initializer_list<float> widths);
  // 0: a line of the label style. InvalidOperationError outside a column.
  Rect Next(float height = 0);

  // The point, in screen pixels from the bottom left, lies on a box, a scroll view or a control of the last frame.
  bool Covers(Vec2 screenPixels) const;
  // A press of this pointer began on one, in this frame or earlier: the world below leaves it alone.
  bool Holds(int pointer) const;
  // The middle of what showed this piece of a text in the last frame and is enabled, in screen pixels from the bottom
  // left. For input scripts.
  std::optional<Vec2> PlaceOf(std::string_view text) const;
  // A field takes the keys.
  bool IsTyping() const;
  // What the last frame drew, in pixels from the top left corner.
  const DrawList& Drawn() const;

  // For the engine: around all calls of OnGui.
  void BeginFrame();
  void EndFrame();

 private:
  void BeginComponent();

  struct State;
  std::unique_ptr<State> state;
};

}  // namespace engine::gui
