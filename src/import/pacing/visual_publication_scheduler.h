#pragma once

#include <optional>

#include "measure/base.h"
#include "runtime/task.h"

namespace orvessa {

// How many bodies and parts may appear in one frame, and how long that may take. The player's pace of
// streaming scales both.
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

// Lets one visual at a time come into the scene, within one budget for each frame. Process-wide, main thread.
struct VisualPublicationScheduler {
  // An open publication. Its time is charged when it ends.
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
  // Tries once in each frame.
  static Task<Scope> WaitAsync(CancelToken token);
};

}  // namespace orvessa
