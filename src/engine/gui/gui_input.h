#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/input/input.h"
#include "engine/render/draw_list.h"

namespace engine::gui {

// Identifies a control from frame to frame; 0 is none.
using ControlId = std::uint64_t;

// Assigns presses, wheel and keys to controls. Events arrive before the controls of a frame, so they go to the control
// that was at their position in the last frame. Positions are pixels from the top left corner.
class GuiInput {
 public:
  struct Area {
    ControlId id = 0;  // 0: the area only keeps presses from whatever lies below
    Rect rect;
    Affine fromPixels;
    Rect clip;
    ControlId scroller = 0;  // the innermost scroll view around it, or itself
    bool takesKeys = false;

    bool Contains(Vec2 pixels) const { return clip.Contains(pixels) && rect.Contains(fromPixels.Apply(pixels)); }
  };
  struct Press {
    int pointer, button;
    ControlId id;
    Vec2 position, before;  // `before`: at the end of the last frame, or where the press began
    bool began = true, released = false, cancelled = false;
  };

  // False when the event is not meant for the GUI.
  bool Take(const InputEvent& event, Vec2 pixels);
  void Add(const Area& area) { coming.push_back(area); }
  void EndFrame();

  const Area* AreaAt(Vec2 pixels) const;
  bool Holds(int pointer) const;
  bool IsHovered(ControlId id) const { return id != 0 && id == hovered; }
  const Press* PressOf(ControlId id) const;
  // The position at which a press was released inside the control in this frame.
  std::optional<Vec2> ClickOf(const Area& area) const;
  Vec2 WheelOf(ControlId scroller) const;

  ControlId focus = 0;
  std::vector<InputEvent> typed;  // events of this frame for the focused field

 private:
  bool TakePress(const InputEvent& event, Vec2 pixels);
  bool TakeForPress(const InputEvent& event, Vec2 pixels);
  bool Exists(ControlId id) const;

  std::vector<Area> shown, coming;
  std::vector<Press> presses;
  std::unordered_map<ControlId, Vec2> wheels;
  std::optional<Vec2> mouse;
  ControlId hovered = 0;
  std::uint32_t foreignMouseButtons = 0;  // bits of mouse buttons pressed outside the GUI
};

}  // namespace engine::gui
