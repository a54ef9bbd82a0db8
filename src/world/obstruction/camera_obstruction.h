#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/math.h"
#include "settings/base.h"

namespace engine {
class Camera;
}

namespace orvessa {

enum class WorldLineOfSight {
  Pending,  // ask again, in the next frame
  Clear,
  Blocked,
  Unavailable,  // nothing was hit, but not all could be tested
};

// How far the scan of one line has come. It holds no verdict.
struct WorldLineOfSightQuery {
  void Reset() { *this = {}; }

  int revision = 0;
  std::size_t nextChunk = 0, nextSurface = 0;
  Vec3 origin{}, target{};
  bool started = false, unsupported = false;
};

// What the still world puts in the way of the camera, of a tap, of a glance and of a step. Chunks join by
// CameraObstructionChunk. Main thread.
class CameraObstruction {
 public:
  static constexpr float Clearance = 0.015f;  // kept between a hit and the distance that is handed back
  static constexpr int MaximumSightSurfaceTestsPerStep = 2048;

  // How far a ball can travel from the anchor, `distance` at most. 0 when it touches something there.
  static float Limit(Vec3 anchor, Vec3 direction, float distance, float radius);
  // Of the ball around the eye that holds the near plane.
  static float NearPlaneRadius(const Camera& camera);
  // The mesh that set the last limit, or nothing.
  static const std::string& LastCameraHit();
  // Limits that were taken from a box, because its mesh is too large.
  static int ConservativeStops();

  struct Stop {
    float distance;
    Vec3 normal{};  // of the wall; zero when there is none
  };
  // The same for somebody who walks: he passes through what is no ground, and may leave a wall that he touches.
  static Stop WalkLimit(Vec3 anchor, Vec3 direction, float distance, float radius);

  // With a character's height, only what is large enough to hide him counts.
  static bool Occluded(const Ray& ray, float distance, float characterHeight = 0);

  // In steps: so many surfaces in a call, and two new proxies in a frame. It begins anew when the world's chunks change
  // or an end has moved by more than 0.25 m.
  static WorldLineOfSight LineOfSight(Vec3 origin, Vec3 target, WorldLineOfSightQuery& query);

  // While it lives, the calls of LineOfSight are counted; its end hands the counts to the performance recording.
  class [[nodiscard]] SightBatch {
   public:
    SightBatch(const SightBatch&) = delete;
    ~SightBatch();

   private:
    friend CameraObstruction;
    SightBatch();
    int frame;
  };
  // InvalidOperationError while another one lives.
  static SightBatch BeginSightBatch() { return {}; }
};

// An obstruction pulls the camera in at once; it goes back out gently.
class CameraObstructionRecovery {
 public:
  float Step(float safeDistance, float deltaTime);
  void Reset() { current.reset(); }

 private:
  std::optional<float> current;
};

}  // namespace orvessa
