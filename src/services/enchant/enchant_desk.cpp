/*
 * Works out which bag items the armed scroll can enchant and how risky a failure is, and sends the
 * requests for enchanting one item or many. Callers read the state of a request from store and
 * multi; the coroutines here just add a failed send to it. The risk is learned item by item:
 * AskRisk sends at most one request per call, and RiskOf combines the rewards that the store holds
 * by then.
 */
#include "services/enchant/enchant_desk.h"

#include <algorithm>

#include "data/tables/item_tables.h"
#include "services/enchant/enchant_senders.h"
#include "windows/shared/amounts.h"

namespace orvessa {

std::int64_t EnchantDesk::Scrolls() const {
  return store.ScrollItemId() >= 1 ? ServiceItemCount(Bag(), store.ScrollItemId()) : 0;
}

const InventoryItem* EnchantDesk::ScrollStack() const {
  for (const auto& [objectId, item] : *Bag().Items()) {
    if (store.ScrollItemId() >= 1 && item->itemId == store.ScrollItemId() && item->count >= 1) return item.get();
  }
  return nullptr;
}

const InventoryItem* EnchantDesk::Wearable(std::int32_t objectId) const {
  const InventoryItem* item = Bag().FindItem(objectId);
  return item && item->count > 0 && item->bodyPart != 0 ? item : nullptr;
}

bool EnchantDesk::Accepts(const InventoryItem& item, int enchant) const {
  return store.ScrollItemId() >= 1 && EnchantTargetCatalog::Accepts(store.ScrollItemId(), item.itemId, enchant);
}

std::vector<InventoryItem> EnchantDesk::Candidates() const {
  std::vector<InventoryItem> listed;
  for (const auto& [objectId, item] : *Bag().Items()) {
    if (Wearable(objectId) && Accepts(*item)) listed.push_back(*item);
  }
  // Sorted before the cut to ListSize, so that the cut drops unworn items of low level first: a
  // worn +3 item precedes an unworn +10.
  std::ranges::sort(listed, {}, [](const InventoryItem& item) {
    return std::tuple(!item.equipped, -item.enchant, item.itemId, item.objectId);
  });
  if (listed.size() > ListSize) listed.resize(ListSize);
  return listed;
}

Task<> EnchantDesk::Select(std::int32_t objectId) {
  if (!Shown() || !Wearable(objectId) || !store.BeginTarget(objectId, Now())) co_return;
  const auto failure = co_await FailureOf(senders::SelectItemEnchantTarget, objectId);
  // The store may have moved on while the send was awaited, so the failure counts only if this
  // same target is still pending.
  if (failure && store.Pending() == ItemEnchantPending::Target && store.SelectedObjectId() == objectId)
    store.Fail(*failure);
}

Task<> EnchantDesk::Attempt() {
  const auto failure = co_await FailureOf([this] { return senders::EnchantItem(Session(), store); });
  if (failure && store.Pending() == ItemEnchantPending::Attempt) store.Fail(*failure);
}

Task<> EnchantDesk::SendMulti(AsyncAction send) {
  if (const auto failure = co_await FailureOf(std::move(send))) multi.Fail(*failure);
}

EnchantDesk::Risk EnchantDesk::RiskOf(const std::vector<std::int32_t>& ids, int goal) const {
  std::size_t known = 0;
  for (const std::int32_t id : ids) {
    const InventoryItem* item = Bag().FindItem(id);
    const auto reward = store.FailRewards().find(id);
    const auto asked = riskAsked.find(id);
    if (!item || reward == store.FailRewards().end() || asked == riskAsked.end() || asked->second != item->enchant)
      continue;
    if (!reward->second.Keeps(item->itemId)) return Risk::Breaks;
    // The server reports the risk only for the current level: later attempts may break the item.
    if (goal <= item->enchant + 1) ++known;
  }
  // None needs an answer for every id at its current level, and an empty list gives Unknown. An
  // item at +3 counts for goal 4 but not for goal 6.
  return known == 0 || known < ids.size() ? Risk::Unknown : Risk::None;
}

void EnchantDesk::ForgetRisk() {
  riskAsked.clear();
  riskSentAt.reset();
}

void EnchantDesk::AskRisk(const std::vector<std::int32_t>& ids, bool free) {
  if (riskSentAt && store.FailRewardRevision() == riskRevision && Now() - *riskSentAt < RewardReplySeconds) return;
  riskSentAt.reset();
  if (ids.empty() || !free || store.Uncertain() || store.ScrollItemId() < 1) return;
  // The key covers the bag, the change counter and the reward revision, but not the ids: after a
  // new selection, Changed() has to be called or the scan may be skipped.
  riskScan.Add(Bag().Items(), changes, store.FailRewardRevision());
  const std::int64_t scan = riskScan.Finish();
  if (scan == riskScanned) return;
  for (const std::int32_t id : ids) {
    const InventoryItem* item = Bag().FindItem(id);
    if (!item || !Accepts(*item)) continue;
    const auto [asked, first] = riskAsked.try_emplace(id, item->enchant);
    // Stores the current level and compares the previous one: an item asked about at +3 that is
    // now +4 is asked about again.
    if (!first && std::exchange(asked->second, item->enchant) == item->enchant) continue;
    store.ForgetFailReward(id);
    riskSentAt = Now();
    // Read after ForgetFailReward, so that a revision changed by that call is not taken for the
    // reply.
    riskRevision = store.FailRewardRevision();
    SendRisk(id).Detach();
    return;
  }
  riskScanned = scan;
}

Task<> EnchantDesk::SendRisk(std::int32_t objectId) {
  if (co_await FailureOf(senders::RequestItemEnchantFailReward, objectId)) riskSentAt.reset();
}

}  // namespace orvessa
