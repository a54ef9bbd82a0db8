#pragma once

#include "services/enchant/enchant_desk.h"

namespace orvessa {

// Enchants up to five items one after another: once each, or repeatedly up to a goal. Each attempt waits for the
// server's check of the item, then for the result, then for the bag that shows it.
class EnchantBatch {
 public:
  static constexpr int Limit = 5;
  static constexpr double ConfirmSeconds = 3;

  struct Outcome {
    std::int32_t itemId = 0, from = 0;
    ItemEnchantResult result;
  };

  explicit EnchantBatch(EnchantDesk& desk) : desk(desk) {}

  void Toggle(std::int32_t objectId);
  void Clear();
  // Called when the scroll has changed. Removes items that it cannot enchant, and forgets all chances.
  void Refit();
  // Called after an answer of the server about its target.
  void Learn();
  // Opens the prompt. Single attempts begin at once after a remembered answer, unless the risk was smaller then.
  void Ask(bool automatic);
  void CloseAsk() { asks = asksAutomatic = false; }
  void Start(bool automatic);
  // Stops after the outstanding attempt.
  void StopSoon();
  void Stop();
  void Observe();

  const std::vector<std::int32_t>& Items() const { return items; }
  bool Holds(std::int32_t objectId) const;
  std::int32_t Focus() const;
  bool Running() const { return running; }
  bool Automatic() const { return automatic; }
  std::int32_t Current() const { return current; }
  bool Asks() const { return asks; }
  bool AsksAutomatic() const { return asksAutomatic; }
  const std::map<std::int32_t, Outcome>& Outcomes() const { return outcomes; }
  // The latest outcome that a run has recorded.
  const std::optional<Outcome>& Last() const { return last; }
  int PreviousLevel() const { return previousLevel; }
  std::optional<int> ChanceOf(std::int32_t objectId) const;
  // True when the bag shows the last result, or when there is no result to show.
  bool Settled() const;
  int Goal() const { return goal; }
  int LowestLevel() const;
  void SetGoal(int level);

  std::optional<EnchantDesk::Risk> agreed;  // the risk at the remembered answer

 private:
  bool Eligible(std::int32_t objectId, bool toGoal) const;
  std::vector<std::int32_t> EligibleItems(bool toGoal) const;
  bool ChooseNext();
  void Skip();
  bool BeginAttempt();
  void ObserveAttempt();
  void Record(const ItemEnchantResult& result);
  void AskChance();

  EnchantDesk& desk;
  std::vector<std::int32_t> items, round;
  std::map<std::int32_t, int> chances;
  std::map<std::int32_t, Outcome> outcomes;
  std::optional<Outcome> last;
  std::int32_t focus = 0, current = 0;
  bool running = false, automatic = false, attempted = false, asks = false, asksAutomatic = false;
  int goal = 0, previousLevel = -1;
  double nextAt = 0;
  std::optional<double> resultAt;  // time of the result, until the bag shows it
  Snapshot<ItemMap> before;        // the bag before the attempt; null after a result that it never showed
};

}  // namespace orvessa
