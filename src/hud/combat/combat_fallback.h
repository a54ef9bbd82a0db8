#pragma once

#include "hud/combat/combat_context.h"

namespace orvessa {

// Combat controls in immediate mode, for when the combat block cannot be built: five buttons, the target, the player's
// own cast and the notice. Call from OnGui. Reports the areas that it covers to InterfaceAreas.
class CombatFallback {
 public:
  // `safe` is in the units of the GUI.
  CombatFallback(const CombatContext& context, const Rect& safe);

  // With `wanted` false it only clears its areas.
  void Draw(bool wanted) const;
  Rect ActionLayout() const;
  // Returns an empty rectangle on a low screen.
  Rect CastLayout() const;

 private:
  void Cover(InterfaceAreas::Name area, const Rect& rect) const;
  float HeroWidth() const;
  void DrawHint(const Rect& button, std::string_view text) const;
  void DrawMainButton(const Rect& cluster) const;
  void DrawSmallButtons(const Rect& cluster) const;
  void DrawCast(const CombatInteraction::CastVisual& cast) const;
  void DrawTarget(const WorldEntity& target) const;
  void DrawNotice(const Rect& cluster) const;

  const CombatContext& c;
  const Rect safe;
  const bool compact;
};

}  // namespace orvessa
