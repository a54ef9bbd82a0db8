#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "diagnostics/inspection/etc2_device_check.h"

namespace engine {
class Engine;
}

namespace orvessa {

// Measures the viewer's frame rate and memory on this device, once a second. Main thread.
class PreviewPerformance {
 public:
  explicit PreviewPerformance(Engine& engine) : engine(engine) { Restart(); }

  // Call in every frame.
  void Update();
  // Call at the start, and at the beginning and end of every pause.
  void Restart();
  const std::string& Summary() const { return summary; }

  bool SavingPower() const { return requestedFrameRate == SavingFrameRate; }
  void SetSavingPower(bool saving);
  // Nullopt before the first choice.
  std::optional<int> RequestedFrameRate() const { return requestedFrameRate; }

  // Copies a JSON text for a tester's report: what is shown, its clip or nothing, the camera's height above it, and the
  // last check of the textures.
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
