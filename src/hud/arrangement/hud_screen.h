#pragma once

#include "hud/arrangement/hud_arrangement.h"

// Shared by the files that implement HudArrangement.
namespace orvessa {

inline constexpr float Edge = 8;

inline constexpr std::string_view RingSlots[] = {"#hud-ring-slot-1", "#hud-ring-slot-2", "#hud-ring-slot-3",
                                                 "#hud-ring-slot-4", "#hud-ring-slot-5", "#hud-ring-slot-6",
                                                 "#hud-ring-slot-7", "#hud-ring-slot-8"};

// Sizes of the stick in the built-in layout. The blocks above the stick are placed by these sizes, so that a larger or
// smaller stick of a skin moves neither the chat nor the shortcuts.
namespace usual_stick {
inline constexpr float Size = 120, CompactSize = 78, CompactRaise = 48, WidthShare = 0.28f, HeightShare = 0.4f,
                       Margin = 16;
}

struct HudArrangement::Screen {
  template <class T>
  T BySize(T usual, T ifCompact, T ifNarrow) const {
    return narrow ? ifNarrow : compact ? ifCompact : usual;
  }
  float HeroWidth() const { return BySize(layout.heroWidth, layout.heroCompactWidth, layout.heroNarrowWidth); }
  // Returns the left limit of the middle third, which is kept free for the world.
  float MiddleLeft() const { return std::floor(width / 3); }
  float StickTop() const {
    using namespace usual_stick;
    const float stick =
        std::min({(compact ? CompactSize : Size) * joystickFactor, WidthShare * width, HeightShare * height});
    return height - stick - Margin - (compact && narrow ? CompactRaise : 0);
  }

  const HudLayout& layout;
  float width, height, safeLeft;
  bool compact, narrow, phone, rightHanded;  // phone: a low screen in landscape
  float joystickFactor;
};

}  // namespace orvessa
