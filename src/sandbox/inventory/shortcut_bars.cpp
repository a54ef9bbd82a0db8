#include <algorithm>
#include <map>
#include <ranges>

#include "sample_game/skills.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/inventory/inventory_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int NoReuseGroup = -1;

// Remembers what the players have put on their bars. A newcomer finds a few skills there.
class ShortcutBars final : public Feature {
 public:
  explicit ShortcutBars(World& world) : Feature(world) {
    world.On(InventoryRequestOpcode::RegisterShortcut, [this](Request r) { Register(r); });
    world.On(InventoryRequestOpcode::DeleteShortcut, [this](Request r) {
      const std::int32_t index = r.fields.D();
      if (bars[r.player.Id()].erase(index) > 0) r.player.Tell(packets::ShortcutDeleted(index));
    });
  }

 private:
  using Bar = std::map<std::int32_t, KnownShortcut>;

  static Bar FirstBar(const Actor& player) {
    namespace skill = sample::skill;
    const std::vector<KnownSkill> known = Skills::KnownTo(player);
    Bar bar;
    for (const int id : {skill::Strike, skill::Whirl, skill::Bolt, skill::GroundFire, skill::Heal, skill::Tailwind}) {
      const int index = int(bar.size());
      bar[index] = {.kind = ShortcutKind::Skill,
                    .index = index,
                    .id = id,
                    .enabled = true,
                    .level = std::ranges::find(known, id, &KnownSkill::id)->level,
                    .reuseGroup = NoReuseGroup};
    }
    return bar;
  }

  void Entered(Actor& player) override {
    const auto cells = std::views::values(bars.try_emplace(player.Id(), FirstBar(player)).first->second);
    player.Tell(packets::ShortcutList({cells.begin(), cells.end()}));
  }

  void Register(Request r) {
    KnownShortcut cell{.enabled = true, .reuseGroup = NoReuseGroup};
    cell.kind = ShortcutKind(r.fields.D());
    cell.index = r.fields.D();
    cell.autoUse = r.fields.C() != 0;
    cell.id = r.fields.D();
    cell.level = r.fields.H();
    cell.subLevel = r.fields.H();
    const bool known = cell.kind >= ShortcutKind::Item && cell.kind <= ShortcutKind::Macro;
    if (!known || cell.index < 0 || cell.index >= KnownShortcut::CellCount) return r.Refuse();
    r.player.Tell(packets::ShortcutRegistered(bars[r.player.Id()][cell.index] = cell));
  }

  std::map<std::int32_t, Bar> bars;  // by player
};

}  // namespace

void AddShortcutBars(World& world) { world.Add<ShortcutBars>(); }

}  // namespace orvessa::sandbox
