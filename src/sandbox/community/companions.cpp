#include "sandbox/community/companions.h"

#include "runtime/text.h"
#include "sample_game/cast.h"
#include "sandbox/sandbox_options.h"
#include "sandbox/world/population.h"
#include "state/party/party_state.h"

namespace orvessa::sandbox {
namespace {

constexpr std::int32_t FirstAbsentId = 19'000'000;

WorldEntity Absent(const sample::OtherPlayer& other, int index) {
  const int classId = sample::BodyOf(other.race, other.sex, other.mystic).classId;
  CharacterSlot character =
      SandboxCharacter(std::string(other.name.ru), other.level, int(other.race), int(other.sex), classId);
  character.objectId = FirstAbsentId + index;
  return PlayerFrom(character).body;
}

}  // namespace

std::vector<WorldEntity> Companions(World& world) {
  std::vector<WorldEntity> bodies;
  for (const sample::OtherPlayer& other : sample::OtherPlayers()) {
    const Actor* here = world.FindPlayer(other.name.ru);
    const bool nameTaken = here && here->tell;  // by a real player
    bodies.push_back(here && !nameTaken ? here->body : Absent(other, int(bodies.size())));
    if (nameTaken) bodies.back().name += bodies.back().sex == 0 ? "-младший" : "-младшая";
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
  bodies.resize(count);
  return bodies;
}

std::optional<WorldEntity> FindCompanion(World& world, std::string_view name) {
  for (WorldEntity& body : Companions(world, MainPartyState::MaximumMembers - 1)) {
    if (EqualsNoCase(body.name, name)) return std::move(body);
  }
  return std::nullopt;
}

}  // namespace orvessa::sandbox
