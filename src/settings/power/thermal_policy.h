#pragma once

#include <limits>
#include <optional>

namespace orvessa {

// Missing readings count as cool.
struct ThermalReadings {
  std::optional<double> headroom;  // 1: the device begins to slow down severely
  std::optional<double> batteryCelsius;
  std::optional<int> status;
};

// Turns readings into a level from 0 to 3. It rises at once, and falls by one after each 90 s of clearly cooler
// readings.
class ThermalPolicy {
 public:
  static constexpr int MaximumLevel = 3;
  static constexpr double CoolSeconds = 90, ReleaseSlack = 0.1;

  int Level() const { return level; }
  // Adds readings. True when the level has changed.
  bool Observe(double now, const ThermalReadings& readings);
  static int Severity(const ThermalReadings& readings, double slack);

  // These return the largest number when there is no cap.
  static int FrameRateCap(int level) { return level >= 2 ? 30 : level == 1 ? 60 : NoCap; }
  static int AnimationDetailCap(int level) { return level >= 3 ? 8 : level == 2 ? 16 : NoCap; }
  static int CharacterCap(int level) { return level >= 3 ? 32 : level == 2 ? 64 : NoCap; }
  static float NameplateCap(int level) { return level >= 3 ? 5 : std::numeric_limits<float>::max(); }

 private:
  static constexpr int NoCap = std::numeric_limits<int>::max();

  int level = 0;
  std::optional<double> coolSince;
};

}  // namespace orvessa
