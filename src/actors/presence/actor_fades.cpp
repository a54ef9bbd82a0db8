/*
 * Chooses between a visible fade and an immediate change, and turns the stealth state of actors
 * into translucency. Every few frames it compares the world's actors with the shown avatars, and
 * the pool does the animation.
 */
#include "actors/presence/actor_fades.h"

#include "actors/actor_state.h"
#include "actors/dressing/avatar_skin_merge.h"
#include "session/client_state.h"

namespace orvessa {

ActorFades::ActorFades(Engine& engine, const ClientState& client, ActorState& actors)
    : engine(engine), client(client), actors(actors), pool(engine) {
  // A merge would take the fade's material for that of the parts.
  pool.fadingChanged = [](SceneObject& avatar, bool fading) {
    if (AvatarSkinMerge* merge = avatar.Find<AvatarSkinMerge>()) merge->Hold(fading);
  };
}

void ActorFades::FadeOut(SceneObject& avatar, Action retire) {
  if (!client.applicationPaused && client.Stage() == SessionStage::InWorld && avatar.IsActiveInScene())
    return pool.FadeOut(avatar, std::move(retire));
  // Ends any fade first, so the avatar has its own materials back when `retire` takes it.
  pool.Cancel(avatar);
  retire();
}

void ActorFades::StepActorFades() {
  if (engine.frame.number >= nextStealthScan) StepActorStealth();
  pool.Step();
}

void ActorFades::StepActorStealth() {
  nextStealthScan = engine.frame.number + StealthScanFrames;
  for (auto& [id, shown] : actors.visible) {
    const WorldEntity* actor = client.stores.world.Find(id);
    if (!actor || !shown.avatar) continue;
    const bool sneaks = actor->combatVisuals && actor->combatVisuals->stealth;
    // Repeated at every scan. The pool ignores an unchanged target, and an avatar it had no room
    // for gets another chance.
    if (sneaks) pool.SetTranslucent(*shown.avatar, StealthAlpha);
    // The exchange stores the new state and returns the old one, so the hold is released only at
    // the scan where sneaking ends.
    if (std::exchange(shown.translucent, sneaks) && !sneaks) pool.ClearTranslucent(*shown.avatar);
  }
}

}  // namespace orvessa
