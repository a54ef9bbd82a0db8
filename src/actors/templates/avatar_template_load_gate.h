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

// Limits the number of templates that are imported at the same time. Bodies go before equipment, but never more than
// two in a row while equipment is waiting. Main thread; it must outlive its leases.
class AvatarTemplateLoadGate {
 public:
  static constexpr int BodyCapacity = 2;  // waiting or loading
  static constexpr int BodyBurst = 2;

  // A place in the queue, and later a slot. The destructor releases either.
  class Lease {
   public:
    Lease(Lease&& other) noexcept
        : gate(std::exchange(other.gate, nullptr)),
          modelId(std::move(other.modelId)),
          granted(std::move(other.granted)) {}
    ~Lease() {
      if (gate) gate->Release(modelId);
    }
    // Completes when the slot is granted. Waiting code never runs inside the call that frees a slot.
    Task<> Granted() const { return granted; }

   private:
    friend AvatarTemplateLoadGate;
    Lease(AvatarTemplateLoadGate& gate, std::string modelId, Task<> granted)
        : gate(&gate), modelId(std::move(modelId)), granted(std::move(granted)) {}

    AvatarTemplateLoadGate* gate;
    std::string modelId;
    Task<> granted;
  };

  static int CapacityFor(int cores) { return cores < 5 ? 2 : cores < 7 ? 3 : 4; }
  explicit AvatarTemplateLoadGate(int cores) : capacity(CapacityFor(cores)) {}

  // Returns nothing while two bodies are outstanding. A model may be queued only once at a time.
  std::optional<Lease> TryAcquireBody(std::string modelId);
  Lease AcquireAppearance(std::string modelId) { return Enqueue(std::move(modelId), appearances); }
  // For a model that was queued as equipment and turns out to be a body.
  bool CanPromoteQueued(std::string_view modelId) const;
  bool TryPromoteQueued(std::string_view modelId);

  int CurrentCount() const { return capacity - (int(requests.size()) - PendingCount()); }  // free slots
  int PendingCount() const { return int(bodies.size() + appearances.size()); }
  int BodyOutstanding() const;

 private:
  struct Request {
    bool body;
    TaskSource<> granted{};
  };
  using Queue = std::deque<std::string>;

  Lease Enqueue(std::string modelId, Queue& queue);
  void Release(const std::string& modelId);
  void Pump();

  const int capacity;
  std::map<std::string, Request, std::less<>> requests;
  Queue bodies, appearances;
  int contestedBodies = 0;
};

}  // namespace orvessa
