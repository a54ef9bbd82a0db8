#pragma once

#include <cstdint>
#include <string>

#include "state/world/world_position.h"

namespace orvessa {

// A request of the server to play a sound or a piece of music.
struct PlaySound {
  static constexpr std::int32_t MusicType = 1;

  std::int32_t type = 0;
  std::string name;
  bool bindToObject = false;  // the sound follows the object
  std::int32_t objectId = 0;
  WorldPosition position;
  std::int32_t playingTime = 0;

  static PlaySound Decode(ByteSpan packet);
};

}  // namespace orvessa
