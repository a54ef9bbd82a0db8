/*
 * Keeps the lists that the steward shows, and follows one outstanding purchase, sale or table to
 * its outcome. Apply picks a reader by the packet's key; the reader fills a local list and changes
 * members only after reader.End(), mostly through Publish. BeginTrade and BeginSettings start an
 * operation and set tradeStale, which blocks the next one. Observe ends a trade once the bag has
 * changed enough, CheckSettings ends a save once a matching table arrives, and Observe gives up on
 * either when it is overdue.
 */
#include "state/manor/manor_store.h"

#include <algorithm>
#include <set>

#include "runtime/numbers.h"
#include "state/manor/manor_requests.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int MaximumManors = 128, LastReward = 2;
constexpr const char *NoIdentity = "Invalid manor identity", *BadCropReward = "Invalid crop reward type";

std::int32_t ReadIdentity(WireReader& reader) { return ReadId(reader, NoIdentity); }

std::int64_t ReadAmount(WireReader& reader) {
  const std::int64_t amount = reader.Q();
  Demand(amount >= 0, "Negative manor amount");
  return amount;
}

// The caller must have read row.level already, because its sign is checked here too. The level is
// not read here since the defaults list has two prices between it and the rewards.
void ReadRewardItems(WireReader& reader, ManorRow& row, const char* rule) {
  constexpr int Marker = 1;
  const bool first = reader.C() == Marker;
  row.reward1 = reader.D();
  const bool second = reader.C() == Marker;
  row.reward2 = reader.D();
  Demand(first && second && std::min({row.level, row.reward1, row.reward2}) >= 0, rule);
}

void ReadRewards(WireReader& reader, ManorRow& row) {
  row.level = reader.D();
  ReadRewardItems(reader, row, "Invalid manor reward");
}

int ReadCropReward(WireReader& reader) {
  const int reward = reader.C();
  Demand(Between(reward, 1, LastReward), BadCropReward);
  return reward;
}

// Checks the ids of one list, each of which may occur only once.
class Ids {
 public:
  void Add(std::int32_t id) { Demand(seen.insert(id).second, "Duplicate manor row"); }

 private:
  std::set<std::int32_t> seen;
};

}  // namespace

// An unknown key returns false, so that the packet can be offered elsewhere, while an empty or
// oversized packet is an error.
bool ManorStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid manor frame");
  const int key = PacketKey(packet);
  WireReader reader = BodyOf(packet);
  switch (key) {
    case ManorOpcode::BuySeeds: ApplySeedShop(reader); return true;
    case ManorOpcode::Manors: ApplyManors(reader); return true;
    case ManorOpcode::Seeds:
    case ManorOpcode::Crops: ApplyPeriod(reader, key == ManorOpcode::Crops); return true;
    case ManorOpcode::Defaults: ApplyDefaults(reader); return true;
    case ManorOpcode::SeedSettings:
    case ManorOpcode::CropSettings: ApplySettings(reader, key == ManorOpcode::CropSettings); return true;
    case ManorOpcode::SellCrops: ApplyCropSale(reader); return true;
    case ManorOpcode::CropDestinations: ApplyDestinations(reader); return true;
    default: return false;
  }
}

void ManorStore::ApplySeedShop(WireReader& reader) {
  const std::int64_t money = ReadAmount(reader);
  Demand(reader.D() == 0, "Unsupported seed shop header");
  const std::int32_t manor = ReadIdentity(reader);
  const int count = reader.H();
  // Checked before the vector is sized, so a packet cannot ask for more than MaximumRows rows.
  Demand(count <= MaximumRows, "Manor list too large");
  std::vector<ManorRow> next(count);
  Ids ids;
  for (ManorRow& row : next) {
    Demand(reader.C() == 0, "Unsupported seed shop item");
    row.itemId = ReadIdentity(reader);
    row.manorId = manor;
    const std::int32_t again = reader.D();
    Demand(reader.C() == 0xFF && again == row.itemId, "Invalid seed shop identity");
    row.amount = ReadAmount(reader);
    // The reads must stay in packet order; && guarantees this by evaluating from left to right. A
    // mismatch skips the remaining reads, but then the whole packet is rejected.
    Demand(reader.C() == 5 && reader.C() == 0 && reader.H() == 0 && reader.Q() == 0 && reader.H() == 0 &&
               reader.D() == -1 && reader.D() == -9999 && reader.C() == 1,
           "Unsupported seed shop row");
    row.price = ReadAmount(reader);
    ids.Add(row.itemId);
  }
  reader.End();
  // BeginTrade measures purchases against this sum. No other list carries the money, so it stays
  // as it was until the seed shop is shown again.
  ostra = money;
  Publish(ManorView::BuySeeds, manor, std::move(next));
}

// Does not go through Publish: the shown list, the notice and an outstanding operation stay as
// they are.
void ManorStore::ApplyManors(WireReader& reader) {
  std::vector<std::int32_t> next(reader.Count(MaximumManors));
  Ids ids;
  for (std::int32_t& id : next) ids.Add(id = ReadIdentity(reader));
  reader.End();
  manors = std::move(next);
  ++revision;
}

void ManorStore::ApplyPeriod(WireReader& reader, bool crops) {
  const bool hide = CheckedFlag(reader.C(), "Invalid manor flag");
  const std::int32_t manor = ReadIdentity(reader);
  Demand(reader.D() == 0, "Unsupported manor period header");
  // A crop packet may end right after its header, which sets nextPeriodUnavailable. A count of 0
  // also gives an empty list, but without that flag. A seed packet must have the count.
  const bool unavailable = crops && reader.Remaining() == 0;
  std::vector<ManorRow> next(unavailable ? 0 : reader.Count(MaximumRows));
  Ids ids;
  for (ManorRow& row : next) {
    row.itemId = ReadIdentity(reader);
    row.manorId = manor;
    row.amount = ReadAmount(reader);
    row.startAmount = ReadAmount(reader);
    row.price = ReadAmount(reader);
    if (crops) row.reward = ReadCropReward(reader);
    ReadRewards(reader, row);
    ids.Add(row.itemId);
  }
  reader.End();
  Publish(crops ? ManorView::Crops : ManorView::Seeds, manor, std::move(next), hide, unavailable);
}

void ManorStore::ApplyDefaults(WireReader& reader) {
  const bool hide = CheckedFlag(reader.C(), "Invalid manor flag");
  std::vector<ManorRow> next(reader.Count(MaximumRows));
  Ids ids;
  for (ManorRow& row : next) {
    row.itemId = ReadIdentity(reader);
    row.level = reader.D();
    row.seedReferencePrice = reader.D();
    row.price = reader.D();
    ReadRewardItems(reader, row, "Invalid manor default reward");
    Demand(row.seedReferencePrice >= 0 && row.price >= 0, "Negative manor amount");
    ids.Add(row.itemId);
  }
  reader.End();
  // This packet names no manor, so manorId becomes 0.
  Publish(ManorView::Defaults, 0, std::move(next), hide);
}

void ManorStore::ApplySettings(WireReader& reader, bool crops) {
  const std::int32_t manor = ReadIdentity(reader);
  std::vector<ManorSetting> next(reader.Count(MaximumRows));
  Ids ids;
  for (ManorSetting& row : next) {
    row.item.itemId = ReadIdentity(reader);
    row.item.manorId = manor;
    ReadRewards(reader, row.item);
    row.limit = reader.D();
    row.referencePrice = reader.D();
    row.minimumPrice = reader.D();
    row.maximumPrice = reader.D();
    row.currentAmount = ReadAmount(reader);
    row.currentPrice = ReadAmount(reader);
    if (crops) row.currentReward = reader.C();
    row.nextAmount = ReadAmount(reader);
    row.nextPrice = ReadAmount(reader);
    if (crops) row.nextReward = reader.C();
    // The highest price needs no sign check of its own, as it may not be below the lowest, which
    // is at least 0. For seeds both rewards are still 0 and pass.
    Demand(std::min({row.limit, row.referencePrice, row.minimumPrice}) >= 0 && row.maximumPrice >= row.minimumPrice &&
               std::max(row.currentReward, row.nextReward) <= LastReward,
           "Invalid manor setting bounds");
    ids.Add(row.item.itemId);
  }
  reader.End();
  // Publish has to come first: it clears `settings`, and it sets the view and manor that
  // CheckSettings compares. It may also clear the notice, which CheckSettings then writes.
  Publish(crops ? ManorView::CropSettings : ManorView::SeedSettings, manor, {});
  settings = std::move(next);
  CheckSettings();
  ++revision;
}

void ManorStore::ApplyCropSale(WireReader& reader) {
  constexpr int NoDestination = -1;
  const std::int32_t manor = ReadIdentity(reader);
  std::vector<ManorRow> next(reader.Count(MaximumRows));
  Ids ids;
  for (ManorRow& row : next) {
    row.objectId = ReadIdentity(reader);
    row.itemId = ReadIdentity(reader);
    ReadRewards(reader, row);
    row.manorId = reader.D();
    row.amount = ReadAmount(reader);
    row.price = ReadAmount(reader);
    row.reward = reader.C();
    row.owned = ReadAmount(reader);
    // A crop that no manor buys must have no reward, amount or price. With a manor, a reward of 0
    // is accepted in the list, but BeginTrade refuses to sell such a row.
    Demand(row.manorId == NoDestination ? row.reward == 0 && row.amount == 0 && row.price == 0
                                        : row.manorId >= 1 && row.reward <= LastReward,
           "Invalid crop destination");
    // The stack must be unique, not the item: the same crop may lie in several stacks.
    ids.Add(row.objectId);
  }
  reader.End();
  Publish(ManorView::SellCrops, manor, std::move(next));
}

// Adds the manors for one crop beside the shown list, without replacing `rows`. The next Publish
// discards them.
void ManorStore::ApplyDestinations(WireReader& reader) {
  const std::int32_t crop = ReadIdentity(reader);
  std::vector<ManorRow> next(reader.Count(MaximumManors));
  Ids ids;
  for (ManorRow& row : next) {
    row.itemId = crop;
    row.manorId = ReadIdentity(reader);
    row.amount = ReadAmount(reader);
    row.price = ReadAmount(reader);
    row.reward = ReadCropReward(reader);
    ids.Add(row.manorId);
  }
  reader.End();
  detailCropId = crop;
  cropDestinations = std::move(next);
  ++revision;
}

// Replaces the whole shown list, so references to earlier rows must not be used afterwards.
// `expected` is left alone, so that a table can still be confirmed after other lists have been
// shown.
void ManorStore::Publish(ManorView next, std::int32_t manor, std::vector<ManorRow> list, bool hide, bool unavailable) {
  view = next;
  manorId = manor;
  rows = std::move(list);
  hideButtons = hide;
  nextPeriodUnavailable = unavailable;
  isOpen = true;
  settings.clear();
  cropDestinations.clear();
  detailCropId = 0;
  // A list that arrives during an operation may date from before its outcome. The notice and the
  // stale mark therefore stay, and another list is needed after the operation has ended.
  if (!Pending()) {
    notice.clear();
    tradeStale = false;
  }
  ++revision;
}

// Compares the table that the steward shows with the one that was sent, to see whether it has been saved.
void ManorStore::CheckSettings() {
  // A table of another manor or kind says nothing about the one that was sent, which goes on
  // waiting.
  if (!expected || expected->manorId != manorId || expected->crops != ShowsCropSettings()) return;
  const auto kept = [this](const ManorSettingValue& value) {
    const auto row =
        std::ranges::find(settings, value.itemId, [](const ManorSetting& each) { return each.item.itemId; });
    // For an amount of 0 the price and reward do not matter: a row sent as 0 at price 50 matches
    // one that comes back as 0 at price 0.
    return row != settings.end() && row->nextAmount == value.amount &&
           (value.amount == 0 ||
            (row->nextPrice == value.price && (!expected->crops || row->nextReward == value.reward)));
  };
  // Ids are unique on both sides, so equal sizes and a match for each value cover the whole table.
  // A difference keeps `expected` and the operation, as a later table may still match.
  if (settings.size() != expected->values.size() || !std::ranges::all_of(expected->values, kept)) {
    notice = L::T("Полученные настройки пока отличаются от отправленной таблицы. Сохранение не подтверждено.");
    return;
  }
  expected.reset();
  operation.End();
  // Publish left the mark set if the save was still pending, but this table is itself the fresh
  // list.
  tradeStale = false;
  notice = L::T("Полученные от NPC настройки следующего периода соответствуют отправленной таблице.");
}

bool ManorStore::BeginTrade(const ManorRow& row, std::int64_t count, std::int64_t held, double now) {
  // Compares addresses, not contents: a copy of a row is refused even if all its fields are equal.
  const bool listed = std::ranges::any_of(rows, [&row](const ManorRow& each) { return &each == &row; });
  if (!isOpen || tradeStale || Pending() || !listed || held < 0 || !ManorRequests::CanTrade(row, count)) return false;
  const bool buying = view == ManorView::BuySeeds;
  // CanTrade has already limited the product to 2147483647, so it cannot overflow. A crop is
  // limited by the bag as well as the list: with 40 held and 30 owned, a count of 35 is refused.
  const bool allowed = buying ? row.manorId == manorId && count * row.price <= ostra
                              : view == ManorView::SellCrops && row.manorId >= 1 &&
                                    Between(row.reward, 1, LastReward) && count <= std::min(held, row.owned);
  if (!allowed) return false;
  operation.Begin(buying ? Operation::Buy : Operation::Sell, now);
  // CheckSettings ends whatever operation is outstanding, so a table still awaited from earlier
  // could otherwise end this trade.
  expected.reset();
  tradeStale = true;
  trade = {row.itemId, row.objectId, held, count};
  notice = L::T("Запрос отправляется. Ожидаем изменения инвентаря от сервера…");
  ++revision;
  return true;
}

bool ManorStore::BeginSettings(const std::vector<ManorSettingValue>& values, double now) {
  if (!isOpen || Pending() || tradeStale || !ShowsSettings()) return false;
  // Runs only for its checks; the packet it builds is dropped. An incomplete table, for example,
  // ends in false with nothing changed.
  try {
    ManorRequests::Settings(manorId, settings, values, ShowsCropSettings());
  } catch (const ArgumentError&) {
    return false;
  }
  operation.Begin(Operation::Save, now);
  expected = {values, manorId, ShowsCropSettings()};
  tradeStale = true;
  notice = L::T("Таблица отправляется. Для проверки откройте настройки следующего периода у NPC повторно.");
  ++revision;
  return true;
}

// Returns whether the bag confirms the trade. A bought seed may be in several stacks; a crop is sold from one stack.
bool ManorStore::Confirmed(const ItemMap& items) const {
  std::int64_t total = 0;
  const bool selling = operation.current == Operation::Sell;
  for (const auto& [id, item] : items) {
    if (item->itemId == trade.itemId && (!selling || id == trade.objectId)) total = AddSaturating(total, item->count);
  }
  // The baseline must be counted like the total: all stacks for a seed, one stack for a crop. With
  // 20 seeds held and 5 bought, a total of 25 confirms. A crop stack that is gone counts as 0, so
  // selling all 20 gives a change of 20.
  const std::int64_t change = selling ? trade.baseline - total : total - trade.baseline;
  return change >= trade.quantity;
}

void ManorStore::Observe(const ItemMap* items, double now) {
  if (!Pending()) return;
  const bool saving = operation.current == Operation::Save;
  // Tested before the deadline, so a change seen in the same call as the time-out still counts.
  // Without `items` only the deadline is checked.
  if (items && !saving && Confirmed(*items)) {
    // tradeStale stays set, because the amounts in the shown list are from before the trade.
    operation.End();
    notice = L::T("Получено изменение инвентаря от сервера. Перед следующей сделкой обновите список у NPC.");
    ++revision;
  } else if (operation.Overdue(now)) {
    Fail(saving ? L::T("Настройки отправлены, но их сохранение ещё не подтверждено. Откройте настройки у NPC повторно.")
                : L::T("Сервер пока не подтвердил изменение инвентаря. Обновите список у NPC."));
  }
}

// Leaves tradeStale and `expected` as they are: after a time-out the server may still have carried
// out the request, so a new list has to show the result.
void ManorStore::Fail(std::string text) {
  if (!Pending()) return;
  operation.End();
  notice = std::move(text);
  ++revision;
}

// An outstanding operation goes on, and Observe can still confirm it. The next published list
// opens the store again.
void ManorStore::Close() {
  isOpen = false;
  ++revision;
}

void ManorStore::Reset() {
  // The revision continues instead of returning to 0, so that a reader comparing it with an
  // earlier value notices the reset.
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

}  // namespace orvessa
