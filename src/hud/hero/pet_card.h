#pragma once

#include "hud/hero/beast_shots.h"
#include "settings/stored.h"
#include "state/pets/pet_requests.h"
#include "ui/toolkit/live_meter.h"
#include "windows/shared/view_key.h"

namespace orvessa {

class ActionButtons;
class BasicActions;
class HudTargeting;

// Card of the player's own pet or summon, in the hero's card: its condition and its commands. Hidden without one, and
// on horseback.
class PetCard {
 public:
  static constexpr StoredFlag PetCardCollapsed{"mobile.hud.petcard.collapsed", false};

  PetCard(const HudContext& context, HudTargeting& targeting, BasicActions& actions, ActionButtons& buttons)
      : shots(context), c(context), targeting(targeting), actions(actions), buttons(buttons) {}

  void BuildPetHud(ToolkitUI::Parent hero);
  std::string OwnSummonName() const;
  // Returns 0 without a companion.
  int OwnSummonTemplate() const { return Pet() ? Pet()->templateId : 0; }

  BeastShots shots;

 private:
  const PetInfo* Pet() const;
  void ShowFolded() const;
  void RefreshPetHud();
  void RebuildPetHudControls(const PetInfo& pet);
  void ShowFigures(const PetInfo& pet);
  Task<> SelectOwnSummon();
  Task<> PetHudCommand(PetCommand command);
  Task<> PetHudSkill(int actionId);

  const HudContext& c;
  HudTargeting& targeting;
  BasicActions& actions;
  ActionButtons& buttons;

  Ref<Element> root, body, controls, attack, toggle;
  Ref<ui::Button> name;
  LiveMeter hp, mp, fed, experience;
  ViewKey controlsKey;
  std::int64_t controlsShown = -1, revisionShown = -1;
  int namesShown = 0;
};

}  // namespace orvessa
