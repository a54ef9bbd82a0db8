#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/files.h"
#include "settings/base.h"

namespace engine {
class Engine;
enum class BatteryStatus;
struct Device;
struct DeviceFacts;
}  // namespace engine

namespace orvessa {

// How the frames went, minute by minute.
class FrameCounters {
 public:
  static constexpr double WindowSeconds = 60, FreezeSeconds = 2;

  // The time in the background is no part of the frame that follows it.
  void SpentPaused(double seconds) { backgroundSpan = seconds; }
  // Gives what was counted of it.
  double Frame(double seconds);
  // Empty until a minute is full.
  std::string LastMinute() const;

 private:
  struct Window {
    int frames = 0, hitches100 = 0, hitches500 = 0;
    double seconds = 0, worst = 0;
  };

  Window running, last;
  double backgroundSpan = 0;
};

std::string_view NameOf(BatteryStatus status);
// What textures, meshes and targets take. None without graphics.
std::optional<std::int64_t> GraphicsBytes(const Engine& engine);
std::string BatteryLine(const Device& device);
std::string DeviceText(const DeviceFacts& facts);
// Memory, frames, downloads, battery and heat, a line each. Main thread; it does not throw.
std::string SystemSnapshot(Engine& engine, const FrameCounters& frames, int lowMemoryWarnings, const FilePath& data);

}  // namespace orvessa
