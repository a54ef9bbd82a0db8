/*
 * Makes somebody with a HUD card the target, through the combat controls if his avatar is active
 * in the scene, else by a request over the session, one request at a time.
 */
#include "hud/hud_targeting.h"

#include "controls/targeting/combat_interaction.h"
#include "runtime/log.h"
#include "session/senders/action_senders.h"
#include "state/party/party_store.h"

namespace orvessa {

bool HudTargeting::IsTarget(int id) const { return c.combat.TargetId() == id && !c.combat.Selecting(); }

Task<> HudTargeting::SelectHudTarget(int id) {
  const WorldState& world = c.Stores().world;
  const bool hasCard = id == world.PlayerId() || id == world.OwnSummonId() || c.Stores().party.Members()->Contains(id);
  if (id < 1 || !hasCard || pending || !c.Session() || !c.LivingPlayer() || IsTarget(id)) co_return;
  if (const SceneObject* avatar = c.actors.Avatar(id); avatar && avatar->IsActiveInScene() && world.Find(id))
    co_return c.combat.Select(id);
  pending = true;
  try {
    co_await senders::SelectTarget(*c.Session(), id, c.Player()->position);
  } catch (const std::exception& error) {
    LogWarning("[PartyHud] target request failed: ", ErrorName(error));
  }
  pending = false;
}

void HudTargeting::Reset() {
  StopTasks();
  // Cleared after the tasks are stopped: a stopped request may not get to do it, and a flag left
  // set refuses every later selection.
  pending = false;
}

}  // namespace orvessa
