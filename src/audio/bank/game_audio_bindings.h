#pragma once

#include <array>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "runtime/collections.h"
#include "runtime/task.h"
#include "runtime/text.h"
#include "settings/base.h"

namespace orvessa {

// The sounds of skills, creatures, weapons, bodies and animation clips. Sounds are given as indices into `Data::clips`,
// where 0 means none. Immutable; a missing binding is null or empty.
class GameAudioBindings {
 public:
  using Clips = std::vector<std::int32_t>;

  struct Sound {
    static constexpr std::int32_t AtTarget = 2;
    std::int32_t clip = 0, source = 0;
    float volume = 0, radius = 0, delay = 0;  // `radius` in units of 25 m
  };
  struct Profile {
    std::vector<Sound> start, target, release;
    Clips castVoices, releaseVoices;  // by FormIndex
  };
  struct Skill {
    std::int32_t id = 0, level = 0, sub = 0, profile = 0;
  };
  struct Actor {
    std::int32_t id = 0;
    std::int32_t anim = 0;  // index into `animations`, from 1
    std::string name;
    std::optional<Clips> attack;  // if a weapon has none, those of its bearer are used
    Clips damage, defence, voice, dialog;
  };
  struct AnimEvent {
    float time = 0, volume = 0;  // `time` as a fraction of the clip's length
    std::int32_t clip = 0;
  };
  struct AnimSequence {
    std::string name;
    std::optional<std::vector<AnimEvent>> events;
  };
  struct AnimSounds {
    std::vector<AnimSequence> sequences;
  };
  struct Data {
    std::int32_t schemaVersion = 0;
    std::string bankVersion;
    std::optional<std::vector<std::string>> clips;
    std::optional<std::vector<Profile>> profiles;
    std::optional<std::vector<Skill>> skills;
    std::vector<Actor> characters, npcs, weapons;
    std::vector<AnimSounds> animations;
  };

  // Returns the built-in table, which a worker parses once per process.
  static Task<Snapshot<GameAudioBindings>> Load();
  // Returns -1 for an unknown body.
  static int FormIndex(std::string_view form);

  // Throws DataError for an invalid table.
  explicit GameAudioBindings(std::string_view json);
  GameAudioBindings(const GameAudioBindings&) = delete;

  const std::string& BankVersion() const { return data.bankVersion; }
  std::string_view Clip(std::int32_t id) const;
  // A level without its own sounds uses those of the first level.
  const Profile* ForSkill(std::int32_t id, std::int32_t level, std::int32_t sub) const;
  const Actor* NPC(std::int32_t id) const;
  const Actor* Weapon(std::int32_t id) const;
  const Actor* Character(std::string_view form) const;
  std::span<const AnimEvent> AnimationSounds(const Actor* actor, std::string_view clip) const;

 private:
  using Sequences = std::map<std::string_view, const AnimSequence*, OrderNoCase>;

  Sequences IndexSequences(const AnimSounds& sounds) const;

  const Data data;
  std::unordered_map<std::uint64_t, const Profile*> skills;
  std::unordered_map<std::int32_t, const Actor*> npcs, weapons;
  std::map<std::string_view, const Actor*, OrderNoCase> characters;
  std::vector<Sequences> animations;
};

// Short names that servers use for some of the bank's sounds.
struct GameAudioEventBindings {
  // Returns a name that is no alias unchanged.
  static std::string_view Resolve(std::string_view name);
};

}  // namespace orvessa
