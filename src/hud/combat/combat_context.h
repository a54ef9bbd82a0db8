#pragma once

#include <functional>
#include <set>
#include <string>

#include "controls/targeting/combat_interaction.h"
#include "hud/hud_context.h"

namespace orvessa {

class Swimming;

// Actions that the card of another player offers besides a whisper. A button whose function is unset is left out.
struct TargetSocialHooks {
  std::function<Task<>(std::string name, bool partyDuel)> challengeDuel;
  std::function<Task<>(std::string name)> inviteFriend;
  std::function<Task<>(std::string name, bool blocked)> setBlocked;
  std::function<bool(std::string_view name)> isBlocked;  // comes with setBlocked
};

// State shared by the combat part of the HUD. It outlives the blocks, which are rebuilt with the layer.
struct CombatContext : HudContext {
  WorldState& World() const { return client.stores.world; }
  // Null without a target, and for a target that the world does not know.
  const WorldEntity* Target() const { return World().Find(combat.TargetId()); }
  bool IsShown(int id) const;
  // True when a press on `actor` would begin a talk and not a fight.
  bool TalksTo(const WorldEntity* actor) const {
    return actor && actor->isNpc && !actor->attackable && !combat.forceAttack;
  }
  // Returns the actor's own name, else its name in the party, else that of its kind. May be empty.
  std::string NameOf(const WorldEntity& actor) const;

  Swimming& swimming;

  TargetSocialHooks social{};
  bool targetOptionsOpen = false;
  std::set<int> pledgeNameRequests{};  // clans whose names were requested
  // Target of a double tap that came before the server had confirmed the choice.
  int nearbyPendingAction = 0;
  double nearbyPendingUntil = 0;
};

// Adds the style sheet of the combat controls to the interface. Throws InvalidOperationError when it is missing or
// broken.
void RequireCombatSheet(const HudContext& c);

// Owns an element of a layer that others may clear, and removes it on destruction.
class HudElement : public Ref<Element> {
 public:
  explicit HudElement(const Ref<Element>& element) : Ref(element) {}
  HudElement(const HudElement&) = delete;
  ~HudElement() {
    if (Element* element = Get()) element->Remove();
  }
};

}  // namespace orvessa
