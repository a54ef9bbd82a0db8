#pragma once

#include "hud/arrangement/hud_arrangement.h"

// What the files of HudArrangement share.
namespace orvessa {

inline constexpr float Edge = 8;

inline constexpr std::string_view RingSlots[] = {"#hud-ring-slot-1", "#hud-ring-slot-2", "#hud-ring-slot-3",
                                                 "#hud-ring-slot-4", "#hud-ring-slot-5", "#hud-ring-slot-6",
                                                 "#hud-ring-slot-7", "#hud-ring-slot-8"};

// The stick of the built-in layout. What stands above it goes by these sizes on purpose, and not by the skin's: a
// larger or smaller stick of a skin moves neither the chat nor the shortcuts.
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
  // The middle third belongs to the world.
  float MiddleLeft() const { return std::floor(width / 3); }
  float StickTop() const {
    using namespace usual_stick;
    const float stick =
        std::min({(compact ? CompactSize : Size) * joystickFactor, WidthShare * width, HeightShare * height});
    return height - stick - Margin - (compact && narrow ? CompactRaise : 0);
  }

  const HudLayout& layout;
  float width, height, safeLeft;
  bool compact, narrow, phone, rightHanded;  // a phone is low, and held across
  float joystickFactor;
};

}  // namespace orvessa
