#include <set>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/combat/combat_events.h"
#include "state/inventory/inventory_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int SoulshotGroup = 0, SpiritshotGroup = 1, ShotFactor = 2;

// Shots that are switched on. Each blow that hits uses up a soulshot, each spell a spiritshot, and is twice as strong.
class Shots final : public Feature {
 public:
  explicit Shots(World& world) : Feature(world) {
    world.On(InventoryRequestOpcode::AutoShot, [this](Request r) {
      const std::int32_t itemId = r.fields.D();
      const bool on = r.fields.D() != 0,
                 isShot = itemId == sample::item::Soulshot || itemId == sample::item::Spiritshot;
      isShot && (!on || Bag::Count(r.player, itemId) > 0) ? Switch(r.player, itemId, on) : r.Refuse();
    });
    // No effect: these potions are for hunting while the player is away, which is not supported here.
    world.OnBypass("resource_potions", [](const Command&) {});
  }

 private:
  void Switch(const Actor& player, std::int32_t itemId, bool on) {
    on ? void(automatic[player.Id()].insert(itemId)) : void(automatic[player.Id()].erase(itemId));
    player.Tell(packets::AutoShot(itemId, on, itemId == sample::item::Soulshot ? SoulshotGroup : SpiritshotGroup));
  }

  void Leaving(Actor& player) override { automatic.erase(player.Id()); }

  void Strikes(Actor& attacker, AttackHit& hit) override {
    if (hit.Miss() || !Spend(attacker, sample::item::Soulshot)) return;
    hit.damage *= ShotFactor;
    hit.flags |= AttackHit::SoulshotFlag;
  }

  int Empowers(Actor& caster) override { return Spend(caster, sample::item::Spiritshot) ? ShotFactor : 1; }

  // Uses up one shot. When none is left, switches that kind off.
  bool Spend(Actor& player, std::int32_t itemId) {
    const auto own = automatic.find(player.Id());
    if (own == automatic.end() || !own->second.contains(itemId)) return false;
    if (!world.Get<Bag>().Take(player, itemId)) {
      Switch(player, itemId, false);
      return false;
    }
    world.Get<Skills>().Flash(player, sample::FindItem(itemId)->skill);
    return true;
  }

  std::map<std::int32_t, std::set<std::int32_t>> automatic;  // item ids, by player
};

}  // namespace

void AddShots(World& world) { world.Add<Shots>(); }

}  // namespace orvessa::sandbox
