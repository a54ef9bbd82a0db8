/*
 * Draws the freight window from the store: first the choice of a recipient, then a summary with
 * the sendable items and the submit buttons. A pending request or a list that is not ready
 * replaces the items with a notice, so a load can only be put together from a ready list. Sending
 * takes two steps, and the `confirming` flag switches both the item list and the buttons between
 * choosing and checking. Typed amounts are kept in the window by object id, while the chosen load
 * lives in the store.
 */
#include "protocol/localization.h"
#include "services/freight/freight_window.h"
#include "ui/toolkit/back_key.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {

using Parent = ToolkitUI::Parent;

WindowFrame FreightWindow::Frame() const {
  return {.title = L::T("Отправка груза"), .sheet = "MobileInterface/Freight", .name = "npc-freight-service"};
}

void FreightWindow::Build(const ToolkitWindow& window) {
  const Ref<Element> list = ToolkitUI::Scroll(window.body, "commerce-scroll");
  list->SetName("freight-service-scroll");
  if (store.View() == FreightView::Recipients) return BuildRecipients(list);
  BuildSummary(list);
  // Pending is checked before ListReady, so the item and submit controls disappear while a request
  // is under way, even if a list is present.
  if (store.Pending()) {
    slot.toolkit.Notice(
        list, store.Operation() == FreightOperation::Send ? L::T("Запрос отправлен") : L::T("Получаем список"),
        store.Notice(), ToolkitNoticeKind::Loading);
  } else if (store.ListReady()) {
    BuildItems(list);
    BuildSubmit(list);
  } else {
    slot.toolkit.Notice(list, L::T("Нужен свежий список"),
                        L::T("Обновите список у хранителя склада, прежде чем отправлять предметы."),
                        ToolkitNoticeKind::Info);
  }
}

void FreightWindow::BuildRecipients(Parent list) {
  ToolkitUI::Text(list, L::T("Получатель"), "commerce-heading");
  ToolkitUI::Text(list, L::T("Персонажи вашего аккаунта, переданные хранителем склада."), "dim");
  const Ref<Element> rows = ToolkitUI::Box(list, "freight-rows");
  rows->SetName("freight-recipient-rows");
  const int count = int(store.Recipients().size());
  if (count == 0) ToolkitUI::EmptyState(rows, L::T("Нет получателей"), "party");
  // Only the rows of the current page are built; `last` is exclusive.
  const auto [first, last] = paging.Rows(count);
  for (int i = first; i < last; ++i) {
    const FreightRecipient& recipient = store.Recipients()[i];
    const Ref<Element> row = ToolkitUI::Box(rows, "row commerce-deal-row");
    ToolkitUI::Text(row, recipient.name, "grow");
    // The recipient's id is copied into the callback, which therefore does not depend on the store
    // keeping this list.
    slot.toolkit.Request(row, L::T("Выбрать"), [this, id = recipient.objectId] { return RequestFreightItems(id); },
                         {.name = Concat("freight-recipient-", recipient.objectId), .enabled = !store.Pending()});
  }
  Pager(slot.toolkit, list, paging, count, {}, !store.Pending());
}

void FreightWindow::BuildSummary(Parent list) {
  // Null when the store knows no recipient with this id. The heading then says that none is
  // chosen, and refreshing is disabled.
  const FreightRecipient* recipient = store.FindRecipient(store.RecipientId());
  const Ref<Element> summary = ToolkitUI::Box(list, "freight-rows");
  summary->SetName("freight-summary");
  ToolkitUI::Text(summary, L::T("Получатель: ") + (recipient ? recipient->name : L::T("не выбран")),
                  "commerce-heading");
  ToolkitUI::Text(summary, L::T("Комиссию рассчитывает сервер при отправке; в списке её сумма не передаётся."), "dim");
  if (store.ListReady())
    ToolkitUI::Text(
        summary,
        Concat(L::T("Остра: "), ServiceAmount(store.Ostra()), L::T(" · выбрано позиций: "), store.Selection().size()),
        "dim");
  const Ref<Element> actions = ToolkitUI::Box(list, "row wrap freight-actions");
  actions->SetName("freight-load-actions");
  // Going back to the recipients also clears the list state held by this window, which belongs to
  // the recipient being left.
  const auto others = [this] {
    store.ShowRecipients();
    ClearList();
  };
  slot.toolkit.Button(actions, L::T("Получатели"), others, {.name = "freight-recipients", .enabled = !store.Pending()});
  slot.toolkit.Request(actions, L::T("Обновить список"), [this] { return RequestFreightItems(store.RecipientId()); },
                       {.name = "freight-refresh", .enabled = !store.Pending() && recipient});
}

void FreightWindow::BuildItems(Parent list) {
  std::vector<InventoryItem> items = store.Available();
  if (confirming) {
    // Selected returns 0 for an item outside the load, so the check step keeps only what will be
    // sent. This works on a local copy and leaves the store's list alone.
    std::erase_if(items, [this](const InventoryItem& item) { return store.Selected(item.objectId) == 0; });
    slot.toolkit.Notice(list, L::T("Проверьте груз"),
                        Concat(L::T("Получатель: "), store.FindRecipient(store.RecipientId())->name,
                               L::T(". Комиссия и допустимость груза проверяются сервером.")),
                        ToolkitNoticeKind::Info);
  }
  const Ref<Element> rows = ToolkitUI::Box(list, "freight-rows");
  rows->SetName("freight-item-rows");
  if (items.empty()) ToolkitUI::EmptyState(rows, L::T("Нет доступных предметов"), "bag");
  // Paging is computed after the filtering, so the page count fits the shorter list of the check
  // step.
  const auto [first, last] = paging.Rows(int(items.size()));
  for (int i = first; i < last; ++i) AddFreightItem(rows, items[i]);
  Pager(slot.toolkit, list, paging, int(items.size()));
}

void FreightWindow::AddFreightItem(Parent rows, const InventoryItem& item) {
  const std::int64_t selected = store.Selected(item.objectId);
  const std::string id = Concat(item.objectId);
  const Ref<Element> card = ToolkitUI::Box(rows, "commerce-deal-row");
  card->SetName("freight-item-" + id);
  const Ref<Element> head = ToolkitUI::Box(card, "row");
  slot.items.Icon(head, item);
  const Ref<Element> text = ToolkitUI::Box(head, "commerce-item-text");
  ToolkitUI::RichText(text, slot.items.labels.ItemTitle(item.itemId, item.enchant));
  std::string counts = L::T("Доступно: ") + ServiceAmount(item.count);
  if (selected > 0) counts += L::T(" · в грузе: ") + ServiceAmount(selected);
  ToolkitUI::Text(text, counts, "dim");
  // The check step shows the cards without controls; to change an amount the player has to go back
  // first.
  if (confirming) return;

  const Ref<Element> controls = ToolkitUI::Box(card, "row wrap freight-actions");
  // The item is captured by value because the list it comes from is a local of BuildItems and is
  // gone before anyone types.
  const auto type = [this, item, controls](const std::string& typed) {
    // The text is kept even when it is invalid, so that a rebuild shows what was typed. Only the
    // add button decides whether it becomes a selection.
    amounts[item.objectId] = typed;
    CheckAmount(controls, item);
  };
  // An item already in the load shows its chosen amount in a locked field. To change it, the
  // player removes the item and adds it again.
  ToolkitUI::NumericField(controls, L::T("Количество"), selected > 0 ? Concat(selected) : TypedAmount(item), type,
                          {.name = "freight-amount-" + id, .enabled = selected == 0, .maxLength = 19});
  if (selected > 0) {
    // Selecting 0 takes the item out of the load.
    slot.toolkit.Button(controls, L::T("Убрать"), [this, item] { store.Select(item.objectId, 0); },
                        {.name = "freight-remove-" + id});
    // Leaves before CheckAmount, which looks for an add button that this branch does not create.
    return;
  }
  const auto add = [this, item] {
    // Parses the text again at the press and does nothing without a valid amount. For a stack of 5
    // the range runs from 1 to 5.
    if (const auto count = AmountRange{1, item.count}.Parse(TypedAmount(item))) store.Select(item.objectId, *count);
  };
  slot.toolkit.Button(controls, L::T("Добавить"), add, {.name = "freight-add-" + id});
  slot.toolkit.Button(controls, L::T("Всё"), [this, item] { store.Select(item.objectId, item.count); },
                      {.name = "freight-all-" + id});
  // Must come after the field and the add button exist, because CheckAmount looks both up inside
  // `controls`. It sets their state for the amount shown at the start, before any typing.
  CheckAmount(controls, item);
}

// Marks the field and enables the add button from the same parse that the add callback uses, so
// the button's state agrees with what a press would do. The button is found by the name
// AddFreightItem gave it, so the two must change together.
void FreightWindow::CheckAmount(Parent controls, const InventoryItem& item) const {
  const bool valid = AmountRange{1, item.count}.Parse(TypedAmount(item)).has_value();
  controls->Find<TextField>()->ToggleClass("commerce-invalid", !valid);
  controls->Find(Concat("#freight-add-", item.objectId))->SetEnabled(valid);
}

void FreightWindow::BuildSubmit(Parent list) {
  const Ref<Element> actions = ToolkitUI::Box(list, "row commerce-actions");
  actions->SetName("freight-submit-actions");
  const auto confirm = [this](bool on) {
    confirming = on;
    // The two steps list different numbers of items, so a page kept from one could lie past the
    // end of the other.
    paging.page = 0;
  };
  // An empty load can neither enter the check step nor be confirmed.
  const bool any = !store.Selection().empty();
  if (!confirming) {
    ToolkitUI::Box(actions, "half");  // left free for the confirming button: a repeated press does not reach it
    slot.toolkit.Button(actions, L::T("Отправить выбранное"), [confirm] { confirm(true); },
                        {.name = "freight-send", .kind = ButtonKind::Primary, .classes = "half", .enabled = any});
    return;
  }
  slot.toolkit.Request(actions, L::T("Подтвердить отправку"), [this] { return ConfirmFreight(); },
                       {.name = "freight-confirm", .kind = ButtonKind::Confirm, .classes = "half", .enabled = any});
  PressOnBack(slot.toolkit.Button(actions, L::T("Изменить груз"), [confirm] { confirm(false); },
                                  {.name = "freight-change", .kind = ButtonKind::Weighty, .classes = "half"}));
}

}  // namespace orvessa
