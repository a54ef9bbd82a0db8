#pragma once

#include <cstdint>
#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The own character in a few numbers, for the notice that stands while the app is paused and no store is fed.
struct BackgroundCharacterStatus {
  std::string name;
  int level = 0;
  double hp = 0;
  double maxHp = 0;
  double mp = 0;
  double maxMp = 0;
  double cp = 0;
  double maxCp = 0;
  bool dead = false;
  bool autoFarm = false;
  bool autoFarmKnown = false;
  std::int64_t revision = 0;

  // Takes from a world packet what concerns the character. A malformed packet changes nothing.
  void Observe(ByteSpan packet, int ownObjectId);

  bool operator==(const BackgroundCharacterStatus&) const = default;
};

}  // namespace orvessa
