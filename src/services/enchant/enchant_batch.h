#pragma once

#include "services/enchant/enchant_desk.h"

namespace orvessa {

// Up to five items that are enchanted one after another: once each, or again and again up to a goal. It waits for the
// server's check of the item, then for the result, then for the bag that shows it.
class EnchantBatch {
 public:
  static constexpr int Limit = 5;
  static constexpr double ConfirmSeconds = 3;

  struct Outcome {
    std::int32_t itemId = 0, from = 0;
    MainItemEnchantResult result;
  };

  explicit EnchantBatch(EnchantDesk& desk) : desk(desk) {}

  void Toggle(std::int32_t objectId);
  void Clear();
  // The scroll has changed: what it does not take leaves, and no chance is known.
  void Refit();
  // After an answer of the server about its target.
  void Learn();
  // Opens the prompt, or begins at once when the player has agreed to such a risk.
  void Ask(bool automatic);
  void CloseAsk() {
    asks = asksAutomatic = false;
    pressedAt.reset();
  }
  void Start(bool automatic);
  // After the attempt that is out.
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
  // For what the server says of the risk: it begins or opens the prompt then.
  bool Waits() const { return pressedAt.has_value(); }
  bool AsksAutomatic() const { return asksAutomatic; }
  const std::map<std::int32_t, Outcome>& Outcomes() const { return outcomes; }
  // The last that a run has recorded.
  const std::optional<Outcome>& Last() const { return last; }
  int PreviousLevel() const { return previousLevel; }
  std::optional<int> ChanceOf(std::int32_t objectId) const;
  // The bag shows the last result, or there is none to be shown.
  bool Settled() const;
  int Goal() const { return goal; }
  int LowestLevel() const;
  void SetGoal(int level);

  std::optional<EnchantDesk::Risk> agreed;  // single attempts begin without the prompt up to this one

 private:
  bool Eligible(std::int32_t objectId, bool toGoal) const;
  std::vector<std::int32_t> EligibleItems(bool toGoal) const;
  bool ChooseNext();
  void Skip();
  bool BeginAttempt();
  void ObserveAttempt();
  void Record(const MainItemEnchantResult& result);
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
  std::optional<double> pressedAt;  // by who has agreed, while the risk is not known yet
  std::optional<double> resultAt;   // the bag has not shown the result yet
  Snapshot<ItemMap> before;         // the bag at the attempt; none after a result that it never showed
};

}  // namespace orvessa
