// A road on which packets suffer: "damage 3" cuts the next three short that leave for a player. "lag" makes them late.
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

class BadRoad final : public Feature {
 public:
  explicit BadRoad(World& world) : Feature(world) {
    world.OnCommand("damage", [this](const Command& c) { damaged = c.Number(0, 1); });
  }

  void Entered(Actor& player) override {
    player.tell = [this, send = player.tell](const Bytes& packet) {
      if (damaged == 0 || packet.size() < 2) return send(packet);
      --damaged;
      send({packet.begin(), packet.begin() + 1 + this->world.Roll(int(packet.size()) - 1)});
    };
  }
  void Leaving(Actor&) override { damaged = 0; }

 private:
  int damaged = 0;
};

}  // namespace

void AddBadRoad(World& world) { world.Add<BadRoad>(); }

}  // namespace orvessa::sandbox
