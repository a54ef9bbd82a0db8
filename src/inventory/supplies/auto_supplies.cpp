/*
 * Picks the potions and shots that the character uses, sends the requests for them and stores the
 * player's settings. TickSupplies drives it: it binds the state to the current character, then at
 * most every half second tries both shot groups, CP and MP in that order, and stops at the first
 * that starts a request. Requests pass through SupplyRequest, which lets one run at a time.
 * SupplyItem answers from a cache what a mode uses, so code that changes a choice without changing
 * the bag must set selectionRevision to -1.
 */
#include "inventory/supplies/auto_supplies.h"

#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/preferences.h"
#include "session/senders/automation_senders.h"
#include "session/senders/inventory_senders.h"

namespace orvessa {
namespace {

using enum SupplyMode;
constexpr int DefaultCpPercent = 80, DefaultMpPercent = 50;

int ClampPercent(int percent) { return std::clamp(percent, 1, 100); }

}  // namespace

std::string SupplyName(SupplyMode mode) {
  return mode == Soulshots     ? L::T("Заряды души")
         : mode == Spiritshots ? L::T("Заряды духа")
                               : std::string(SupplyBadge(mode));
}

std::string_view SupplyBadge(SupplyMode mode) {
  // Indexed by the value of SupplyMode, so the order must match the enum and not SupplyTabModes,
  // which starts with CP.
  static constexpr std::string_view Badges[] = {"HP", "CP", "MP", "SS", "SpS"};
  return Badges[int(mode)];
}

const MobileAutoSupplyCatalog& AutoSupplies::Catalog() const { return catalog ? *catalog : catalog.emplace(); }

void AutoSupplies::ResetSupplies() {
  // Stopped first, so that no old request goes on with the cleared state. A request stopped midway
  // does not reach its last line, so sending is cleared below; left set, it would block all later
  // requests.
  StopTasks();
  supplyPlayer = 0;
  supplyKey.clear();
  notice.clear();
  sending = false;
  resources = {};
  nextUse = {};
  shots = {};
  nextTick = 0;
  selectionRevision = -1;
}

// CP and MP always start switched off.
void AutoSupplies::Bind(std::int32_t playerId) {
  ResetSupplies();
  supplyPlayer = playerId;
  supplyKey = Concat("mobile.supplies.", playerId, '.');
  for (const SupplyMode mode : {Cp, Mp}) {
    const int itemId = Prefs().GetInt(Concat(supplyKey, mode, ".item"));
    // A stored item counts only if the catalog lists it as a potion of this mode; otherwise 0 is
    // kept, which means no choice.
    resources[int(mode)] = {Catalog().Potion(itemId, int(mode)) ? itemId : 0,
                            ClampPercent(Prefs().GetInt(Concat(supplyKey, mode, ".percent"),
                                                        mode == Cp ? DefaultCpPercent : DefaultMpPercent))};
  }
  for (int group = 0; group < std::ssize(shots); ++group) {
    const bool off = Prefs().GetInt(Concat(supplyKey, "shot", group, ".off")) == 1;
    shots[group] = {.follow = !off, .policyChosen = off};
  }
  SupplyRequest([this] { return SendResources(resources); }).Detach();
}

void AutoSupplies::TickSupplies() {
  if (!slot.Online() || !slot.Player()) return;
  // Checked before the time limit, so a change of character is noticed in the same frame. Bind
  // sets nextTick to 0, which lets this tick go on at once.
  if (slot.Player()->objectId != supplyPlayer) Bind(slot.Player()->objectId);
  if (slot.Now() < nextTick) return;
  nextTick = slot.Now() + TickSeconds;
  if (!SupplyOnline() || sending || slot.Bag().SnapshotPending()) return;
  if (TickShots(MobileAutoSupplyCatalog::SoulshotGroup) || TickShots(MobileAutoSupplyCatalog::SpiritshotGroup)) return;
  if (!TickPotion(Cp)) TickPotion(Mp);
}

bool AutoSupplies::TickShots(int group) {
  ShotGroup& state = shots[group];
  if (!state.policyChosen && !state.follow) state.follow = !AutomaticShots(group).empty();
  if (!state.follow) return false;
  const InventoryItem* shot = SupplyItem(ModeOfGroup(group));
  // Nothing to ask for: no shot fits, or the fitting one is already on. The count starts again, so
  // a later failure gets its full three tries.
  if (!shot || slot.Bag().IsShotAutomatic(shot->itemId)) {
    state.tries = state.attempt = 0;
    return false;
  }
  // For the same shot, the wait is measured by the receive time of packets, not by the present:
  // after a request at 100.0, a packet time of 102.5 means waiting, and 103.0 allows the next try.
  if (shot->itemId != state.attempt) {
    state.tries = 0;
  } else if (slot.reuse.PacketReceivedAt() - state.requestAt < ShotRetrySeconds) {
    return false;  // the answer may still wait in the queue
  } else if (state.tries >= ShotRetries) {
    // After three requests the group gives up and leaves the tick to the others. A different shot,
    // Choose or a toggle sets tries back to 0. Another request clears the notice, and a later tick
    // puts it back.
    if (notice.empty()) notice = L::T("Сервер не подтвердил заряды. Проверьте ограничения и включите авто повторно");
    return false;
  }
  ++state.tries;
  state.attempt = shot->itemId;
  state.requestAt = slot.Now();
  SupplyRequest([this, group, id = shot->itemId] { return EnableSelectedShot(group, id); }).Detach();
  return true;
}

bool AutoSupplies::TickPotion(SupplyMode mode) {
  const Resource& resource = resources[int(mode)];
  if (!resource.enabled) return false;
  const InventoryItem* potion = SupplyItem(mode);
  if (!potion) {
    // An enabled potion that has run out is switched off, with its item and threshold kept. It
    // stays off when new ones arrive, until the player switches it on.
    RequestResource(mode, {resource.itemId, resource.percent, /*enabled=*/false});
    return true;
  }
  const WorldEntity& player = *slot.Player();
  const bool needed = mode == Cp ? SupplyRequests::NeedsPotion(player.cp, player.maxCp, resource.percent)
                                 : SupplyRequests::NeedsPotion(player.mp, player.maxMp, resource.percent);
  if (!needed || slot.Now() < nextUse[int(mode)] || slot.ItemRemaining(*potion) > 0) return false;
  // Set before the answer is known: until the new value arrives, needed stays true, and the tick
  // 0.5 seconds later could use a second potion.
  nextUse[int(mode)] = slot.Now() + PotionSeconds;
  SupplyRequest([this, id = potion->objectId] { return senders::UseInventoryItem(Session(), id); }).Detach();
  return true;
}

bool AutoSupplies::SupplyOnline() const {
  const WorldEntity* player = slot.Player();
  return slot.Online() && !slot.Client().applicationPaused && player && player->objectId == supplyPlayer &&
         !player->dead && player->hp > 0 && (!supplyAllowed || supplyAllowed());
}

// ---- What is used

const InventoryItem* AutoSupplies::SupplyItem(SupplyMode mode) const {
  // The exchange stores the new revision and compares the old one in one step. A change renews all
  // modes together. Object ids are kept instead of pointers, and the item is looked up afresh on
  // each call.
  if (const std::int64_t now = slot.Bag().ContentRevision(); std::exchange(selectionRevision, now) != now) {
    for (const SupplyMode each : SupplyTabModes) {
      const InventoryItem* item = FindSupply(each);
      selected[int(each)] = item ? item->objectId : 0;
    }
  }
  return slot.Bag().FindItem(selected[int(mode)]);
}

const InventoryItem* AutoSupplies::FindSupply(SupplyMode mode) const {
  if (IsShot(mode)) return SelectShot(GroupOf(mode));
  if (mode == Hp) {
    const KnownShortcut* cell = slot.Bag().FindShortcut(SupplyRequests::HpSlot);
    return cell && cell->kind == ShortcutKind::Item ? slot.Bag().FindItem(cell->id) : nullptr;
  }
  for (const auto& [id, item] : *slot.Bag().Items()) {
    if (item->itemId == resources[int(mode)].itemId && item->count > 0) return item.get();
  }
  return nullptr;
}

const InventoryItem* AutoSupplies::SupplyWeapon() const {
  for (const auto& [id, item] : *slot.Bag().Items()) {
    const MobileAutoSupplyCatalog::Entry* entry =
        item->equipped && item->count > 0 ? Catalog().Get(item->itemId) : nullptr;
    if (entry && entry->weapon) return item.get();
  }
  return nullptr;
}

// Prefers the player's own choice, then a shot that is already switched on, then one for the weapon's grade.
const InventoryItem* AutoSupplies::SelectShot(int group) const {
  const InventoryItem* weapon = SupplyWeapon();
  if (!weapon) return nullptr;
  const MobileAutoSupplyCatalog::Entry* wielded = Catalog().Get(weapon->itemId);
  // Tuples compare from left to right and false sorts before true, so the smallest wins. With shot
  // 7 preferred and shot 5 switched on, 7 gives (false, true, ...) and beats 5 with (true, false,
  // ...). The ids at the end settle ties whatever the order of the bag. The catalog entry is read
  // without a null check, so Matches must have accepted the item first.
  const auto rank = [&](const InventoryItem& item) {
    return std::tuple(item.itemId != shots[group].preferred, !slot.Bag().IsShotAutomatic(item.itemId),
                      Catalog().Get(item.itemId)->universal, item.itemId, item.objectId);
  };
  const InventoryItem* best = nullptr;
  for (const auto& [id, item] : *slot.Bag().Items()) {
    // A preferred shot that does not fit the weapon is passed over but stays preferred, and wins
    // again once a fitting weapon is worn.
    if (item->count < 1 || !MobileAutoSupplyCatalog::Matches(Catalog().Get(item->itemId), wielded, group)) continue;
    if (!best || rank(*item) < rank(*best)) best = item.get();
  }
  return best;
}

std::vector<std::int32_t> AutoSupplies::AutomaticShots(int group) const {
  std::vector<std::int32_t> ids = slot.Bag().AutomaticShotIds();
  std::erase_if(ids, [&](std::int32_t id) { return ModeOf(id) != ModeOfGroup(group); });
  return ids;
}

std::optional<SupplyMode> AutoSupplies::ModeOf(std::int32_t itemId) const {
  for (const SupplyMode mode : {Cp, Mp, Hp}) {
    if (Catalog().Potion(itemId, int(mode))) return mode;
  }
  const MobileAutoSupplyCatalog::Entry* entry = Catalog().Get(itemId);
  // The range check guards the conversion: groups 0 and 1 become modes 3 and 4, and another number
  // would be no valid mode.
  return entry && entry->shot >= 0 && entry->shot < std::ssize(shots) ? std::optional(ModeOfGroup(entry->shot))
                                                                      : std::nullopt;
}

bool AutoSupplies::SupplyAccepts(SupplyMode mode, const InventoryItem& item) const {
  if (item.count < 1) return false;
  if (!IsShot(mode)) return Catalog().Potion(item.itemId, int(mode));
  const InventoryItem* weapon = ModeOf(item.itemId) == mode ? SupplyWeapon() : nullptr;
  return weapon &&
         MobileAutoSupplyCatalog::Matches(Catalog().Get(item.itemId), Catalog().Get(weapon->itemId), GroupOf(mode));
}

bool AutoSupplies::SupplyActive(SupplyMode mode) const {
  const InventoryItem* item = SupplyItem(mode);
  if (!item || item->count <= 0) return false;
  if (IsShot(mode)) return slot.Bag().IsShotAutomatic(item->itemId);
  if (mode != Hp) return resources[int(mode)].enabled;
  const KnownShortcut& cell = *slot.Bag().FindShortcut(SupplyRequests::HpSlot);
  return cell.enabled && cell.autoUse;
}

int AutoSupplies::ServerHpPercent() const {
  const AutomationStore& automation = slot.Client().stores.automation;
  // 0 stands both for settings that have not arrived and for a threshold of 0. Threshold shows the
  // default for either, and ToggleHp saves it.
  return automation.HasSettings() ? automation.Settings().potionPercent : 0;
}

int AutoSupplies::Threshold(SupplyMode mode) const {
  if (mode != Hp) return ClampPercent(resources[int(mode)].percent);
  return ServerHpPercent() > 0 ? ClampPercent(ServerHpPercent()) : DefaultHpPercent;
}

bool AutoSupplies::ShortcutAutomatic(const KnownShortcut& shortcut) const {
  if (!shortcut.enabled) return false;
  if (shortcut.kind != ShortcutKind::Item) return shortcut.autoUse;
  const InventoryItem* item = slot.Bag().FindItem(shortcut.id);
  if (!item || item->count <= 0) return false;
  if (const auto* entry = Catalog().Get(item->itemId); entry && entry->shot >= 0)
    return slot.Bag().IsShotAutomatic(item->itemId);
  const bool drunk = std::ranges::any_of(
      resources, [item](const Resource& each) { return each.enabled && each.itemId == item->itemId; });
  // The HP potion counts as automatic in any enabled cell that holds it, though the flag sits on
  // the HP cell alone.
  return drunk || shortcut.autoUse || (item == SupplyItem(Hp) && SupplyActive(Hp));
}

// ---- Requests

Task<> AutoSupplies::SupplyRequest(std::function<Task<bool>()> request) {
  if (sending || !SupplyOnline()) co_return;
  // Checked and set before the first await, so on the main thread no second request can slip in
  // between. The parameter request is held by value, which keeps its captures alive during the
  // wait.
  sending = true;
  notice.clear();
  bool sent = false;
  try {
    sent = co_await request();
  } catch (const std::exception& error) {
    LogWarning("[Supplies] A request failed: ", DescribeCauses(error));
  }
  if (!sent) notice = L::T("Не удалось отправить запрос");
  sending = false;
}

void AutoSupplies::ToggleSupply(SupplyMode mode, bool enabled) {
  if (mode == Cp || mode == Mp)
    return RequestResource(mode, {resources[int(mode)].itemId, resources[int(mode)].percent, enabled});
  SupplyRequest([=, this] { return mode == Hp ? ToggleHp(enabled) : ToggleShots(GroupOf(mode), enabled); }).Detach();
}

void AutoSupplies::SaveThreshold(SupplyMode mode, int percent) {
  if (mode != Hp)
    return RequestResource(mode, {resources[int(mode)].itemId, ClampPercent(percent), resources[int(mode)].enabled});
  if (saveHpPercent) SupplyRequest([=, this] { return saveHpPercent(ClampPercent(percent)); }).Detach();
}

void AutoSupplies::Choose(SupplyMode mode, std::int32_t objectId) {
  const InventoryItem* item = slot.Bag().FindItem(objectId);
  if (sending || !SupplyOnline() || !item || !SupplyAccepts(mode, *item)) return;
  if (mode == Hp) {
    SupplyRequest([this, objectId] { return senders::RegisterHpPotion(Session(), objectId); }).Detach();
  } else if (!IsShot(mode)) {
    RequestResource(mode, {item->itemId, resources[int(mode)].percent, /*enabled=*/false});
  } else {
    ShotGroup& state = shots[GroupOf(mode)];
    // Sends nothing: if the group is followed, a later tick asks for the new shot. The choice is
    // kept in memory alone and is lost at the next Bind.
    state.preferred = item->itemId;
    state.tries = state.attempt = 0;
    selectionRevision = -1;
    notice.clear();
  }
}

void AutoSupplies::SetItemAutoUse(int shortcutIndex, bool enabled) {
  SupplyRequest([=, this] { return senders::SetShortcutAutoUse(Session(), shortcutIndex, enabled); }).Detach();
}

Task<bool> AutoSupplies::SendResources(const std::array<Resource, 3>& values) const {
  // One message carries both potions, so a change to one sends the other's current values along.
  const Resource &cp = values[int(Cp)], &mp = values[int(Mp)];
  return senders::SetResourcePotions(Session(), cp.itemId, cp.percent, cp.enabled, mp.itemId, mp.percent, mp.enabled);
}

void AutoSupplies::RequestResource(SupplyMode mode, Resource value) {
  SupplyRequest([=, this] { return SetResource(mode, value); }).Detach();
}

Task<bool> AutoSupplies::SetResource(SupplyMode mode, Resource value) {
  std::array<Resource, 3> wanted = resources;
  wanted[int(mode)] = value;
  if (!co_await SendResources(wanted)) co_return false;
  // The character may have died or left during the wait. The message has been sent, so no notice
  // is due, but the value is not stored.
  if (!SupplyOnline()) co_return true;
  resources[int(mode)] = value;
  selectionRevision = -1;
  SaveResourcePreferences();
  co_return true;
}

void AutoSupplies::SaveResourcePreferences() const {
  for (const SupplyMode mode : {Cp, Mp}) {
    const Resource& resource = resources[int(mode)];
    Prefs().Set(Concat(supplyKey, mode, ".item"), resource.itemId);
    Prefs().Set(Concat(supplyKey, mode, ".percent"), resource.percent);
  }
  Prefs().Save();
}

// With a threshold of 0 the server would never use a potion, so the default is set first.
Task<bool> AutoSupplies::ToggleHp(bool enabled) {
  if (enabled && ServerHpPercent() == 0 && saveHpPercent) {
    if (!co_await saveHpPercent(DefaultHpPercent)) co_return false;
    if (!SupplyOnline()) co_return true;
  }
  co_return co_await senders::SetShortcutAutoUse(Session(), SupplyRequests::HpSlot, enabled);
}

// Switching on sends nothing: the next tick asks for a shot.
Task<bool> AutoSupplies::ToggleShots(int group, bool enabled) {
  // The new state also clears tries and attempt, so toggling revives a group that had given up.
  // The right side is evaluated first, so preferred survives.
  shots[group] = {.follow = enabled, .policyChosen = true, .preferred = shots[group].preferred};
  Prefs().Set(Concat(supplyKey, "shot", group, ".off"), int(!enabled));
  Prefs().Save();
  if (enabled) co_return true;
  co_return co_await SwitchShotsOff(group, /*except=*/0);
}

Task<bool> AutoSupplies::SwitchShotsOff(int group, std::int32_t except) {
  // Runs over its own list, as the store may change during the waits. Once the character is
  // offline the remaining ids are skipped and the result is still true; a failed send ends the
  // loop.
  for (const std::int32_t id : AutomaticShots(group)) {
    if (id == except || !SupplyOnline()) continue;
    if (!co_await senders::SetAutomaticShot(Session(), id, group, /*enabled=*/false)) co_return false;
  }
  co_return true;
}

Task<bool> AutoSupplies::EnableSelectedShot(int group, std::int32_t itemId) {
  // The others go off first, so that two shots of a group are not on together. This can take time,
  // so the choice is checked again: if another shot is selected by then, nothing is sent and a
  // later tick asks for that one.
  if (!co_await SwitchShotsOff(group, itemId)) co_return false;
  const InventoryItem* shot = SupplyItem(ModeOfGroup(group));
  if (!SupplyOnline() || !shot || shot->itemId != itemId) co_return true;
  // The three seconds count from this message, not from the start of the switching off.
  shots[group].requestAt = slot.Now();
  co_return co_await senders::SetAutomaticShot(Session(), itemId, group, /*enabled=*/true);
}

}  // namespace orvessa
