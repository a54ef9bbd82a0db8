#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "runtime/bytes.h"
#include "runtime/clock.h"
#include "state/lobby/character_slot.h"
#include "state/lobby/character_template.h"

namespace orvessa {

class WireReader;

// The characters of the account, as reported by the game server. A copy is cheap and shares the lists.
class CharacterLobby {
 public:
  static constexpr int SlotLimit = 7;

  enum Opcode {
    CharacterList = 0x09,
    TemplateList = 0x0D,
    CreationAccepted = 0x0F,
    CreationRefused = 0x10,
    DeletionAccepted = 0x1D,
    DeletionRefused = 0x1E,
  };

  explicit CharacterLobby(Clock& clock = Clock::System());

  // Returns false for a packet that is not about the lobby. A DataError leaves the object unchanged.
  bool Apply(ByteSpan packet);

  // Never null; a new list is a new object.
  const Snapshot<std::vector<CharacterSlot>>& Slots() const { return slots; }
  const Snapshot<std::vector<CharacterTemplate>>& Templates() const { return templates; }
  const CharacterSlot* FindSlot(int slot) const;

  int MaximumSlots() const { return maximumSlots; }
  bool CreationLocked() const { return creationLocked; }
  bool HasRoom() const { return !creationLocked && std::ssize(*slots) < maximumSlots; }
  int LastOpcode() const { return lastOpcode; }
  int Error() const { return error; }  // the reason of a refusal; 0 after any other packet
  std::int64_t Revision() const { return revision; }
  double SlotsReceivedAt() const { return slotsReceivedAt; }

  // The server's countdown, continued from the moment the list arrived.
  std::int64_t DeleteSecondsLeft(const CharacterSlot& slot) const;

  static std::string RaceName(int race);
  static std::string ClassName(int id);
  static std::string Failure(int opcode, int reason);
  // Sets the source of the game data's class names, which take precedence over the built-in ones; an empty function
  // resets it. Process-wide, main thread.
  static void SetClassNameResolver(std::function<std::string(int)> resolver);

 private:
  void ApplyCharacters(WireReader& reader);

  Clock* clock;
  Snapshot<std::vector<CharacterSlot>> slots;
  Snapshot<std::vector<CharacterTemplate>> templates;
  int maximumSlots = SlotLimit;
  bool creationLocked = false;
  int lastOpcode = 0;
  int error = 0;
  std::int64_t revision = 0;
  double slotsReceivedAt;
};

}  // namespace orvessa
