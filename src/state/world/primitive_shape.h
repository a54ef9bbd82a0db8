#pragma once

#include <optional>
#include <string>
#include <vector>

#include "state/world/world_position.h"

namespace orvessa {

// A named drawing that the server puts into the world. Its single points are not kept.
struct PrimitiveShape {
  struct Line {
    WorldPosition from, to;
    bool operator==(const Line&) const = default;
  };

  // Returns nothing for another packet.
  static std::optional<PrimitiveShape> TryRead(ByteSpan packet);

  std::string name;
  std::vector<Line> lines;  // empty: the drawing is removed
};

}  // namespace orvessa
