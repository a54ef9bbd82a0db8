#pragma once

#include "state/auto_peel/auto_peel_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Opens the boxes of a stack one after another, and adds up their contents. The bag opens the window for a stack, the
// menu without one.
class AutoPeelWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

  static constexpr double IntervalSeconds = 0.15, ReplySeconds = 8;

  // Probing: the server is asked whether the chosen stack can be opened. Stopping: the run waits for its last box.
  enum class Phase { Idle, Probing, Ready, Refused, Running, Stopping };

  void OpenItemAutoPeel(std::int32_t objectId);

  ItemAutoPeelStore store;

  Phase At() const { return phase; }
  std::int64_t Opened() const { return opened; }
  const OrderedMap<std::int32_t, std::int64_t>& Rewards() const { return rewards; }

 private:
  using Parent = ToolkitUI::Parent;

  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  // The counts are updated in place, so that a run of hundreds of boxes needs no rebuild.
  void Key(ViewKey& key) const override { key.Add(changes); }
  void Build(const ToolkitWindow& window) override;

  bool Running() const { return phase == Phase::Running || phase == Phase::Stopping; }
  // Returns null when the stack is gone.
  const InventoryItem* Stack(std::int32_t id) const;
  const InventoryItem* Stack() const { return Stack(objectId); }
  std::int64_t Held() const { return Stack() ? Stack()->count : 0; }
  std::optional<std::int64_t> Amount() const;
  void Go(Phase next, std::string text = {});
  void Select(std::int32_t id);
  void Start();
  void Stop();
  void RequestBox();
  void TakeResult();
  void Finish(std::string text);
  Task<> SendRequest(Bytes request);

  void BuildStacks(Parent list);
  void BuildHead(Parent stage);
  void BuildControls(Parent stage);
  void BuildProgress(Parent stage);
  void BuildRewards(Parent stage);

  Phase phase = Phase::Idle;
  std::int32_t objectId = 0, itemId = 0;  // the chosen stack, and its item id, which is kept when it is gone
  std::int64_t total = 0, remaining = 0, opened = 0;
  std::int64_t readySeen = 0, resultSeen = 0;
  std::string amount = "1", notice;
  double sentAt = 0, nextAt = 0;
  bool awaiting = false;                           // a box is being opened
  OrderedMap<std::int32_t, std::int64_t> rewards;  // by item
  std::int64_t changes = 0, progress = 0;
};

}  // namespace orvessa
