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
// Components call it in their OnGui: a control draws itself and returns its result in the same call. Coordinates are in
// units from the top left. A control is identified by its scope and its rectangle in that scope.
class Gui {
 public:
  // Closes its clip, scroll view, rotation, column or row when it is destroyed.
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

  // Without a texture the rectangle is filled with the tint.
  void Picture(Rect rect, const Sprite& sprite, const PictureStyle& style = {});
  void Box(Rect rect, const Style& style);
  void Text(Rect rect, std::string_view text, const Style& style);
  bool Button(Rect rect, std::string_view text, const Style& style);
  // True when the text was edited in this frame. `maxLength` counts 16-bit units, 0 means no limit. A style that wraps
  // allows several lines.
  bool Field(Rect rect, std::string& text, int maxLength, const Style& style);
  // True when the value was changed in this frame.
  bool Toggle(Rect rect, bool& on, std::string_view text, const Style& style);
  bool Slider(Rect rect, float& value, float low, float high);
  // An invisible button. Returns the position of a click, relative to its corner.
  std::optional<Vec2> Tap(Rect rect);
  // Returns this frame's movement of a press that began in `rect`.
  std::optional<Vec2> Drag(Rect rect);
  Vec2 Size(std::string_view text, const Style& style) const;
  float Height(std::string_view text, const Style& style, float width) const;

  // Clips to `rect`; inside the scope, coordinates start at its corner.
  [[nodiscard]] Scope Clip(Rect rect);
  // Scrolls by wheel and by scroll bars, which have no buttons.
  [[nodiscard]] Scope Scroll(Rect view, Vec2 content, Vec2& offset);
  [[nodiscard]] Scope Turn(Vec2 pivot, float degrees);
  // Stacks controls vertically: each call of Next returns the place for one.
  [[nodiscard]] Scope Column(Rect rect);
  // Starts the next line of the column, with a cell for each width. Cells of width 0 share the rest equally.
  [[nodiscard]] Scope Row(float height, std::initializer_list<float> widths);
  // Returns the place for the next control; a height of 0 means a line in the label style. InvalidOperationError
  // outside a column.
  Rect Next(float height = 0);

  // True when the point, in screen pixels from the bottom left, lies on a box, a scroll view or a control of the last
  // frame.
  bool Covers(Vec2 screenPixels) const;
  // True while a press of this pointer that began on such an area lasts: the game world then ignores it.
  bool Holds(int pointer) const;
  // The centre of an enabled control whose text contained `text` in the last frame, in screen pixels from the bottom
  // left. For input scripts.
  std::optional<Vec2> PlaceOf(std::string_view text) const;
  // True while a text field has the keyboard focus.
  bool IsTyping() const;
  // The drawing of the last frame, in pixels from the top left corner.
  const DrawList& Drawn() const;

  // Called by the engine before and after all calls of OnGui.
  void BeginFrame();
  void EndFrame();

 private:
  void BeginComponent();

  struct State;
  std::unique_ptr<State> state;
};

}  // namespace engine::gui
