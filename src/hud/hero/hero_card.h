#pragma once

#include "hud/hud_context.h"
#include "ui/toolkit/live_meter.h"

namespace orvessa {

class ExpRing;
class HudTargeting;

// Card of the player's own character: level with the ring of experience, name and meters. Follows the world without
// being rebuilt.
class HeroCard {
 public:
  HeroCard(const HudContext& context, HudTargeting& targeting) : c(context), targeting(targeting) {}

  // Returns the card, so that the effects and the pet can be added to it.
  Ref<Element> Build(ToolkitUI::Parent layer);

 private:
  void BuildConnectionNotice(ToolkitUI::Parent layer) const;
  void AddMeter(LiveMeter& meter, ToolkitUI::Parent parent, const char* title, std::string_view classes) const;
  void Refresh();

  const HudContext& c;
  HudTargeting& targeting;
  Ref<ui::Button> level;
  Ref<ExpRing> experience;
  Ref<Label> name;
  LiveMeter cp, hp, mp;
};

}  // namespace orvessa
