#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "measure/base.h"
#include "runtime/cancel.h"

namespace orvessa {

// Sees to it that one macro runs at most. Main thread only.
class MacroExecutionLifetime {
  struct State {
    std::optional<CancelSource> active;
    std::int64_t generation = 0;
  };

 public:
  // One run of a macro. It ends with this object, which may outlive the lifetime.
  class Run {
   public:
    Run(Run&&) = default;
    Run& operator=(Run&&) = delete;
    ~Run();

    CancelToken Token() const { return source.Token(); }
    std::int64_t Generation() const { return generation; }
    std::int64_t Epoch() const { return epoch; }
    // No other run has begun since, and the lifetime has not dropped this one.
    bool IsOwner() const { return owner && owner->generation == generation; }
    // Asked before each step, with the store's epoch of macros.
    bool IsCurrent(std::int64_t atEpoch) const { return IsOwner() && atEpoch == epoch && !Token().IsCancelled(); }
    void Cancel() { source.Cancel(); }

   private:
    friend MacroExecutionLifetime;
    Run(std::shared_ptr<State> state, std::int64_t epoch);

    std::shared_ptr<State> owner;
    CancelSource source;
    std::int64_t generation, epoch;
  };

  MacroExecutionLifetime() = default;
  MacroExecutionLifetime(const MacroExecutionLifetime&) = delete;
  MacroExecutionLifetime& operator=(const MacroExecutionLifetime&) = delete;

  bool IsRunning() const { return state->active.has_value(); }
  // Cancels the run before it. The new one is cancelled with the connection, too.
  [[nodiscard]] Run Begin(CancelToken connection, std::int64_t epoch);
  void Cancel();

 private:
  std::shared_ptr<State> state = std::make_shared<State>();
};

}  // namespace orvessa
