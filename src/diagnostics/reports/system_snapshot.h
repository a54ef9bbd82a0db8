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

// Statistics of the frame times, minute by minute.
class FrameCounters {
 public:
  static constexpr double WindowSeconds = 60, FreezeSeconds = 2;

  // Excludes the time in the background from the next frame.
  void SpentPaused(double seconds) { backgroundSpan = seconds; }
  // Returns the time that was counted for the frame.
  double Frame(double seconds);
  // Returns an empty text until a full minute has passed.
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
// Returns the memory used by textures, meshes and targets; nullopt without graphics.
std::optional<std::int64_t> GraphicsBytes(const Engine& engine);
std::string BatteryLine(const Device& device);
std::string DeviceText(const DeviceFacts& facts);
// Returns memory, frames, downloads, battery and heat, with a line for each. Main thread. Does not throw.
std::string SystemSnapshot(Engine& engine, const FrameCounters& frames, int lowMemoryWarnings, const FilePath& data);

}  // namespace orvessa
