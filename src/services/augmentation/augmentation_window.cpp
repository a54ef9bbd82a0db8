/*
 * Keeps the state behind the augmentation window and reacts to the server. Apply hands each packet
 * to the store, and the packets that open the dialogue clear the old session before the window is
 * shown. Other methods choose the life stone, fill the queue from the list of the current tab and
 * add up what the queue costs. A method that alters the queue, the results or the tab has to see
 * to it that Changed is called, since the view key knows these members only through that counter.
 */
#include "services/augmentation/augmentation_window.h"

#include <algorithm>

#include "services/augmentation/augment_senders.h"

namespace orvessa {
namespace {

// A grade weighs 1000, more than any difference in level below that: grade 2 at level 46 scores
// 2046 and beats grade 1 at level 80 with 1080.
constexpr int ConditionsNotMet = 2001, ScoreOfAGrade = 1000;

constexpr CodedText Reasons[] = {
    {1960, L::N("Этот предмет нельзя аугментировать.")},
    {1964, L::N("На предмете нет аугментации.")},
    {1971, L::N("Уровень персонажа слишком низок для этого камня жизни.")},
    {1972, L::N("Нельзя аугментировать, пока открыта личная лавка или мастерская.")},
    {1973, L::N("Нельзя аугментировать, пока персонаж обездвижен.")},
    {1974, L::N("Нельзя аугментировать, пока персонаж мёртв.")},
    {1975, L::N("Нельзя аугментировать во время обмена.")},
    {1976, L::N("Нельзя аугментировать, пока персонаж парализован.")},
    {1977, L::N("Нельзя аугментировать во время рыбалки.")},
    {1978, L::N("Нельзя аугментировать сидя. Встаньте и повторите.")},
    {ConditionsNotMet, L::N("Условия не выполнены: проверьте самоцветы, остру и камень жизни.")},
};

}  // namespace

// ---- Events from the server

bool AugmentationWindow::Apply(const WorldPacket& packet) {
  if (!store.Apply(packet.bytes)) return false;
  const int key = PacketKey(packet.bytes);
  if (key != AugmentOpcode::MakeOpened && key != AugmentOpcode::RemoveOpened) return true;
  // This must come before the tab and the notice are set below, since it resets both.
  StartAnew();
  if (key == AugmentOpcode::RemoveOpened) {
    std::optional<int> first;
    for (const auto& [objectId, item] : *Bag().Items()) {
      const AugmentCatalog::Target* target = AugmentStore::Augmented(item.get()) ? TargetOf(item.get()) : nullptr;
      // Finds the lowest kind that has an augmented item: with kinds 2 and 1 in the bag, tab 1 is
      // opened.
      if (target) first = std::min(first.value_or(int(target->kind)), int(target->kind));
    }
    tab = first.value_or(0);
    notice = L::T("Нажмите на предмет с аугментацией, чтобы снять её.");
  }
  slot.Show(GameWindowKind::Augment);
  return true;
}

void AugmentationWindow::ServerMessage(const SystemMessage& message) {
  auto reason = AnswerText(Reasons, message.id);
  if (!reason) return;
  // While an operation is pending the reason belongs to it, so the store fails it with that text.
  if (store.Pending()) return store.Fail(std::move(reason));
  // The reason may arrive after the refusal.
  const auto failed = std::ranges::find(results.rbegin(), results.rend(), ResultKind::Failed, &Entry::kind);
  // A late reason goes to the newest failed entry, but only within two seconds of failedAt. That
  // starts at minus infinity, so nothing matches before the first refusal.
  if (Now() - failedAt > ReasonSeconds || failed == results.rend()) return;
  // This general message must not replace a reason that is already there, while a more specific
  // one may.
  if (message.id == ConditionsNotMet && failed->explained) return;
  failed->reason = notice = *reason;
  failed->explained = true;
  Changed();
}

void AugmentationWindow::StartAnew() {
  StopRun();
  queue.clear();
  results.clear();
  notice.clear();
  prompt = Prompt::None;
  showsResults = closeTold = false;
  tab = 0;
  Changed();
}

// Called for all windows whenever one of them closes.
void AugmentationWindow::Close() {
  // The close of another window leads here too, so nothing may happen without an open dialogue.
  // closeTold keeps the server from being told twice; StartAnew clears it.
  if (store.Mode() == AugmentMode::None || closeTold) return;
  prompt = Prompt::None;
  // An item that has been paid for is finished first. Then Observe calls again.
  if (running && (step != Step::Idle || reroll != 0)) return StopAfterCurrent();
  closeTold = true;
  StopRun();
  store.Close();
  if (Online()) Send(senders::CloseAugmentation).Ignore();
}

void AugmentationWindow::Reset() {
  store.Reset();
  step = Step::Idle;
  StartAnew();
  // StartAnew keeps the chosen stone for the next dialogue; only a full reset forgets it.
  stoneItemId = 0;
}

void AugmentationWindow::Key(ViewKey& key) const {
  // Usable depends on the level, so a level gained has to rebuild the window as well.
  key.Add(store.Revision(), store.OutcomeRevision(), Bag().ContentRevision(), changes, prompt, promptObject,
          PlayerLevel());
}

bool AugmentationWindow::Current() const {
  return Online() && slot.Window() == GameWindowKind::Augment && store.IsOpen();
}

void AugmentationWindow::Ask(Prompt next, std::int32_t objectId) {
  // Both members are part of the view key, so Changed is not needed here.
  prompt = next;
  promptObject = objectId;
}

// ---- Items and stones

int AugmentationWindow::PlayerLevel() const {
  const WorldEntity* player = Stores().world.Player();
  return player ? player->level : 0;
}

const AugmentCatalog::Target* AugmentationWindow::TargetOf(const InventoryItem* item) const {
  return AugmentStore::Equipment(item) ? AugmentCatalog::FindTarget(item->itemId) : nullptr;
}

std::int64_t AugmentationWindow::ReplacePrice(const InventoryItem& item) const {
  const AugmentCatalog::Target* target = TargetOf(&item);
  // Replacing takes off the old augmentation first, so an augmented item costs its cancel price on
  // top of the fee.
  return target && AugmentStore::Augmented(&item) ? target->cancelPrice : 0;
}

// Returns whether the player may use the stone. For an unknown one the server decides.
bool AugmentationWindow::Usable(const InventoryItem& stone) const {
  const AugmentCatalog::Stone* known = AugmentCatalog::FindStone(stone.itemId);
  return !known || PlayerLevel() >= known->playerLevel;
}

const InventoryItem* AugmentationWindow::Stone() {
  // A suggestion wins over an earlier choice but is cleared after one use; otherwise it would
  // override every stone the player picks later.
  if (const InventoryItem* suggested = Bag().FindItem(store.SuggestedStoneObjectId());
      AugmentStore::LifeStone(suggested)) {
    stoneItemId = suggested->itemId;
    store.ClearSuggestedStone();
  }
  const InventoryItem* best = nullptr;
  int bestScore = -1;
  for (const auto& [objectId, item] : *Bag().Items()) {
    if (!AugmentStore::LifeStone(item.get())) continue;
    if (item->itemId == stoneItemId) return item.get();
    const AugmentCatalog::Stone* known = AugmentCatalog::FindStone(item->itemId);
    // Unknown and unusable stones score -1, which does not beat the initial best, so they are
    // returned only if chosen before. With nothing else in the bag the result is null.
    const int score = known && Usable(*item) ? known->grade * ScoreOfAGrade + known->playerLevel : -1;
    if (score > bestScore) best = item.get();
    bestScore = std::max(bestScore, score);
  }
  return best;
}

bool AugmentationWindow::Queued(std::int32_t objectId) const { return std::ranges::count(queue, objectId) > 0; }

AugmentationWindow::Fee AugmentationWindow::QueueFee() const {
  Fee sum;
  for (const std::int32_t id : queue) {
    const InventoryItem* item = Bag().FindItem(id);
    const AugmentCatalog::Fee* fee = item ? AugmentCatalog::FindFeeFor(item->itemId) : nullptr;
    if (!fee) continue;
    sum.ostra += fee->ostra + ReplacePrice(*item);
    // Items that need the same gem share one sum: 2 and 3 pieces give 5.
    if (fee->gemItemId >= 1 && fee->gemCount >= 1) sum.gems[fee->gemItemId] += fee->gemCount;
  }
  return sum;
}

std::vector<InventoryItem> AugmentationWindow::AugmentedInQueue() const {
  std::vector<InventoryItem> augmented;
  for (const std::int32_t id : queue) {
    if (const InventoryItem* item = Bag().FindItem(id); AugmentStore::Augmented(item)) augmented.push_back(*item);
  }
  return augmented;
}

std::vector<InventoryItem> AugmentationWindow::Listed() const {
  std::vector<InventoryItem> listed;
  for (const auto& [objectId, item] : *Bag().Items()) {
    const AugmentCatalog::Target* target = TargetOf(item.get());
    if (target && int(target->kind) == tab) listed.push_back(*item);
  }
  std::ranges::sort(listed, {}, [this](const InventoryItem& item) {
    // Tuples sort ascending, so the negations put worn items, high grades and high enchants first.
    // The object id settles ties and keeps the order the same between builds. The cut to ListSize
    // follows the sort, so the lowest ranked items drop out.
    return std::tuple(!item.equipped, -TargetOf(&item)->grade, -item.enchant, item.itemId, item.objectId);
  });
  if (listed.size() > ListSize) listed.resize(ListSize);
  return listed;
}

void AugmentationWindow::ToggleQueue(std::int32_t objectId) {
  if (running) return;
  showsResults = false;
  // erase returns 0 if the item was not queued. Only then is it added, given room and a catalog
  // target.
  if (std::erase(queue, objectId) == 0 && queue.size() < QueueLimit && TargetOf(Bag().FindItem(objectId)))
    queue.push_back(objectId);
  Changed();
}

// Adds all items without an augmentation to the queue, or removes them when all are in it.
void AugmentationWindow::SelectAll() {
  if (running) return;
  const std::vector<InventoryItem> listed = Listed();
  const auto addable = [this](const InventoryItem& item) {
    return !AugmentStore::Augmented(&item) && !Queued(item.objectId);
  };
  // Decided once, before the loop. Checked anew for each item, adding the last free one would turn
  // the rest of the pass into removals.
  const bool adds = std::ranges::any_of(listed, addable);
  for (const InventoryItem& item : listed) {
    if (!adds) {
      std::erase(queue, item.objectId);
    } else if (queue.size() < QueueLimit && addable(item)) {
      queue.push_back(item.objectId);
    }
  }
  showsResults = false;
  Changed();
}

}  // namespace orvessa
