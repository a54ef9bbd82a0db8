/*
 * Builds the performance tools and joins them to the settings page, the sandbox, the interface
 * pass and the HUD toolbar. The tools pull the player's pose, the content identity and a report
 * label through callbacks that read the live features at the time of the call. Those callbacks
 * hold references to the features, so the features must outlive the tools. The settings page, the
 * panel and the HUD must exist before the wiring runs.
 */
#include "client/wiring/performance.h"

#include "client/client_features.h"
#include "diagnostics/sandbox/performance_tools.h"
#include "engine/scene/scene.h"
#include "host/host_world.h"
#include "hud/hud_features.h"
#include "import/pacing/shared_import_scheduler.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "inventory/panel/settings_page.h"
#include "measure/perf_flags.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"
#include "world/world_tile.h"

namespace orvessa {
namespace {

// Gives an empty pose while the game is paused, has no player or is not in the world, so a caller
// must expect one without a camera or position.
BenchmarkPose ReadBenchmarkPose(ClientFeatures& f) {
  const WorldEntity* player = f.client.stores.world.Player();
  if (f.client.applicationPaused || !player || !f.client.InWorld()) return {};
  const WorldPosition& at = player->position;
  return {at.x,
          at.y,
          at.z,
          player->positionRevision,
          f.engine.scene.mainCamera.Get(),
          f.host.Lookup().ActiveGameContentIdentity()};
}

// The sandbox is tested first, so its label wins even when a player exists. Otherwise the label
// names the player's tile from x and y alone: tile 20, 18 gives "game-20_18".
std::string ReportLabel(ClientFeatures& f) {
  if (f.sandbox.IsVisited()) return "sandbox";
  const WorldEntity* player = f.client.stores.world.Player();
  if (!player) return "game";
  const WorldTile tile = WorldTile::At(player->position.x, player->position.y);
  return Concat("game-", tile.x, '_', tile.y);
}

}  // namespace

void WirePerformance(ClientFeatures& f, const ClientOptions& options) {
  const SandboxPanelView::Hooks panel{
      .streaming = [&f] { return f.host.Streaming().status.DescribeStreaming(); },
      .runCommand = [&f](std::string_view line) { return f.sandbox.RunSandboxCommand(line); }};
  const auto identity = [&f] { return f.host.Lookup().ActiveGameContentIdentity(); };
  f.performance = std::make_unique<PerformanceTools>(
      f.engine, f.client.clock, f.document, f.scenery.environment, f.view.Orbit(),
      PerformanceTools::Folders{options.dataFolder, options.downloads},
      PerformanceTools::Hooks{[&f] { return ReadBenchmarkPose(f); }, identity, [&f] { return ReportLabel(f); }, panel});
  // The callbacks below keep this reference, so the object in f.performance must not be replaced
  // while they are registered.
  PerformanceTools& tools = *f.performance;

  f.panel->Get<SettingsPage>(PanelTab::Settings).pages.context.PerformanceReport = &tools.report;
  f.sandbox.tools = std::bind_front(&DeveloperCommands::Run, &f.commands);
  // The closure keeps the last rebuild count between runs. With 4 stored and a count of 5, the
  // exchange stores 5 and returns 4, which adds one mark; the next run compares 5 with 5 and adds
  // none. Several rebuilds between two runs also give one mark, with the last reason.
  f.uiPass.updaters.push_back({"performance tools", [&f, &tools, rebuilds = 0]() mutable {
                                 if (std::exchange(rebuilds, f.uiPass.RebuildCount()) != f.uiPass.RebuildCount())
                                   tools.report.Mark("hud", f.uiPass.LastReason());
                                 // Empties the list in place: even an empty new one would allocate in every frame.
                                 for (auto& runs = SharedImportDeferAgent::LongRuns(); !runs.empty(); runs.pop_front())
                                   tools.report.Mark("import", runs.front());
                                 tools.Update(f.client.InWorld(), f.sandbox.IsVisited());
                               }});
  // The identity is read when the content is bound, not now. The subscription is kept in f.wires.
  f.wires.push_back(f.host.ContentBound().Subscribe([identity] { GamePerformance::SetContentIdentity(identity()); }));
  f.hud->layer.Add(HudOrder::Toolbar, {"developers' tools",
                                       [&f, &tools](const HudPlaces& places) {
                                         if (!f.sandbox.IsVisited() || !PerfFlags::showSandboxPanel) return;
                                         GlobalMenuBar::AddButton(places.toolbar, "hud-sandbox", "gauge",
                                                                  L::T("Песочница"),
                                                                  [&tools] { tools.panel.Toggle(); });
                                       },
                                       [](ViewKey& key) { key.Add(bool(PerfFlags::showSandboxPanel)); }});
}

}  // namespace orvessa
