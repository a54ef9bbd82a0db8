#pragma once

#include <deque>

#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// Decides about everything that may fail. Command: "luck good bad good" fixes the next three results.
class Luck final : public Feature {
 public:
  static constexpr int Certain = 10'000;

  explicit Luck(World& world);

  // Returns true with this chance, in hundredths of a percent, unless the result was fixed.
  bool Smiles(int chance);

 private:
  std::deque<bool> settled;
};

}  // namespace orvessa::sandbox
