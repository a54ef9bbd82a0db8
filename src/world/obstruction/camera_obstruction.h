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
  Pending,  // not known yet: ask again in the next frame
  Clear,
  Blocked,
  Unavailable,  // nothing was hit, but not every surface could be tested
};

// Progress of the scan of one line. It does not hold the result.
struct WorldLineOfSightQuery {
  void Reset() { *this = {}; }

  int revision = 0;
  std::size_t nextChunk = 0, nextSurface = 0;
  Vec3 origin{}, target{};
  bool started = false, unsupported = false;
};

// Obstacles that the static world puts in the way of the camera, a tap, a line of sight or a step. Chunks take part
// through CameraObstructionChunk. Main thread.
class CameraObstruction {
 public:
  static constexpr float Clearance = 0.015f;  // kept between a hit and the returned distance
  static constexpr int MaximumSightSurfaceTestsPerStep = 2048;

  // Returns how far a ball can travel from the anchor, at most `distance`; 0 when it touches something at the start.
  static float Limit(Vec3 anchor, Vec3 direction, float distance, float radius);
  // Radius of the ball around the eye that contains the near plane.
  static float NearPlaneRadius(const Camera& camera);
  // Name of the mesh that set the last limit; empty when none did.
  static const std::string& LastCameraHit();
  // Number of limits that were taken from a mesh's box, because the mesh is too large.
  static int ConservativeStops();

  struct Stop {
    float distance;
    Vec3 normal{};  // the wall's normal; zero when there is no wall
  };
  // Like Limit, but for a walking character: he passes through objects that are not ground, and may leave a wall that
  // he touches.
  static Stop WalkLimit(Vec3 anchor, Vec3 direction, float distance, float radius);

  // True when something hides the end of the ray. With a character's height, only obstacles large enough to hide him
  // count.
  static bool Occluded(const Ray& ray, float distance, float characterHeight = 0);

  // Tests a line in steps, with a limited number of surfaces per call and two new proxies per frame. Starts again when
  // the world's chunks change or an end has moved by more than 0.25 m.
  static WorldLineOfSight LineOfSight(Vec3 origin, Vec3 target, WorldLineOfSightQuery& query);

  // Counts the calls of LineOfSight while it exists; the destructor passes the counts to the performance recording.
  class [[nodiscard]] SightBatch {
   public:
    SightBatch(const SightBatch&) = delete;
    ~SightBatch();

   private:
    friend CameraObstruction;
    SightBatch();
    int frame;
  };
  // Throws InvalidOperationError while another batch exists.
  static SightBatch BeginSightBatch() { return {}; }
};

// Distance of the camera after an obstruction: it is pulled in at once and goes back out gradually.
class CameraObstructionRecovery {
 public:
  float Step(float safeDistance, float deltaTime);
  void Reset() { current.reset(); }

 private:
  std::optional<float> current;
};

}  // namespace orvessa
