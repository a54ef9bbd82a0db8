/*
 * Plain data for a list of characters, plus the Fields functions that pair each member with its
 * JSON key, an object holding one array named characters.
 */
#pragma once

#include <string>
#include <vector>

namespace orvessa {

// What the account vault remembers of a character. With runtime/json.h: ToJson(list), FromJson<SavedCharacterList>.
struct SavedCharacter {
  static constexpr int UnknownClass = -1;

  int world = 0, objectId = 0, slot = 0, level = 0;
  std::string name{};
  int classId = UnknownClass;

  bool operator==(const SavedCharacter&) const = default;
};

struct SavedCharacterList {
  std::vector<SavedCharacter> characters;
};

// The references are not const because the same function serves writing and reading. A renamed key
// no longer matches lists saved earlier.
void Fields(auto& json, SavedCharacter& character) {
  json("world", character.world);
  json("objectId", character.objectId);
  json("slot", character.slot);
  json("level", character.level);
  json("name", character.name);
  json("classId", character.classId);
}

void Fields(auto& json, SavedCharacterList& list) { json("characters", list.characters); }

}  // namespace orvessa
