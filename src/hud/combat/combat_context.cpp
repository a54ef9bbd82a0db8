/*
 * Answers for the combat HUD whether an actor can be seen and what to call it, and loads the style
 * sheet its controls need.
 */
#include "hud/combat/combat_context.h"

#include "data/labels/entity_names.h"
#include "engine/ui/panels.h"
#include "state/party/party_store.h"

namespace orvessa {

bool CombatContext::IsShown(int id) const {
  const SceneObject* avatar = actors.Avatar(id);
  return avatar && avatar->IsActiveInScene();
}

std::string CombatContext::NameOf(const WorldEntity& actor) const {
  // A party entry with a blank name is passed over as if there were no entry.
  if (!actor.name.empty()) return actor.name;
  const auto* member = client.stores.party.Members()->Find(actor.objectId);
  return member && !member->name.empty() ? member->name : ContentEntityName(actor);
}

void RequireCombatSheet(const HudContext& c) {
  const auto sheet = c.engine.panels.LoadSheet("MobileInterface/Combat");
  if (!sheet) throw InvalidOperationError("The style sheet of the fighting side is missing");
  c.document.safe->AddSheet(sheet);
}

}  // namespace orvessa
