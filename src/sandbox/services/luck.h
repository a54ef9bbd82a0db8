#pragma once

#include <deque>

#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// Decides what may fail. Command: "luck good bad good" settles the next three results.
class Luck final : public Feature {
 public:
  static constexpr int Certain = 10'000;

  explicit Luck(World& world);

  // With this chance in hundredths of a percent, unless it was settled.
  bool Smiles(int chance);

 private:
  std::deque<bool> settled;
};

}  // namespace orvessa::sandbox
