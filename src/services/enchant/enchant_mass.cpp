/*
 * Runs mass enchanting as a state machine that Observe drives. Start arms one scroll stack, and
 * then each round goes through CheckRound, EnchantRound and Settle; a further round begins again
 * at the check, without arming. Requests are sent detached, and ObserveStep reads their outcome
 * from desk.multi once nothing is pending there. The results map carries levels and attempts
 * between rounds, and Eligible uses it to choose the next participants. Outside a run, Observe has
 * a changed selection checked by the server.
 */
#include "services/enchant/enchant_mass.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "services/enchant/enchant_senders.h"

namespace orvessa {

bool EnchantMass::Holds(std::int32_t objectId) const { return std::ranges::count(selection, objectId) > 0; }

EnchantMass::Totals EnchantMass::Sum() const {
  Totals sum;
  for (const auto& [id, entry] : results) {
    sum.successes += entry.successes;
    sum.failures += entry.failures;
    sum.broken += entry.broken;
  }
  return sum;
}

// ---- The selection

void EnchantMass::SelectionChanged() {
  showsResults = false;
  checkDue = true;
  // Each change restarts the delay, so quick taps lead to one check: after taps at 10.0 and 10.3
  // it is due at 10.7.
  nextAt = desk.Now() + CheckDelay;
  desk.Changed();
}

void EnchantMass::Toggle(std::int32_t objectId) {
  if (Running()) return;
  if (std::erase(selection, objectId) == 0) {
    if (selection.size() >= Limit) return;
    selection.push_back(objectId);
  }
  SelectionChanged();
}

void EnchantMass::SelectAll() {
  if (Running()) return;
  for (const InventoryItem& item : desk.Candidates()) {
    if (selection.size() >= Limit) break;
    const auto chance = desk.store.Chances().find(item.objectId);
    const bool hopeless = chance != desk.store.Chances().end() && chance->second < 1;
    // Adds to the present selection. With repeats and goal 6, an item at +5 is added and one at +6
    // is not; an item whose chance is not known yet is added too.
    if (!hopeless && !Holds(item.objectId) && !(repeats && item.enchant >= goal)) selection.push_back(item.objectId);
  }
  SelectionChanged();
}

void EnchantMass::Clear() {
  if (Running()) return;
  selection.clear();
  SelectionChanged();
}

void EnchantMass::SetGoal(int level) {
  if (!Running()) goal = std::clamp(level, 1, EnchantDesk::HighestGoal);
}

void EnchantMass::SetRepeat(bool on) {
  if (!Running()) repeats = on;
  desk.Changed();
}

void EnchantMass::Open(const std::vector<std::int32_t>& items) {
  if (selection.empty()) selection = items;
  checkDue = true;
  nextAt = desk.Now();
}

void EnchantMass::Refit() {
  checkDue = true;
  // During a run the selection stays as it is, and without a scroll there is nothing to compare it
  // with. The check is due in either case.
  if (Running() || desk.store.ScrollItemId() < 1) return;
  std::erase_if(selection, [this](std::int32_t id) {
    const InventoryItem* item = desk.Bag().FindItem(id);
    return !item || !desk.Accepts(*item);
  });
}

// ---- Participants

// Returns the known level: the bag may not show the last round yet.
int EnchantMass::LevelOf(const InventoryItem& item) const {
  const Entry* entry = results.Find(item.objectId);
  return entry && entry->attempts > 0 ? entry->level : item.enchant;
}

bool EnchantMass::Eligible(std::int32_t objectId, bool run) const {
  const InventoryItem* item = desk.Bag().FindItem(objectId);
  if (!item || item->count < 1 || !desk.Accepts(*item, LevelOf(*item))) return false;
  if (!run) return true;
  const auto chance = desk.store.Chances().find(objectId);
  // A missing chance does not exclude the item; a known one below 1 does.
  if (chance != desk.store.Chances().end() && chance->second < 1) return false;
  const Entry* entry = results.Find(objectId);
  if (entry && entry->broken) return false;
  // With repeats, goal 6 admits an item at +5 and not at +6. Without them, one attempt in this run
  // is enough to leave the item out.
  return repeats ? LevelOf(*item) < goal : !entry || entry->attempts < 1;
}

// Chooses the items for the next round, in the order of their selection. Each needs one scroll.
bool EnchantMass::FillRound(bool run) {
  // A run is bound to the armed stack, so scrollsLeft limits it even if the bag has more scrolls
  // in other stacks.
  const std::int64_t scrolls = run ? std::min(desk.Scrolls(), scrollsLeft) : desk.Scrolls();
  round.clear();
  for (const std::int32_t id : selection) {
    // Each round starts at the front of the selection: with five eligible items and three scrolls,
    // the first three take part.
    if (std::ssize(round) < scrolls && Eligible(id, run)) round.push_back(id);
  }
  return !round.empty();
}

EnchantMass::Entry& EnchantMass::EntryOf(std::int32_t objectId) {
  if (Entry* known = results.Find(objectId)) return *known;
  const InventoryItem* item = desk.Bag().FindItem(objectId);
  // An item that is no longer in the bag gets a blank entry, so its result can still be counted.
  return results.Set(objectId, item ? Entry{item->itemId, item->enchant, item->enchant} : Entry{});
}

// ---- The run

void EnchantMass::Ask(bool free) {
  if (desk.Shown() && free && !selection.empty()) asks = true;
}

void EnchantMass::Start(bool free) {
  asks = false;
  desk.Changed();
  if (!desk.Shown() || !free || desk.store.ScrollItemId() < 1 || desk.store.Uncertain()) return;
  const InventoryItem* stack = desk.ScrollStack();
  if (!stack) {
    notice = L::T("Свитки закончились");
    return;
  }
  // Cleared before FillRound, because Eligible reads these entries: old attempts or levels would
  // keep items out of the new run.
  results.Clear();
  crystals.Clear();
  rounds = 0;
  stopping = false;
  notice.clear();
  scrollsLeft = stack->count;
  if (!FillRound(true)) {
    notice = repeats ? L::F("Все выбранные предметы уже +{0} или выше", goal)
                     : L::T("Этот свиток не подходит выбранным предметам");
    return;
  }
  // Creates the entries now, in the order of the selection, while the bag still shows the levels
  // before the first attempt.
  for (const std::int32_t id : selection) {
    if (desk.Bag().FindItem(id)) EntryOf(id);
  }
  scrollObjectId = stack->objectId;
  if (!desk.multi.BeginStart(scrollObjectId, desk.Now())) return;
  showsResults = true;
  Go(Step::Arming);
  desk.SendMulti([this] { return senders::StartMultiEnchant(desk.Session(), scrollObjectId); }).Detach();
}

void EnchantMass::Go(Step next) {
  step = next;
  desk.Changed();
}

void EnchantMass::StopSoon() {
  if (!Running()) return;
  stopping = true;
  desk.Changed();
}

void EnchantMass::Stop(std::string text) {
  if (!Running() && !asks && text.empty()) return;
  asks = stopping = false;
  checkDue = true;
  notice = std::move(text);
  Go(Step::Idle);
}

void EnchantMass::Reset() {
  Stop();
  // Stop() can return early when idle and does not touch the lists, so they are cleared here.
  selection.clear();
  round.clear();
  results.Clear();
  crystals.Clear();
  notice.clear();
  showsResults = false;
}

void EnchantMass::Observe(bool free) {
  if (std::erase_if(selection, [this](std::int32_t id) { return !desk.Bag().FindItem(id); }) > 0) {
    checkDue = true;
    desk.Changed();
  }
  if (!Running()) {
    if (free) CheckIdle();
  } else if (desk.multi.Pending() == MultiEnchantPending::None) {
    desk.store.ScrollItemId() < 1 ? Stop(desk.store.Notice()) : ObserveStep();
  }
}

// Asks the server whether it accepts this selection. The answer changes nothing here.
void EnchantMass::CheckIdle() {
  if (!checkDue || desk.Now() < nextAt || desk.store.ScrollItemId() < 1 || desk.store.Uncertain() || asks) return;
  // Cleared before the request is tried, so one change of the selection leads to at most one
  // check.
  checkDue = false;
  if (!FillRound(false) || !desk.multi.BeginCheck(desk.Now())) return;
  desk.SendMulti([this] { return senders::CheckMultiEnchantList(desk.Session(), round); }).Detach();
}

void EnchantMass::CheckRound() {
  if (!FillRound(true)) return Stop();
  if (!desk.multi.BeginCheck(desk.Now())) return Stop(L::T("Действие не подтверждено."));
  Go(Step::Checking);
  desk.SendMulti([this] { return senders::CheckMultiEnchantList(desk.Session(), round); }).Detach();
}

void EnchantMass::EnchantRound() {
  // Sends the same list that CheckRound had checked: the round is not filled again in between,
  // even if the selection has shrunk.
  if (!desk.multi.BeginEnchant(desk.Now())) return Stop(L::T("Действие не подтверждено."));
  Go(Step::Enchanting);
  desk.SendMulti([this] { return senders::RunMultiEnchant(desk.Session(), round); }).Detach();
}

void EnchantMass::ObserveStep() {
  const MultiEnchantStore& multi = desk.multi;
  const std::string told = multi.Notice();
  // Observe calls this only when no request is pending, so the one for this step has been answered
  // or has failed. StopSoon takes effect between requests; a result that has arrived is still
  // recorded first.
  switch (step) {
    case Step::Arming:
      if (multi.ScrollObjectId() == scrollObjectId) return stopping ? Stop() : CheckRound();
      if (multi.StartRefused()) desk.store.ForgetScroll(told);
      return Stop(told);
    case Step::Checking:
      // No answer at all ends the run with the store's notice; an answer of false means that the
      // list was refused.
      if (!multi.CheckOk()) return Stop(told);
      if (!*multi.CheckOk()) return Stop(L::T("Часть предметов не подходит этому свитку. Уберите их и начните снова."));
      return stopping ? Stop() : EnchantRound();
    case Step::Enchanting:
      if (!multi.LastResult() || !multi.LastResult()->ok) return Stop(told);
      Take(*multi.LastResult());
      // The snapshot lets Settle notice when the bag changes after this result.
      before = desk.Bag().Items();
      nextAt = desk.Now() + EnchantDesk::RoundPause;
      settledBy = desk.Now() + SettleSeconds;
      return Go(Step::Settling);
    default: return Settle();
  }
}

void EnchantMass::Settle() {
  // Waits for the pause, then for a changed bag or the time limit. For a result at 10.0, the next
  // round starts no earlier than 10.35, and at about 13.0 if the bag stays the same.
  if (desk.Now() < nextAt || (desk.Bag().Items() == before && desk.Now() < settledBy)) return;
  if (stopping || !repeats) return Stop();
  if (FillRound(true)) return CheckRound();
  Stop(ScrollsAreShort() ? L::T("Свитки закончились") : "");
}

bool EnchantMass::ScrollsAreShort() const {
  // Being out of scrolls matters only if an unbroken item is still below the goal; otherwise the
  // run ends without a notice.
  return std::min(desk.Scrolls(), scrollsLeft) < 1 && std::ranges::any_of(
                                                          selection,
                                                          [this](std::int32_t id) {
                                                            const Entry* entry = results.Find(id);
                                                            return entry && !entry->broken && entry->level < goal;
                                                          });
}

void EnchantMass::Take(const MultiEnchantResult& result) {
  for (const MultiEnchantItem& item : result.successes) {
    Entry& entry = EntryOf(item.objectId);
    entry.level = item.level;
    ++entry.attempts;
    ++entry.successes;
  }
  for (const MultiEnchantItem& item : result.failures) {
    Entry& entry = EntryOf(item.objectId);
    entry.level = item.level;
    ++entry.attempts;
    ++entry.failures;
    if (!item.destroyed) continue;
    entry.broken = true;
    // A broken item leaves the selection but keeps its entry, which Sum still counts.
    std::erase(selection, item.objectId);
  }
  for (const auto& [itemId, count] : result.rewards) {
    if (itemId >= 1 && count >= 1) crystals[itemId] = AddSaturating(crystals[itemId], std::int64_t(count));
  }
  ++rounds;
  // Each attempt uses one scroll, whatever its outcome: 10 scrolls less 3 successes and 2 failures
  // leave 5.
  scrollsLeft = std::max<std::int64_t>(0, scrollsLeft - std::ssize(result.successes) - std::ssize(result.failures));
  checkDue = true;
}

}  // namespace orvessa
