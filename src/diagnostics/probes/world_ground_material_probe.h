#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "diagnostics/recorder/game_performance_writer.h"
#include "engine/math.h"
#include "settings/base.h"

namespace engine {
class Camera;
class Engine;
}  // namespace engine

namespace orvessa {

class GamePerformanceRecorder;

// Schedules two probes per recording: one second after its first frame, and five seconds later.
class WorldGroundProbeSchedule {
 public:
  static constexpr int MostProbes = 2;
  static constexpr double FirstAfter = 1, NextAfter = 5;

  bool Take(int generation, double now);

 private:
  int generation = -1, attempts = 0;
  double due = 0;
};

// Finds the nearest of a few hits, if it is clearly the nearest.
class WorldGroundProbeNearest {
 public:
  struct Found {
    int key;
    double distance;
  };

  explicit WorldGroundProbeNearest(std::size_t capacity) : capacity(capacity) {}

  // If a key has several hits, the nearest one counts.
  void Observe(int key, double distance);
  std::optional<Found> TryUnique(double tolerance) const;
  bool IsEmpty() const { return found.empty(); }
  bool Overflows() const { return overflows; }

 private:
  const std::size_t capacity;
  std::vector<Found> found;
  bool overflows = false;
};

struct WorldGroundProbeRecord : GamePerformanceWriter::Record {
  struct Sample {
    std::string_view ray, status = "no_ground_hit";
    std::optional<std::string> geometryPath, geometrySha256, companionSha256, shader, textureProperty, textureName;
    std::optional<std::string_view> format, filter, wrap;
    int materialSlot = -1, width = 0, height = 0, mips = 0, anisotropy = 0, activeMipLimit = -1;
    int filters = 0, vertices = 0, triangles = 0;
    bool hasBlock = false;
    Vec4 scaleAndOffset{0};
    double raycastError = NAN, workMs = 0;
  };

  void Write(std::string& text) const override;

  int frame = 0, quality = 0, mipLimit = 0;
  bool anisotropic = false;
  Vec2 screen{};
  double fieldOfView = 0, renderScale = NAN, workMs = 0;
  std::array<Sample, 2> samples;
};

// Records which texture the player sees on the ground, and how it is sampled, to find out why it looks blurred. Looks
// down at the player's feet and into the lower middle of the picture, and stops before it delays a frame.
class WorldGroundMaterialProbe {
 public:
  static constexpr std::size_t MaximumChunks = 256, MaximumNodes = 512, MaximumSubmeshes = 64,
                               MaximumMaterialMatches = 64;
  static constexpr int MaximumFilters = 256, MaximumVertices = 65'536, MaximumIndices = 196'608;
  static constexpr double WorkMilliseconds = 4;

  explicit WorldGroundMaterialProbe(Engine& engine) : engine(engine) {}

  // Call once a frame, after the camera was placed. `feet` is the player's position.
  void TryRecord(GamePerformanceRecorder& recorder, Vec3 feet, const Camera& camera);
  static WorldGroundProbeRecord::Sample Capture(std::string_view name, const Ray& ray, float maximum);

 private:
  Engine& engine;
  WorldGroundProbeSchedule schedule;
};

}  // namespace orvessa
