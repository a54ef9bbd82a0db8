#include "sandbox/community/companions.h"

#include "runtime/text.h"
#include "sample_game/cast.h"
#include "sandbox/sandbox_options.h"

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
    bodies.push_back(here && !here->tell ? here->body : Absent(other, int(bodies.size())));
  }
  return bodies;
}

std::optional<WorldEntity> FindCompanion(World& world, std::string_view name) {
  for (WorldEntity& body : Companions(world)) {
    if (EqualsNoCase(body.name, name)) return std::move(body);
  }
  return std::nullopt;
}

}  // namespace orvessa::sandbox
