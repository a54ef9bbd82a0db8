#pragma once

#include <span>

#include "sample_game/text.h"

namespace orvessa::sample {

struct CharacterClass {
  int id = 0;
  Text name;
  int parent = -1;      // the class that it grows out of; -1: one begins with it
  bool mystic = false;  // so are those that grow out of it
};

// By id.
std::span<const CharacterClass> Classes();
// False for an id that the game does not have.
bool IsMystic(int classId);

}  // namespace orvessa::sample
