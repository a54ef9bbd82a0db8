/*
 * Parses the table that ties skills, NPCs, weapons, bodies and animation clips to sounds, and
 * indexes it for lookup. `Load` reads the resource and lets a worker construct the table; later
 * calls wait for the same task. The constructor checks the data and fills maps whose pointers and
 * text keys refer into `data`, so `data` must stay unchanged and in place. Lookups then only read,
 * and they give null or an empty result when nothing is bound.
 */
#include "audio/bank/game_audio_bindings.h"

#include <algorithm>

#include "content/byte_sizes.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/process_wide.h"
#include "runtime/resources.h"

namespace orvessa {

using Bindings = GameAudioBindings;

void Fields(auto& json, Bindings::Sound& sound) {
  json("clip", sound.clip);
  json("source", sound.source);
  json("volume", sound.volume);
  json("radius", sound.radius);
  json("delay", sound.delay);
}
void Fields(auto& json, Bindings::Profile& profile) {
  json("start", profile.start);
  json("target", profile.target);
  json("release", profile.release);
  json("castVoices", profile.castVoices);
  json("releaseVoices", profile.releaseVoices);
}
void Fields(auto& json, Bindings::Skill& skill) {
  json("id", skill.id);
  json("level", skill.level);
  json("sub", skill.sub);
  json("profile", skill.profile);
}
void Fields(auto& json, Bindings::Actor& actor) {
  json("id", actor.id);
  json("anim", actor.anim);
  json("name", actor.name);
  json("attack", actor.attack);
  json("damage", actor.damage);
  json("defence", actor.defence);
  json("voice", actor.voice);
  json("dialog", actor.dialog);
}
void Fields(auto& json, Bindings::AnimEvent& event) {
  json("time", event.time);
  json("volume", event.volume);
  json("clip", event.clip);
}
void Fields(auto& json, Bindings::AnimSequence& sequence) {
  json("name", sequence.name);
  json("events", sequence.events);
}
void Fields(auto& json, Bindings::AnimSounds& sounds) { json("sequences", sounds.sequences); }
void Fields(auto& json, Bindings::Data& data) {
  json("schema_version", data.schemaVersion);
  json("bank_version", data.bankVersion);
  json("clips", data.clips);
  json("profiles", data.profiles);
  json("skills", data.skills);
  json("characters", data.characters);
  json("npcs", data.npcs);
  json("weapons", data.weapons);
  json("animations", data.animations);
}

namespace {

constexpr int LongestText = 12 * Mebibyte;
constexpr std::size_t MostClips = 65'536, MostProfiles = 20'000, MostSkills = 100'000, MostAnimations = 20'000;
constexpr std::size_t MostEvents = 256;
// Slightly above 1, so an event at the very end of a clip survives rounding in the data.
constexpr float LatestEvent = 1.01f;

// The position of a name is the index into the voice lists of a profile: "mfighter" is 0 and
// "fhighelf" is 21. Reordering the names would give bodies the wrong voices.
constexpr std::string_view Forms[] = {"mfighter", "ffighter", "mmagic",   "fmagic",  "melf",     "felf",
                                      "mdarkelf", "fdarkelf", "mdwarf",   "fdwarf",  "morc",     "forc",
                                      "mshaman",  "fshaman",  "mdravik",  "fdravik", "msolvane", "fsolvane",
                                      "msylph",   "fsylph",   "mhighelf", "fhighelf"};

constexpr std::pair<std::string_view, std::string_view> Aliases[] = {
    {"ItemSound.quest_accept", "ItemSound.Quest.quest_accept"},
    {"ItemSound.quest_itemget", "ItemSound.Quest.quest_itemget"},
    {"ItemSound.quest_middle", "ItemSound.Quest.quest_middle"},
    {"ItemSound.quest_finish", "ItemSound.Quest.quest_finish"},
    {"ItemSound.quest_giveup", "ItemSound.Quest.quest_giveup"},
    {"ItemSound.quest_jackpot", "ItemSound.Quest.quest_jackpot"},
    {"ItemSound.quest_fanfare_2", "ItemSound.Quest.quest_fanfare_2"},
    {"ItemSound.quest_before_battle", "ItemSound.Quest.quest_before_battle"},
    {"ItemSound.quest_tutorial", "ItemSound.Quest.quest_tutorial"},
    {"SkillSound.critical_hit_02", "SkillSound.critical_hit.critical_hit_02"},
};

// Wraps the task in a type of its own, which gives it its own process-wide slot.
struct BuiltIn {
  Task<Snapshot<Bindings>> loading;
};

// Packs the three numbers into separate bit ranges: id 3, level 2, sub 1 give 0x0000000300020001.
// The unsigned casts keep the sign bits of a negative number from spilling into the higher fields.
// Only the low 16 bits of `level` and `sub` count.
std::uint64_t Key(std::int32_t id, std::int32_t level, std::int32_t sub) {
  return std::uint64_t(std::uint32_t(id)) << 32 | std::uint64_t(std::uint16_t(level)) << 16 | std::uint16_t(sub);
}

// The mapped type must be a pointer, because a missing key is reported as null.
template <class Map, class K>
typename Map::mapped_type Bound(const Map& map, const K& key) {
  const auto found = map.find(key);
  return found == map.end() ? nullptr : found->second;
}

}  // namespace

Task<Snapshot<Bindings>> GameAudioBindings::Load() {
  Task<Snapshot<Bindings>>& loading = ProcessWide<BuiltIn>().loading;
  // If the resource is absent or too long, the exception leaves before `loading` is assigned, so
  // the next call tries again.
  if (!loading) {
    std::optional<std::string> text = ReadTextResource("Audio/gameplay-audio");
    if (!text) throw NotFoundError("Gameplay audio bindings are absent");
    Demand(Length16(*text) <= LongestText, "Gameplay audio bindings exceed budget");
    // The worker owns the text while it parses. The text may go afterwards, since the records of
    // `Data` hold their own strings.
    loading = RunOnWorker([text = std::move(*text)] { return std::make_shared<const Bindings>(text); });
  }
  co_return co_await loading;
}

GameAudioBindings::GameAudioBindings(std::string_view json) : data(FromJson<Data>(json)) {
  // The order of the conditions matters: each optional list is tested for presence before its size
  // is read. An absent list is an error, while an empty one is accepted.
  Demand(data.schemaVersion == 1 && data.clips && data.clips->size() <= MostClips && data.profiles &&
             data.profiles->size() <= MostProfiles && data.skills && data.skills->size() <= MostSkills,
         "Bounded gameplay audio metadata required");
  for (const Skill& skill : *data.skills) {
    // The profile index is checked before the address of the profile is taken. A second skill with
    // the same key makes `emplace` report false, which rejects the whole table instead of silently
    // keeping the first.
    Demand(skill.profile >= 0 && skill.profile < std::ssize(*data.profiles) &&
               skills.emplace(Key(skill.id, skill.level, skill.sub), &(*data.profiles)[skill.profile]).second,
           "Duplicate/invalid skill sound binding");
  }
  for (const Actor& npc : data.npcs) Demand(npcs.emplace(npc.id, &npc).second, "Duplicate NPC sound binding");
  for (const Actor& weapon : data.weapons)
    Demand(weapons.emplace(weapon.id, &weapon).second, "Duplicate weapon sound binding");
  // A body without a name cannot be looked up, so it is left out of the index and is not an error.
  for (const Actor& body : data.characters)
    Demand(body.name.empty() || characters.emplace(body.name, &body).second, "Duplicate character sound binding");
  Demand(data.animations.size() <= MostAnimations, "Bounded animation sound metadata required");
  // Must come after the check of `clips`, which `IndexSequences` dereferences.
  for (const AnimSounds& sounds : data.animations) animations.push_back(IndexSequences(sounds));
  // Needs the finished `animations`. An index of 0 means no animation sounds and n means entry n -
  // 1, so with 5 entries the values 0 to 5 are valid.
  for (const Actor& npc : data.npcs)
    Demand(npc.anim >= 0 && npc.anim <= std::ssize(animations), "Invalid NPC animation sound binding");
}

Bindings::Sequences GameAudioBindings::IndexSequences(const AnimSounds& sounds) const {
  Sequences sequences;
  for (const AnimSequence& sequence : sounds.sequences) {
    Demand(!sequence.name.empty() && sequence.events && sequence.events->size() <= MostEvents &&
               sequences.emplace(sequence.name, &sequence).second,
           "Invalid animation sound sequence");
    for (const AnimEvent& event : *sequence.events) {
      // Clip 0 means no sound and is refused here, as such an event would have no purpose. The
      // comparisons are false for NaN, so that is refused too.
      Demand(event.clip >= 1 && event.clip < std::ssize(*data.clips) && event.time >= 0 && event.time <= LatestEvent &&
                 event.volume >= 0 && event.volume <= 1,
             "Invalid animation sound event");
    }
  }
  return sequences;
}

// Ignores case, so "FMAGIC" gives 3.
int GameAudioBindings::FormIndex(std::string_view form) {
  const auto found = std::ranges::find_if(Forms, std::bind_front(EqualsNoCase, form));
  return found == std::end(Forms) ? -1 : int(found - Forms);
}

// Zero, negative and too large ids give an empty name, so callers need no check of their own. The
// view points into `data` and lives as long as this object.
std::string_view GameAudioBindings::Clip(std::int32_t id) const {
  return id > 0 && id < std::ssize(*data.clips) ? (*data.clips)[id] : std::string_view();
}

const Bindings::Profile* GameAudioBindings::ForSkill(std::int32_t id, std::int32_t level, std::int32_t sub) const {
  const Profile* own = Bound(skills, Key(id, level, sub));
  // The fallback drops the level and the sub together: level 5 with sub 2 goes straight to level 1
  // with sub 0, without trying level 5 with sub 0.
  return own ? own : Bound(skills, Key(id, 1, 0));
}

const Bindings::Actor* GameAudioBindings::NPC(std::int32_t id) const { return Bound(npcs, id); }

const Bindings::Actor* GameAudioBindings::Weapon(std::int32_t id) const { return Bound(weapons, id); }

const Bindings::Actor* GameAudioBindings::Character(std::string_view form) const { return Bound(characters, form); }

std::span<const Bindings::AnimEvent> GameAudioBindings::AnimationSounds(const Actor* actor,
                                                                        std::string_view clip) const {
  // The constructor checks this index for NPCs only, so it is checked here again for actors of
  // other kinds. The subtraction below needs at least 1.
  if (!actor || actor->anim < 1 || actor->anim > std::ssize(animations)) return {};
  const AnimSequence* sequence = Bound(animations[actor->anim - 1], clip);
  return sequence ? std::span(*sequence->events) : std::span<const AnimEvent>();
}

// The result is either a constant or the argument itself, so it must not outlive the text behind
// `name`. Case is ignored in the comparison, but an unmatched name keeps its spelling.
std::string_view GameAudioEventBindings::Resolve(std::string_view name) {
  for (const auto& [alias, event] : Aliases) {
    if (EqualsNoCase(alias, name)) return event;
  }
  return name;
}

}  // namespace orvessa
