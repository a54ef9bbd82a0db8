#pragma once

#include <cmath>
#include <cstdint>

namespace orvessa {

// Spaces the rebuilds of the interface. What it holds back stays pending and comes when its time is over.
class ToolkitRebuildGate {
 public:
  static constexpr double BackgroundInterval = 0.5;  // while only the HUD is shown
  static constexpr double WindowInterval = 0.3;
  // The answer to a tap usually follows the rebuild that the tap asked for: within this time it is not held back.
  static constexpr double FollowUpWindow = 0.6;

  // True: rebuild now.
  bool Admit(bool changed, bool urgent, double now, double interval) {
    pending |= changed;
    if (!pending) return false;
    const bool followsUp = changed && followUpOpen && now - lastUrgent <= FollowUpWindow;
    if (!urgent && !followsUp && now - lastRebuild < interval) {
      deferred += changed;
      return false;
    }
    if (urgent) lastUrgent = now;
    followUpOpen = urgent;
    Rebuilt(now);
    return true;
  }

  // For a rebuild that did not ask.
  void Rebuilt(double now) {
    pending = false;
    lastRebuild = now;
  }

  bool Pending() const { return pending; }
  // Changes that were not admitted when they came.
  std::int64_t Deferred() const { return deferred; }

 private:
  double lastRebuild = -INFINITY, lastUrgent = -INFINITY;
  bool pending = false, followUpOpen = false;
  std::int64_t deferred = 0;
};

}  // namespace orvessa
