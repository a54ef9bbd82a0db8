#pragma once

#include <functional>
#include <set>
#include <string>

#include "controls/control_context.h"
#include "controls/targeting/combat_interaction.h"

namespace orvessa {

class GameWindows;
class Swimming;

// What the fighting side of the HUD shares. It outlives the blocks, which come and go with the layer.
struct CombatContext : ControlContext {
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

  CombatInteraction& combat;
  Swimming& swimming;
  GameWindows& windows;

  bool targetOptionsOpen = false;
  std::set<int> pledgeNameRequests{};  // the clans that were asked for
};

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
