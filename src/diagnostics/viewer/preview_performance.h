#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "diagnostics/inspection/etc2_device_check.h"

namespace engine {
class Engine;
}

namespace orvessa {

// How the viewer runs on this device: frame rate and memory, once a second. Main thread.
class PreviewPerformance {
 public:
  explicit PreviewPerformance(Engine& engine) : engine(engine) { Restart(); }

  // In every frame.
  void Update();
  // At the start, and around every pause.
  void Restart();
  const std::string& Summary() const { return summary; }

  bool SavingPower() const { return requestedFrameRate == SavingFrameRate; }
  void SetSavingPower(bool saving);
  // None before the first choice.
  std::optional<int> RequestedFrameRate() const { return requestedFrameRate; }

  // For a tester's report, as JSON: with what is shown, its clip or nothing, the camera's height above it, and the last
  // check of the textures.
  void CopyDetails(const std::string& selection, const std::string& animation, float cameraHeight,
                   const std::optional<ETC2DeviceCheck::Proof>& textureCheck) const;

 private:
  static constexpr int SavingFrameRate = 30, FullFrameRate = 60;

  Engine& engine;
  double elapsed = 0;
  int frames = 0;
  float fps = 0;
  std::int64_t engineBytes = 0;
  bool sampled = false;
  std::optional<int> requestedFrameRate;
  std::string summary;
};

}  // namespace orvessa
