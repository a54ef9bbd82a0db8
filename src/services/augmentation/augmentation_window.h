#pragma once

#include <deque>

#include "data/tables/augment_catalog.h"
#include "state/augmentation/augment_store.h"
#include "state/inventory/inventory_skills_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Augments a queue of items with life stones, and removes augmentations. The server opens the window.
class AugmentationWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

  static constexpr int QueueLimit = 10, ResultLimit = 20, ListSize = 96;
  static constexpr double ReasonSeconds = 2, BagSeconds = 3, ItemPause = 0.25;

  enum class ResultKind { Applied, Removed, Failed };
  struct Entry {
    ResultKind kind = ResultKind::Failed;
    std::int32_t objectId = 0, itemId = 0;
    int enchant = 0;
    std::int32_t stoneItemId = 0;
    std::optional<AugmentOption> option;
    std::string reason;
    bool explained = true;  // false if the server refused without a reason, which may still arrive
  };

  AugmentStore store;

  const std::vector<std::int32_t>& Queue() const { return queue; }
  const std::deque<Entry>& Results() const { return results; }  // the oldest first
  bool Running() const { return running; }

 private:
  using Parent = ToolkitUI::Parent;
  // The steps from Rolling to Unaugmenting belong to a run, Removing to the removal of a single augmentation.
  enum class Step { Idle, Rolling, Applying, Refreshing, Unaugmenting, Removing };
  enum class Prompt { None, Stones, Replace, Remove, Detail };
  struct Fee {
    std::int64_t ostra = 0;
    OrderedMap<std::int32_t, std::int64_t> gems;
  };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  bool Busy() const override { return running || store.Pending() || step == Step::Removing; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  // True while the window is visible and the server's dialogue is open.
  bool Current() const;
  void Changed() { ++changes; }
  void StartAnew();
  void Ask(Prompt next, std::int32_t objectId = 0);

  // ---- The queue and the stone
  int PlayerLevel() const;
  const AugmentCatalog::Target* TargetOf(const InventoryItem* item) const;
  std::int64_t ReplacePrice(const InventoryItem& item) const;
  // Returns the chosen stone, or else the best that the player may use.
  const InventoryItem* Stone();
  bool Usable(const InventoryItem& stone) const;
  Fee QueueFee() const;
  std::vector<InventoryItem> AugmentedInQueue() const;
  std::vector<InventoryItem> Listed() const;
  bool Queued(std::int32_t objectId) const;
  void ToggleQueue(std::int32_t objectId);
  void SelectAll();

  // ---- The run
  void StartRun(bool replaceConfirmed);
  void StopRun();
  void StopAfterCurrent();
  void Advance();
  void BeginNext();
  void ObserveRolling();
  void ObserveApplying();
  void ObserveUnaugmenting();
  void ObserveRefreshing();
  void ObserveRemoval();
  void AwaitBag();
  std::string Blocker(const InventoryItem* item, const InventoryItem* stone) const;
  void FailItem(std::string reason);
  // Returns the latest outcome if it belongs to that operation and has not been seen yet, else null.
  const AugmentOutcome* NewOutcome(AugmentOperation of);
  void AddResult(ResultKind kind, std::int32_t objectId, std::int32_t itemId,
                 std::optional<AugmentOption> option = std::nullopt, std::string reason = {});
  void RequestRemoval(std::int32_t objectId);
  Task<> RemoveOne(std::int32_t objectId);
  // Sends the request of an operation that the store has begun.
  Task<> SendStep(AugmentOperation operation, AsyncAction send);

  void BuildStage(const ToolkitWindow& window, Parent stage);
  void BuildStone(Parent stage, const InventoryItem* stone);
  void BuildQueue(Parent stage);
  void BuildCost(Parent stage, const InventoryItem* stone) const;
  void BuildSide(Parent side);
  void BuildGrid(Parent side);
  void BuildResults(Parent side);
  void BuildEffects(Parent parent, const AugmentOption& option);
  std::string Status() const;

  void BuildStones(const ToolkitWindow& window);
  void BuildDetail(const ToolkitWindow& window, const InventoryItem& item);
  void BuildReplace(const ToolkitWindow& window);
  void BuildRemove(const ToolkitWindow& window, const InventoryItem& item);
  void Heading(Parent prompt, const InventoryItem& item, std::string_view detail);

  std::vector<std::int32_t> queue;
  std::deque<Entry> results;
  std::string notice;
  std::int64_t changes = 0;
  int tab = 0;
  std::int32_t stoneItemId = 0;
  Prompt prompt = Prompt::None;
  std::int32_t promptObject = 0;
  bool showsResults = false, closeTold = false;
  bool replaceRemembered = false, removeRemembered = false;  // until the program exits
  double failedAt = -INFINITY;

  Step step = Step::Idle;
  bool running = false, stopsAfterCurrent = false;
  std::vector<std::int32_t> round, stripped;
  std::int32_t current = 0, reroll = 0, runStone = 0;
  int total = 0, done = 0;
  std::int64_t seenOutcome = 0;
  double stepAt = 0;
  Snapshot<ItemMap> before;
};

}  // namespace orvessa
