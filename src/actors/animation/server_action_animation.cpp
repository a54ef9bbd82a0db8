/*
 * Picks the clip for an actor's current server action and tells how fast and at which point to
 * play it. Select runs every frame, but it calls LookUp only when the action or the set of clips
 * has changed; LookUp stores the clip names, lengths and direction. On other frames Select just
 * decides whether the stored clip is to be seen. PlaybackSpeed and SampleTime read the same stored
 * values, so they belong after Select, whose result is a view of a member that the next lookup may
 * change.
 */
#include "actors/animation/server_action_animation.h"

#include "state/world/world_entity.h"

namespace orvessa {
namespace {

// Two ids may share a prefix, as 9 and 22 do. An id that is not listed gives an empty prefix.
constexpr std::pair<int, std::string_view> SocialPrefixes[] = {
    {2, "Social_Nod_"},           {3, "Social_Victory_"},    {4, "social_atk_"},         {5, "Social_no_"},
    {6, "Social_yes_"},           {7, "Social_bow_"},        {8, "Social_unaware_"},     {9, "Social_waiting_a_"},
    {10, "Social_laugh_"},        {11, "Social_clap_"},      {12, "Social_dance_"},      {13, "Social_sad_"},
    {14, "Social_charming_"},     {15, "Social_shy_"},       {16, "Social_Couple_Bow_"}, {17, "Social_Couple_Hifive_"},
    {18, "Social_Couple_Dance_"}, {22, "Social_waiting_a_"}, {28, "Social_Propose_"},    {29, "Social_Provocation_"},
    {30, "Social_Beauty_"},
};

// True when the actor is moving or fighting. The speed counts, because the server leaves an actor "moving" after he has
// arrived.
bool IsBusy(const WorldEntity& actor, double metresPerSecond, double now) {
  return (actor.moving && metresPerSecond > 0) ||
         (actor.combatVisuals && (actor.combatVisuals->IsCasting(now) || actor.combatVisuals->IsAttacking(now)));
}

}  // namespace

std::string_view ServerActionAnimation::SocialPrefix(int id) {
  for (const auto& [known, prefix] : SocialPrefixes) {
    if (known == id) return prefix;
  }
  return {};
}

// The order is the priority: feigned death, then a special action, then the posture, and a gesture
// only if none of these applies.
std::string_view ServerActionAnimation::Prefix(const WorldEntity& actor) {
  if (actor.fakeDeath) return DeathPrefix;
  switch (actor.specialAction) {
    case ActorSpecialAction::Revive: return RebirthPrefix;
    case ActorSpecialAction::Knockback: return KnockbackPrefix;
    case ActorSpecialAction::PickUp: return PickUpPrefix;
    case ActorSpecialAction::None: break;
  }
  switch (actor.postureAction) {
    case Posture::Sit: return SitPrefix;
    case Posture::Stand: return actor.actionFromChair ? ChairStandPrefix : StandPrefix;
    case Posture::FakeDeath: return DeathPrefix;
    case Posture::FakeDeathEnds: return RebirthPrefix;
    // An NPC's id is a position among its own clips and not a key of the table, so LookUp resolves
    // it with NpcSocialClip.
    default: return actor.isNpc ? std::string_view() : SocialPrefix(actor.socialActionId);
  }
}

// Counts only clips that exist, first spwait01 to spwait09, then social01 to social09. With
// spwait01, spwait03 and social01, id 2 gives spwait03 and id 3 gives social01. A larger id gives
// the last clip found; 0 or less gives none.
std::string_view ServerActionAnimation::NpcSocialClip(ClipNames names, int id) {
  std::string_view last;
  for (const std::string_view word : {"spwait0", "social0"}) {
    for (int digit = 1; digit <= 9 && id > 0; ++digit) {
      const std::string_view clip = ExactClip(names, Concat(word, digit));
      if (clip.empty()) continue;
      last = clip;
      --id;
    }
  }
  return last;
}

bool ServerActionAnimation::Loops(std::string_view clip) {
  return NameStarts(clip, SitLoopPrefix) || NameStarts(clip, ChairLoopPrefix);
}

std::string_view ServerActionAnimation::Select(const WorldEntity& actor, double metresPerSecond, double now,
                                               const Clips& clips) {
  const bool sameAction = actor.actionRevision == revision;
  if (!sameAction || clips.revision != clipsRevision) {
    // A change of clips during the same action also starts afresh if no clip was found and none
    // was known to be missing.
    if (!sameAction || (!found && missingPrefix.empty())) {
      found = false;
      started = actor.actionStarted;
      // True if the action was first seen within 4 seconds of its start. For an action begun at 10
      // and seen at 12, a clip that arrives at 13 plays from there; one that arrives at 15 keeps
      // the old start.
      watched = now - started <= AttachWindowSeconds;
    } else if (!found && watched && now - actor.actionStarted <= AttachWindowSeconds) {
      started = now;  // a late clip plays from its beginning
    }
    // The arrival of another clip must not restart an interrupted gesture.
    if (!sameAction) interrupted = false;
    LookUp(actor, clips);
  }

  if (actor.dead) return {};
  // Returned before the busy and time checks, so a feigned death stays visible; SampleTime then
  // holds its last pose.
  if (actor.fakeDeath) return actionClip;
  if (actor.postureAction == Posture::FakeDeath) return {};
  if (IsBusy(actor, metresPerSecond, now)) {
    // Remembered until the next action, so a gesture does not resume when the actor stops.
    interrupted = true;
    return {};
  }
  const bool runs = now - started < duration;
  // Shows the action's clip while it runs and then the sitting loop. Without a loop the action's
  // clip stays, held at its end. An earlier interruption does not matter here.
  if (actor.sitting) return (runs && !actionClip.empty()) || sittingClip.empty() ? actionClip : sittingClip;
  return runs && !interrupted ? std::string_view(actionClip) : std::string_view();
}

void ServerActionAnimation::LookUp(const WorldEntity& actor, const Clips& clips) {
  revision = actor.actionRevision;
  clipsRevision = clips.revision;
  const auto find = [&](std::string_view prefix) { return ClipWithPrefix(clips.names, prefix); };
  const std::string_view prefix = Prefix(actor);
  const bool onGround =
      (actor.postureAction == Posture::Sit || actor.postureAction == Posture::Stand) && !actor.actionFromChair;

  actionClip = prefix.empty() && actor.isNpc ? NpcSocialClip(clips.names, actor.socialActionId) : find(prefix);
  // Without a clip for standing up from the ground, the one for sitting down is played backwards.
  reverse = actionClip.empty() && onGround && actor.postureAction == Posture::Stand && !find(SitPrefix).empty();
  if (reverse) actionClip = find(SitPrefix);
  // Rising and leaving a chair fall back to the ordinary stand clip, played forwards.
  if (actionClip.empty() && (prefix == RebirthPrefix || prefix == ChairStandPrefix)) actionClip = find(StandPrefix);
  sittingClip = actor.chairId > 0 ? find(ChairLoopPrefix) : std::string_view();
  if (sittingClip.empty()) sittingClip = find(SitLoopPrefix);

  const bool has = !actionClip.empty();
  // Stays true for the rest of the action, so a later change of clips cannot restart it or have it
  // reported as missing.
  found |= has;
  // A view can be stored because the prefixes are constants.
  missingPrefix = has ? std::string_view() : prefix;
  sourceLength = has ? std::max(0.0, clips.length(actionClip)) : 0;
  // Sitting down and standing up on the ground last 2.5 seconds whatever the clip's length; other
  // actions last as long as their clip.
  duration = has && onGround ? GroundPostureSeconds : sourceLength;
}

float ServerActionAnimation::PlaybackSpeed() const {
  // A ground clip of 5 seconds squeezed into 2.5 gives speed 2, or -2 when reversed.
  return sourceLength > 0 && duration > 0 ? float(sourceLength / duration) * (reverse ? -1.f : 1.f) : 1;
}

float ServerActionAnimation::SampleTime(std::string_view clip, double now) const {
  if (Loops(clip)) return 0;
  // With that clip, 1 second after the start gives 5 * 0.4 = 2 seconds, or 3 when reversed. The
  // clamp holds the final pose after the end.
  const double time = duration > 0 ? sourceLength * std::clamp((now - started) / duration, 0.0, 1.0) : 0;
  return float(reverse ? sourceLength - time : time);
}

}  // namespace orvessa
