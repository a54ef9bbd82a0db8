#pragma once

#include "services/enchant/enchant_desk.h"

namespace orvessa {

// Enchants up to forty items in rounds, with one request for each round. A round arms a scroll, has the list checked,
// enchants it, and waits until the bag shows the result.
class EnchantMass {
 public:
  static constexpr int Limit = 40, FirstGoal = 6;
  static constexpr double CheckDelay = 0.4, SettleSeconds = 3;

  enum class Step { Idle, Arming, Checking, Enchanting, Settling };
  struct Entry {
    std::int32_t itemId = 0;
    int from = 0, level = 0;
    int attempts = 0, successes = 0, failures = 0;
    bool broken = false;
  };
  struct Totals {
    int successes = 0, failures = 0, broken = 0;
  };

  explicit EnchantMass(EnchantDesk& desk) : desk(desk) {}

  // All of these do nothing during a run.
  void Toggle(std::int32_t objectId);
  void SelectAll();
  void Clear();
  void SetGoal(int level);
  void SetRepeat(bool on);
  // Called when this mode is shown. The items are selected if there is no selection.
  void Open(const std::vector<std::int32_t>& items);
  // Called when the scroll has changed.
  void Refit();

  // Opens the prompt.
  void Ask(bool free);
  void CloseAsk() { asks = false; }
  void Start(bool free);
  // Stops after the outstanding request.
  void StopSoon();
  void Stop(std::string text = {});
  void Reset();
  void Observe(bool free);

  Step At() const { return step; }
  bool Running() const { return step != Step::Idle; }
  bool Stopping() const { return stopping; }
  bool Asks() const { return asks; }
  bool Repeats() const { return repeats; }
  int Goal() const { return goal; }
  int Rounds() const { return rounds; }
  const std::string& Notice() const { return notice; }
  const std::vector<std::int32_t>& Selection() const { return selection; }
  bool Holds(std::int32_t objectId) const;
  const std::vector<std::int32_t>& Round() const { return round; }
  // The results in the order of the first attempts.
  const OrderedMap<std::int32_t, Entry>& Results() const { return results; }
  const OrderedMap<std::int32_t, std::int64_t>& Crystals() const { return crystals; }
  Totals Sum() const;

  bool showsResults = false;

 private:
  void SelectionChanged();
  int LevelOf(const InventoryItem& item) const;
  bool Eligible(std::int32_t objectId, bool run) const;
  bool FillRound(bool run);
  Entry& EntryOf(std::int32_t objectId);
  void Go(Step next);
  void CheckIdle();
  void CheckRound();
  void EnchantRound();
  void ObserveStep();
  void Settle();
  void Take(const MultiEnchantResult& result);
  bool ScrollsAreShort() const;

  EnchantDesk& desk;
  Step step = Step::Idle;
  std::vector<std::int32_t> selection, round;
  OrderedMap<std::int32_t, Entry> results;
  OrderedMap<std::int32_t, std::int64_t> crystals;
  bool asks = false, repeats = true, stopping = false;
  int goal = FirstGoal, rounds = 0;
  std::int32_t scrollObjectId = 0;
  std::int64_t scrollsLeft = 0;
  bool checkDue = false;  // the server has to be asked about this selection
  double nextAt = 0, settledBy = 0;
  Snapshot<ItemMap> before;
  std::string notice;
};

}  // namespace orvessa
