#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/collision/collision_world.h"
#include "world/obstruction/obstruction_surface.h"

namespace orvessa {

// Surfaces that CameraObstruction tests, by chunk, and the proxies that some of them have. Process-wide; empty again
// when the last chunk is gone. Main thread.
class ObstructionScene {
 public:
  static constexpr std::size_t MaximumProxies = 16, MaximumSightProxies = 32;
  static constexpr std::size_t MaximumTriangles = 131072, MaximumGeometryBytes = 8388608;
  static constexpr int MaximumBuildsPerFrame = 2, OwnerBoundsRefreshFrames = 60;

  // Users of proxies. Each has its own, so that tests for names over heads do not displace the walls next to the
  // camera.
  enum class User { Camera, Sight };

  struct Chunk {
    Component* owner;
    std::span<ObstructionSurface> surfaces;
    Bounds box{};  // encloses all surfaces
    std::uint32_t poseRevision = 0;
  };

  static ObstructionScene& Get();

  void Register(Component& owner, std::span<ObstructionSurface> surfaces);
  void Unregister(const Component& owner);
  // Changes with each Register and Unregister.
  int Revision() const { return revision; }
  // All chunks, with their boxes up to date for this frame.
  std::span<Chunk> Chunks();

  // Keeps the surface's proxy, or starts building one if the frame and the budgets allow it. Returns false when the
  // surface has none.
  bool Use(ObstructionSurface& surface, User user);

  std::size_t RegisteredSurfaces() const;
  std::size_t CachedProxies(User user) const { return lists[int(user)].uses.size(); }
  std::size_t CachedTriangles() const { return triangles; }
  std::size_t CachedGeometryBytes() const { return bytes; }

 private:
  struct LastUse {
    ObstructionSurface* surface;
    int frame;
  };
  struct List {
    std::size_t most;
    std::vector<LastUse> uses{};  // the oldest first
    int builds = 0;               // in this frame
  };

  void BeginFrame();
  static void Measure(Chunk& chunk);
  bool ReleaseOldest(List& list);
  void Evict(ObstructionSurface& surface);

  std::vector<Chunk> chunks;
  std::array<List, 2> lists{{{MaximumProxies}, {MaximumSightProxies}}};
  std::unique_ptr<CollisionWorld> world;  // holds only the proxies; exists while there are chunks
  std::size_t triangles = 0, bytes = 0, refreshCursor = 0;
  int revision = 0, frame = -1;
};

}  // namespace orvessa
