#pragma once

#include <functional>
#include <set>
#include <string>

#include "controls/targeting/combat_interaction.h"
#include "hud/hud_context.h"

namespace orvessa {

class Swimming;

// What the card of another player offers beside a whisper. A button whose function is unset is left out.
struct TargetSocialHooks {
  std::function<Task<>(std::string name, bool partyDuel)> challengeDuel;
  std::function<Task<>(std::string name)> inviteFriend;
  std::function<Task<>(std::string name, bool blocked)> setBlocked;
  std::function<bool(std::string_view name)> isBlocked;  // comes with setBlocked
};

// What the fighting side of the HUD shares. It outlives the blocks, which come and go with the layer.
struct CombatContext : HudContext {
  WorldState& World() const { return client.stores.world; }
  // Null without one, and for one that the world does not know.
  const WorldEntity* Target() const { return World().Find(combat.TargetId()); }
  bool IsShown(int id) const;
  // A press on it would begin a talk and not a fight.
  bool TalksTo(const WorldEntity* actor) const {
    return actor && actor->isNpc && !actor->attackable && !combat.forceAttack;
  }
  // Its own, else the party's word for it, else that of its kind. May be empty.
  std::string NameOf(const WorldEntity& actor) const;

  Swimming& swimming;

  TargetSocialHooks social{};
  bool targetOptionsOpen = false;
  std::set<int> pledgeNameRequests{};  // the clans that were asked for
  // A double tap that came before the server had confirmed the choice.
  int nearbyPendingAction = 0;
  double nearbyPendingUntil = 0;
};

// Gives the interface the sheet of the fighting side. InvalidOperationError when it is missing or broken.
void RequireCombatSheet(const HudContext& c);

// Holds an element of a layer that others may clear, and takes it along when it ends.
class HudElement : public Ref<Element> {
 public:
  explicit HudElement(const Ref<Element>& element) : Ref(element) {}
  HudElement(const HudElement&) = delete;
  ~HudElement() {
    if (Element* element = Get()) element->Remove();
  }
};

}  // namespace orvessa
