/*
 * Joins the people whom the sandbox plays into one ordered list: the sample's other players first,
 * then the crowd from number 0. An entry is the current body if its owner is in the world, else
 * one built on the spot. The search by name walks the same list and pairs each position with its
 * names in both languages, so both must keep the same order.
 */
#include "sandbox/community/companions.h"

#include "runtime/text.h"
#include "sample_game/cast.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/sandbox_options.h"
#include "sandbox/world/population.h"
#include "state/party/party_store.h"

namespace orvessa::sandbox {
namespace {

constexpr std::int32_t FirstAbsentId = 19'000'000;

WorldEntity Absent(const sample::OtherPlayer& other, int index) {
  const int classId = sample::BodyOf(other.race, other.sex, other.mystic).classId;
  CharacterSlot character =
      SandboxCharacter(packets::Spoken(other.name.ru), other.level, int(other.race), int(other.sex), classId);
  // The id follows the place in the list, so the absent companion at index 2 gets 19'000'002 on
  // every call and can be compared by id.
  character.objectId = FirstAbsentId + index;
  return PlayerFrom(character).body;
}

// Returns the name in both languages, because the player may have changed his language.
sample::BothNames NamesOf(int index) {
  const auto others = sample::OtherPlayers();
  // With 5 other players, index 7 means number 2 of the crowd, as in the loop that fills up the
  // list.
  if (index >= std::ssize(others)) return sample::NamesInCrowd(index - int(others.size()));
  return {std::string(others[index].name.ru), std::string(others[index].name.en)};
}

}  // namespace

std::vector<WorldEntity> Companions(World& world) {
  std::vector<WorldEntity> bodies;
  for (const sample::OtherPlayer& other : sample::OtherPlayers()) {
    const Actor* here = world.FindPlayer(other.name.ru);
    if (!here) here = world.FindPlayer(other.name.en);  // the companion appeared while the language was English
    const bool nameTaken = here && here->tell;          // by a real player
    bodies.push_back(here && !nameTaken ? here->body : Absent(other, int(bodies.size())));
    // Sets the companion apart from the player who has his name; FindCompanion then finds him only
    // with the suffix.
    if (nameTaken) bodies.back().name += packets::Spoken(bodies.back().sex == 0 ? "-младший" : "-младшая");
  }
  return bodies;
}

std::vector<WorldEntity> Companions(World& world, int count) {
  std::vector<WorldEntity> bodies = Companions(world);
  for (int number = 0; std::ssize(bodies) < count; ++number) {
    const WorldEntity stranger = CrowdMember(number).body;
    const Actor* here = world.Find(stranger.objectId);
    bodies.push_back(here ? here->body : stranger);
  }
  // Matters when `count` is less than the number of other players: the loop adds nothing and the
  // list is cut.
  bodies.resize(count);
  return bodies;
}

std::optional<WorldEntity> FindCompanion(World& world, std::string_view name) {
  std::vector<WorldEntity> bodies = Companions(world, PartyStore::MaximumMembers - 1);
  for (int index = 0; index < std::ssize(bodies); ++index) {
    const std::string& own = bodies[index].name;
    const auto [ru, en] = NamesOf(index);
    const bool bearsThem = own == ru || own == en;  // otherwise a player has the name
    if (EqualsNoCase(own, name) || (bearsThem && (EqualsNoCase(ru, name) || EqualsNoCase(en, name))))
      return std::move(bodies[index]);
  }
  return std::nullopt;
}

}  // namespace orvessa::sandbox
