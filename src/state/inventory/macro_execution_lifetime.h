#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "measure/base.h"
#include "runtime/cancel.h"

namespace orvessa {

// Ensures that at most one macro runs at a time. Main thread only.
class MacroExecutionLifetime {
  struct State {
    std::optional<CancelSource> active;
    std::int64_t generation = 0;
  };

 public:
  // One run of a macro. It ends when this object is destroyed, which may outlive the MacroExecutionLifetime.
  class Run {
   public:
    Run(Run&&) = default;
    Run& operator=(Run&&) = delete;
    ~Run();

    CancelToken Token() const { return source.Token(); }
    std::int64_t Generation() const { return generation; }
    std::int64_t Epoch() const { return epoch; }
    // True until another run begins or the MacroExecutionLifetime cancels this one.
    bool IsOwner() const { return owner && owner->generation == generation; }
    // To be checked before each step. `atEpoch` is the store's current epoch of macros.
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
  // Begins a run and cancels the previous one. The new run is cancelled together with the connection, too.
  [[nodiscard]] Run Begin(CancelToken connection, std::int64_t epoch);
  void Cancel();

 private:
  std::shared_ptr<State> state = std::make_shared<State>();
};

}  // namespace orvessa
