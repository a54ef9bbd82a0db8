/*
 * Keeps one shortcut bar for each player, as a map from cell index to shortcut. Entered creates
 * the bar if there is none and sends it, and later requests fill, empty or switch single cells.
 * Each accepted change is stored and reported back to the client. Other features ask Automatic
 * whether something is set to run by itself, or call RemoveAll when the target of a shortcut
 * disappears.
 */
#include "sandbox/inventory/shortcut_bars.h"

#include <algorithm>
#include <ranges>

#include "sample_game/actions.h"
#include "sample_game/skills.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/inventory/inventory_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int NoReuseGroup = -1;

ShortcutBars::Bar FirstBar(const Actor& player) {
  namespace skill = sample::skill;
  const std::vector<KnownSkill> known = Skills::KnownTo(player);
  ShortcutBars::Bar bar;
  for (const int id : {skill::Strike, skill::Whirl, skill::Bolt, skill::GroundFire, skill::Heal, skill::Tailwind}) {
    const auto skill = std::ranges::find(known, id, &KnownSkill::id);
    // Skills that the player lacks leave no gap, because the index is the current size of the bar.
    // With only Strike and Heal known, they get cells 0 and 1, and the basic attack gets 2.
    if (skill == known.end()) continue;
    const int index = int(bar.size());
    bar[index] = {.kind = ShortcutKind::Skill,
                  .index = index,
                  .id = id,
                  .enabled = true,
                  .level = skill->level,
                  .reuseGroup = NoReuseGroup};
  }
  // A mystic without mana can use nothing else.
  const int last = int(bar.size());
  bar[last] = {.kind = ShortcutKind::Action,
               .index = last,
               .id = ShortcutBars::BasicAttack,
               .enabled = true,
               .reuseGroup = NoReuseGroup};
  return bar;
}

}  // namespace

ShortcutBars::ShortcutBars(World& world) : Feature(world) {
  world.On(InventoryRequestOpcode::RegisterShortcut, [this](Request r) { Register(r); });
  world.On(InventoryRequestOpcode::ShortcutAutoUse, [this](Request r) { SwitchAutoUse(r); });
  world.On(InventoryRequestOpcode::DeleteShortcut, [this](Request r) {
    const std::int32_t index = r.fields.D();
    // Deleting an empty cell gets no answer.
    if (bars[r.player.Id()].erase(index) > 0) r.player.Tell(packets::ShortcutDeleted(index));
  });
}

void ShortcutBars::Entered(Actor& player) {
  // try_emplace keeps an existing bar, so a returning player finds his own cells and not the first
  // ones.
  const auto cells = std::views::values(bars.try_emplace(player.Id(), FirstBar(player)).first->second);
  player.Tell(packets::ShortcutList({cells.begin(), cells.end()}));
  std::vector<std::int32_t> actions;
  for (const sample::BasicAction& action : sample::BasicActions()) actions.push_back(action.id);
  player.Tell(packets::BasicActions(actions));
}

bool ShortcutBars::Automatic(const Actor& player, ShortcutKind kind, std::int32_t id) {
  return std::ranges::any_of(std::views::values(BarOf(player)), [=](const KnownShortcut& cell) {
    return cell.kind == kind && cell.id == id && cell.autoUse;
  });
}

void ShortcutBars::RemoveAll(const Actor& player, ShortcutKind kind, std::int32_t id) {
  // Goes through a copy, because erasing from the bar itself would break the loop.
  for (const auto& [index, cell] : Bar(BarOf(player))) {
    if (cell.kind != kind || cell.id != id) continue;
    bars[player.Id()].erase(index);
    player.Tell(packets::ShortcutDeleted(index));
  }
}

void ShortcutBars::Register(Request r) {
  // All fields are read in the order of the request before any is checked.
  KnownShortcut cell{.enabled = true, .reuseGroup = NoReuseGroup};
  cell.kind = ShortcutKind(r.fields.D());
  cell.index = r.fields.D();
  cell.autoUse = r.fields.C() != 0;
  cell.id = r.fields.D();
  cell.level = r.fields.H();
  cell.subLevel = r.fields.H();
  // The kind is cast from a number sent by the client, so it may be no valid kind at all.
  const bool known = cell.kind >= ShortcutKind::Item && cell.kind <= ShortcutKind::Macro;
  if (!known || cell.index < 0 || cell.index >= KnownShortcut::CellCount) return r.Refuse();
  // Replaces whatever the cell held, and sends the stored shortcut back.
  r.player.Tell(packets::ShortcutRegistered(bars[r.player.Id()][cell.index] = cell));
}

void ShortcutBars::SwitchAutoUse(Request r) {
  Bar& bar = bars[r.player.Id()];
  // Reads the cell index first and the new state only after the cell is found. An empty cell is
  // refused, not created.
  const auto cell = bar.find(r.fields.H());
  if (cell == bar.end()) return r.Refuse();
  cell->second.autoUse = r.fields.C() != 0;
  r.player.Tell(packets::ShortcutAutoUse(cell->first, cell->second.autoUse));
}

void AddShortcutBars(World& world) { world.Add<ShortcutBars>(); }

}  // namespace orvessa::sandbox
