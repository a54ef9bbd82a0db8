#pragma once

#include <utility>

#include "session/character_identity.h"

namespace orvessa {

// A record of the player's clan that he edits beside the saved one. It follows the saved one until he changes
// something, and again when that has been saved.
template <class T>
class EditedRecord {
 public:
  // Call before the record is shown. `latest` is the saved one; null: there is none.
  void Follow(const ClientState& client, std::int32_t clanId, const T* latest) {
    const std::pair player(CharacterIdentity(client), clanId);
    if (std::exchange(writer, player) != player) now = saved = {};
    if (!latest) return;
    if (now == saved) now = *latest;
    saved = *latest;
  }
  void DropChanges() { now = saved; }

  T now;

 private:
  T saved;
  std::pair<CharacterIdentity, std::int32_t> writer;
};

}  // namespace orvessa
