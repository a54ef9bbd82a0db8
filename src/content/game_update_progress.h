#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace orvessa {

enum class GameUpdateStage { CheckingRelease, ReadingRoles, MetadataReady, Downloading, Preparing, Activating, Active };

// Progress report of checks, downloads, preparations and activations.
struct GameUpdateProgress {
  static constexpr std::int64_t Unknown = -1;

  // RangeError when the numbers contradict each other.
  GameUpdateProgress(GameUpdateStage stage, std::string detail, std::int64_t readyBytes = 0,
                     std::int64_t totalBytes = Unknown, int readyFiles = 0, int totalFiles = 0);
  bool ByteTotalKnown() const { return totalBytes >= 0; }

  GameUpdateStage stage;
  std::string detail;  // for the player, translated
  std::int64_t readyBytes, totalBytes;
  int readyFiles, totalFiles;
};

// Called on workers, possibly on several at once; to show the progress, pass MainThread::Forward(...). May be empty.
using GameProgressSink = std::function<void(GameUpdateProgress)>;

inline void ReportTo(const GameProgressSink& sink, GameUpdateProgress progress) {
  if (sink) sink(std::move(progress));
}

// Limits the rate of reports. The first one is always due.
class ReportPace {
 public:
  explicit ReportPace(double seconds = 0.1) : interval(seconds) {}
  bool Due(bool force = false);

 private:
  double interval;
  double next = 0;
};

}  // namespace orvessa
