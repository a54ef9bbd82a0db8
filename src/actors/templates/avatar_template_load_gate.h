#pragma once

#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/task.h"

namespace orvessa {

// Lets only a few templates be imported at a time. Bodies go before what is worn, but never more than two in a row
// while that waits. Main thread; it outlives its leases.
class AvatarTemplateLoadGate {
 public:
  static constexpr int BodyCapacity = 2;  // waiting or loading
  static constexpr int BodyBurst = 2;

  // A place in the queue, and then a slot. Its end gives up whichever it is.
  class Lease {
   public:
    Lease(Lease&& other) noexcept
        : gate(std::exchange(other.gate, nullptr)), job(std::move(other.job)), granted(std::move(other.granted)) {}
    ~Lease() {
      if (gate) gate->Release(job);
    }
    // Its waiters never run inside the call that frees the slot.
    Task<> Granted() const { return granted; }

   private:
    friend AvatarTemplateLoadGate;
    Lease(AvatarTemplateLoadGate& gate, std::string job, Task<> granted)
        : gate(&gate), job(std::move(job)), granted(std::move(granted)) {}

    AvatarTemplateLoadGate* gate;
    std::string job;
    Task<> granted;
  };

  static int CapacityFor(int cores) { return cores < 5 ? 2 : cores < 7 ? 3 : 4; }
  explicit AvatarTemplateLoadGate(int cores) : capacity(CapacityFor(cores)) {}

  // A job is admitted once at a time. None while two bodies are outstanding.
  std::optional<Lease> TryAcquireBody(std::string job);
  Lease AcquireAppearance(std::string job) { return Enqueue(std::move(job), appearances); }
  // What waits as something to wear turns out to be somebody's body.
  bool CanPromoteQueued(std::string_view job) const;
  bool TryPromoteQueued(std::string_view job);

  int CurrentCount() const { return capacity - (int(requests.size()) - PendingCount()); }  // free slots
  int PendingCount() const { return int(bodies.size() + appearances.size()); }
  int BodyOutstanding() const;

 private:
  struct Request {
    bool body;
    TaskSource<> granted{};
  };
  using Queue = std::deque<std::string>;

  Lease Enqueue(std::string job, Queue& queue);
  void Release(const std::string& job);
  void Pump();

  const int capacity;
  std::map<std::string, Request, std::less<>> requests;
  Queue bodies, appearances;
  int contestedBodies = 0;
};

}  // namespace orvessa
