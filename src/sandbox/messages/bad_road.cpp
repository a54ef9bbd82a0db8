// A faulty connection: "damage 3" truncates the next three packets to a player. (World's "lag" delays them.)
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
