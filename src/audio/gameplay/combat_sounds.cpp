/*
 * Turns combat and dialogue packets, and the clips that NPCs play, into cues for `SoundCues`.
 * `Observe` picks the event by packet key, reads its decoded form from the combat stores and hands
 * it to a handler with the time at which it happened. The handlers look up the bindings of the
 * actors and queue sounds with a due time, an actor and a channel. Missing bindings end in an
 * empty clip list or an early return, not in an error.
 */
#include "audio/gameplay/combat_sounds.h"

#include "audio/sound_names.h"
#include "engine/animation/clip_player.h"
#include "session/drain/packet_chain.h"
#include "state/combat/combat_opcodes.h"
#include "state/combat/combat_presentation.h"
#include "state/combat/combat_store.h"
#include "state/messages/message_opcodes.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

constexpr double StaleAttackSeconds = 1, StaleUseSeconds = 2, StaleLaunchSeconds = 1;
// `SlowestClip` keeps the division by the playback speed finite when a clip stands still.
constexpr double JustMissedSeconds = 0.05, SlowestClip = 0.01;
constexpr int MostHitsHeard = 3, RightHand = 7;
constexpr float ShotVolume = 0.7f, RadiusUnit = 25;

// Gives 0 for an actor without known equipment.
std::int32_t AudioWeapon(const WorldEntity& actor) {
  if (actor.isNpc) return actor.npcEquipment ? actor.npcEquipment->rightHandItemId : 0;
  return actor.equipment ? actor.equipment->Display(RightHand) : 0;
}

}  // namespace

void CombatSounds::Observe(const WorldPacket& packet, const CombatStore& combat) {
  // Dates the event back to its arrival: a packet handled at 100 s with an age of 0.3 s happened
  // at 99.7 s. A negative age counts as 0, so an event is not moved into the future.
  const double at = packet.now - std::max(0.0, packet.age);
  // An unchanged revision means that the store took no new event from this packet. The revision is
  // stored before the age is judged, so an event that came too late is used up and not played
  // later.
  const auto isFresh = [&](std::int64_t& heard, std::int64_t revision, double staleSeconds) {
    return std::exchange(heard, revision) != revision && packet.age <= staleSeconds;
  };
  const SkillEvents& skills = combat.skills;
  switch (PacketKey(packet.bytes)) {
    case CombatOpcode::Attack:
      if (isFresh(attackRevision, combat.AttackRevision(), StaleAttackSeconds) && combat.LastAttack())
        OnAttack(*combat.LastAttack(), at);
      break;
    case CombatOpcode::SkillUse:
      if (isFresh(useRevision, skills.UseRevision(), StaleUseSeconds) && skills.LastUse()) OnUse(*skills.LastUse(), at);
      break;
    case CombatOpcode::SkillLaunch:
      if (isFresh(launchRevision, skills.LaunchRevision(), StaleLaunchSeconds) && skills.LastLaunch())
        OnLaunch(*skills.LastLaunch(), at);
      break;
    case CombatOpcode::SkillCancel: return cues.CancelSkills(skills.LastCancelledCaster());
    // The number is the offset of the NPC's object id, which differs between the two packets.
    case MessageOpcode::NpcPage: return OnPage(packet.bytes, 1, packet.now);
    case MessageOpcode::QuestPage: return OnPage(packet.bytes, 3, packet.now);
  }
}

void CombatSounds::OnAttack(const ServerAttack& attack, double at) {
  const WorldEntity* attacker = Living(attack.attackerId);
  if (!attacker) return;
  const auto kind = attacker->combatVisuals ? attacker->combatVisuals->attackKind : AttackPresentationKind::Simple;
  // Maps the place of a hit in the attack to the time at which the blow lands, so that swings and
  // impacts share one timing.
  const auto landing = [&, interval = CombatPresentation::AttackSeconds(*attacker)](int hit) {
    return at + CombatPresentation::AttackHitSeconds(interval, kind, hit);
  };
  const GameAudioBindings::Actor &own = AudioActor(*attacker), *weapon = bindings->Weapon(AudioWeapon(*attacker));
  // A weapon that has a list, even an empty one, overrides the sounds of its bearer. Only an
  // absent list falls back to them.
  const std::optional<Clips>& swings = weapon && weapon->attack ? weapon->attack : own.attack;
  // A dual attack swings twice, timed to hits 0 and 1. The swings are heard even if each hit
  // misses.
  for (int swing = 0; swings && swing < (kind == AttackPresentationKind::Dual ? 2 : 1); ++swing)
    QueueVariant(*swings, {.actor = attacker->objectId, .due = landing(swing)});
  QueueVariant(own.voice, {.actor = attacker->objectId, .due = at, .channel = GameAudioChannel::Voices});

  // `place` counts every hit, as it sets the timing, while `heard` counts only those that did
  // damage. With a miss followed by hits of 40 and 25, the two sound at `landing(1)` and
  // `landing(2)`.
  for (int place = 0, heard = 0; place < std::ssize(attack.hits) && heard < MostHitsHeard; ++place) {
    const AttackHit& hit = attack.hits[place];
    if (hit.Miss() || hit.damage < 1) continue;
    // Counted before the target is looked up, so a dead or unknown target uses up one of the three
    // places.
    ++heard;
    const WorldEntity* target = Living(hit.objectId);
    if (!target) continue;
    const double due = landing(place);
    const SoundCues::Cue impact{.actor = hit.objectId, .due = due, .lethalImpact = true};
    QueueVariant(AudioActor(*target).damage, {.actor = hit.objectId, .due = due, .channel = GameAudioChannel::Voices});
    QueueVariant(AudioActor(*target).defence, impact);
    if (hit.Soulshot())
      cues.QueueAudio(SoundNames::SoulshotHit, {.actor = attacker->objectId, .due = due, .volume = ShotVolume});
    if (hit.Critical()) cues.QueueAudio(SoundNames::CriticalHit, impact);
  }
}

void CombatSounds::OnUse(const ServerSkillUse& use, double at) {
  const WorldEntity* caster = Living(use.casterId);
  if (!caster) return;
  const ShotVisualKind shot = ShotVisuals::FromSkill(use.skillId);
  // A shot skill used on oneself without a hit time gets just its own cast sound, and the profile
  // of the skill is skipped.
  if (shot != ShotVisualKind::None && use.targetId == use.casterId && use.hitMilliseconds == 0)
    return cues.QueueAudio(shot == ShotVisualKind::Soulshot ? SoundNames::SoulshotCast : SoundNames::SpiritshotCast,
                           {.actor = use.casterId, .due = at, .volume = ShotVolume});
  const GameAudioBindings::Profile* profile = bindings->ForSkill(use.skillId, use.level, 0);
  if (!profile) return;
  QueueSounds(profile->start, use.casterId, use.targetId, at, use.skillId);
  // Delayed until the skill hits: 1500 ms puts these sounds 1.5 s after `at`, before their own
  // delays are added.
  QueueSounds(profile->target, use.casterId, use.targetId, at + use.hitMilliseconds / 1000.0, use.skillId);
  QueueShout(profile->castVoices, *caster, at, use.skillId);
}

void CombatSounds::OnLaunch(const ServerSkillLaunch& launch, double at) {
  const WorldEntity* caster = Living(launch.casterId);
  const GameAudioBindings::Profile* profile = bindings->ForSkill(launch.skillId, launch.level, 0);
  if (!caster || !profile) return;
  // The release sounds are queued once, at the first target, however many there are. Without
  // targets they belong to the caster.
  const int target = launch.targets.empty() ? launch.casterId : launch.targets.front();
  QueueSounds(profile->release, launch.casterId, target, at, launch.skillId);
  QueueShout(profile->releaseVoices, *caster, at, launch.skillId);
}

void CombatSounds::OnPage(ByteSpan packet, std::size_t idAt, double now) {
  // All four bytes of the id must be present, so the packet needs at least 5 or 7 bytes, depending
  // on the offset.
  if (packet.size() < idAt + sizeof(std::int32_t)) return;
  if (const WorldEntity* npc = world.Find(ReadLittle<std::int32_t>(packet, idAt)); npc && npc->isNpc)
    QueueVariant(AudioActor(*npc).dialog, {.actor = npc->objectId, .due = now, .channel = GameAudioChannel::Voices});
}

void CombatSounds::QueueAnimationSounds(const WorldEntity& npc, const ClipState& state, double now) {
  const double length = state.clip ? state.clip->Length() : 0;
  if (length <= 0) return;
  for (const GameAudioBindings::AnimEvent& event : bindings->AnimationSounds(&AudioActor(npc), state.name)) {
    // Time until the clip reaches the event. With a length of 2 s, an event at 0.5, a clip time of
    // 0.4 s and speed 2, it is (1.0 - 0.4) / 2 = 0.3 s.
    const double delay = (event.time * length - state.time) / std::max<double>(std::abs(state.speed), SlowestClip);
    // Events missed by up to 0.05 s still play at once, as a clip may already have advanced a
    // little when it is first seen. Older ones are dropped.
    if (delay < -JustMissedSeconds) continue;
    cues.QueueAudio(
        bindings->Clip(event.clip),
        {.actor = npc.objectId, .due = now + std::max(0.0, delay), .volume = event.volume, .afterDeath = npc.dead});
  }
}

const WorldEntity* CombatSounds::Living(std::int32_t id) const {
  const WorldEntity* actor = world.Find(id);
  return actor && !actor->dead ? actor : nullptr;
}

const GameAudioBindings::Actor& CombatSounds::AudioActor(const WorldEntity& actor) const {
  static const GameAudioBindings::Actor mute;
  const auto* bound = actor.isNpc ? bindings->NPC(actor.templateId) : bindings->Character(scene.Form(actor));
  return bound ? *bound : mute;
}

void CombatSounds::QueueVariant(const Clips& clips, SoundCues::Cue cue) {
  // `NextVariant` is asked only for a list that has entries, as the result is used as an index.
  if (!clips.empty()) cues.QueueAudio(bindings->Clip(clips[cues.NextVariant(clips.size())]), cue);
}

void CombatSounds::QueueSounds(std::span<const GameAudioBindings::Sound> sounds, int caster, int target, double at,
                               int skill) {
  for (const GameAudioBindings::Sound& sound : sounds) {
    // The sound comes from the target or the caster, but `owner` stays the caster in both cases. A
    // radius of 2 in the table becomes 50 m.
    cues.QueueAudio(bindings->Clip(sound.clip), {.actor = sound.source == sound.AtTarget ? target : caster,
                                                 .due = at + sound.delay,
                                                 .volume = sound.volume,
                                                 .radius = sound.radius * RadiusUnit,
                                                 .skill = skill,
                                                 .owner = caster});
  }
}

void CombatSounds::QueueShout(const Clips& voices, const WorldEntity& caster, double at, int skill) {
  const int form = caster.isNpc ? -1 : GameAudioBindings::FormIndex(scene.Form(caster));
  // NPCs and unknown bodies have no form index, and a voice list may be shorter than the table of
  // forms. Both cases stay silent.
  if (form < 0 || form >= std::ssize(voices)) return;
  cues.QueueAudio(bindings->Clip(voices[form]),
                  {.actor = caster.objectId, .due = at, .channel = GameAudioChannel::Voices, .skill = skill});
}

}  // namespace orvessa
