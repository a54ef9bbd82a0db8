#pragma once

#include <memory>

#include "import/pacing/world_load_priority.h"
#include "runtime/task.h"

namespace orvessa {

// A limited number of slots, assigned to the most urgent waiting caller instead of the first. Any thread. The gate may
// be destroyed before its slots.
class WorldLoadGate {
  struct State;

 public:
  // A slot, which is released by its destructor.
  class Slot {
   public:
    Slot() = default;
    Slot(Slot&&) noexcept = default;
    Slot& operator=(Slot other) noexcept {
      from.swap(other.from);
      return *this;
    }
    ~Slot() { Release(); }

    void Release();

   private:
    friend WorldLoadGate;
    explicit Slot(std::shared_ptr<State> from) : from(std::move(from)) {}

    std::shared_ptr<State> from;
  };

  explicit WorldLoadGate(int count, Clock& clock = Clock::System());

  int Available() const;
  Task<Slot> WaitAsync(int priority, const CancelToken& token = {});
  Task<Slot> WaitAsync(SharedBoost boost, const CancelToken& token = {});

 private:
  std::shared_ptr<State> state;
};

}  // namespace orvessa
