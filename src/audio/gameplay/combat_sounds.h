/*
 * Declares the link between combat packets and sound cues. The object keeps only the revisions of
 * the events it has handled; the world, scene and cues are borrowed, and the bindings are shared.
 */
#pragma once

#include "audio/bank/game_audio_bindings.h"
#include "audio/gameplay/sound_cues.h"

namespace engine {
class ClipState;
}

namespace orvessa {

class CombatStore;
struct WorldPacket;
struct ServerAttack;
struct ServerSkillUse;
struct ServerSkillLaunch;

// Queues the sounds of blows, skills, greetings and the animation clips of NPCs.
class CombatSounds {
 public:
  // The three references must outlive this object. The snapshot keeps the table alive, and with it
  // the records and names that lookups return.
  CombatSounds(const WorldState& world, const SoundScene& scene, SoundCues& cues, Snapshot<GameAudioBindings> bindings)
      : world(world), scene(scene), cues(cues), bindings(std::move(bindings)) {}

  // Call after the stores have applied the packet.
  void Observe(const WorldPacket& packet, const CombatStore& combat);
  void QueueAnimationSounds(const WorldEntity& npc, const ClipState& state, double now);
  // After this, an event that was handled before counts as new if its packet comes again, though
  // its age is still checked.
  void Reset() { attackRevision = useRevision = launchRevision = 0; }

 private:
  using Clips = GameAudioBindings::Clips;

  void OnAttack(const ServerAttack& attack, double at);
  void OnUse(const ServerSkillUse& use, double at);
  void OnLaunch(const ServerSkillLaunch& launch, double at);
  void OnPage(ByteSpan packet, std::size_t idAt, double now);

  // Null for an unknown actor as well as for a dead one.
  const WorldEntity* Living(std::int32_t id) const;
  const GameAudioBindings::Actor& AudioActor(const WorldEntity& actor) const;
  void QueueVariant(const Clips& clips, SoundCues::Cue cue);
  void QueueSounds(std::span<const GameAudioBindings::Sound> sounds, int caster, int target, double at, int skill);
  void QueueShout(const Clips& voices, const WorldEntity& caster, double at, int skill);

  const WorldState& world;
  const SoundScene& scene;
  SoundCues& cues;
  const Snapshot<GameAudioBindings> bindings;
  std::int64_t attackRevision = 0, useRevision = 0, launchRevision = 0;  // of the last events that were handled
};

}  // namespace orvessa
