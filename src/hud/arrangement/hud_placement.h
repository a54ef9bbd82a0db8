#pragma once

#include <map>
#include <string>

#include "runtime/numbers.h"
#include "ui/base.h"
#include "ui/skin/hud_layout.h"

namespace orvessa {

// The player's changes to one block of the HUD.
struct HudPlacement {
  static constexpr float MinScale = 0.5f, MaxScale = 2, MinStretch = 0.5f, MaxStretch = 2.5f, MinOpacity = 0.1f;

  bool operator==(const HudPlacement&) const = default;

  static bool Differs(float factor) { return std::abs(factor - 1) > 0.001f; }

  void SetScale(float value) { scale = Clamp(value, MinScale, MaxScale); }
  void SetWidth(float value) { width = Clamp(value, MinStretch, MaxStretch); }
  void SetHeight(float value) { height = Clamp(value, MinStretch, MaxStretch); }
  void SetOpacity(float value) { opacity = Clamp(value, MinOpacity, 1); }

  bool Translucent() const { return opacity < 0.999f; }
  bool Stretched() const { return Differs(width) || Differs(height); }
  bool Resized() const { return Differs(scale) || Stretched(); }
  bool IsDefault() const { return glm::dot(offset, offset) <= 0.01f && !Resized() && !Translucent() && !hidden; }
  // Returns this placement combined with the skin's own factors for the block.
  HudPlacement Over(const HudLayout::Movable& block) const {
    return {offset, scale * block.scale, width * block.width, height * block.height, opacity, hidden};
  }

  Vec2 offset{0, 0};  // from where the arrangement puts the block
  float scale = 1, width = 1, height = 1, opacity = 1;
  bool hidden = false;
};

// Placements by the key of the block. A missing block has the default placement.
using HudPlacements = std::map<std::string, HudPlacement, std::less<>>;

inline bool HudStretchY(std::string_view key) { return key == "system" || key == "chat" || key == "party"; }
inline bool HudStretchX(std::string_view key) {
  return HudStretchY(key) || key == "hero" || key == "target" || key == "nearby";
}

}  // namespace orvessa
