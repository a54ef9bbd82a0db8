#pragma once

#include <vector>

#include "modelling/skeleton.h"

namespace modelling::cast {

/// An NPC's model, whole. Its clips point at its skeleton, so it stays where it was made.
struct Creature {
  Creature() = default;
  Creature(const Creature&) = delete;

  Skeleton skeleton;
  Shape shape;
  std::vector<Clip> clips;
  /// With a picture of its own, which the client replaces with the emblem of a clan. Usually empty.
  Shape emblem;
  /// It is written this much larger than it was carved.
  float size = 1;
};

/// False for a template that is not of their kind.
bool MakeTownsman(int templateId, Creature& creature);
bool MakeBeast(int templateId, Creature& creature);

}  // namespace modelling::cast
