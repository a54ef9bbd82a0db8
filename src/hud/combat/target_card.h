#pragma once

#include "hud/combat/combat_context.h"

namespace orvessa {

// Card of the chosen actor: name, health or clan, and a fold-out with options. Each choice gets its own card.
class TargetCard {
 public:
  TargetCard(CombatContext& context, const WorldEntity& target);

 private:
  const WorldEntity* Current() const { return c.combat.TargetId() == id ? c.Target() : nullptr; }

  void BuildHeader(const std::string& title);
  void BuildHealth(const WorldEntity& target, const std::string& title);
  void BuildOptions();
  Ref<Element> AddOption(std::string_view name, std::string_view text, const StoredFlag& flag);
  void OpenMonsterInfo(Click& click);

  void Refresh();
  void Unfold(bool open);
  void ShowFarmLock();
  void ColorName();
  void ShowClan(int clanId);
  void ShowHealth(const WorldEntity& target);

  CombatContext& c;
  const int id;
  const bool monster, playerTarget;
  int targetLevel = 0, shownPlayerLevel = -1;
  double shownHp = 0, shownMaximum = 0;
  std::optional<bool> shownFarm;

  HudElement root;
  Ref<Label> name, clan, unavailableHp;
  Ref<Element> menu, clear, meter, options, closeRow, autoRow;
};

// Placeholder that the HUD editor moves while no target is chosen.
void BuildDemoTarget(const HudContext& c);

}  // namespace orvessa
