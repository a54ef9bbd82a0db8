/*
 * Times the inventory as it opens with many items, and steady frames while cooldowns run on the
 * shortcut bar. Both cases first bring the client into its state with packets and then draw frames
 * in the loop. The counters `cells` and `running` tell how much was really on the screen, so that
 * a fast result from an empty panel would be noticed.
 */
#include <benchmark/benchmark.h>

#include "inventory/panel/inventory_skills_panel.h"
#include "sample_game/items.h"
#include "sandbox/packets/inventory_packets.h"
#include "support/client/window_rig.h"

// These measure whole frames of the application, without graphics.
namespace orvessa {
namespace {

// The two frames in which the panel is built and its rows are fitted to its width.
void OpeningABagOf500(benchmark::State& state) {
  constexpr int Count = 500;
  WindowRig rig;
  std::vector<InventoryItem> items;
  for (int id = 1; id <= Count; ++id) {
    // The sample items repeat when the ids exceed their number, while the object ids stay unique.
    const sample::Item& item = sample::Items()[id % sample::Items().size()];
    items.push_back({.objectId = id,
                     .itemId = item.id,
                     .count = item.Stacks() ? id * 7 : 1,
                     .type = item.WireType(),
                     .bodyPart = item.BodyPart()});
  }
  rig.Receive(packets::ItemListStart(Count));
  rig.Receive(packets::ItemList(items));
  for (auto _ : state) {
    rig.features.panel->Show(PanelTab::Inventory);
    rig.player.Frame();
    rig.player.Frame();
    // The panel must be closed again for the next opening. Counting, closing and the frame after
    // it are not part of the time.
    state.PauseTiming();
    state.counters["cells"] = double(rig.player.Get("#inventory-item-grid")->FindAll(".item-cell").size());
    rig.features.panel->Close();
    rig.player.Frame();
    state.ResumeTiming();
  }
  state.SetLabel("budget 10 ms");
}
BENCHMARK(OpeningABagOf500)->Unit(benchmark::kMillisecond);

// With argument 0 the bar is one empty row: the difference is the cost of the shortcuts.
void FrameWithFourRowsOfCooldowns(benchmark::State& state) {
  constexpr int ReuseSeconds = 30;
  WindowRig rig;
  std::vector<KnownSkill> skills;
  std::vector<KnownShortcut> cells;
  std::vector<SkillCooldown> cooldowns;
  // With argument 0 the lists stay empty, but the same packets are sent. Otherwise cell 5, for
  // example, refers to skill 7006, which has a cooldown of its own.
  for (int index = 0; index < (state.range() ? Shortcuts::MaximumRows * Shortcuts::PageSize : 0); ++index) {
    skills.push_back({.id = 7001 + index, .level = 1, .reuseGroup = -1});
    cells.push_back({.kind = ShortcutKind::Skill, .index = index, .id = skills.back().id, .enabled = true, .level = 1});
    cooldowns.push_back({skills.back().id, 1, ReuseSeconds, ReuseSeconds});
  }
  rig.features.panel->shortcuts.ChangeRows(state.range() ? Shortcuts::MaximumRows : -Shortcuts::MaximumRows);
  rig.Receive(packets::SkillList(skills));
  rig.Receive(packets::ShortcutList(cells));
  double again = 0;
  for (auto _ : state) {
    // Sends the cooldowns in the first iteration and then a second before they would end: those
    // sent at 10 s last until 40 s and are renewed at 39 s.
    if (rig.clock.Now() >= again) {
      rig.ClientRig::Receive(packets::SkillCooldowns(cooldowns));
      again = rig.clock.Now() + ReuseSeconds - 1;
    }
    // The cooldowns advance by the rig's clock, one frame at a time, however fast the benchmark
    // runs.
    rig.clock.Advance(PanelTester::FrameSeconds);
    rig.player.Frame();
  }
  state.counters["running"] =
      double(std::ranges::count_if(rig.player.Get("#shortcut-stack")->FindAll(".cooldown-shade"),
                                   [](const auto& shade) { return shade->IsVisible(); }));
  state.SetLabel("budget 0.2 ms");
}
// The fixed number of iterations gives both arguments the same number of frames and the same span
// of game time.
BENCHMARK(FrameWithFourRowsOfCooldowns)->Arg(0)->Arg(1)->Iterations(3000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace orvessa
