#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "ui/auth/saved_character.h"

namespace orvessa {

class GameSession;

// Says which attempt to sign in is the current one, and which saved character it is on its way to. Whatever an attempt
// does after a wait, it first asks here whether its generation still counts.
class SavedAccountRoute {
 public:
  using Session = std::shared_ptr<GameSession>;

  // Gives the new attempt's generation.
  std::int64_t Begin(std::optional<SavedCharacter> character);
  bool Bind(std::int64_t expected, const Session& session);
  bool Pending(std::int64_t expected) const { return expected == generation; }
  bool Current(std::int64_t expected, const Session& session) const { return Pending(expected) && IsOwner(session); }
  // True once for each attempt: now its account may be saved.
  bool Confirm(std::int64_t expected, const Session& session, bool freshCharacterList, int world);
  void Cancel();

  const std::optional<SavedCharacter>& Target() const { return target; }
  bool HasTarget(const Session& session) const { return target && !consumed && IsOwner(session); }
  // The target in a list from the server, if it still stands in its slot. None otherwise.
  const SavedCharacter* Match(const Session& session, int world, std::span<const SavedCharacter> fresh) const;
  // True once, for the target.
  bool Consume(const Session& session, int world, int objectId, int slot);
  void ClearTarget();

 private:
  bool IsOwner(const Session& session) const { return session && owner.lock() == session; }
  bool IsTarget(int world, int objectId, int slot) const;

  std::weak_ptr<GameSession> owner;
  std::int64_t generation = 0;
  std::optional<SavedCharacter> target;
  bool consumed = false, confirmed = false;
};

}  // namespace orvessa
