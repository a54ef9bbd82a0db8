/*
 * Ties a sign-in attempt to a generation number and a weakly held session, so that late results of
 * an earlier attempt are refused. Begin() opens an attempt and Bind() gives it its session; until
 * then Confirm(), Match() and Consume() all fail.
 */
#include "client/sign_in/saved_account_route.h"

#include <utility>

namespace orvessa {
namespace {
constexpr int HighestWorld = 255;
}

std::int64_t SavedAccountRoute::Begin(std::optional<SavedCharacter> character) {
  owner.reset();
  target = std::move(character);
  consumed = confirmed = false;
  return ++generation;
}

bool SavedAccountRoute::Bind(std::int64_t expected, const Session& session) {
  if (!session || !Pending(expected)) return false;
  owner = session;
  return true;
}

bool SavedAccountRoute::Confirm(std::int64_t expected, const Session& session, bool freshCharacterList, int world) {
  if (!Current(expected, session) || !freshCharacterList || world < 1 || world > HighestWorld) return false;
  // For worlds 1 to 255 the first call returns true and a repeated one false; world 0 or 256 is
  // refused without using up the confirmation.
  return !std::exchange(confirmed, true);
}

void SavedAccountRoute::Cancel() {
  // Outdates the number held by the running attempt, which then fails its Pending() check.
  ++generation;
  owner.reset();
  ClearTarget();
  confirmed = true;
}

bool SavedAccountRoute::IsTarget(int world, int objectId, int slot) const {
  // Dereferences the target, so callers check HasTarget() first.
  return target->world == world && target->objectId == objectId && target->slot == slot;
}

const SavedCharacter* SavedAccountRoute::Match(const Session& session, int world,
                                               std::span<const SavedCharacter> fresh) const {
  if (!HasTarget(session) || world != target->world) return nullptr;
  for (const SavedCharacter& character : fresh) {
    if (IsTarget(character.world, character.objectId, character.slot)) return &character;
  }
  return nullptr;
}

bool SavedAccountRoute::Consume(const Session& session, int world, int objectId, int slot) {
  if (!HasTarget(session) || !IsTarget(world, objectId, slot)) return false;
  consumed = true;
  return true;
}

void SavedAccountRoute::ClearTarget() {
  target.reset();
  consumed = true;
}

}  // namespace orvessa
