#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Text across the screen for the first seconds after the player's own character has fallen. Not shown to a player who
// enters the world dead.
class DeathBanner {
 public:
  explicit DeathBanner(const HudContext& context) : c(context) {}

  // Once a frame.
  void UpdateDeathBanner();

 private:
  void Build();

  const HudContext& c;
  Ref<Element> banner, word;
  int playerId = 0;
  bool sawDead = false;
  double diedAt = 0;
};

}  // namespace orvessa
