#pragma once

#include <array>
#include <functional>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/errors.h"

namespace orvessa {

// A world packet while it is being applied. Times are seconds on the session's clock.
struct WorldPacket {
  ByteSpan bytes;
  double now = 0;
  double age = 0;  // time spent in the queue

  double ReceivedAt() const { return now - age; }
};

// Consumers in the order in which they are offered a packet. The first that takes it ends the search.
enum class PacketConsumer {
  Weather,
  MoveRoute,
  Cinema,
  Voice,
  CoupleAction,
  Audio,
  Automation,
  AutoFarmBoard,
  Primitives,
  Fishing,
  Windows,
  PlayerEffects,
  InventorySkills,
  Combat,
  World,
  Count,
};

// Observers in the order in which they then see every packet, whichever consumer took it.
enum class PacketObserver {
  CombatInteraction,
  ExitReport,
  ResidenceEmblem,
  InventoryPanel,
  GroundItems,
  CombatPresentation,
  GameplayAudio,
  WorldActions,
  MotionPresentation,
  OwnTeleport,
  Watcher,  // for an observer from outside the client
  Count,
};

// Passes each world packet to its consumers and observers, in the order of the two lists above, regardless of when each
// was added. Main thread.
class PacketChain {
 public:
  using Consumer = std::function<bool(const WorldPacket&)>;  // returns whether it took the packet
  using Observer = std::function<void(const WorldPacket&)>;

  // Both throw InvalidOperationError for a place that is taken.
  void Set(PacketConsumer place, Consumer consumer) { Take(consumers[static_cast<int>(place)], std::move(consumer)); }
  void Set(PacketObserver place, Observer observer) { Take(observers[static_cast<int>(place)], std::move(observer)); }

  // Throws what a consumer or an observer throws.
  void ApplyWorldPacket(const WorldPacket& packet) const {
    for (const Consumer& consumer : consumers) {
      if (consumer && consumer(packet)) break;
    }
    for (const Observer& observer : observers) {
      if (observer) observer(packet);
    }
  }

 private:
  template <class F>
  static void Take(F& place, F function) {
    if (place) throw InvalidOperationError("That place in the packet chain is taken");
    place = std::move(function);
  }

  std::array<Consumer, static_cast<int>(PacketConsumer::Count)> consumers;
  std::array<Observer, static_cast<int>(PacketObserver::Count)> observers;
};

}  // namespace orvessa
