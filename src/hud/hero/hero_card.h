#pragma once

#include "hud/hud_context.h"
#include "ui/toolkit/live_meter.h"

namespace orvessa {

class ExpRing;
class HudTargeting;

// The own character: level with the ring of experience, name and meters. It follows the world in place.
class HeroCard {
 public:
  HeroCard(const HudContext& context, HudTargeting& targeting) : c(context), targeting(targeting) {}

  // Gives the card, for the effects and the pet.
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
