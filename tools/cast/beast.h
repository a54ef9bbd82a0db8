// The common structure of all animals, so that one set of motions serves them.
#pragma once

#include <vector>

#include "cast/creature.h"

namespace modelling::cast {

struct BeastGait {
  float seconds;
  float grounded;  // the share of the cycle that a foot is on the ground
  float stride, lift;
};

struct BeastRig {
  static constexpr int Root = 0, Body = 1, None = -1;

  struct Leg {
    int foot;  // the leg consists of the two bones above it
    Vec3 bendsTo;
    float walkPhase, runPhase;
  };
  /// Wings or claws, each of two bones that follow each other.
  struct Pair {
    int left = None, right = None;
  };
  enum class Flight { Never, WhenRunning, Always };

  std::vector<Leg> legs;
  int head = None, jaw = None, tail = None;
  Pair wings, claws;
  Flight flight = Flight::Never;

  BeastGait walk, run;
  float lunge;          // distance that the animal leaps at an enemy
  float deadHeight;     // of the body's joint
  float deadRoll = 88;  // degrees
  float tossing = 0;    // 1: it strikes upwards with its head instead of biting
};

/// Makes the clips wait, walk, run, atk01, atkwait, SpAtk01, social01 and death.
std::vector<Clip> BeastClips(const Skeleton& skeleton, const BeastRig& rig);

}  // namespace modelling::cast
