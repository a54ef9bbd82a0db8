#pragma once

#include <vector>

#include "modelling/skeleton.h"
#include "sample_game/cast.h"

namespace modelling::cast {

/// The complete model of an NPC. Its clips refer to its skeleton, so it cannot be moved or copied.
struct Creature {
  Creature() = default;
  Creature(const Creature&) = delete;

  Skeleton skeleton;
  Shape shape;
  std::vector<Clip> clips;
  /// A part with a picture of its own, which the client replaces by the emblem of a clan. Usually empty.
  Shape emblem;
  /// Factor by which the model is enlarged when it is written.
  float size = 1;
};

/// Throws when nobody has said what the townsman or guard looks like.
void MakePerson(const orvessa::sample::NpcTemplate& person, Creature& creature);
/// False for a beast without a shape.
bool MakeBeast(int templateId, Creature& creature);

}  // namespace modelling::cast
