#pragma once

#include <unordered_map>
#include <vector>

#include "state/enchant/item_enchant_store.h"
#include "state/enchant/multi_enchant_store.h"
#include "state/inventory/inventory_skills_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Base of both ways of enchanting: the armed scroll, the items that it can enchant, and the requests.
class EnchantDesk : public GameWindow {
 public:
  using GameWindow::GameWindow;
  using WindowFeature::Bag;
  using WindowFeature::Now;
  using WindowFeature::Session;

  static constexpr int ListSize = 96, HighestGoal = 30;
  static constexpr double RoundPause = 0.35;  // seconds between an answer and the next request

  ItemEnchantStore store;
  MultiEnchantStore multi;

  // Notes a change that affects the view besides the stores and the bag.
  void Changed() { ++changes; }
  // True while the window is visible and the character is in the world.
  bool Shown() const { return Online() && slot.Window() == GameWindowKind::ItemEnchant; }
  // Number of scrolls of the armed kind, in all stacks.
  std::int64_t Scrolls() const;
  const InventoryItem* ScrollStack() const;
  // Returns null for an item that is not in the bag or cannot be worn.
  const InventoryItem* Wearable(std::int32_t objectId) const;
  bool Accepts(const InventoryItem& item, int enchant) const;
  bool Accepts(const InventoryItem& item) const { return Accepts(item, item.enchant); }
  // The items that the armed scroll can enchant: worn ones first, then the highest levels.
  std::vector<InventoryItem> Candidates() const;

  // Makes the item the server's target.
  Task<> Select(std::int32_t objectId);
  // Sends the attempt on that target.
  Task<> Attempt();
  // Sends a request for many items, which the store has begun.
  Task<> SendMulti(AsyncAction send);

  // The effect of failures: they break none of the items, it is unknown, or they break at least one.
  enum class Risk { None, Unknown, Breaks };
  // Returns the risk of attempts up to the level `goal`; 0: of one attempt on each.
  Risk RiskOf(const std::vector<std::int32_t>& ids, int goal) const;

 protected:
  // Requests the risk of these items, one at a time.
  void AskRisk(const std::vector<std::int32_t>& ids, bool free);
  void ForgetRisk();

  std::int64_t changes = 0;

 private:
  static constexpr double RewardReplySeconds = 2.5;

  Task<> SendRisk(std::int32_t objectId);

  std::unordered_map<std::int32_t, int> riskAsked;  // level of each item when its risk was requested
  std::optional<double> riskSentAt;
  std::int64_t riskRevision = 0;
  ViewKey riskScan;
  std::int64_t riskScanned = 0;  // key of the last scan that found nothing to request
};

}  // namespace orvessa
