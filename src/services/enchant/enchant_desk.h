#pragma once

#include <unordered_map>
#include <vector>

#include "state/enchant/item_enchant_state.h"
#include "state/enchant/multi_enchant_state.h"
#include "state/inventory/inventory_skills_state.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// What both ways of enchanting stand on: the armed scroll, the items that it takes, and the requests.
class EnchantDesk : public GameWindow {
 public:
  using GameWindow::GameWindow;
  using WindowFeature::Bag;
  using WindowFeature::Now;
  using WindowFeature::Session;

  static constexpr int ListSize = 96, HighestGoal = 30;
  static constexpr double RoundPause = 0.35;  // between an answer and the next request
  static constexpr double RewardReplySeconds = 2.5;

  MainItemEnchantState store;
  MainMultiEnchantState multi;

  // What counts in the key besides the stores and the bag.
  void Changed() { ++changes; }
  // In the world, and on the screen.
  bool Shown() const { return Online() && slot.Window() == GameWindowKind::ItemEnchant; }
  // Of the armed kind, in all stacks.
  std::int64_t Scrolls() const;
  const InventoryItem* ScrollStack() const;
  // Null for what is not in the bag, or is not worn.
  const InventoryItem* Wearable(std::int32_t objectId) const;
  bool Accepts(const InventoryItem& item, int enchant) const;
  bool Accepts(const InventoryItem& item) const { return Accepts(item, item.enchant); }
  // What the armed scroll can enchant: worn things first, then the highest.
  std::vector<InventoryItem> Candidates() const;

  // Makes it the server's target.
  Task<> Select(std::int32_t objectId);
  // On that target.
  Task<> Attempt();
  // Of one of the senders for many items; the store has begun it.
  Task<> SendMulti(AsyncAction send);

  // Of a failure, the least first: it breaks none of the items, nobody knows, it breaks none at their present levels
  // only, or it breaks one.
  enum class Risk { None, Unknown, Later, Breaks };
  // Of attempts up to this level; 0: of one on each.
  Risk RiskOf(const std::vector<std::int32_t>& ids, int goal) const;

 protected:
  // Asks what remains of them, one at a time.
  void AskRisk(const std::vector<std::int32_t>& ids, bool free);
  void ForgetRisk();

  std::int64_t changes = 0;

 private:
  Task<> SendRisk(std::int32_t objectId);

  std::unordered_map<std::int32_t, int> riskAsked;  // the level of each item at its question
  std::optional<double> riskSentAt;
  std::int64_t riskRevision = 0;
  ViewKey riskScan;
  std::int64_t riskScanned = 0;  // the last walk that had nothing to ask
};

}  // namespace orvessa
