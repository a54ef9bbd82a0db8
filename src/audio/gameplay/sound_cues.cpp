/*
 * Keeps sounds until they are due and plays them if the actor and the owner are still in the life
 * they were queued in. QueueAudio records both lifetimes, and Update compares them again before
 * playing. Started skill sounds stay listed by key, so that a cancelled cast or the owner's death
 * can stop them.
 */
#include "audio/gameplay/sound_cues.h"

#include "audio/gameplay/game_audio_cue_lifetime.h"
#include "state/world/world_state.h"

namespace orvessa {

void SoundCues::QueueAudio(std::string_view name, Cue cue) {
  if (cue.owner == 0) cue.owner = cue.actor;
  const WorldEntity *actor = world.Find(cue.actor), *owner = world.Find(cue.owner);
  if (name.empty() || pending.size() >= MostPending || !actor || !owner || GameAudioSettings::Gain(cue.channel) <= 0)
    return;
  // A lethal impact gives no exemption here: it matters when the death comes after the cue was
  // queued.
  if (cue.afterDeath || (!actor->dead && !owner->dead))
    pending.push_back({cue, name, LifetimeOf(*actor), LifetimeOf(*owner)});
}

void SoundCues::CancelSkills(std::int32_t caster) {
  std::erase_if(pending, [&](const PendingAudio& cue) { return cue.owner == caster && cue.skill != 0; });
  for (SkillSound& sound : skillSounds) sound.cancelled |= sound.owner == caster;
}

void SoundCues::Update(double now, GameAudioPlayback& playback) {
  std::erase_if(skillSounds, [&](const SkillSound& sound) {
    // The empty cue sets neither afterDeath nor lethalImpact, so the owner's death ends the sound.
    if (sound.cancelled || !AudioCueCurrent(sound.owner, sound.ownerLifetime, {})) playback.Stop(sound.key);
    return !playback.IsPlaying(sound.key);
  });
  std::erase_if(pending, [&](const PendingAudio& cue) {
    if (!AudioCueCurrent(cue.actor, cue.lifetime, cue) || !AudioCueCurrent(cue.owner, cue.ownerLifetime, cue))
      return true;
    // A cue due at 10.0 can start until 11.5; after a longer gap between updates it is dropped
    // unheard.
    if (now >= cue.due && now <= cue.due + LatestSeconds) Play(cue, playback);
    return now >= cue.due;
  });
}

bool SoundCues::AudioCueCurrent(std::int32_t id, std::int64_t lifetime, const Cue& cue) const {
  const WorldEntity* actor = world.Find(id);
  return actor && GameAudioCueLifetime::Current(*actor, lifetime, cue.afterDeath, cue.lethalImpact, cue.due);
}

void SoundCues::Play(const PendingAudio& cue, GameAudioPlayback& playback) {
  // Both lookups are dereferenced unchecked: Update has just found the actor, and its caller
  // guarantees the player.
  const WorldEntity& player = *world.Player();
  const Vec3 at = scene.PlaceOf(*world.Find(cue.actor));
  if (cue.actor != player.objectId && glm::distance(at, SoundPlace(player.position)) > Earshot) return;
  const GameAudioPlayback::Key key =
      playback.Play({.name = cue.name,
                     .channel = cue.channel,
                     .at = at,
                     .objectId = cue.actor,
                     .volume = cue.volume,
                     .radius = cue.radius,
                     .important = cue.actor == player.objectId || cue.owner == player.objectId});
  if (key != 0 && cue.skill != 0 && skillSounds.size() < MostSkillSounds)
    skillSounds.push_back({cue.owner, cue.ownerLifetime, key});
}

}  // namespace orvessa
