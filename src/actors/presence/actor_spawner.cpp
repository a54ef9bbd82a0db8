/*
 * Builds avatars for chosen actors, exchanges them when a better model is ready, and takes them
 * away again. Present decides what an actor gets, ShowActor charges the work to the frame's budget
 * and turns an exception into a retry time, and Spawn assembles the avatar aside before it enters
 * actors.visible. On removal the entry leaves that map first; the avatar then fades out if it is
 * animated, and RetireAvatar releases its components and returns the body to the pool. BeginFrame
 * has to precede Present in a frame, since avatars and logical anchors draw on the same budget.
 */
#include "actors/presence/actor_spawner.h"

#include "actors/animation/avatar_animation.h"
#include "actors/animation/clip_choice.h"
#include "actors/dressing/actor_dresser.h"
#include "actors/dressing/avatar_armor.h"
#include "actors/dressing/avatar_equipment.h"
#include "actors/dressing/avatar_skin_merge.h"
#include "actors/dressing/npc_equipment.h"
#include "actors/motion/actor_motion.h"
#include "actors/mounts/actor_attachment_visual.h"
#include "actors/presence/actor_fades.h"
#include "actors/presence/npc_logical_anchor.h"
#include "actors/templates/actor_templates.h"
#include "actors/templates/template_rules.h"
#include "measure/game_performance.h"
#include "measure/stall_stage_log.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "session/client_state.h"
#include "world/drawing/world_entity_render_layer.h"

namespace orvessa {
namespace {

constexpr std::size_t MostWarnings = 1024;

double SecondsSince(std::int64_t started) { return double(Nanoseconds() - started) / 1e9; }

}  // namespace

// ---- Creating

ShownActor* ActorSpawner::Present(WorldEntity& actor) {
  // Goes from the best outcome to the weakest: keep the right avatar, keep a placeholder for now,
  // show the right model, and finally fall back to a logical anchor for an NPC or a placeholder
  // body for a player.
  const int id = actor.objectId;
  const ActorTemplates::Model& model = with.templates.AvatarModel(actor);
  ShownActor* shown = actors.Find(id);
  // A logical anchor also owns a scene object in `avatar`, so it has to be excluded explicitly.
  const bool hasAvatar = shown && !shown->IsLogicalAnchor() && shown->avatar;
  if (hasAvatar && shown->modelId == model.id) return shown;

  // Stays empty for an NPC, which gets a logical anchor and no placeholder body.
  const std::string_view bare = actor.isNpc ? std::string_view() : ActorTemplates::ResolveCharacterModel(actor);
  if (hasAvatar && ShowsPlaceholder(actors, bare, shown->modelId, model.id, budget.CanStart())) return shown;
  // ShowActor can replace or remove the entry, so `shown` must be looked up again after this line.
  if (model.published && with.templates.IsLoaded(model.id) && ShowActor(actor, model.id)) return nullptr;
  // A placeholder that could not be replaced in this frame stays.
  if (shown = actors.Find(id); hasAvatar && shown && shown->modelId == bare) return shown;

  // Clears an avatar with an outdated model. An NPC's existing anchor survives, so that it can be
  // refreshed in place.
  if (shown && !(actor.isNpc && shown->IsLogicalAnchor())) RemoveVisible(id);
  if (actor.isNpc) {
    // The first condition that holds wins: an empty model id is reported as a missing binding even
    // though such a model may also be unpublished. The diagnostic report counts anchors by this
    // reason.
    const std::string_view reason = model.id.empty()                         ? NpcLogicalAnchor::BindingUnavailable
                                    : !model.published                       ? NpcLogicalAnchor::NotPublished
                                    : with.templates.IsUnavailable(model.id) ? NpcLogicalAnchor::LoadFailed
                                                                             : NpcLogicalAnchor::Loading;
    // If the model is loaded and no retry is pending, the spawn was merely put off, for instance
    // by the budget. No new anchor is made then, because the avatar itself can follow in a later
    // frame.
    if (actors.Find(id) || !with.templates.IsLoaded(model.id) || retryAt.contains(id))
      PresentNpcLogicalAnchor(actor, reason);
  } else if (const auto placeholder = TryPlaceholderModel(actors, bare, model.id)) {
    if (ShowActor(actor, *placeholder)) GamePerformance::Increment("Actors.PlaceholderBodies");
  }
  return nullptr;
}

void ActorSpawner::PresentNpcLogicalAnchor(const WorldEntity& npc, std::string_view reason) {
  ShownActor* shown = actors.Find(npc.objectId);
  if (!shown) {
    // The budget and the capacity limit just the creation of an anchor; one that exists is
    // refreshed regardless.
    if (!budget.CanStart() || std::ssize(actors.visible) >= WorldActorWindow::Capacity) return;
    const std::int64_t started = Nanoseconds();
    shown = &actors.visible[npc.objectId];
    shown->avatar = Owned<SceneObject>(SceneObject::Create(Concat("Logical NPC ", npc.objectId), actors.avatars.Get()));
    shown->avatar->SetLayer(WorldEntityRenderLayer::Layer);
    shown->view.anchor = shown->avatar->Add<NpcLogicalAnchor>();
    budget.Complete(SecondsSince(started));
  }
  // The NPC must still be in the world's entity map, as the result of Find is dereferenced. The
  // anchor shares ownership of that entity.
  shown->view.anchor->Refresh(*client.stores.world.Entities().Find(npc.objectId), reason);
  shown->position = EnginePosition(npc.position);
  shown->positionRevision = npc.positionRevision;
  shown->headingRevision = npc.headingRevision;
}

// Replaces what is shown for the actor. Returns false when the actor is not shown with that model afterwards.
bool ActorSpawner::ShowActor(WorldEntity& actor, std::string_view modelId) {
  const int id = actor.objectId;
  // Checked before the budget, so an actor that waits for its retry takes no publication from
  // others.
  if (const auto retry = retryAt.find(id); retry != retryAt.end() && client.clock.Now() < retry->second) return false;
  // CanStart comes first so that no publication is begun when the budget is spent. The publication
  // is held until the function returns.
  const auto publication = budget.CanStart() ? VisualPublicationScheduler::TryBegin() : std::nullopt;
  if (!publication) return false;
  const std::int64_t started = Nanoseconds();
  try {
    Spawn(actor, modelId);
    // Also reached when Spawn returns without creating anything, for lack of ground or template.
    // That is no failure, so the next attempt need not wait.
    retryAt.erase(id);
  } catch (const std::exception& error) {
    retryAt[id] = client.clock.Now() + RetrySeconds;
    WarnOnce(Concat("OVActors spawn failed · ", modelId, " · ", error.what()));
  }
  // Failed attempts are charged too, otherwise a series of broken models could use up the frame.
  budget.Complete(SecondsSince(started));
  GamePerformance::Counter("Actors.PublicationFrameUs", std::int64_t(budget.Seconds() * 1e6));
  GamePerformance::Counter("Actors.PublicationsThisFrame", budget.Published());
  // Looks at the result itself, since Spawn can return quietly without having shown the model.
  const ShownActor* shown = actors.Find(id);
  return shown && shown->modelId == modelId;
}

void ActorSpawner::Spawn(WorldEntity& actor, std::string_view modelId, Ground ground) {
  const auto scope = GamePerformance::Measure("Actors.Spawn");
  const auto stall = StallStageLog::Begin("actors.Spawn", "sync_elapsed", modelId);
  const bool own = actor.objectId == client.stores.world.PlayerId();
  PlayerControl& control = *actors.control;
  if (own && control.PlayerUsesGround()) {
    const Vec3 position = EnginePosition(actor.position);
    ActorGround& floor = with.heights.ground;
    const bool ready = ground == Ground::Prepared ? floor.PreparedGroundReady(position) : floor.GroundReady(position);
    // Returns before anything is removed, so an avatar that is already shown stays.
    if (!ready || control.GroundBlocked())
      return control.BlockPlayerGround(L::T("Ожидание поверхности для персонажа…"), position);
  }
  SceneObject* original = with.templates.Use(modelId);
  if (!original) return;

  // Built outside actors.visible, so that a half-finished avatar is not seen by code that walks
  // the map. If assembly throws, the parts made so far are retired and the previous avatar remains
  // in place.
  ShownActor made;
  made.modelId = modelId;
  try {
    Assemble(actor, *original, made);
  } catch (...) {
    RetireAvatar(std::move(made));
    throw;
  }
  // The old avatar goes only now that its successor is complete, so one fades out while the other
  // fades in.
  RemoveVisible(actor.objectId);
  ShownActor& shown = actors.visible.Set(actor.objectId, std::move(made));
  if (own) control.TrackAvatar(*shown.avatar, *shown.body);
  with.fades.FadeIn(*shown.avatar);
  // ActorPass dresses other players once they are near enough.
  if (own || actor.isNpc) ObserveActorAppearance(actor, shown);
  GamePerformance::Increment("Actors.Spawned");
  // A placeholder body has another model id and does not raise the event.
  if (!actor.isNpc && modelId == with.templates.AvatarModel(actor).id) BodyReady.Raise(actor);
}

// Stores each part in `shown` as soon as it exists, because RetireAvatar uses these fields to undo
// an assembly that throws halfway.
void ActorSpawner::Assemble(WorldEntity& actor, SceneObject& original, ShownActor& shown) {
  shown.avatar = Owned<SceneObject>(SceneObject::Create(Concat("Actor #", actor.objectId), actors.avatars.Get()));
  SceneObject& avatar = *shown.avatar;
  SceneObject& body = with.templates.bodies.Rent(original, avatar);
  shown.body = body;
  WorldEntityRenderLayer::Configure(avatar, !with.clips.AlwaysAnimates(actor));
  body.SetActive(true);

  ActorView& view = shown.view;
  if (actor.isNpc) {
    if (!actor.npcSpeedBaseKnown) {
      WarnOnce(Concat("OVNpcSpeed unknown server base · npc-", actor.templateId,
                      " · regenerate the NPC speed table for this server"));
    }
    // Dressing comes before the lookup of the equipment component, which would otherwise find
    // nothing to record.
    with.dresser.DressNpc(avatar, body, actor);
    view.npc = avatar.Find<NpcEquipment>();
  } else {
    with.dresser.DressPlayer(avatar, body,
                             ActorTemplates::CharacterProfile(ActorTemplates::ResolveCharacterModel(actor)));
    view.equipment = avatar.Find<AvatarEquipment>();
    view.armor = avatar.Find<AvatarArmor>();
  }

  auto& animation = avatar.Add<AvatarAnimation>(actors.lod, with.templates.gaits);
  view.animation = animation;
  animation.Initialize(body);
  animation.SetCrowdSource(with.crowd, original, !actor.isNpc);
  // The handler holds a reference to the animation, so the subscription must end before the
  // animation does. RetireAvatar drops it first.
  if (AvatarSkinMerge* merge = avatar.Find<AvatarSkinMerge>())
    view.mergeChanges = merge->changed.Subscribe([&animation] { animation.RefreshVisualRenderers(); });

  view.grounding = avatar.Add<AvatarGrounding>(with.heights);
  view.grounding->Prepare(body, &original,
                          actor.isNpc ? AvatarGrounding::Origin::Ground : AvatarGrounding::Origin::Anywhere, soles);
  if (!actor.isNpc) view.attachments = avatar.Add<ActorAttachmentVisual>(body, animation);
  with.motion.Restart(actor, shown);
  with.clips.Animate(actor, shown, actor.dead ? ActorAction::Death : ActorAction::Wait, client.clock.Now());
}

void ActorSpawner::ObserveActorAppearance(const WorldEntity& actor, ShownActor& shown) {
  ActorView& view = shown.view;
  // Equipment that fails to load must not affect anything else about its wearer.
  const auto tell = [&](auto& component, const auto& appearance) {
    // Each component has its own try block, so a refusal by the equipment does not keep the armour
    // from being told.
    try {
      component.Observe(appearance);
    } catch (const std::exception& error) {
      WarnOnce(Concat("OVActors appearance refused · ", shown.modelId, " · ", error.what()));
    }
  };
  if (NpcEquipment* hands = view.npc.Get()) {
    if (actor.npcEquipment == view.observedNpcEquipment && !hands->RetryPending()) return;
    // Recorded before the component is told, so an appearance that it refuses is not passed again
    // on each call, but only when a retry is pending.
    view.observedNpcEquipment = actor.npcEquipment;
    // An NPC without equipment is told of an empty appearance, so that it gives up what it held. A
    // player without equipment data is left as he is, by the early return below.
    tell(*hands, actor.npcEquipment ? *actor.npcEquipment : *NpcEquipmentAppearance::Empty());
  } else if (view.armor && view.equipment) {
    // The look is passed on in each call, even if the equipment is unchanged.
    view.armor->ObserveLook(CharacterLook::Of(&actor));
    const bool retries = view.equipment->RetryDue() || view.armor->RetryDue();
    if (!actor.equipment || (actor.equipment == view.observedEquipment && !retries)) return;
    view.observedEquipment = actor.equipment;
    tell(*view.equipment, *actor.equipment);
    tell(*view.armor, *actor.equipment);
  }
}

void ActorSpawner::WarnOnce(std::string text) {
  // Bounds the memory of the set: after 1024 different texts, new ones are dropped without being
  // logged.
  if (warned.size() >= MostWarnings) return;
  if (const auto [known, isNew] = warned.insert(std::move(text)); isNew) LogWarning(*known);
}

// ---- Removing

void ActorSpawner::RemoveVisible(int id) {
  ShownActor* found = actors.Find(id);
  if (!found) return;
  const auto scope = GamePerformance::Measure("Actors.Remove");
  GamePerformance::Increment("Actors.Removed");
  // Taken out of the map before the event is raised, so handlers find the actor gone and its id is
  // free for a new avatar.
  ShownActor shown = std::move(*found);
  actors.visible.Remove(id);
  actors.ActorRemoved.Raise(id);
  // Logical anchors have no animation and are retired without a fade.
  if (!shown.avatar || !shown.view.animation) return RetireAvatar(std::move(shown));
  // Full detail, because the avatar will no longer be posed manually, and the crowd tier cannot fade.
  shown.view.animation->BeginVisualLod({.rank = 0, .distance = 0, .important = true}, 0);
  // This reference is taken before `shown` moves into the callback, which owns the avatar until
  // the fade ends. The callback also holds `this`, so the spawner must outlive the fades it has
  // started.
  SceneObject& avatar = *shown.avatar;
  with.fades.FadeOut(avatar, [this, shown = std::move(shown)]() mutable { RetireAvatar(std::move(shown)); });
}

// Takes ownership, so the avatar is destroyed on return. The fields are tested one by one because
// the avatar may be only partly assembled.
void ActorSpawner::RetireAvatar(ShownActor shown) {
  ActorView& view = shown.view;
  view.mergeChanges = {};
  if (view.npc) view.npc->Release();
  if (shown.avatar) shown.avatar->SetActive(false);
  if (view.equipment) view.equipment->Retire();
  if (view.armor) view.armor->Retire();
  if (view.attachments) view.attachments->Retire();
  if (view.animation) view.animation->ReleaseVisualLod();
  with.templates.bodies.Return(shown.body);  // a body that the pool rejects is destroyed with the avatar
}

void ActorSpawner::DeferRemoveVisible(int id) {
  ShownActor* shown = actors.Find(id);
  // exchange tests and sets the flag in one step, so repeated calls queue an avatar once.
  if (!shown || std::exchange(shown->removalQueued, true)) return;
  pendingRemovals.push_back({id, shown->avatar});
  GamePerformance::Increment("Actors.RemovalsDeferred");
}

bool ActorSpawner::StillPending(const PendingRemoval& removal) const {
  const ShownActor* shown = actors.Find(removal.id);
  // The id alone is not enough. If actor 12 is queued, removed by other means and spawned anew,
  // its new avatar has a different id, and the old entry is dropped without touching it.
  return shown && shown->avatar.Id() == removal.avatar.Id();
}

void ActorSpawner::DrainActorRemovals() {
  const WorldState& world = client.stores.world;
  if (!pendingRemovals.empty()) {
    const auto scope = GamePerformance::Measure("Actors.DeferredRemove");
    const std::int64_t started = Nanoseconds();
    int removed = 0;
    // With twenty departed actors queued and time to spare, three frames remove 8, 8 and 4. Stale
    // entries cost nothing of this allowance.
    std::erase_if(pendingRemovals, [&](const PendingRemoval& removal) {
      if (!StillPending(removal)) return true;
      const bool affordable = removed < ActorRemovalsPerFrame && SecondsSince(started) < RemovalSecondsPerFrame;
      // An actor that has returned needs the place for its new avatar at once.
      if (!affordable && !world.Find(removal.id)) return false;
      RemoveVisible(removal.id);
      ++removed;
      return true;
    });
    GamePerformance::Counter("Actors.RemovalsPending", PendingRemovals());
  }
  // Queued avatars are left out, as removing them here would bypass the limits above.
  RemoveWhere([&](int id, const ShownActor& shown) { return !shown.removalQueued && !world.Find(id); });
  // Forgets the retry times of departed actors, so the map does not grow and a returning actor
  // starts without delay.
  std::erase_if(retryAt, [&](const auto& retry) { return !world.Find(retry.first); });
}

// Collects the ids first, because RemoveVisible erases from the map being walked.
template <class F>
void ActorSpawner::RemoveWhere(F unwanted) {
  std::vector<int> ids;
  for (const auto& [id, shown] : actors.visible) {
    if (unwanted(id, shown)) ids.push_back(id);
  }
  for (const int id : ids) RemoveVisible(id);
}

void ActorSpawner::ResetNpcLogicalAnchors() {
  RemoveWhere([](int, const ShownActor& shown) { return shown.IsLogicalAnchor(); });
}

void ActorSpawner::RemoveAll() {
  with.fades.FlushActorFades();
  // Hidden before they are removed, so that no avatar is still seen while RemoveVisible hands it
  // to the fades.
  for (auto& [id, shown] : actors.visible) {
    if (shown.avatar) shown.avatar->SetActive(false);
  }
  RemoveWhere([](int, const ShownActor&) { return true; });
  pendingRemovals.clear();
  retryAt.clear();
}

}  // namespace orvessa
