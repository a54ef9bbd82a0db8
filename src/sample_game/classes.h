#pragma once

#include <span>

#include "sample_game/text.h"

namespace orvessa::sample {

struct CharacterClass {
  int id = 0;
  Text name;
  int parent = -1;      // the class from which it develops; -1: a starting class
  bool mystic = false;  // also true for all classes that develop from it
};

// Sorted by id.
std::span<const CharacterClass> Classes();
// Returns false for an unknown id.
bool IsMystic(int classId);

}  // namespace orvessa::sample
