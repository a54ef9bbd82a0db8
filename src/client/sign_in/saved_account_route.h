#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "ui/auth/saved_character.h"

namespace orvessa {

class GameSession;

// Tracks the current sign-in attempt, and the saved character that it leads to. After each wait, an attempt first
// checks here whether its generation is still current.
class SavedAccountRoute {
 public:
  using Session = std::shared_ptr<GameSession>;

  // Returns the generation of the new attempt.
  std::int64_t Begin(std::optional<SavedCharacter> character);
  bool Bind(std::int64_t expected, const Session& session);
  bool Pending(std::int64_t expected) const { return expected == generation; }
  bool Current(std::int64_t expected, const Session& session) const { return Pending(expected) && IsOwner(session); }
  // Returns true once per attempt: when its account may be saved.
  bool Confirm(std::int64_t expected, const Session& session, bool freshCharacterList, int world);
  void Cancel();

  const std::optional<SavedCharacter>& Target() const { return target; }
  bool HasTarget(const Session& session) const { return target && !consumed && IsOwner(session); }
  // Returns the target from a list sent by the server, if it is still in its slot; null otherwise.
  const SavedCharacter* Match(const Session& session, int world, std::span<const SavedCharacter> fresh) const;
  // Returns true once, for the target.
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
