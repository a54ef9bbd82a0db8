#pragma once

#include <cmath>
#include <cstdint>

namespace orvessa {

// Limits how often the interface is rebuilt. A change that is held back stays pending until the interval is over.
class ToolkitRebuildGate {
 public:
  static constexpr double BackgroundInterval = 0.5;  // while only the HUD is shown
  static constexpr double WindowInterval = 0.3;
  // The answer to a tap usually arrives after the rebuild that the tap requested: within this time it is not held back.
  static constexpr double FollowUpWindow = 0.6;

  // Returns true if the interface is to be rebuilt now.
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

  // Call after a rebuild that was not admitted here.
  void Rebuilt(double now) {
    pending = false;
    lastRebuild = now;
  }

  bool Pending() const { return pending; }
  // Number of changes that were held back when they came.
  std::int64_t Deferred() const { return deferred; }

 private:
  double lastRebuild = -INFINITY, lastUrgent = -INFINITY;
  bool pending = false, followUpOpen = false;
  std::int64_t deferred = 0;
};

}  // namespace orvessa
