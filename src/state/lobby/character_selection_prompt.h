#pragma once

#include "runtime/clock.h"
#include "state/messages/npc_dialogue.h"

namespace orvessa {

// The page with which a server may answer the choice of a character: a question with the two actions confirm and
// cancel (the character is still in the game), or a notice with none (it may not enter now).
class CharacterSelectionPrompt {
 public:
  static constexpr double ConfirmSeconds = 30;

  // Throws DataError for a page that offers anything else, or concerns another character.
  static Snapshot<CharacterSelectionPrompt> Decode(ByteSpan packet, int selected, Clock& clock = Clock::System());

  const NpcDialogue& Dialogue() const { return *dialogue; }
  // Rows of the dialogue; both null in a notice.
  const DialogueRow* Confirm() const { return confirm; }
  const DialogueRow* Cancel() const { return cancel; }
  int CharacterId() const { return characterId; }

  // Time left to confirm. Cancelling is possible at any time.
  float RemainingSeconds() const;
  Bytes Request(const DialogueRow* row) const;

 private:
  CharacterSelectionPrompt(Snapshot<NpcDialogue> dialogue, int selected, Clock& clock);

  Snapshot<NpcDialogue> dialogue;
  const DialogueRow* confirm = nullptr;
  const DialogueRow* cancel = nullptr;
  int characterId;
  const Clock& clock;
  double receivedAt;
};

}  // namespace orvessa
