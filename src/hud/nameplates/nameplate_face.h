#pragma once

#include <optional>
#include <string>

#include "state/combat/actor_combat_presentation.h"
#include "ui/base.h"

namespace orvessa {

enum class TargetMarker { None, Selected, Attacking };

// Contents of the plate over an actor's head, however it is drawn.
struct NameplateFace {
  static constexpr float NameWidth = 186, TitleWidth = 220, FillSteps = 200;

  // Converts a colour as packed by the server.
  static Color ColorOf(std::uint32_t packed);
  // Returns the colour of the shadow, one unit below, that sets a text of that colour off from the world.
  static Color ShadowOf(const Color& color);

  bool operator==(const NameplateFace&) const = default;

  std::string name, title;
  Color nameColor, titleColor;
  TargetMarker marker = TargetMarker::None;
  std::optional<float> progress, breath;  // from 0 to 1, in FillSteps
  ActorProgressKind progressKind{};
};

// The glossy ball on both sides of the target's name: red while it is attacked, else blue.
Ref<Texture> TargetMarkerOrb(TargetMarker kind);

}  // namespace orvessa
