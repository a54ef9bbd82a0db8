#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "state/lobby/character_template.h"

namespace orvessa {

class CharacterLobbyRequests {
 public:
  static constexpr int MaxNameLength = 16;
  static constexpr int HairColorCount = 4;
  static constexpr int FaceCount = 3;
  static constexpr int HairStyleCount(int sex) { return sex == 0 ? 5 : 7; }

  static Bytes Templates();
  static Bytes Refresh();
  static Bytes Select(int slot);
  static Bytes Delete(int slot);
  static Bytes Restore(int slot);
  // A refused name or look is an ArgumentError whose message is for the player.
  static Bytes Create(std::string_view name, const CharacterTemplate& kind, int sex, int hairStyle, int hairColor,
                      int face);
};

}  // namespace orvessa
