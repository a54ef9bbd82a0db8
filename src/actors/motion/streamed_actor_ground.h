/*
 * Answers an actor's questions about the ground by passing them to the streamed world, which must
 * outlive this object.
 */
#pragma once

#include "actors/motion/actor_ground.h"
#include "host/streamed_world.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {

// The ground of the open world.
class StreamedActorGround final : public ActorGround {
 public:
  explicit StreamedActorGround(StreamedWorld& world) : world(world) {}

  std::optional<float> TryGround(Vec3 logical) override { return world.TryGround(logical); }
  Version VersionAt(Vec3 logical) override {
    // GroundHeightCache reuses a floor only under an equal version, so a new stamp makes it search
    // again.
    const auto [cell, stamp] = WorldSurfaceChunk::GroundStamp(logical);
    return {cell, stamp};
  }
  bool PreparedGroundReady(Vec3 logical) override { return world.TryPreparedNetworkGround(logical).has_value(); }
  bool GroundReady(Vec3 logical) override { return world.NetworkGroundReady(logical).has_value(); }

 private:
  StreamedWorld& world;
};

}  // namespace orvessa
