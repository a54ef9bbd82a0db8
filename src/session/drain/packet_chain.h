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
  double age = 0;  // how long it has waited in the queue

  double ReceivedAt() const { return now - age; }
};

// In the order in which they are asked. The first that takes a packet ends the chain.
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

// In the order in which they then see every packet, whoever took it.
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
  Watcher,  // free for whoever looks on from outside the client
  Count,
};

// Who gets a world packet. The order is that of the two lists above, whichever feature is there and whenever it joined.
// Main thread.
class PacketChain {
 public:
  using Consumer = std::function<bool(const WorldPacket&)>;  // whether the packet was its own
  using Observer = std::function<void(const WorldPacket&)>;

  // InvalidOperationError for a place that is taken.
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
