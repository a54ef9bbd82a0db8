#pragma once

#include <unordered_map>
#include <vector>

#include "engine/gui/gui.h"
#include "engine/gui/gui_canvas.h"
#include "engine/gui/gui_input.h"
#include "runtime/event.h"

namespace engine::gui {

struct Gui::State {
  enum class Kind { Blocker, Scope, Button, Field, Slider, Tap, Drag, Scroller, Bar };

  // One open scope.
  struct Level {
    ControlId id = 1, scroller = 0;
    Affine place;  // into the units of the screen
    Rect clip = NoClip;
    bool flows = false;
    Rect room;                  // space that Next has not handed out yet
    std::vector<float> widths;  // widths of the row's remaining cells, the next one last
    bool isRow = false;
  };
  // Editing state of the focused field.
  struct Typing {
    ControlId id = 0;
    std::size_t anchor = 0, caret = 0;
    Vec2 scroll{0, 0};
    bool composing = false;
  };

  State(Gui& gui, Engine& engine);

  Scope Open(Level level);
  Level Inner(Vec2 size);
  ControlId Identify(Kind kind, const Rect& rect);
  GuiInput::Area Register(Kind kind, const Rect& rect);
  GuiCanvas::Place Here() const;
  Rect ClipTo(const Rect& rect) const;

  const Look& LookOf(const Style& style, ControlId id, bool on = false) const;
  void DrawBack(const Rect& rect, const Style& style, const Look& look);
  void DrawText(const Rect& rect, std::string_view text, const Style& style, const Look& look);
  TextFormat FormatOf(const Style& style) const;
  // `on`: the state of a toggle before the click.
  bool Clicked(const Rect& rect, std::string_view text, const Style& style, std::optional<bool> on);
  bool DragThumb(const GuiInput::Area& area, int axis, float length, float& share);
  void ScrollBar(const Rect& bar, int axis, float shown, float whole, float& offset);
  bool Type(std::string& text, int maxLength, bool multiline, bool reopen);
  TextBlock LayOutTyping(const Rect& box, const std::string& text, const Style& style) const;
  void DrawTyping(const Rect& rect, const std::string& text, const Style& style);

  Gui& gui;
  Engine& engine;
  GuiInput input;
  GuiCanvas canvas;
  std::vector<Level> levels;
  std::vector<std::pair<std::string, Rect>> texts;       // texts of this frame, with their rectangles in pixels
  std::unordered_map<ControlId, std::uint32_t> repeats;  // how often an equal control has come in this frame
  Typing typing;
  float grip = 0;  // offset of the press in the thumb that it drags
  Subscription drawPass;
};

// The rectangle with the style's fixed sizes, and the room inside its padding.
Rect Fixed(Rect rect, const Style& style);
Rect Padded(const Rect& rect, const Style& style);

}  // namespace engine::gui
