/*
 * Turns one seeded generator into bounded numbers, chances and picks, so the same calls in the
 * same order repeat. Limits must be positive.
 */
#pragma once

#include <initializer_list>
#include <random>

namespace orvessa {

// Random choices, all from one seed.
class Dice {
 public:
  explicit Dice(unsigned seed) : random(seed) {}

  int Below(int limit) { return int(random() % unsigned(limit)); }
  bool OneIn(int cases) { return Below(cases) == 0; }
  template <class T>
  T Any(std::initializer_list<T> choices) {
    return choices.begin()[Below(int(choices.size()))];
  }

 private:
  std::mt19937 random;
};

}  // namespace orvessa
