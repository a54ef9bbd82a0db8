/*
 * Builds the packets for the lobby's requests: the methods check slots, names and looks and return
 * the finished bytes. Nothing is sent or remembered here. Slot numbers pass through Slot and the
 * name through CheckName, so a bad value throws before any bytes are returned.
 */
#include "state/lobby/character_lobby_requests.h"

#include "protocol/localization.h"
#include "protocol/wire_packet.h"
#include "protocol/wire_writer.h"
#include "runtime/errors.h"
#include "runtime/text.h"
#include "state/lobby/character_lobby.h"

namespace orvessa {
namespace {

bool IsBelow(int value, int count) { return value >= 0 && value < count; }

// Returns the slot so that the check can stand inside the chain of writes; 0 to 6 pass.
int Slot(int slot) {
  if (!IsBelow(slot, CharacterLobby::SlotLimit)) throw RangeError("No such character slot", "slot");
  return slot;
}

void CheckName(std::string_view name) {
  if (IsBlank(name) || Length16(name) > CharacterLobbyRequests::MaxNameLength) {
    throw ArgumentError(L::T("Имя должно содержать от 1 до 16 символов."));
  }
  constexpr std::u32string_view Markup = U"<>&\"'";
  for (const char32_t c : CodePoints(name)) {
    if (IsControl(c) || IsFormat(c) || Markup.find(c) != Markup.npos) {
      throw ArgumentError(L::T("Имя содержит недопустимые символы."));
    }
  }
}

}  // namespace

Bytes CharacterLobbyRequests::Templates() { return {0x13}; }

Bytes CharacterLobbyRequests::Refresh() { return WireWriter().C(WirePacket::ClientExtended).H(0x0033).Bytes(); }

Bytes CharacterLobbyRequests::Select(int slot) {
  return WireWriter().C(0x12).D(Slot(slot)).H(0).D(0).D(0).D(0).Bytes();
}

Bytes CharacterLobbyRequests::Delete(int slot) { return WireWriter().C(0x0D).D(Slot(slot)).Bytes(); }

Bytes CharacterLobbyRequests::Restore(int slot) { return WireWriter().C(0x7B).D(Slot(slot)).Bytes(); }

Bytes CharacterLobbyRequests::Create(std::string_view name, const CharacterTemplate& kind, int sex, int hairStyle,
                                     int hairColor, int face) {
  // The name is checked first, so its message wins when the look is wrong too.
  CheckName(name);
  // The sex is tested before the hair style, because HairStyleCount takes any non-zero value as 1.
  // Sex 0 allows styles 0 to 4, sex 1 allows 0 to 6.
  if (!IsLobbyRace(kind.race) || !IsBelow(sex, 2) || !IsBelow(hairStyle, HairStyleCount(sex)) ||
      !IsBelow(hairColor, HairColorCount) || !IsBelow(face, FaceCount)) {
    throw ArgumentError(L::T("Недопустимая внешность персонажа."));
  }
  WireWriter writer;
  writer.C(0x0C).S(name).D(kind.race).D(sex).D(kind.classId);
  // The server wants the stats back in another order than it lists them.
  for (const int stat : {3, 0, 2, 5, 1, 4}) writer.D(kind.stats[stat]);
  return writer.D(hairStyle).D(hairColor).D(face).Bytes();
}

}  // namespace orvessa
