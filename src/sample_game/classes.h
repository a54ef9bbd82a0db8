#pragma once

#include <span>

#include "sample_game/text.h"

namespace orvessa::sample {

struct CharacterClass {
  int id = 0;
  Text name;
  int parent = -1;  // the class that it grows out of; -1: one begins with it
};

// By id.
std::span<const CharacterClass> Classes();

}  // namespace orvessa::sample
