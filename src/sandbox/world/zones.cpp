#include "sandbox/packets/actor_packets.h"
#include "sandbox/sandbox_options.h"
#include "sandbox/world/world.h"
#include "state/world/compass_zone.h"

namespace orvessa::sandbox {
namespace {

constexpr double TownRadius = 1500;

// Notifies a player when he leaves the peace zone of the town, and when he returns.
class Zones final : public Feature {
 public:
  using Feature::Feature;

  void Entered(Actor& player) override { told[player.Id()] = 0; }
  void Leaving(Actor& player) override { told.erase(player.Id()); }

  void Tick() override {
    for (auto& [id, code] : told) {
      const Actor& player = *world.Find(id);
      const bool inTown = HorizontalDistance(player.body.position, SandboxSquare) <= TownRadius;
      const std::int32_t now = inTown ? CompassZoneStore::Peace : CompassZoneStore::General;
      if (std::exchange(code, now) != now) player.Tell(packets::CompassZone(now));
    }
  }

 private:
  std::map<std::int32_t, std::int32_t> told;  // by player
};

}  // namespace

void AddZones(World& world) { world.Add<Zones>(); }

}  // namespace orvessa::sandbox
