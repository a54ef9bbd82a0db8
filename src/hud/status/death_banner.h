#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// A word across the screen for the first seconds after the own character has fallen. He who enters dead gets none.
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
