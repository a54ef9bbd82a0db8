#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Interface to the ground for actors.
class ActorGround {
 public:
  using Version = std::pair<std::int64_t, std::uint64_t>;

  virtual ~ActorGround() = default;

  // The height of the floor that belongs to this position, if one is loaded.
  virtual std::optional<float> TryGround(Vec3 logical) = 0;
  // Changes whenever the result of TryGround may change.
  virtual Version VersionAt(Vec3 logical) = 0;
  // Whether the own character may stand there: PreparedGroundReady while the world is being prepared, GroundReady
  // later.
  virtual bool PreparedGroundReady(Vec3 logical) = 0;
  virtual bool GroundReady(Vec3 logical) = 0;
};

}  // namespace orvessa
