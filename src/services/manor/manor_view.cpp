/*
 * Draws the manor window, whose content depends on the store's view: reference lists, a trade in
 * seeds or crops, or the settings table of the next period. Build picks the layout; the left side
 * lists rows and the right side edits, trades or saves. Presses write to shared members such as
 * selected, confirming, quantity, amount and price, which the next build reads. Trades and saving
 * both take two steps: a preview button asks, and BuildAnswer then offers to confirm or cancel. A
 * stale store blocks both until the list is opened again.
 */
#include "protocol/localization.h"
#include "services/manor/manor_window.h"
#include "state/inventory/inventory_skills_store.h"
#include "ui/toolkit/back_key.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {

using Parent = ToolkitUI::Parent;

namespace {

// Leaves the first half of the row empty and lets the caller put the asking button in the second.
// BuildAnswer later places its confirm button in the first half and cancel in the second, so a
// double press cancels.
Ref<Element> AskingHalf(Parent stage) {
  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions");
  ToolkitUI::Box(actions, "half");
  return actions;
}

}  // namespace

WindowFrame ManorWindow::Frame() const {
  return {.title = store.View() == ManorView::BuySeeds    ? L::T("Покупка семян")
                   : store.View() == ManorView::SellCrops ? L::T("Сдача урожая")
                                                          : L::T("Манор"),
          .sheet = "MobileInterface/Manor",
          .name = "npc-manor-service"};
}

std::string ManorWindow::Heading() const {
  if (store.ShowsSettings())
    return Concat(store.ShowsCropSettings() ? L::T("Закупка урожая") : L::T("Продажа семян"),
                  L::T(" · следующий период · владение № "), store.ManorId());
  // Ids below 1 do not name a holding, so the heading falls back to the general reference.
  return store.ManorId() < 1 ? L::T("Справочник манора") : Concat(L::T("Владение № "), store.ManorId());
}

void ManorWindow::Build(const ToolkitWindow& window) {
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns");
  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-available manor-side");
  ToolkitUI::Text(side, Heading(), "commerce-heading manor-heading");
  if (store.ShowsSettings()) {
    BuildSettings(side);
    const Ref<Element> stage = ToolkitUI::Box(columns, "commerce-offers");
    // A settings row being edited takes the stage; with none, the same place offers to save the
    // whole table.
    if (const ManorSetting* setting = EditedRow()) return BuildEditor(stage, *setting);
    return BuildSaving(stage);
  }
  const auto explain = [](Parent parent) {
    ToolkitUI::Text(parent,
                    L::T("Данные получены от управляющего манором. Для другого периода или услуги выберите ссылку в "
                         "диалоге NPC."),
                    "dim manor-text");
  };
  // Without trading there is no stage, so the explanation goes above the rows; with it, the
  // explanation fills the stage until a row is chosen.
  if (!store.Trades()) explain(side);
  BuildRows(side);
  if (!store.Trades()) return;
  const Ref<Element> stage = ToolkitUI::Box(columns, "commerce-offers");
  // Checked before the chosen row, so a selection that survived a deal cannot bring the trade form
  // back over old amounts.
  if (store.TradeStale()) {
    slot.toolkit.Notice(stage, L::T("Список требует обновления"),
                        L::T("После сделки откройте покупку или сдачу повторно у управляющего. Это защищает от "
                             "повторного действия по старому остатку."),
                        ToolkitNoticeKind::Info);
  } else if (const ManorRow* row = ChosenRow()) {
    BuildTrade(stage, *row);
  } else {
    explain(stage);
  }
}

std::string ManorWindow::PriceText(const ManorRow& row) const {
  // Only the seed views price in ostra. For crops the figure is an estimate, because the payment
  // is a reward item.
  const bool seeds = store.View() == ManorView::BuySeeds || store.View() == ManorView::Seeds;
  return Concat(L::T("Цена за единицу: "), ServiceAmount(row.price), seeds ? L::T(" остры") : L::T(" · оценка урожая"));
}

std::string ManorWindow::RowDetail(const ManorRow& row) const {
  std::string detail = row.level >= 1 ? Concat(L::T("Уровень "), row.level, " · ") : "";
  // The defaults view has no stock to report, so it returns early with both reference prices and
  // both reward types.
  if (store.View() == ManorView::Defaults)
    return Concat(detail, L::T("Справочная цена семян: "), ServiceAmount(row.seedReferencePrice), L::T(" · урожая: "),
                  ServiceAmount(row.price), " · ", L::T("Награды: "), ManorReward(row, 1), " / ", ManorReward(row, 2));
  detail += L::T("Остаток: ") + ServiceAmount(row.amount);
  // The starting amount is given only in the read-only lists; a trade row shows just what is left.
  if (!store.Trades()) detail += L::T(" · исходно: ") + ServiceAmount(row.startAmount);
  if (store.View() == ManorView::Crops || store.View() == ManorView::SellCrops)
    detail += Concat(" · ", L::T("Награда: "), ManorReward(row, row.reward));
  return detail;
}

void ManorWindow::BuildRows(Parent side) {
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll");
  list->SetName("manor-rows");
  const std::vector<ManorRow>& rows = store.Rows();
  // An unapproved period gets its own message, since its list would otherwise merely look empty.
  if (store.NextPeriodUnavailable()) {
    ToolkitUI::EmptyState(list, L::T("Следующий период не утверждён"), "book");
  } else if (rows.empty()) {
    ToolkitUI::EmptyState(list, L::T("Список пуст"), "book");
  }
  // Only the current page is built: first is included and last is not.
  const auto [first, last] = paging.Rows(int(rows.size()));
  for (int i = first; i < last; ++i) {
    const ManorRow& row = rows[i];
    // Stays empty outside trading, so rows of the reference lists do nothing when tapped.
    ToolkitUI::Press choose;
    if (store.Trades()) {
      // Choosing a row starts afresh: the quantity returns to 1 and a pending question is dropped,
      // so a confirmation given for one row cannot apply to another.
      choose = [this, id = IdOf(row)] {
        selected = id;
        quantity = "1";
        confirming = false;
        notice.clear();
      };
    }
    // A row can be traded only with stock left and a positive price; selling also needs a holding
    // to sell to. A crop with amount 50 and price 0 is therefore closed.
    const bool open = row.amount >= 1 && row.price > 0 && (store.View() != ManorView::SellCrops || row.manorId > 0);
    const Ref<Element> line = slot.items.Row(list, {.name = Concat("manor-row-", IdOf(row)),
                                                    .itemId = row.itemId,
                                                    .detail = RowDetail(row),
                                                    .figure = store.View() == ManorView::Defaults ? "" : PriceText(row),
                                                    .chosen = IdOf(row) == selected,
                                                    .tap = std::move(choose)});
    line->AddClass(Concat("item-", row.itemId));
    // Reference rows stay enabled so that they do not look greyed out; trade rows also wait for a
    // running request and close once the list is stale.
    line->SetEnabled(!store.Trades() || (open && !store.Pending() && !store.TradeStale()));
  }
  Pager(slot.toolkit, side, paging, int(rows.size()), {}, !store.Pending());
}

void ManorWindow::BuildTrade(Parent stage, const ManorRow& row) {
  // Any other view is treated as selling crops, so this may be called only for a trading view, as
  // Build does.
  const bool buying = store.View() == ManorView::BuySeeds;
  const Ref<Element> scroll = ToolkitUI::Scroll(stage, "commerce-scroll");
  const Ref<Element> head = ToolkitUI::Box(scroll, "row manor-head");
  slot.items.Icon(head, row.itemId);
  const Ref<Element> text = ToolkitUI::Box(head, "commerce-item-text");
  ToolkitUI::Text(text, slot.items.labels.Item(row.itemId), "commerce-item-name");
  ToolkitUI::Text(text,
                  Concat(L::T("Доступно: "), ServiceAmount(row.amount), L::T(" · в сумке: "),
                         ServiceAmount(ManorInventoryCount(row))),
                  "commerce-item-count");
  ToolkitUI::Text(scroll, PriceText(row), "manor-text");
  if (!buying) {
    ToolkitUI::Text(scroll, L::T("Награда: ") + ManorReward(row, row.reward), "manor-text");
    ToolkitUI::Text(scroll,
                    L::T("Количество награды рассчитывает сервер по цене материала. При сдаче в другое владение сервер "
                         "удерживает комиссию. Урожай не обменивается на указанную сумму остры."),
                    "dim manor-text");
  }
  // The question and the check of its button both use confirmedCount and not the typed quantity,
  // so what the player reads is what gets validated. The quantity field is not shown meanwhile.
  if (confirming) {
    const std::string what = Concat(ServiceAmount(confirmedCount), " × ", slot.items.labels.Item(row.itemId));
    ToolkitUI::Text(
        scroll,
        buying ? Concat(L::T("Купить "), what, L::T(" за "), ServiceAmount(row.price * confirmedCount), L::T(" остры?"))
               : Concat(L::T("Сдать "), what, L::T(" на указанных сервером условиях?")),
        "manor-question");
    // Checked again on every build: if the row changes while the question is open, the button is
    // disabled but cancel remains.
    BuildAnswer(stage, L::T("Подтвердить"), [this] { return ConfirmManorTrade(); },
                {.name = "manor-confirm", .enabled = ManorTradeValid(&row, confirmedCount)});
  } else {
    const Ref<Element> line = ToolkitUI::Box(scroll, "row manor-quantity");
    ToolkitUI::Text(line, L::T("Количество"), "grow commerce-summary-label");
    // A sale is limited by both sides: with a remaining demand of 500 and 120 crops owned, the
    // most is 120. A purchase is limited here by the stock alone.
    const std::int64_t most = buying ? row.amount : std::min(row.amount, row.owned);
    // Keeps the raw text, so an unfinished entry survives a rebuild.
    Stepper(line, "manor-quantity", quantity, {1, most}, [this](const std::string& typed) { quantity = typed; });
    slot.toolkit.Button(
        AskingHalf(stage), buying ? L::T("Купить") : L::T("Сдать урожай"), [this] { PreviewManorTrade(); },
        {.name = "manor-trade", .kind = ButtonKind::Primary, .classes = "half", .enabled = !store.Pending()});
  }
}

// Places the answer beside the button that asked for it, and not in its place: a repeated press there takes the
// question back. It cannot be above or below, because a phone's keyboard closes meanwhile.
void ManorWindow::BuildAnswer(Parent stage, std::string text, AsyncAction answer, ButtonOptions options) {
  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions");
  // Kind and classes are overwritten here so that the answers look alike; a caller's options
  // matter for the name and the enabled state.
  options.kind = ButtonKind::Confirm;
  options.classes = "half";
  slot.toolkit.Request(actions, text, std::move(answer), options);
  // The back key presses cancel as well, so it withdraws the question first. Cancelling clears
  // only the flag and leaves the typed values and drafts alone.
  PressOnBack(slot.toolkit.Button(
      actions, L::T("Отмена"), [this] { confirming = false; },
      {.name = "manor-cancel", .kind = ButtonKind::Weighty, .classes = "half", .enabled = !store.Pending()}));
}

void ManorWindow::BuildSettings(Parent side) {
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll");
  list->SetName("manor-settings");
  const auto [first, last] = paging.Rows(int(store.Settings().size()));
  for (int i = first; i < last; ++i) {
    const ManorSetting& setting = store.Settings()[i];
    // Fetched for every row, since the reward line below needs a value even for a row without a
    // stored draft.
    const ManorSettingValue draft = ManorDraft(setting);
    const auto pair = [](std::int64_t count, std::int64_t cost) {
      return Concat(ServiceAmount(count), " × ", ServiceAmount(cost));
    };
    const Ref<Element> row = slot.items.Row(
        list, {.name = Concat("manor-setting-", setting.item.itemId),
               .itemId = setting.item.itemId,
               .detail = Concat(L::T("Сейчас: "), pair(setting.currentAmount, setting.currentPrice),
                                L::T(" · следующий период: "), pair(setting.nextAmount, setting.nextPrice)),
               .chosen = selected == setting.item.itemId,
               .tap = [this, id = setting.item.itemId] {
                 // selected has to be set first, because EditedRow depends on it. The row is then
                 // looked up afresh, as the tap may run after the settings were replaced.
                 selected = id;
                 if (const ManorSetting* edited = EditedRow()) SelectManorSetting(*edited);
               }});
    // Rows are locked while the save question is open, so the table cannot change between the
    // question and its answer.
    row->SetEnabled(!store.Pending() && !store.TradeStale() && !confirming);
    const Ref<Element> text = row->Find(".commerce-item-text");
    // Only rows with a stored draft get this line, which makes the changed ones stand out from
    // those that will be saved as they were.
    if (drafts.contains(setting.item.itemId))
      ToolkitUI::Text(text, L::T("Черновик: ") + pair(draft.amount, draft.price), "commerce-item-count gain");
    // Seeds have no reward. For crops, a type of 0 or less means that none has been set.
    if (store.ShowsCropSettings())
      ToolkitUI::Text(text,
                      L::T("Награда следующего периода: ") +
                          (draft.reward > 0 ? ManorReward(setting.item, draft.reward) : L::T("не задана")),
                      "commerce-item-count");
  }
  Pager(slot.toolkit, side, paging, int(store.Settings().size()), {}, !store.Pending());
}

void ManorWindow::BuildEditor(Parent stage, const ManorSetting& setting) {
  const bool free = !store.Pending();
  const Ref<Element> scroll = ToolkitUI::Scroll(stage, "commerce-scroll");
  const Ref<Element> head = ToolkitUI::Box(scroll, "row manor-head");
  slot.items.Icon(head, setting.item.itemId);
  const Ref<Element> text = ToolkitUI::Box(head, "commerce-item-text");
  ToolkitUI::Text(text, slot.items.labels.Item(setting.item.itemId), "commerce-item-name");
  ToolkitUI::Text(text,
                  Concat(L::T("Лимит: "), ServiceAmount(setting.limit), L::T(" · цена: "),
                         ServiceAmount(setting.minimumPrice), "–", ServiceAmount(setting.maximumPrice)),
                  "commerce-item-count");
  // Limits the length and not the value: ten digits reach 9999999999, so the limit and the price
  // range shown above still have to be checked when the draft is staged.
  constexpr int Digits = 10;
  // The fields write into members as text, which lets half-typed input outlive a rebuild. The
  // draft is not touched until the staging button is pressed.
  ToolkitUI::NumericField(scroll, L::T("Количество на следующий период"), amount,
                          [this](const std::string& typed) { amount = typed; },
                          {.name = "manor-amount", .enabled = free, .maxLength = Digits});
  ToolkitUI::NumericField(scroll, L::T("Цена за единицу"), price, [this](const std::string& typed) { price = typed; },
                          {.name = "manor-price", .enabled = free, .maxLength = Digits});
  if (store.ShowsCropSettings()) {
    ToolkitUI::Text(scroll, L::T("Награда следующего периода: "), "section");
    const Ref<Element> rewards = ToolkitUI::Box(scroll, "row wrap manor-rewards");
    // The reward is one of exactly two types. A press only stores the type in reward, as the
    // fields above do with their text.
    for (const int type : {1, 2}) {
      slot.toolkit.Button(
          rewards, Concat(type, " · ", ManorReward(setting.item, type)), [this, type] { reward = type; },
          {.name = Concat("manor-reward-", type), .classes = reward == type ? "selected" : "", .enabled = free});
    }
  }
  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions");
  // Going back clears the selection and so returns to the saving pane. Unlike staging, it stays
  // available when the table is stale.
  slot.toolkit.Button(actions, L::T("Назад"), [this] { selected = 0; }, {.name = "manor-back", .enabled = free});
  slot.toolkit.Button(actions, L::T("В черновик"), [this] { StageManorSetting(); },
                      {.name = "manor-stage", .kind = ButtonKind::Primary, .enabled = free && !store.TradeStale()});
}

void ManorWindow::BuildSaving(Parent stage) {
  const bool free = !store.Pending() && !store.TradeStale();
  const Ref<Element> scroll = ToolkitUI::Scroll(stage, "commerce-scroll");
  // A stale table comes before an open question, so an old confirmation can no longer be answered.
  if (store.TradeStale()) {
    slot.toolkit.Notice(scroll, L::T("Нужна проверка настроек"),
                        L::T("Откройте это окно у NPC повторно, чтобы получить сохранённую таблицу."),
                        ToolkitNoticeKind::Info);
  } else if (confirming) {
    // Gives the size of the whole table beside the number of drafts, because saving replaces every
    // row: with 12 rows and 3 drafts it reads 12 and 3.
    ToolkitUI::Text(scroll,
                    Concat(L::T("Заменить таблицу следующего периода целиком? Строк: "), store.Settings().size(),
                           L::T(", изменено: "), drafts.size(), '.'),
                    "manor-question");
    BuildAnswer(stage, L::T("Сохранить всю таблицу"), [this] { return ConfirmManorSettings(); },
                {.name = "manor-save", .enabled = free});
  } else {
    ToolkitUI::Text(scroll,
                    L::T("Сохранение заменяет всю таблицу следующего периода. Неизменённые строки сохраняются вместе с "
                         "черновиком. Права клана и доступность периода проверяет управляющий."),
                    "dim manor-text");
  }
  // Hidden only while the question's own buttons are shown. On a stale table it stays visible but
  // disabled, because free is then false; otherwise at least one draft is needed.
  if (!confirming || store.TradeStale())
    slot.toolkit.Button(
        AskingHalf(stage), L::T("Проверить и сохранить"), [this] { PreviewManorSettings(); },
        {.name = "manor-check", .kind = ButtonKind::Primary, .classes = "half", .enabled = free && !drafts.empty()});
}

}  // namespace orvessa
