#pragma once

#include <cstdint>
#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The most important values of the own character, for the notice that is shown while the app is paused and no store
// receives packets.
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

  // Updates the values from a world packet. A malformed packet changes nothing.
  void Observe(ByteSpan packet, int ownObjectId);

  bool operator==(const BackgroundCharacterStatus&) const = default;
};

}  // namespace orvessa
