#pragma once

#include <array>

#include "controls/movement/movement.h"
#include "data/labels/game_labels.h"
#include "data/labels/game_window_labels.h"
#include "hud/combat/combat_context.h"
#include "ui/icons/icon_atlas.h"

namespace orvessa {

// What the world asks of the player outside any window: loot at his feet, the server's questions, and where to rise.
class WorldActionsPanel final : public MainTasks {
 public:
  static constexpr double RestartSeconds = 10;

  explicit WorldActionsPanel(Movement& movement) : c(movement) {}
  ~WorldActionsPanel() { StopTasks(); }

  // Once a frame.
  void Observe();
  // After the stores have had it.
  void Packet(ByteSpan packet);
  void Reset();

  bool IsOpen() const { return c.Entered() && (Dead() || Lifecycle().Confirmation()); }
  void BuildToolkit(ToolkitUI::Parent modal);

 private:
  static constexpr std::size_t ToolkitLootLimit = 3;
  using Loot = std::array<int, ToolkitLootLimit>;  // object ids, the nearest first, then 0

  WorldState& World() const { return c.client.stores.world; }
  MainWorldLifecycle& Lifecycle() const { return World().lifecycle; }
  bool Dead() const { return c.Player() && c.Player()->dead; }
  const DeathOptions* OwnDeath() const { return Dead() ? Lifecycle().Deaths().Find(World().PlayerId()) : nullptr; }

  void BuildQuestion(const ToolkitWindow& window, const ServerConfirmation& question);
  void BuildRestartPoints(const ToolkitWindow& window);
  Task<bool> Restart(int type);
  Task<bool> Answer(Snapshot<ServerConfirmation> question, bool accept);
  void EndWait(std::string why);

  const GroundItem* InReach(int objectId) const;
  Loot NearestLoot() const;
  void RefreshLoot();
  Task<> SelectLoot(int objectId);
  void LootEntry(const GroundItem& item);

  Movement& c;
  MobileGameLabels items;
  GameWindowLabels messages;
  MobileIconAtlas icons;

  Snapshot<ServerConfirmation> shown, answering;
  double confirmationAt = 0;
  std::optional<DeathOptions> shownDeath;
  std::optional<double> awaitingSince;  // a restart has been asked for
  std::string notice;

  std::optional<HudElement> lootList;
  Loot shownLoot{};
  double nextLootPoll = 0;
};

}  // namespace orvessa
