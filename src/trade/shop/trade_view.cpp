/*
 * Builds the two screens of a trade between players: first the list of players to invite, then the
 * own bag beside both offers. The elements are made anew from the store and the panel on each
 * build, so what must survive a rebuild (page, scroll positions, picked item, typed amounts) lives
 * in the view. A tap on a single item offers it at once, while a tap on a stack sets `picked`, and
 * the next build then opens the amount picker. FollowStore has to run after the store changes, so
 * that picks and typed amounts of locked or vanished items go away.
 */
#include "trade/shop/trade_view.h"

#include <algorithm>

#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "trade/shop/commerce_panel.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "windows/shared/amounts.h"
#include "windows/shared/count_badge.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr float PickerMargin = 4, PickerGap = 6;
constexpr int QuantityDigits = 19;

}  // namespace

// Forgets everything kept between builds, unlike Leave, which only closes the picker and keeps the
// typed amounts and the scroll positions.
void TradeView::Reset() {
  paging.page = 0;
  picked = 0;
  amounts.clear();
  for (CellGrid* grid : {&bag, &ownOffer, &otherOffer}) grid->ResetScroll();
}

void TradeView::FollowStore() {
  // A typed amount is kept only while its item can still be offered: it goes once the item is
  // locked or is no longer in the available list.
  std::erase_if(amounts, [this](const auto& typed) {
    return panel.TradeItemLocked(typed.first) || !panel.store.FindAvailable(typed.first);
  });
  // The picker also closes while the store is pending. A picked item that merely left the list
  // needs no reset here, as BuildTrade finds no item for it and builds no picker.
  if (panel.store.Pending() || panel.TradeItemLocked(picked)) picked = 0;
}

// ---- Players to invite

void TradeView::BuildPlayers(Parent body) {
  // Any result other than NoTrade and TradeCompleted is shown as a cancelled trade.
  const auto result = panel.store.LastTradeResult();
  if (result != CommerceStore::NoTrade) {
    ToolkitUI::Text(
        body,
        result == CommerceStore::TradeCompleted ? L::T("Сервер подтвердил завершение обмена") : L::T("Обмен отменён"),
        "commerce-info");
  }
  const Ref<Element> heading = ToolkitUI::Box(body, "row commerce-pane-heading");
  ToolkitUI::Text(heading, L::T("Игроки рядом"), "grow commerce-heading");
  slot.toolkit.Button(heading, L::T("Обновить"), [] {}, {.name = "commerce-refresh"});
  const Ref<Element> list = ToolkitUI::Scroll(body, "commerce-scroll");
  // Read afresh on each build. Only the rows of the current page get elements, but `i` counts
  // through the whole list.
  const std::vector<std::int32_t> players = panel.PlayersNearby();
  const auto [first, end] = paging.Rows(int(players.size()));
  if (players.empty()) ToolkitUI::EmptyState(list, L::T("Рядом нет игроков для обмена"), "trade");
  for (int i = first; i < end; ++i) {
    // Copied into the action below, since `players` is gone by the time the button is pressed.
    const std::int32_t id = players[i];
    const Ref<Element> row = ToolkitUI::Box(list, "row commerce-player-row");
    ToolkitUI::Text(row, panel.NameOf(id), "grow");
    slot.toolkit.Request(row, L::T("Обмен"), [this, id] { return panel.Invite(id); },
                         {.name = Concat("commerce-invite-", id),
                          .kind = ButtonKind::Weighty,
                          .classes = "commerce-invite",
                          .enabled = !panel.Awaiting()});
  }
  Pager(slot.toolkit, body, paging, int(players.size()), {L::N("‹"), L::N("›")});
}

// ---- The trade

void TradeView::BuildTrade(Parent body) {
  const CommerceStore& store = panel.store;
  const Ref<Element> columns = ToolkitUI::Box(body, "commerce-trade-columns commerce-trade-layout");
  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-available");
  ToolkitUI::Text(ToolkitUI::Box(side, "row commerce-pane-heading"), L::T("Ваш инвентарь"), "commerce-heading");
  // A copy, because items from the own offer are appended to it and the store's list must stay as
  // it is.
  std::vector<InventoryItem> items = *store.Available();
  for (const auto& [id, item] : *store.OwnOffer()) {
    if (!store.FindAvailable(id)) items.push_back(*item);  // a stack that was offered completely stays visible
  }
  AddGrid(side, "inventory", bag, std::move(items));

  const Ref<Element> offers = ToolkitUI::Box(columns, "commerce-offers");
  const Ref<Element> lists = ToolkitUI::Box(offers, "commerce-offer-lists");
  BuildOffer(lists, /*own=*/true);
  BuildOffer(lists, /*own=*/false);
  if (!panel.notice.empty()) ToolkitUI::Text(offers, panel.notice, "commerce-short commerce-trade-error");
  const Ref<Element> actions = ToolkitUI::Box(offers, "row commerce-actions commerce-trade-actions");
  slot.toolkit.Button(actions, L::T("Отмена"), [this] { panel.Dismiss(); },
                      {.name = "commerce-cancel", .kind = ButtonKind::Weighty, .classes = "commerce-cancel"});
  // The pick is cleared before the request, so that a rebuild during the confirmation does not
  // show the picker again.
  const auto confirm = [this] {
    picked = 0;
    return panel.Confirm();
  };
  // The own confirmation takes precedence over waiting in the label. Either of them disables the
  // button, as does a trade that is not ready.
  slot.toolkit.Request(actions,
                       store.OwnConfirmed() ? L::T("Вы подтвердили")
                       : panel.Awaiting()   ? L::T("Ожидаем…")
                                            : L::T("Подтвердить"),
                       confirm,
                       {.name = "commerce-confirm",
                        .kind = ButtonKind::Confirm,
                        .enabled = !panel.Awaiting() && !store.OwnConfirmed() && panel.TradeReady()});

  // Added to the body after the columns, so the picker lies above them. Every condition is checked
  // again on each build: `picked` may name an item that has since left the list, been locked or
  // shrunk to a single piece.
  const InventoryItem* item = store.FindAvailable(picked);
  if (item && item->count > 1 && panel.CanEdit() && !panel.TradeItemLocked(picked)) BuildPicker(body, *item);
}

// Builds one side of the trade. `own` selects the offer, the confirmation, the texts and the grid
// together, so the two panes cannot mix their data.
void TradeView::BuildOffer(Parent parent, bool own) {
  const CommerceStore& store = panel.store;
  const ItemMap& offered = own ? *store.OwnOffer() : *store.OtherOffer();
  const bool confirmed = own ? store.OwnConfirmed() : store.OtherConfirmed();
  const Ref<Element> pane = ToolkitUI::Box(parent, "commerce-offer-pane");
  pane->ToggleClass("commerce-other-offer", !own);
  const Ref<Element> heading = ToolkitUI::Box(pane, "row commerce-grid-heading");
  const std::string title = own ? L::T("Вы отдаёте") : panel.PartnerName() + L::T(" отдаёт");
  ToolkitUI::Text(heading, title, "commerce-heading")->tooltip = title;
  // Counts the entries and not the pieces: an offer of one stack with 500 pieces shows 1.
  ToolkitUI::Text(heading, Concat(offered.size()), "commerce-selection-count");
  const Ref<Label> state = ToolkitUI::Text(pane,
                                           own ? confirmed ? L::T("Подтверждено вами") : L::T("Вы ещё не подтвердили")
                                           : confirmed ? L::T("Игрок подтвердил")
                                                       : L::T("Игрок ещё не подтвердил"),
                                           "commerce-offer-status");
  state->AddClass(confirmed ? "gain" : "dim");
  // The map refers to its items, so they are copied into a list that the grid's callback can own.
  std::vector<InventoryItem> items;
  for (const auto& [id, item] : offered) items.push_back(*item);
  AddGrid(pane, own ? "own" : "other", own ? ownOffer : otherOffer, std::move(items));
}

// The grid is a member passed in by the caller, so its scroll position outlasts the elements built
// here. `role` is held as a view by the callback and must therefore refer to lasting text, as the
// literals of the callers do.
void TradeView::AddGrid(Parent parent, std::string_view role, CellGrid& grid, std::vector<InventoryItem> items) {
  if (items.empty()) {
    ToolkitUI::EmptyState(parent, L::T("Пока нет предметов"), "bag");
    return;
  }
  // Taken before the call below, where `items` is moved into the callback. Reading the size among
  // the same arguments could find the list already empty, as their order of evaluation is not
  // fixed.
  const int count = int(items.size());
  grid.Build(parent, Concat("trade-", role, "-list"), count,
             [this, role, items = std::move(items)](Parent line, int index) { AddCell(line, role, items[index]); });
}

void TradeView::AddCell(Parent line, std::string_view role, const InventoryItem& item) {
  const Ref<ui::Button> cell = slot.items.Cell(line, item, TradeCountBadge(item.count));
  // PlacePicker looks up the cell by this name, for example "trade-inventory-42" for the object
  // 42, so both places must change together.
  cell->SetName(Concat("trade-", role, '-', item.objectId));
  cell->AddClass("inventory-grid-cell");
  // Cells of the two offers are for display only. Selection, lock mark, tooltip and tap belong to
  // the bag.
  if (role != "inventory") return;
  const bool locked = panel.TradeItemLocked(item.objectId);
  cell->ToggleClass("selected", !locked && item.objectId == picked);
  cell->ToggleClass("commerce-trade-locked", locked);
  cell->SetEnabled(panel.CanEdit() && !locked && item.count > 0);
  cell->tooltip = Concat(slot.items.labels.Item(item.itemId), " · × ", ServiceAmount(item.count),
                         locked ? L::T(" · Уже добавлен. Изменить можно в новом обмене.") : "");
  if (locked) ToolkitUI::Ignored(ToolkitUI::Text(cell, "✓", "badge commerce-goods-picked"));
  // The item is captured as a copy, so the tap works with the count from the time of the build.
  // The invalidation afterwards lets the next build show the picker or the changed selection.
  cell->On<Click>([this, item] {
    GameAudioSettings::Click();
    Picked(item);
    slot.toolkit.invalidate();
  });
}

void TradeView::Picked(const InventoryItem& item) {
  // Checked again although the cell was enabled by the same rule, because the trade may have
  // changed between the build and the tap.
  if (!panel.CanEdit() || panel.TradeItemLocked(item.objectId)) return;
  panel.notice.clear();
  slot.toolkit.HideTooltip();
  // One piece needs no question: count 1 clears the pick and offers 1 at once. With count 250 the
  // object is picked, and the picker asks for the amount.
  picked = item.count == 1 ? 0 : item.objectId;
  if (item.count == 1) slot.toolkit.Run([this, id = item.objectId] { return panel.Offer(id, 1); }, true).Detach();
}

// ---- Picker for the amount of a stack

void TradeView::DismissPicker() {
  // The typed text stays in `amounts`, so reopening the picker for the same item shows it again.
  picked = 0;
  slot.toolkit.invalidate();
}

void TradeView::BuildPicker(Parent body, const InventoryItem& item) {
  // The upper limit comes from the cart's rule and not directly from the count. The error text,
  // the button for everything and the check all use this one range.
  const AmountRange range{1, CommerceCart::Maximum(item)};
  const Ref<Element> overlay = ToolkitUI::Box(body, "commerce-trade-picker-overlay");
  overlay->SetName("commerce-trade-picker");
  CloseBeforeWindow(slot.toolkit, overlay, [this] { picked = 0; });
  overlay->Add<Shade>([this] { DismissPicker(); });
  const Ref<Element> picker = ToolkitUI::Box(overlay, "commerce-trade-picker");
  ToolkitDecoration::Surface(picker, "ornate");
  const Ref<Element> title = ToolkitUI::Box(picker, "row commerce-pick-title");
  ToolkitUI::RichText(title, slot.items.labels.ItemTitle(item.itemId, item.enchant), "grow commerce-pick-name");
  slot.toolkit.Button(title, "", [this] { picked = 0; },
                      {.name = "commerce-clear-pick",
                       .classes = "commerce-remove",
                       .glyph = "close",
                       .hint = L::T("Закрыть выбор количества")});
  ToolkitUI::Text(picker, L::T("Сколько передать · доступно ") + ServiceAmount(item.count), "dim commerce-pick-stock");

  const Ref<Element> controls = ToolkitUI::Box(picker, "row commerce-pick-controls");
  // A rebuild creates a new field, so its text is restored from the last typed one. An item
  // without one starts at "1".
  const auto saved = amounts.find(item.objectId);
  const std::string typed = saved == amounts.end() ? "1" : saved->second;
  const Ref<Label> error = ToolkitUI::Text(picker, L::T("Введите число от 1 до ") + ServiceAmount(range.high),
                                           "commerce-short commerce-trade-error");
  // The field needs its change handler before the button and the handler's final code exist, so
  // the handler calls through this shared holder. It must be filled before the field can change,
  // since calling an empty std::function throws.
  const auto validate = std::make_shared<std::function<void()>>();
  const Ref<TextField> field =
      ToolkitUI::NumericField(controls, "", typed, [validate](const std::string&) { (*validate)(); },
                              {.name = Concat("commerce-amount-", item.objectId),
                               .classes = "commerce-amount commerce-pick-amount",
                               .maxLength = QuantityDigits});
  field->tooltip = L::T("Количество для обмена");
  ToolkitUI::HudButton(controls, L::T("Все"),
                       [field, validate, most = range.high] {
                         // Set without a change event, so the check is called by hand to store the
                         // text and update the button.
                         field->SetSilently(Concat(most));
                         (*validate)();
                       },
                       {.name = "commerce-pick-all"});
  // Parses the text when the button is pressed. Text outside the range becomes 0, but the button
  // is disabled for such text.
  const auto give = [this, field, range, id = item.objectId] {
    return panel.Offer(id, range.Parse(field->Value()).value_or(0));
  };
  const Ref<ui::Button> add = slot.toolkit.Request(controls, L::T("Передать"), give,
                                                   {.name = "commerce-trade-add", .kind = ButtonKind::Primary});
  *validate = [this, field, add, error, range, id = item.objectId] {
    // Stored even when invalid, so that a rebuild in the middle of typing does not replace what
    // the player wrote.
    amounts[id] = field->Value();
    const bool valid = range.Parse(field->Value()).has_value();
    field->ToggleClass("commerce-invalid", !valid);
    add->SetEnabled(valid && panel.CanEdit());
    error->Show(!valid);
  };
  (*validate)();
  // Holds its own reference to the body, because it runs after this method has returned.
  const auto place = [this, body = Ref<Element>(body), picker, id = item.objectId] { PlacePicker(body, picker, id); };
  // The picker's size is known only after layout, so it is placed on each change of its geometry
  // and once more on the next turn.
  picker->On<GeometryChanged>(place);
  picker->Next(place);
}

// Places the picker below its cell if there is room, else above it.
void TradeView::PlacePicker(const Ref<Element>& body, const Ref<Element>& picker, std::int32_t objectId) const {
  // Without a cell the rectangle stays empty, and the picker is left where it is.
  const Ref<Element> cell = body->Find(Concat("#trade-inventory-", objectId));
  const Rect own = picker->LayoutRect(), room = body->PanelRect();
  const Rect at = cell ? cell->PanelRect() : Rect{};
  // Written as a negated comparison so that a size that is not a number, as before layout, also
  // ends here.
  if (!(own.width > 0) || !(at.width > 0)) return;
  // Converts from panel to body coordinates. With a body at y 50 and 400 high, a cell from 300 to
  // 374 gives 374 - 50 + 6 = 330. A picker 100 high would end at 430, beyond 396, so it goes above
  // the cell at 300 - 50 - 100 - 6 = 144.
  float top = at.MaxY() - room.y + PickerGap;
  if (top + own.height > room.height - PickerMargin) top = at.y - room.y - own.height - PickerGap;
  // `free` is the room left beside the picker. If the picker is wider than the body, say 310 in
  // 300, `free` is -10, and the inner maximum keeps the upper bound at 4, so the left edge stays
  // visible.
  const auto inside = [](float value, float free) {
    return Clamp(value, PickerMargin, std::max(PickerMargin, free - PickerMargin));
  };
  picker->Set(style::Left, inside(at.x - room.x, room.width - own.width));
  picker->Set(style::Top, inside(top, room.height - own.height));
}

}  // namespace orvessa
