// The run over the queue. For each item it rolls an augmentation, applies it, and waits until the bag shows it. An
// existing augmentation is removed first.
#include <algorithm>

#include "services/augmentation/augment_senders.h"
#include "services/augmentation/augmentation_window.h"
#include "session/senders/inventory_senders.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {

using Op = AugmentOperation;

void AugmentationWindow::StartRun(bool replaceConfirmed) {
  if (!Current() || running || store.Pending() || queue.empty()) return;
  const InventoryItem* stone = Stone();
  if (!stone || !Usable(*stone)) return;
  // Nothing of the run has been set up yet, so cancelling the prompt leaves the previous results
  // in place. Accepting it calls this method again with true.
  if (!replaceConfirmed && !replaceRemembered && !AugmentedInQueue().empty()) return Ask(Prompt::Replace);
  Ask(Prompt::None);
  // Fixes the kind of stone for the whole run; BeginNext() accepts no other, even if the player
  // picks a different one meanwhile.
  runStone = stone->itemId;
  // The run consumes this copy, so later edits of the queue do not change which items it visits.
  round = queue;
  stripped.clear();
  results.clear();
  notice.clear();
  step = Step::Idle;
  running = showsResults = true;
  stopsAfterCurrent = false;
  current = reroll = 0;
  done = 0;
  total = int(round.size());
  stepAt = 0;
  // Marks older outcomes as seen, so that NewOutcome() cannot take one for an answer to this run.
  seenOutcome = store.OutcomeRevision();
  Changed();
}

void AugmentationWindow::StopRun() {
  running = stopsAfterCurrent = false;
  current = reroll = 0;
  round.clear();
  stripped.clear();
  // Removing belongs to a single removal outside the run. Resetting it would keep ObserveRemoval()
  // from collecting the outcome.
  if (step != Step::Removing) step = Step::Idle;
  Changed();
}

void AugmentationWindow::StopAfterCurrent() {
  stopsAfterCurrent = true;
  // Only the waiting items are dropped. current and reroll stay, so an item whose old augmentation
  // was just removed still gets its new one.
  round.clear();
  Changed();
}

void AugmentationWindow::Observe() {
  store.Observe(Now());
  // The item being worked on stays in the queue even while the bag does not show it.
  const auto gone = [this](std::int32_t id) { return id != current && !Bag().FindItem(id); };
  if (std::erase_if(queue, gone) > 0) Changed();
  // Must precede the running check, because a single removal takes place with running false.
  if (step == Step::Removing) return ObserveRemoval();
  if (!running) return;
  if (!Online() || !store.IsOpen()) return StopRun();
  // Steps advance only when the store has no open request, which is why the handlers may treat a
  // missing outcome as a failure.
  if (!store.Pending()) Advance();
  if (!running && !slot.IsOpen(GameWindowKind::Augment)) Close();
}

void AugmentationWindow::Advance() {
  switch (step) {
    case Step::Rolling: return ObserveRolling();
    case Step::Applying: return ObserveApplying();
    case Step::Refreshing: return ObserveRefreshing();
    case Step::Unaugmenting: return ObserveUnaugmenting();
    default: return BeginNext();
  }
}

// Hands out each outcome once. With seenOutcome at 4 and the store at 5, a matching call returns
// it and the next call returns null. An outcome of another operation is not marked as seen.
const AugmentOutcome* AugmentationWindow::NewOutcome(AugmentOperation of) {
  const auto& outcome = store.LastOutcome();
  if (store.OutcomeRevision() == seenOutcome || !outcome || outcome->operation != of) return nullptr;
  seenOutcome = store.OutcomeRevision();
  return &*outcome;
}

void AugmentationWindow::ObserveRolling() {
  // A successful roll is recognised by a candidate for the current item; the outcome is consulted
  // only for the reason of a failure.
  if (!store.Candidate() || store.Target().objectId != current) {
    const AugmentOutcome* outcome = NewOutcome(Op::Roll);
    FailItem(outcome && !outcome->reason.empty() ? outcome->reason : L::T("Сервер отклонил аугментацию."));
    // FailItem() has just appended its entry, so back() exists and is the right one.
    results.back().explained = outcome && outcome->explained;
    return;
  }
  if (!store.BeginApply(Now())) return FailItem(L::T("Не удалось применить вариант."));
  step = Step::Applying;
  Changed();
  SendStep(Op::Apply, [this] { return senders::ApplyAugmentation(Session(), current, *store.Candidate()); }).Detach();
}

void AugmentationWindow::ObserveApplying() {
  const AugmentOutcome* outcome = NewOutcome(Op::Apply);
  if (!outcome) return FailItem(L::T("Сервер не подтвердил применение варианта."));
  if (!outcome->success) return FailItem(outcome->reason);
  AddResult(ResultKind::Applied, outcome->objectId, outcome->itemId, outcome->option);
  ++done;
  AwaitBag();
}

void AugmentationWindow::ObserveUnaugmenting() {
  const AugmentOutcome* outcome = NewOutcome(Op::Remove);
  if (!outcome) return FailItem(L::T("Сервер не подтвердил снятие аугментации."));
  if (!outcome->success)
    return FailItem(outcome->reason.empty() ? L::T("Не удалось снять прежнюю аугментацию.") : outcome->reason);
  // Keeps BeginNext() from removing again if the bag still shows the old augmentation, and takes
  // the removal price out of Blocker()'s sum.
  stripped.push_back(current);
  reroll = current;
  AwaitBag();
}

void AugmentationWindow::AwaitBag() {
  // Taken before the inventory request goes out, so ObserveRefreshing() can tell a new list from
  // the old one.
  before = Bag().Items();
  stepAt = Now();
  step = Step::Refreshing;
  Send(senders::RequestInventory).Ignore();
}

void AugmentationWindow::ObserveRefreshing() {
  // Goes on when the list differs or after BagSeconds, so a missing inventory answer cannot stall
  // the run.
  if (Bag().Items() == before && Now() - stepAt < BagSeconds) return;
  current = 0;
  step = Step::Idle;
  // In this step stepAt was the start of the wait; from here on it is the earliest time for the
  // next item.
  stepAt = Now() + ItemPause;
  Changed();
  // After the removal of its old augmentation, an item always gets the new one.
  if (stopsAfterCurrent && reroll == 0) StopRun();
}

void AugmentationWindow::BeginNext() {
  // An item waiting for its reroll goes ahead even when Current() is false, so it is not left
  // without an augmentation.
  if (Now() < stepAt || (reroll == 0 && !Current())) return;
  std::int32_t id = std::exchange(reroll, 0);
  if (id == 0) {
    if (round.empty()) return StopRun();
    id = round.front();
    round.erase(round.begin());
  }
  const InventoryItem* item = Bag().FindItem(id);
  const InventoryItem* stone = Stone();
  if (stone && stone->itemId != runStone) stone = nullptr;
  const std::string reason = item && !stone ? L::T("Камни жизни закончились.") : Blocker(item, stone);
  if (!reason.empty()) {
    // A missing or unsuitable item is passed over, and the next call takes the following one.
    // Other reasons, such as too few stones, gems or ostra, end the run.
    const bool skipped = !item || !AugmentCatalog::FindFeeFor(item->itemId);
    AddResult(ResultKind::Failed, id, item ? item->itemId : 0, std::nullopt, reason);
    if (!skipped) StopRun();
    return;
  }
  // An augmented item passes here twice: first it is not in stripped and gets a removal, then
  // reroll brings it back and it is rolled.
  const bool strips = AugmentStore::Augmented(item) && std::ranges::count(stripped, id) == 0;
  if (!(strips ? store.BeginRemove(item, Now()) : store.BeginRoll(item, stone, Now()))) return StopRun();
  current = id;
  seenOutcome = store.OutcomeRevision();
  step = strips ? Step::Unaugmenting : Step::Rolling;
  Changed();
  if (strips) {
    SendStep(Op::Remove, [this, id] { return senders::RemoveAugmentation(Session(), id); }).Detach();
  } else {
    SendStep(Op::Roll, [this, id, stoneId = stone->objectId] {
      return senders::RollAugmentation(Session(), id, stoneId);
    }).Detach();
  }
}

Task<> AugmentationWindow::SendStep(AugmentOperation operation, AsyncAction send) {
  const auto failure = co_await FailureOf(std::move(send));
  // A late failure must not hit a newer request, so it counts only while the store is still on the
  // same operation.
  if (failure && store.Operation() == operation) store.Fail(*failure);
}

// An empty result means the item can be processed. The null checks come first because the later
// ones read the item and the stone.
std::string AugmentationWindow::Blocker(const InventoryItem* item, const InventoryItem* stone) const {
  if (!item) return L::T("Предмета больше нет в сумке.");
  const AugmentCatalog::Fee* fee = AugmentCatalog::FindFeeFor(item->itemId);
  if (!fee) return L::T("Этот предмет нельзя аугментировать.");
  if (!stone) return L::T("Нет камня жизни.");
  if (!Usable(*stone)) return L::T("Уровень персонажа слишком низок для этого камня жизни.");
  if (fee->gemItemId > 0 && ServiceItemCount(Bag(), fee->gemItemId) < fee->gemCount)
    return L::F("Не хватает: {0} — нужно {1}.", slot.items.labels.Item(fee->gemItemId), fee->gemCount);
  // With a fee of 5000 and a removal price of 2000, the first pass needs 7000; after the removal
  // only 5000 is needed.
  const std::int64_t price = fee->ostra + (std::ranges::count(stripped, item->objectId) > 0 ? 0 : ReplacePrice(*item));
  return Bag().Ostra() < price ? L::F("Не хватает остры — нужно {0}.", ServiceAmount(price)) : "";
}

void AugmentationWindow::FailItem(std::string reason) {
  const InventoryItem* item = Bag().FindItem(current);
  // If the item has left the bag, its item id is taken from the store's target.
  AddResult(ResultKind::Failed, current, item ? item->itemId : store.Target().itemId, std::nullopt, std::move(reason));
  StopRun();
}

void AugmentationWindow::AddResult(ResultKind kind, std::int32_t objectId, std::int32_t itemId,
                                   std::optional<AugmentOption> option, std::string reason) {
  if (results.size() == ResultLimit) results.pop_front();
  const InventoryItem* item = Bag().FindItem(objectId);
  if (kind == ResultKind::Failed) {
    failedAt = Now();
    // Copied here because reason is moved into the result below.
    notice = reason;
  }
  results.push_back({kind, objectId, itemId, item ? item->enchant : 0, runStone, option, std::move(reason)});
  Changed();
}

// ---- Removing a single augmentation

void AugmentationWindow::RequestRemoval(std::int32_t objectId) {
  if (!Current() || running) return;
  if (!removeRemembered) return Ask(Prompt::Remove, objectId);
  RemoveOne(objectId).Detach();
}

Task<> AugmentationWindow::RemoveOne(std::int32_t objectId) {
  Ask(Prompt::None);
  const InventoryItem* item = Bag().FindItem(objectId);
  if (!Current() || running || !item) co_return;
  if (const std::int64_t price = ReplacePrice(*item); Bag().Ostra() < price) {
    AddResult(ResultKind::Failed, objectId, item->itemId, std::nullopt,
              L::F("Не хватает остры — нужно {0}.", ServiceAmount(price)));
    showsResults = true;
    co_return;
  }
  // Old results are cleared only after the store accepts the removal, so a refusal leaves them on
  // display.
  if (!store.BeginRemove(item, Now())) co_return;
  step = Step::Removing;
  current = objectId;
  seenOutcome = store.OutcomeRevision();
  results.clear();
  notice.clear();
  showsResults = true;
  Changed();
  co_await SendStep(Op::Remove, [this, objectId] { return senders::RemoveAugmentation(Session(), objectId); });
}

void AugmentationWindow::ObserveRemoval() {
  if (store.Pending()) return;
  step = Step::Idle;
  if (const AugmentOutcome* outcome = NewOutcome(Op::Remove)) {
    AddResult(outcome->success ? ResultKind::Removed : ResultKind::Failed, outcome->objectId, outcome->itemId,
              std::nullopt, outcome->reason);
    // No Refreshing step follows a single removal, so the bag is requested here without waiting
    // for it.
    if (outcome->success && Online()) Send(senders::RequestInventory).Ignore();
  }
  current = 0;
  Changed();
}

}  // namespace orvessa
