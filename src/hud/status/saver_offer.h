#pragma once

#include "engine/device/power.h"
#include "hud/hud_context.h"
#include "hud/status/timed_card.h"

namespace orvessa {

// Offers the battery saver when the battery runs low. An offer that runs out counts as refused, which is remembered.
class SaverOffer {
 public:
  explicit SaverOffer(const HudContext& context);

  void Build(ToolkitUI::Parent strip);
  // Once a second while the HUD stands.
  void Refresh(const BatteryFigures& battery);

 private:
  bool Wanted();
  void DeclineSaverOffer() const;

  const HudContext& c;
  TimedCard card;
  Ref<Label> title;
  float level = -1;
  bool charging = false;
};

}  // namespace orvessa
