#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>

#include "diagnostics/recorder/game_performance_writer.h"
#include "engine/math.h"
#include "settings/base.h"

namespace engine {
class Camera;
class Engine;
}  // namespace engine

namespace orvessa {

// Decides when the next point of a route is due, and limits the number of points. Times are in seconds, and never
// decrease.
class GamePerformanceBenchmarkPolicy {
 public:
  static constexpr int MaximumSamples = 2400, MaximumMarkers = 128;
  static constexpr double SampleInterval = 1;
  static constexpr std::array<std::string_view, 9> Markers{
      "city_A0",          "field",     "forest",    "boundary", "teleport_departure",
      "teleport_arrival", "return_A1", "return_A2", "return_A3"};

  static bool IsMarker(std::string_view name);
  bool TakeSample(double elapsed);
  bool TakeMarker(std::string_view marker, double elapsed);

  int Samples() const { return samples; }
  int MarkerCount() const { return markers; }

 private:
  bool Observe(double elapsed);

  double nextSample = 0, lastObservation = -1;
  int samples = 0, markers = 0;
};

// Position of the player and the camera. Not available without a camera.
struct BenchmarkPose {
  BenchmarkPose() = default;
  BenchmarkPose(int x, int y, int z, int revision, const Camera* camera, std::string identity);

  bool available = false;
  std::array<int, 3> server{};
  int revision = 0;
  Vec3 cameraPosition{};
  Quat cameraRotation{};
  float fieldOfView = 0;
  std::string contentIdentity;
};

// Captures a walk through the world during a recording: the player's position and the lighting once a second, and a
// mark when the developer requests one. The capture is no replay and no proof, as every record states.
class BenchmarkRoute {
 public:
  // The recording to which the route belongs. `write` returns false when a record is lost.
  struct Recording {
    std::string runId;
    std::function<double()> elapsed;
    // Returns the content identity for a record; `ofPose` is the one given by the pose.
    std::function<std::string(std::string_view ofPose)> contentIdentity;
    std::function<bool(std::unique_ptr<GamePerformanceWriter::Record>)> write;
  };

  explicit BenchmarkRoute(Engine& engine);

  void Begin(Recording recording);
  void Start();
  void Tick();
  void Mark(std::string_view marker);
  void Stop(std::string_view reason);

  bool Capturing() const { return !captureId.empty(); }
  const std::string& Status() const { return status; }

  std::function<BenchmarkPose()> source;

 private:
  struct Record;

  bool Write(std::string type, std::string marker, const BenchmarkPose& pose);
  void WriteHere(std::string type, std::string marker);
  void ShowCounts();

  Engine& engine;
  Recording recording;
  GamePerformanceBenchmarkPolicy policy;
  std::string captureId, status;
  std::int64_t dropped = 0;
};

}  // namespace orvessa
