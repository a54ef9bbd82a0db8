/*
 * Drives the enchanting of a small set of items as a state machine that Observe advances step by
 * step. `items` is the selection, `round` holds the items still due in this pass, and `current` is
 * the one being worked on, 0 for none. Observe has the desk select that item, begins an attempt
 * once the store has accepted it, then waits for the result and for a bag that agrees. Record
 * stores the outcome and makes way for the next item. While no run is active, Observe collects
 * missing chances instead.
 */
#include "services/enchant/enchant_batch.h"

#include <algorithm>

namespace orvessa {
namespace {

using Pending = ItemEnchantPending;

bool Shows(const ItemMap& bag, std::int32_t objectId, const ItemEnchantResult& result) {
  const Snapshot<InventoryItem>* item = bag.Find(objectId);
  if (result.Destroyed()) return !item;
  return item && (*item)->itemId == result.itemId && (*item)->enchant == result.enchantLevel;
}

}  // namespace

bool EnchantBatch::Holds(std::int32_t objectId) const { return std::ranges::count(items, objectId) > 0; }

std::int32_t EnchantBatch::Focus() const { return Holds(focus) ? focus : items.empty() ? 0 : items.front(); }

std::optional<int> EnchantBatch::ChanceOf(std::int32_t objectId) const {
  const auto found = chances.find(objectId);
  return found == chances.end() ? std::nullopt : std::optional(found->second);
}

int EnchantBatch::LowestLevel() const {
  std::optional<int> lowest;
  for (const std::int32_t id : items) {
    if (const InventoryItem* item = desk.Bag().FindItem(id))
      lowest = std::min(lowest.value_or(item->enchant), int(item->enchant));
  }
  return lowest.value_or(0);
}

// The lower bound is applied last and so wins over the upper one. With a lowest level of 3, a
// request for 2 becomes 4.
void EnchantBatch::SetGoal(int level) { goal = std::max(LowestLevel() + 1, std::min(EnchantDesk::HighestGoal, level)); }

// ---- The selection

void EnchantBatch::Toggle(std::int32_t objectId) {
  if (running || !desk.Shown()) return;
  last.reset();
  desk.Changed();
  outcomes.erase(objectId);
  if (std::erase(items, objectId) > 0) {
    if (focus == objectId) focus = items.empty() ? 0 : items.front();
    desk.store.ReleaseTarget(objectId);
    return;
  }
  if (items.size() >= Limit) return;
  items.push_back(objectId);
  focus = objectId;
  if (desk.store.CanSelect()) desk.Select(objectId).Detach();
}

void EnchantBatch::Clear() {
  items.clear();
  chances.clear();
  outcomes.clear();
  last.reset();
  focus = 0;
  previousLevel = -1;
  desk.Changed();
}

void EnchantBatch::Refit() {
  chances.clear();
  if (desk.store.ScrollItemId() < 1) return;
  std::erase_if(items, [this](std::int32_t id) {
    const InventoryItem* item = desk.Bag().FindItem(id);
    return !item || !desk.Accepts(*item);
  });
  focus = Focus();
}

void EnchantBatch::Learn() {
  const ItemEnchantStore& store = desk.store;
  const std::int32_t selected = store.SelectedObjectId();
  if (selected > 0 && store.ChanceBasisPoints()) {
    chances[selected] = *store.ChanceBasisPoints();
    desk.Changed();
  }
  // An accepted target enters an empty selection; a selection that already has items is left
  // alone.
  if (running || !items.empty() || selected == 0 || store.AcceptedObjectId() != selected) return;
  items.push_back(selected);
  focus = selected;
  desk.Changed();
}

// ---- The run

void EnchantBatch::Ask(bool toGoal) {
  if (!desk.Shown() || running || items.empty()) return;
  // A remembered answer covers a single pass only while the present risk is no greater. A run to a
  // goal has to ask.
  if (!toGoal && agreed && desk.RiskOf(items, 0) <= *agreed) return Start(false);
  if (toGoal) SetGoal(goal);
  asks = true;
  asksAutomatic = toGoal;
}

void EnchantBatch::Start(bool toGoal) {
  CloseAsk();
  desk.Changed();
  if (!desk.Shown() || running) return;
  if (toGoal) SetGoal(goal);
  round = EligibleItems(toGoal);
  if (round.empty()) return;
  running = true;
  automatic = toGoal;
  attempted = false;
  current = 0;
  outcomes.clear();
  last.reset();
  nextAt = 0;
}

void EnchantBatch::StopSoon() {
  // With an attempt outstanding the run stays active, because its result still has to be recorded
  // for `current`. Record then finds the round empty and automatic mode off, and ends the run.
  automatic = false;
  round.clear();
  desk.Changed();
  if (attempted) return;
  current = 0;
  running = false;
}

void EnchantBatch::Stop() {
  CloseAsk();
  running = automatic = attempted = false;
  current = 0;
  round.clear();
  resultAt.reset();
  desk.Changed();
}

bool EnchantBatch::Eligible(std::int32_t objectId, bool toGoal) const {
  const InventoryItem* item = desk.Wearable(objectId);
  // An unknown chance counts as 1, so the item stays eligible until a chance of 0 is known.
  return item && desk.Accepts(*item) && (!toGoal || item->enchant < goal) && ChanceOf(objectId).value_or(1) > 0;
}

std::vector<std::int32_t> EnchantBatch::EligibleItems(bool toGoal) const {
  std::vector<std::int32_t> eligible;
  std::ranges::copy_if(items, std::back_inserter(eligible), [&](std::int32_t id) { return Eligible(id, toGoal); });
  return eligible;
}

bool EnchantBatch::ChooseNext() {
  std::erase_if(round, [this](std::int32_t id) { return !Eligible(id, automatic); });
  // Only a run to a goal refills the round. At goal 6, two otherwise eligible items at levels 4
  // and 6 give a round with just the first.
  if (round.empty() && automatic) round = EligibleItems(true);
  current = round.empty() ? 0 : round.front();
  return current != 0;
}

void EnchantBatch::Skip() {
  std::erase(round, current);
  current = 0;
  desk.Changed();
}

void EnchantBatch::Observe() {
  const ItemEnchantStore& store = desk.store;
  if (store.Uncertain() || store.ScrollItemId() < 1) {
    if (running) Stop();
    return;
  }
  // The current item is spared, because an attempt may have destroyed it before its result is
  // recorded.
  const auto gone = [this](std::int32_t id) { return id != current && !desk.Bag().FindItem(id); };
  if (std::erase_if(items, gone) > 0) desk.Changed();

  if (!running) return AskChance();
  if (attempted) return ObserveAttempt();
  if (desk.Now() < nextAt || store.Pending() != Pending::None) return;
  if (desk.Scrolls() < 1 || (current == 0 && !ChooseNext())) return Stop();
  if (!Eligible(current, automatic)) return Skip();
  focus = current;
  if (store.SelectedObjectId() != current || store.AcceptedObjectId() != current) {
    desk.Select(current).Detach();
  } else if (store.CanEnchant()) {
    if (*store.ChanceBasisPoints() == 0) return Skip();
    if (!BeginAttempt()) Stop();
  }
}

bool EnchantBatch::BeginAttempt() {
  const InventoryItem* item = desk.Wearable(current);
  if (!item || !desk.store.BeginAttempt(desk.Now())) return false;
  // Kept from before the request is sent: Settled compares the bag with it, and Record reads the
  // item id from it if the item is gone.
  before = desk.Bag().Items();
  previousLevel = item->enchant;
  attempted = true;
  desk.Changed();
  desk.Attempt().Detach();
  return true;
}

bool EnchantBatch::Settled() const {
  const auto& result = desk.store.LastResult();
  if (!result || !result->requested || result->Cancelled() || !before) return true;
  const Snapshot<ItemMap>& now = desk.Bag().Items();
  // A result that leaves the item as it was would match the old bag too, so a new snapshot is
  // required as well.
  return now != before && Shows(*now, desk.store.SelectedObjectId(), *result);
}

void EnchantBatch::ObserveAttempt() {
  if (desk.store.Pending() != Pending::None || !desk.store.LastResult()) return;
  const ItemEnchantResult result = *desk.store.LastResult();
  // A result that was not requested says nothing about the current item.
  const bool settled = result.requested && Settled();
  // The wait starts when the result is first seen. If that is at 10 s, the result is recorded from
  // 13 s on even if the bag still does not show it.
  if (!resultAt) resultAt = desk.Now();
  if (!settled && desk.Now() - *resultAt < ConfirmSeconds) return;
  // Has to come before the reset of `before`, since Record may read the item from it.
  Record(result);
  if (settled) return;
  // Stop: the known level may be outdated, and another attempt could exceed the goal.
  before.reset();
  Stop();
}

void EnchantBatch::Record(const ItemEnchantResult& result) {
  const Snapshot<InventoryItem>* item = desk.Bag().Items()->Find(current);
  if (!item) item = before->Find(current);
  last = outcomes[current] = {item ? (*item)->itemId : result.itemId, previousLevel, result};
  chances.erase(current);  // the chance changes with the level
  if (result.Destroyed()) std::erase(items, current);
  // Skip clears `current`, so the steps that use it stand above.
  Skip();
  attempted = false;
  resultAt.reset();
  nextAt = desk.Now() + EnchantDesk::RoundPause;
  // A single pass ends with its last item. A run to a goal goes on until ChooseNext finds nothing.
  if (round.empty() && !automatic) running = false;
}

void EnchantBatch::AskChance() {
  if (!desk.store.CanSelect() || asks) return;
  // Selects one item for each call. Once Learn has stored its chance, the search moves on to the
  // next item.
  const auto next =
      std::ranges::find_if(items, [this](std::int32_t id) { return !chances.contains(id) && Eligible(id, false); });
  if (next != items.end()) desk.Select(*next).Detach();
}

}  // namespace orvessa
