/*
 * Turns the state of an actor into one playing clip. Animate gathers the wanted action and what
 * the choice depends on into a Wish and compares it with what was stored at the last choice. If
 * they agree, at most the speed of a moving clip is updated; otherwise FirstChoice, Fallback and,
 * for NPCs, NpcFallback search in turn, and Apply sets speed, time and wrap before the clip is
 * played. Clips that a player's body lacks come from a bank that may deliver them later, so its
 * version can trigger a new choice.
 */
#include "actors/animation/clip_choice.h"

#include "actors/animation/avatar_animation.h"
#include "actors/animation/combat_animation_selection.h"
#include "actors/dressing/avatar_equipment.h"
#include "actors/templates/actor_templates.h"
#include "measure/performance_scopes.h"
#include "runtime/log.h"
#include "session/client_state.h"
#include "world/drawing/world_entity_render_layer.h"

namespace orvessa {
namespace {

using namespace ActorAction;
using Selection = CombatAnimationSelection;
using Match = Selection::Match;
using Urgency = SkillClipBank::Urgency;

// Must match the text that Fallback builds from the pose and an underscore, or the clip fetched in
// advance would not be the one requested in a fall.
constexpr std::string_view FallingPrefix = "Falling_";

int BodyOf(const WorldEntity& actor) {
  return SkillAnimationCatalog::Body(ActorTemplates::ResolveCharacterModel(actor));
}

// True for a pair of weapons, one in each hand. With the clips of another family the weapons would cut through each
// other.
bool IsPaired(const AvatarEquipment* equipment) {
  return equipment && WeaponVisualBinding::Paired(equipment->Family());
}

// A mount replaces whatever the actor does, except a death. Otherwise the medium is considered
// first and the idle stance is derived from its result.
std::string_view BaseAction(const WorldEntity& actor, std::string_view action, bool onBed) {
  if (actor.Mounted() && !actor.dead) return actor.FlyingMounted() ? Wyvern : Strider;
  return Selection::IdleAction(actor, Selection::MediumAction(actor, action, onBed));
}

// Time into the death clip. An actor whose death was not seen is already lying on the ground.
float DeathTime(const WorldEntity& actor, float length, double now) {
  const std::optional<ActorCombatPresentation>& fight = actor.combatVisuals;
  // The full length is the clip's last frame, where HoldLast keeps it. A known time is clamped:
  // for a clip of 2 seconds and a death at 10, the result is 0.5 at 10.5 and 2 at 15.
  if (!fight || !fight->deathTimeKnown || fight->hideDeathAnimation) return length;
  return std::clamp(float(now - fight->deathStarted), 0.f, length);
}

}  // namespace

// The animation that an actor should show in this frame.
struct ClipChoice::Wish {
  bool IsGait() const { return action == Run || action == Walk; }
  bool IsBlow() const { return action == Attack || action == Cast; }
  std::string_view PrefixOf(std::string_view other) const {
    return equipment ? equipment->AnimationPrefix(other) : other;
  }
  std::string_view Select(std::string_view prefix, std::string_view ofAction) const {
    return Selection::Select(animation.Names(), prefix, ofAction,
                             circumstances.paired ? Match::RequestedFamilyOnly : Match::Loose);
  }
  // The equipment's idle prefix is tried first, and strictly; only if it finds nothing does the
  // ordinary prefix decide.
  std::string_view Select(std::string_view ofAction) const {
    if (ofAction == Wait && equipment && !equipment->IdlePrefix().empty()) {
      const std::string_view idle =
          Selection::Select(animation.Names(), equipment->IdlePrefix(), Wait, Match::RequestedFamilyOnly);
      if (!idle.empty()) return idle;
    }
    return Select(PrefixOf(ofAction), ofAction);
  }

  // Consider fills the first five members by position, so their order matters. A Wish holds
  // references and text views and must not be kept beyond the Animate call that built it.
  WorldEntity& actor;
  ShownActor& shown;
  AvatarAnimation& animation;
  AvatarEquipment* equipment;
  double now;
  std::string_view action{};
  std::string_view pose{};       // same as `action`, except for a death in water
  std::string_view requested{};  // prefix of the clip's name
  bool serverAction = false;     // if true, the three texts above are the name of its clip
  std::string_view npcFamily{};
  AppliedClip::Circumstances circumstances{};
};

void ClipChoice::Animate(WorldEntity& actor, ShownActor& shown, std::string_view action, double now) {
  const auto scope = GamePerformance::Measure(PerformanceScopes::Animate);
  AvatarAnimation* animation = shown.view.animation.Get();
  if (!animation || !animation->Player()) return;
  // Runs before Consider, so that a clip attached now is already among the names when the choice
  // is made.
  if (!actor.isNpc && bank.IsOpen()) FetchActionClips(actor, *animation->Player(), now);
  Wish wish = Consider(actor, shown, action, now);

  // The stored text is the one from before the weapon's prefix is put in, so like is compared with
  // like. A new revision or cast phase in the circumstances forces a new choice even if the text
  // is the same, which lets an action start again.
  if (shown.clip && shown.clip->circumstances == wish.circumstances && shown.clip->requested == wish.requested &&
      shown.clip->npcFamily == wish.npcFamily) {
    ClipState* moving = animation->activeLocomotion.Get();
    if (moving && wish.action == Swim) moving->speed = float(actor.moveMultiplier);
    if (moving && wish.IsGait()) animation->SetMovement(*moving, actor.moveMultiplier);
    return;
  }

  const auto choice = GamePerformance::Measure(PerformanceScopes::AnimationSelectAndApply);
  GamePerformance::Increment("Actors.AnimationChanges");
  // Also set when nothing is found, so that the search is not repeated in every frame.
  if (!shown.clip) shown.clip.emplace();
  shown.clip->requested = wish.requested;
  shown.clip->npcFamily = wish.npcFamily;
  shown.clip->circumstances = wish.circumstances;
  // Computed only after the comparison, to save work: a change of weapon shows in the circumstances.
  if (!wish.serverAction && wish.requested == wish.pose) wish.requested = wish.PrefixOf(wish.pose);

  std::string_view clip = FirstChoice(wish);
  if (clip.empty()) clip = Fallback(wish);
  // Reported before NpcFallback, so a clip found only by that last resort does not count.
  if (wish.equipment) wish.equipment->ReportPoseSelection(!clip.empty());
  if (clip.empty() && actor.isNpc) clip = NpcFallback(wish);
  // The stored wish stays, so the search rests until something changes. A name without a usable
  // state clears it below instead, and the next frame searches again.
  if (clip.empty()) return animation->StopVisualClips();
  if (ClipState* state = animation->Player()->State(clip); state && state->clip) return Apply(wish, *state);
  shown.clip.reset();
  GamePerformance::Increment("Actors.AnimationStateMissing");
}

// ---- Determining the wanted animation

ClipChoice::Wish ClipChoice::Consider(WorldEntity& actor, ShownActor& shown, std::string_view action, double now) {
  Wish wish{actor, shown, *shown.view.animation, shown.view.equipment.Get(), now};
  AppliedClip::Circumstances& circumstances = wish.circumstances;
  circumstances.animationRevision = actor.combatVisuals ? actor.combatVisuals->animationRevision : 0;
  // A server action overrides all that follows. Its revision lets the same action, sent twice,
  // start twice.
  if (const std::string_view clip = wish.animation.ServerAction(actor, now); !clip.empty()) {
    wish.action = wish.pose = wish.requested = clip;
    wish.serverAction = true;
    circumstances.actionRevision = actor.actionRevision;
    return wish;
  }

  wish.action = BaseAction(actor, action, shown.onBed);
  // Only the pose changes in water. The action stays Death, by which Apply sets the time and
  // raises NpcClipStarted.
  wish.pose = wish.action == Death && actor.movementMedium == WorldEntity::WaterMedium ? SwimDeath : wish.action;
  wish.requested = wish.pose;
  // Must be settled before ConsiderCast, whose calls of Select read it.
  circumstances.paired = !actor.Mounted() && IsPaired(wish.equipment);
  if (wish.equipment) circumstances.weaponGeneration = wish.equipment->Generation();
  if (actor.isNpc && !actor.Mounted()) {
    const NpcEquipmentAppearance* hands = actor.npcEquipment.get();
    const auto weapon =
        Selection::NpcWeaponFamily(hands ? hands->rightHandItemId : 0, hands ? hands->leftHandItemId : 0);
    wish.npcFamily = weapon.family;
    circumstances.shield = weapon.shield;
  }
  if (wish.action == Cast && actor.combatVisuals) ConsiderCast(wish);
  // A better clip for these actions may still be loading.
  if (!actor.isNpc && (wish.action == AtkWait || wish.action == Falling || Selection::SwimPose(wish.pose)))
    circumstances.bankVersion = bank.Version();
  return wish;
}

void ClipChoice::ConsiderCast(Wish& wish) {
  const SkillAnimationCatalog* catalog = skills.Get();
  if (!catalog) return;
  if (wish.actor.isNpc) {
    // Without a sequence of its own the NPC keeps the plain cast action. The phases below are for
    // players only.
    const std::string_view sequence =
        catalog->NpcSequence(wish.actor.templateId, wish.actor.combatVisuals->castSkillId);
    if (!sequence.empty()) wish.requested = sequence;
    return;
  }
  const SkillCastPose& pose = wish.shown.castPose;
  // -1 means that no clip is awaited. If the pose was resolved at version 7 with a clip still
  // pending, 7 is stored, and at version 8 the pose is resolved again with what has arrived.
  const bool delivered = pose.awaitedBankVersion >= 0 && pose.awaitedBankVersion != bank.Version();
  if (delivered || !pose.Current(*wish.actor.combatVisuals)) ResolveCastPose(wish, *catalog);
  // As part of the circumstances, the phase makes Animate choose again when the cast enters the
  // next one. A negative phase leaves the plain cast action in place.
  const int phase = wish.circumstances.castPhase = pose.PhaseAt(wish.now);
  if (phase >= 0) wish.requested = pose[phase].clip;
}

// Requests the combo's missing clips, then resolves the pose from the names present, so the cast
// need not wait for the rest. The caller must have checked combatVisuals and the player.
void ClipChoice::ResolveCastPose(const Wish& wish, const SkillAnimationCatalog& catalog) {
  ActorCombatPresentation& fight = *wish.actor.combatVisuals;
  ClipPlayer& player = *wish.animation.Player();
  const int body = BodyOf(wish.actor);
  const int family = SkillAnimationCatalog::Family(wish.equipment ? wish.equipment->PoseFamily() : "");
  bool waits = false;
  if (const auto skill = catalog.TryCombo(fight.castSkillId, fight.castSkillLevel)) {
    for (int phase = 0; phase < std::ssize(skill->combo->slots); ++phase) {
      const SkillAnimationCatalog::Clip* clip = catalog.ClipOf(body, *skill->combo, phase, family);
      // The |= calls Attach for each missing clip, where || would stop asking after the first
      // pending one.
      if (clip && ExactClip(wish.animation.Names(), clip->name).empty())
        waits |= bank.Attach(SkillAnimationCatalog::BodyName(body), clip->name, player, Urgency::Ordinary) ==
                 SkillClipState::Pending;
    }
  }
  SkillCastPose& pose = wish.shown.castPose;
  pose.Resolve(catalog, fight,
               {wish.actor.objectId, body, family, player, wish.animation.Names(), wish.Select(Cast, Cast),
                wish.Select(wish.equipment ? wish.PrefixOf(Attack) : "Atk01_Hand_", Attack)});
  // The version is read after the requests, so a change made during them is not mistaken for a
  // later delivery.
  pose.awaitedBankVersion = waits ? bank.Version() : -1;
  // FirstTime stands last because it records the text and must be reached only when there is
  // something to report.
  if (pose.Count() == 0 && wish.actor.objectId == client.stores.world.PlayerId() &&
      FirstTime(Concat("player/skill/", fight.castSkillId))) {
    LogWarning("OVPlayerAnimation no skill pose · skill ", fight.castSkillId, " · ",
               wish.equipment ? wish.equipment->Family() : "Hand");
  }
}

// ---- The clips of the bank

// Without a player it is only fetched.
bool ClipChoice::Attach(const WorldEntity& actor, std::string_view prefix, ClipPlayer* player, Urgency urgency) {
  // True only if the clip is attached on return: a body without a name, an empty prefix, a pending
  // clip and a mere prefetch all give false.
  const std::string_view body = SkillAnimationCatalog::BodyName(BodyOf(actor));
  if (body.empty() || prefix.empty()) return false;
  bankName.assign(prefix).append(body);
  if (!player) bank.Prefetch(body, bankName);
  return player && bank.Attach(body, bankName, *player, urgency) == SkillClipState::Attached;
}

void ClipChoice::FetchActionClips(const WorldEntity& actor, ClipPlayer& player, double now) {
  using Server = ServerActionAnimation;
  if (now - actor.actionStarted <= Server::AttachWindowSeconds)
    Attach(actor, Server::Prefix(actor), &player, Urgency::Urgent);
  // Requested for as long as the actor sits, so ordinary urgency is enough.
  if (actor.sitting)
    Attach(actor, actor.chairId > 0 ? Server::ChairLoopPrefix : Server::SitLoopPrefix, &player, Urgency::Ordinary);
  // Fetched in advance, because these actions would be over before their clips arrived.
  if (actor.dead) {
    Attach(actor, Server::RebirthPrefix, nullptr, Urgency::Urgent);
  } else if (actor.objectId == client.stores.world.PlayerId()) {
    Attach(actor, Server::PickUpPrefix, nullptr, Urgency::Urgent);
    Attach(actor, FallingPrefix, nullptr, Urgency::Urgent);
  }
}

// ---- Choosing the clip

std::string_view ClipChoice::FirstChoice(const Wish& wish) const {
  // These cases already name a clip, so nothing is searched; Animate checks that the player has a
  // state for it.
  if (wish.serverAction || wish.circumstances.castPhase >= 0) return wish.requested;
  // Action and pose differ only for a death in water, which skips the NPC's weapon family.
  if (wish.action == wish.pose) {
    const std::string_view clip =
        Selection::NpcFamilyClip(wish.animation.Names(), wish.pose, {wish.npcFamily, wish.circumstances.shield});
    if (!clip.empty()) return clip;
  }
  return wish.pose == Wait ? wish.Select(Wait) : wish.Select(wish.requested, wish.pose);
}

// Returns the bank's clip and, until that has arrived, the nearest match among the body's own clips.
std::string_view ClipChoice::Fallback(const Wish& wish) {
  // The names are read after Attach, which can add to them. While the clip is pending the result
  // is empty; Consider has put the bank's version into the circumstances, so a new version brings
  // a new choice.
  const auto fromBank = [&](std::string_view prefix) {
    const bool attached = !wish.actor.isNpc && Attach(wish.actor, prefix, wish.animation.Player(), Urgency::Ordinary);
    return attached ? ClipWithPrefix(wish.animation.Names(), prefix) : std::string_view();
  };
  std::string_view clip;
  if (wish.action == AtkWait) {
    clip = fromBank(wish.equipment ? wish.PrefixOf(AtkWait) : "AtkWait_Hand_");
    if (clip.empty()) clip = ClipWithPrefix(wish.animation.Names(), AtkWait);
    if (!clip.empty()) return clip;
    if (wish.actor.objectId == client.stores.world.PlayerId() &&
        FirstTime(Concat("player/AtkWait/", wish.PrefixOf(Wait))))
      LogWarning("OVPlayerAnimation no combat idle (AtkWait) · ", wish.PrefixOf(Wait));
    return wish.Select(Wait);
  }
  if (wish.action != Falling && !Selection::SwimPose(wish.pose)) return {};
  // The joined text lives only for this statement, but the result is a view into the names and
  // stays valid.
  clip = fromBank(Concat(wish.pose, '_'));
  // A fall borrows the running clip, a swimming pose its counterpart on land.
  return clip.empty() ? wish.Select(wish.action == Falling ? Run : Selection::DryPose(wish.pose)) : clip;
}

std::string_view ClipChoice::NpcFallback(const Wish& wish) {
  const ClipNames names = wish.animation.Names();
  // Walk and run stand in for each other.
  std::string_view clip = wish.IsGait() ? Selection::SelectAnimation(names, wish.action == Run ? Walk : Run)
                                        : Selection::NpcStrike(names, wish.action, wish.npcFamily);
  if (!clip.empty()) return clip;
  if (FirstTime(Concat(wish.actor.templateId, '/', wish.action)))
    LogWarning("OVNpcAnimation unavailable · npc-", wish.actor.templateId, " · ", wish.action);
  clip = Selection::SelectAnimation(names, Wait);
  // NpcIdle is withheld from a dead NPC; an empty result makes Animate stop its clips.
  return clip.empty() && wish.action != Death ? Selection::NpcIdle(names) : clip;
}

// ---- Playing the clip

void ClipChoice::Apply(const Wish& wish, ClipState& state) {
  WorldEntity& actor = wish.actor;
  AvatarAnimation& animation = wish.animation;
  const float length = state.clip->Length();
  bool loops = false;
  // The state may carry the speed of an earlier use, and the previous gait must no longer be
  // followed.
  state.speed = 1;
  animation.activeLocomotion = nullptr;
  // Tested before IsBlow because a cast is also a blow, but one with a phase takes its rate, time
  // and looping from the pose.
  if (const int phase = wish.circumstances.castPhase; phase >= 0) {
    const SkillCastPose& pose = wish.shown.castPose;
    loops = pose[phase].loops;
    state.speed = pose[phase].rate;
    state.time = pose.Time(phase, wish.now, length);
  } else if (wish.serverAction) {
    loops = ServerActionAnimation::Loops(state.name);
    if (!loops) state.speed = animation.ServerActions().PlaybackSpeed();
    state.time = animation.ServerActions().SampleTime(state.name, wish.now);
  } else if (wish.IsBlow()) {
    double seconds = Selection::Duration(actor, wish.action);
    if (seconds > 0 && wish.action == Attack)
      seconds = actor.combatVisuals->FitAttackAnimation(length, actor.attackMultiplier);
    // Fits the clip into the duration: 1.2 seconds of clip in 0.8 seconds give speed 1.5, and 0.4
    // seconds after the start the time is 0.6. A choice made late thus joins the blow in progress.
    if (seconds > 0) state.speed = float(length / seconds);
    state.time =
        seconds > 0 ? std::min(length, float(Selection::Elapsed(actor, wish.action, wish.now)) * state.speed) : 0;
  } else if (wish.action == Death) {
    state.time = DeathTime(actor, length, wish.now);
  } else {
    loops = true;
    // A fallback may have put a standing clip in place of a gait. Its name fails this test, so it
    // keeps speed 1.
    if (wish.action == Swim || (wish.IsGait() && IsGaitClip(state.name))) animation.activeLocomotion = state;
    if (wish.action == Swim)
      state.speed = float(actor.moveMultiplier);
    else if (animation.activeLocomotion)
      animation.SetMovement(state, actor.moveMultiplier);
  }
  state.wrap = loops ? ClipWrap::Loop : ClipWrap::HoldLast;
  {
    const auto scope = GamePerformance::Measure(PerformanceScopes::AnimationCrossFade);
    animation.PlayVisualClip(state, CrossFadeSeconds);
  }
  if (wish.IsBlow()) GamePerformance::Increment("Actors.CombatAnimationChanges");
  // Raised after PlayVisualClip, so listeners find speed, time and wrap already set.
  if (actor.isNpc && (wish.IsBlow() || wish.serverAction || wish.action == Death)) NpcClipStarted.Raise(actor, state);
}

// ---- Posing out of view

bool ClipChoice::AlwaysAnimates(const WorldEntity& actor) const {
  return !actor.isNpc || actor.objectId == client.stores.TargetId();
}

void ClipChoice::UpdateAnimationCulling() {
  const int before = std::exchange(alwaysTarget, client.stores.TargetId());
  if (before == alwaysTarget) return;
  // Both need the update: AlwaysAnimates asks for the current target, so an NPC that was the old
  // one loses its exemption and the new one gains it.
  SetAlwaysAnimate(before);
  SetAlwaysAnimate(alwaysTarget);
}

void ClipChoice::SetAlwaysAnimate(int id) {
  // An id without an entity or an avatar is passed over, such as a former target that is gone.
  const WorldEntity* actor = client.stores.world.Find(id);
  if (SceneObject* avatar = actors.Avatar(id); avatar && actor)
    WorldEntityRenderLayer::SetAlwaysAnimate(*avatar, AlwaysAnimates(*actor));
}

}  // namespace orvessa
