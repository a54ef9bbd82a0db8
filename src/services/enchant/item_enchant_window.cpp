/*
 * Routes server packets into two stores, multi first and then the single-item store, and lets the
 * batch and mass runners react to them. A change in the scroll revision clears the remembered risk
 * and refits both runners, while Observe drives whichever runner the current mode selects. Scroll
 * and cancel requests are first begun in the store and then sent, so the store can refuse them
 * before anything leaves the client.
 */
#include "services/enchant/item_enchant_window.h"

#include "data/tables/item_tables.h"
#include "services/enchant/enchant_senders.h"

namespace orvessa {

using Pending = ItemEnchantPending;

bool ItemEnchantWindow::Apply(const WorldPacket& packet) {
  if (multi.Apply(packet.bytes)) return true;
  if (!store.Apply(packet.bytes)) return false;
  const int key = PacketKey(packet.bytes);
  // The reset comes before the revision check, so that ScrollChanged refits a batch that is
  // already cleared.
  if (key == ItemEnchantOpcode::ScrollArmed) StartAnew();
  // A scroll that is armed again has no chances and no risks yet, even one of the same kind. A refused scroll changes
  // nothing.
  if (store.ScrollRevision() != scrollSeen) ScrollChanged();
  if (key == ItemEnchantOpcode::ScrollArmed) {
    slot.Show(GameWindowKind::ItemEnchant);
  } else if (key != ItemEnchantOpcode::Result && !many) {
    batch.Learn();
  }
  return true;
}

void ItemEnchantWindow::Rejected() {
  store.Fail(L::T("Сервер не подтвердил действие заточки. Отмените выбор и используйте свиток заново."));
}

// Starts over. Failures of earlier requests no longer have any effect.
void ItemEnchantWindow::StartAnew() {
  StopTasks();
  batch.Stop();
  mass.Stop();
  batch.Clear();
  picking = false;
}

void ItemEnchantWindow::ScrollChanged() {
  scrollSeen = store.ScrollRevision();
  ForgetRisk();
  batch.Refit();
  mass.Refit();
  Changed();
}

bool ItemEnchantWindow::Free() const {
  return !Running() && store.Pending() == Pending::None && multi.Pending() == MultiEnchantPending::None;
}

void ItemEnchantWindow::Observe() {
  store.Observe(Now());
  multi.Observe(Now());
  if (!Shown()) return;
  const bool free = Free() && !picking;
  if (many) {
    mass.Observe(free);
    // Free() is asked again here because mass.Observe may have begun work after `free` was
    // computed.
    AskRisk(mass.Selection(), Free() && !picking && !mass.Asks());
  } else {
    AskRisk(batch.Items(), free && !batch.Asks());
    batch.Observe();
  }
}

void ItemEnchantWindow::Open() {
  if (!store.IsOpen()) {
    StartAnew();
    store.OpenLocal();
  }
  // Picking stays on when the bag holds no scroll or several kinds, since PutOnlyScroll returns
  // false for both.
  if (store.ScrollItemId() < 1) picking = !PutOnlyScroll();
  Changed();
}

// Called for all windows whenever one of them closes.
void ItemEnchantWindow::Close() {
  if (!store.IsOpen()) return;
  batch.Stop();
  mass.Stop();
  picking = false;
  store.Close();
  Cancel().Detach();
}

void ItemEnchantWindow::Reset() {
  store.Reset();
  multi.Reset();
  StartAnew();
  mass.Reset();
  many = false;
  ScrollChanged();
}

bool ItemEnchantWindow::PutOnlyScroll() {
  const InventoryItem* only = nullptr;
  for (const auto& [objectId, item] : *Bag().Items()) {
    if (item->count < 1 || !EnchantTargetCatalog::IsScroll(item->itemId)) continue;
    // Stacks of one item id count as one kind: two stacks of the same scroll arm the first one,
    // while two different ids leave the choice to the player.
    if (only && only->itemId != item->itemId) return false;
    if (!only) only = item.get();
  }
  if (only) PutScroll(only->objectId).Detach();
  return only != nullptr;
}

Task<> ItemEnchantWindow::PutScroll(std::int32_t objectId) {
  picking = false;
  Changed();
  const InventoryItem* scroll = Bag().FindItem(objectId);
  if (!scroll || !Shown() || !Free()) co_return;
  // The scroll already in place is not sent again, unless the store is uncertain about its state.
  if (scroll->itemId == store.ScrollItemId() && !store.Uncertain()) co_return;
  if (!store.BeginScroll(objectId, scroll->itemId, Now())) co_return;
  const auto failure = co_await FailureOf(senders::PutItemEnchantScroll, objectId, 0);
  // The pending request may have changed during the wait, so a late failure counts only while a
  // scroll request is still outstanding.
  if (failure && store.Pending() == Pending::Scroll) store.Fail(*failure);
}

Task<> ItemEnchantWindow::Cancel() {
  if (!Online() || !store.BeginCancel(Now())) co_return;
  const auto failure = co_await FailureOf(senders::CancelItemEnchant);
  if (failure && store.Pending() == Pending::Cancel) store.Fail(*failure);
}

void ItemEnchantWindow::SetMode(bool manyItems) {
  if (many == manyItems || Running()) return;
  many = manyItems;
  batch.CloseAsk();
  mass.CloseAsk();
  // Mass mode starts from the items already chosen in the batch.
  if (many) mass.Open(batch.Items());
  Changed();
}

void ItemEnchantWindow::Key(ViewKey& key) const {
  key.Add(store.Revision(), multi.Revision(), Bag().ContentRevision(), changes, many, picking, mass.showsResults);
  key.Add(batch.Asks(), batch.AsksAutomatic(), batch.Goal(), mass.Asks(), mass.Goal());
}

}  // namespace orvessa
