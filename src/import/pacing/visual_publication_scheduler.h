#pragma once

#include <optional>

#include "measure/base.h"
#include "runtime/task.h"

namespace orvessa {

// Limits the number of bodies and parts that may appear in one frame, and the time for them. The player's streaming
// speed setting scales both.
class ActorPublicationBudget {
 public:
  static constexpr int PublicationsPerFrame = 8;
  static constexpr double SecondsPerFrame = 0.002;

  bool CanStart() const;
  void Complete(double seconds);
  void Reset() { *this = {}; }

  int Published() const { return published; }
  double Seconds() const { return spent; }

 private:
  int published = 0;
  double spent = 0;
};

// Lets one visual at a time be added to the scene, within one budget per frame. Process-wide, main thread.
struct VisualPublicationScheduler {
  // A running publication. Its time is charged to the budget when it ends.
  class Scope {
   public:
    Scope(Scope&& other) noexcept : started(std::exchange(other.started, 0)) {}
    Scope& operator=(Scope other) noexcept {
      std::swap(started, other.started);
      return *this;
    }
    ~Scope() { Dispose(); }

    void Dispose();

   private:
    friend VisualPublicationScheduler;
    Scope() = default;

    std::int64_t started = Nanoseconds();
  };

  static std::optional<Scope> TryBegin();
  // Waits for a publication, trying once in each frame.
  static Task<Scope> WaitAsync(CancelToken token);
};

}  // namespace orvessa
