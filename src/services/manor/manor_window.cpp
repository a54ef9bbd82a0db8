/*
 * Runs the steward's window of a manor, where seeds and crops are traded and the owner edits the
 * next period's table. Accepted packets land in the store and mostly start a fresh view. A trade
 * takes two steps: the preview checks the typed quantity and freezes it in confirmedCount, and the
 * confirmation checks again and sends. The table takes four: selecting a row fills the fields,
 * staging puts them into drafts, the preview validates the whole table, and the confirmation sends
 * it. Both paths share selected, confirming and notice, so a step on one path resets what the
 * other left there.
 */
#include "services/manor/manor_window.h"

#include <algorithm>
#include <limits>

#include "protocol/localization.h"
#include "services/manor/manor_senders.h"
#include "state/messages/message_ids.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

// Upper bound for a typed trade quantity, and for the price of a table row whose amount is zero.
constexpr std::int64_t MostAtOnce = std::numeric_limits<std::int32_t>::max();
// 879: too many. 1491: the manor is closed now.
constexpr int TradeRefusals[] = {MessageId::NoRoom, MessageId::NotEnoughMoney, MessageId::TooHeavy, 879, 1491};

}  // namespace

void ManorWindow::BeginView() {
  paging.page = 0;
  selected = 0;
  quantity = "1";
  notice.clear();
  confirming = false;
  drafts.clear();
}

// Returns false for a packet the store does not take. The two kinds named below update the store
// only, so the selection and drafts survive them; every other accepted packet discards both and
// shows the window.
bool ManorWindow::Apply(const WorldPacket& packet) {
  if (!store.Apply(packet.bytes)) return false;
  const int key = PacketKey(packet.bytes);
  if (key == ManorOpcode::Manors || key == ManorOpcode::CropDestinations) return true;
  BeginView();
  slot.Show(GameWindowKind::Manor);
  return true;
}

void ManorWindow::ServerMessage(const SystemMessage& message) {
  if (std::ranges::count(TradeRefusals, message.id) > 0)
    store.Fail(L::T("Сервер отклонил сделку. Проверьте ресурсы, свободное место и доступность манора."));
}

void ManorWindow::Rejected() { store.Fail(L::T("Сервер отклонил сделку. Обновите список у управляющего манором.")); }

// The store gets null while a bag snapshot is pending, so it does not judge by contents that are
// about to be replaced.
void ManorWindow::Observe() { store.Observe(Bag().SnapshotPending() ? nullptr : Bag().Items().get(), Now()); }

void ManorWindow::Close() {
  store.Close();
  selected = 0;
  confirming = false;
  drafts.clear();
}

void ManorWindow::Reset() {
  store.Reset();
  BeginView();
}

// The typed quantity, amount and price are left out, so typing alone does not change the key.
// Staging an item a second time keeps the number of drafts, but it also clears selected, which
// changes the key.
void ManorWindow::Key(ViewKey& key) const {
  key.Add(store.Revision(), Bag().ContentRevision(), paging.page, selected, confirming, notice, reward, drafts.size());
}

// The result points into the store's rows, so it must not be kept across a change of them. It is
// null if nothing is selected or the row has gone.
const ManorRow* ManorWindow::ChosenRow() const {
  const auto found = std::ranges::find(store.Rows(), selected, &IdOf);
  return selected == 0 || found == store.Rows().end() ? nullptr : &*found;
}

// Here selected holds an item id, as set by SelectManorSetting, and not the stack id that
// ChosenRow may look for.
const ManorSetting* ManorWindow::EditedRow() const {
  const auto& table = store.Settings();
  const auto found =
      std::ranges::find(table, selected, [](const ManorSetting& setting) { return setting.item.itemId; });
  return selected == 0 || found == table.end() ? nullptr : &*found;
}

// Crops are sold from one particular stack, so only that stack counts, and only while it still
// holds the same item. Elsewhere the count goes by item id.
std::int64_t ManorWindow::ManorInventoryCount(const ManorRow& row) const {
  if (store.View() != ManorView::SellCrops) return ServiceItemCount(Bag(), row.itemId);
  const InventoryItem* stack = Bag().FindItem(row.objectId);
  return stack && stack->itemId == row.itemId ? stack->count : 0;
}

bool ManorWindow::ManorTradeValid(const ManorRow* row, std::int64_t count) const {
  if (!row || store.Pending() || store.TradeStale() || !store.IsOpen() || !ManorRequests::CanTrade(*row, count))
    return false;
  // The smaller of the two known sums decides: with 500 in the store, 300 in the bag and a price
  // of 100, a count of 4 costs 400 and is refused.
  if (store.View() == ManorView::BuySeeds) return std::min(store.Ostra(), Bag().Ostra()) >= count * row->price;
  // The count must fit both the amount the row reports and the stack in the bag. Views other than
  // buying and selling end here with false.
  return store.View() == ManorView::SellCrops && row->manorId > 0 && (row->reward == 1 || row->reward == 2) &&
         std::min(row->owned, ManorInventoryCount(*row)) >= count;
}

std::string ManorWindow::ManorReward(const ManorRow& row, int type) const {
  const std::int32_t item = type == 1 ? row.reward1 : type == 2 ? row.reward2 : 0;
  return item > 0 ? slot.items.labels.Item(item) : L::T("Награда не задана");
}

// ---- Trading

void ManorWindow::PreviewManorTrade() {
  const auto count = AmountRange{1, MostAtOnce}.Parse(quantity);
  confirming = count && ManorTradeValid(ChosenRow(), *count);
  // Kept apart from the text field, so typing after the preview cannot change what is confirmed.
  confirmedCount = count.value_or(0);
  notice = confirming ? "" : L::T("Проверьте количество, остаток, остру и актуальность списка NPC.");
}

Task<> ManorWindow::ConfirmManorTrade() {
  const ManorRow* chosen = ChosenRow();
  const std::int64_t count = confirmedCount;
  // Things may have changed since the preview, so all is checked again. ManorTradeValid refuses a
  // null row, so it has to stand before the calls that dereference it.
  if (!confirming || !Online() || Bag().SnapshotPending() || !ManorTradeValid(chosen, count) ||
      !store.BeginTrade(*chosen, count, ManorInventoryCount(*chosen), Now()))
    co_return;
  confirming = false;
  notice.clear();
  // The row is copied, because the store may replace its rows while the request is under way.
  const auto trade = [this, row = *chosen, count, buying = store.View() == ManorView::BuySeeds] {
    return buying ? senders::BuyManorSeed(Session(), row, count) : senders::SellManorCrop(Session(), row, count);
  };
  auto failure = co_await FailureOf(trade);
  if (failure) store.Fail(std::move(*failure));
}

// ---- The next period's table

ManorSettingValue ManorWindow::ManorDraft(const ManorSetting& setting) const {
  const auto draft = drafts.find(setting.item.itemId);
  if (draft != drafts.end()) return draft->second;
  return {setting.item.itemId, setting.nextAmount, setting.nextPrice, setting.nextReward};
}

std::vector<ManorSettingValue> ManorWindow::ManorAllDrafts() const {
  std::vector<ManorSettingValue> values;
  // One value per row of the store's table, in its order: the draft if there is one, else the
  // values already set for the next period.
  for (const ManorSetting& setting : store.Settings()) values.push_back(ManorDraft(setting));
  return values;
}

void ManorWindow::SelectManorSetting(const ManorSetting& setting) {
  const ManorSettingValue draft = ManorDraft(setting);
  selected = setting.item.itemId;
  amount = Concat(draft.amount);
  price = Concat(draft.price);
  // A reward of 0, as staged for seeds, falls back to 1.
  reward = draft.reward == 2 ? 2 : 1;
  confirming = false;
  notice.clear();
}

void ManorWindow::StageManorSetting() {
  const ManorSetting* setting = EditedRow();
  if (!setting || store.Pending()) return;
  const auto wanted = AmountRange{0, setting->limit}.Parse(amount);
  const bool any = wanted.value_or(0) > 0;
  // The price limits apply only to a row with a positive amount. With limits of 50 and 200, amount
  // 10 at price 40 is refused, while amount 0 at price 0 passes.
  const auto asked =
      AmountRange{any ? setting->minimumPrice : 0, any ? setting->maximumPrice : MostAtOnce}.Parse(price);
  if (!wanted || !asked) {
    notice = L::T("Проверьте количество и цену в пределах, указанных NPC.");
    return;
  }
  // Must come before selected is cleared, since that is the key of the draft.
  drafts[selected] = {selected, *wanted, *asked, store.ShowsCropSettings() ? reward : 0};
  selected = 0;
  confirming = false;
  notice = L::T("Изменение добавлено в черновик. Сохранение отправляет всю таблицу следующего периода.");
}

void ManorWindow::PreviewManorSettings() {
  try {
    // Built only for its checks: the result is dropped, and an ArgumentError means that the table
    // cannot be sent.
    ManorRequests::Settings(store.ManorId(), store.Settings(), ManorAllDrafts(), store.ShowsCropSettings());
    confirming = true;
    notice.clear();
  } catch (const ArgumentError&) {
    notice = L::T("Таблица содержит недопустимую цену, количество или полностью пустой период. Проверьте черновик.");
  }
}

Task<> ManorWindow::ConfirmManorSettings() {
  // The same list goes to BeginSettings and to the sender, so both work on one state of the
  // drafts.
  const std::vector<ManorSettingValue> values = ManorAllDrafts();
  if (!confirming || !Online() || !store.BeginSettings(values, Now())) co_return;
  confirming = false;
  notice.clear();
  auto failure = co_await FailureOf(senders::SaveManorSettings, store.ManorId(), store.Settings(), values,
                                    store.ShowsCropSettings());
  if (failure) store.Fail(std::move(*failure));
}

}  // namespace orvessa
