#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Chooses as the target somebody who has a card on the HUD: the own character, his companion, a member of the party.
// They need not be in sight.
class HudTargeting final : public MainTasks {
 public:
  explicit HudTargeting(const HudContext& context) : c(context) {}
  ~HudTargeting() { StopTasks(); }

  // Does nothing for anybody else, and for him who is the target already: that would be an action on him.
  Task<> SelectHudTarget(int id);
  bool IsTarget(int id) const;
  void Reset();

 private:
  const HudContext& c;
  bool pending = false;
};

}  // namespace orvessa
