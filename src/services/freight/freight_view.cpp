#include "protocol/localization.h"
#include "services/freight/freight_window.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {

using Parent = ToolkitUI::Parent;

WindowFrame FreightWindow::Frame() const {
  return {.title = L::T("Отправка груза"), .sheet = "MobileInterface/Freight", .name = "npc-freight-service"};
}

void FreightWindow::Build(const ToolkitWindow& window) {
  send = {};
  if (store.View() != FreightView::Items) return BuildRecipients(window.body);
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns");
  BuildAvailable(ToolkitUI::Box(columns, "commerce-available"));
  BuildFreight(ToolkitUI::Box(columns, "commerce-offers freight-stage"));
}

void FreightWindow::BuildRecipients(Parent body) {
  ToolkitUI::Text(body, L::T("Получатель"), "commerce-heading");
  ToolkitUI::Text(body, L::T("Персонажи вашего аккаунта, переданные хранителем склада."), "dim");
  const Ref<Element> list = ToolkitUI::Scroll(body, "commerce-scroll");
  list->SetName("freight-recipient-rows");
  const int count = int(store.Recipients().size());
  if (count == 0) ToolkitUI::EmptyState(list, L::T("Нет получателей"), "party");
  const auto [first, last] = paging.Rows(count);
  for (int i = first; i < last; ++i) {
    const FreightRecipient& recipient = store.Recipients()[i];
    const Ref<Element> row =
        slot.toolkit.Request(list, "", [this, id = recipient.objectId] { return RequestFreightItems(id); },
                             {.name = Concat("freight-recipient-", recipient.objectId),
                              .classes = "row commerce-item-row",
                              .enabled = !store.Pending()});
    row->RemoveClass("dialog-action");
    row->Add<ToolkitGlyph>("party");
    ToolkitUI::Ignored(ToolkitUI::Text(row, recipient.name, "commerce-item-text commerce-item-name"));
  }
  Pager(slot.toolkit, body, paging, count, {}, !store.Pending());
}

void FreightWindow::BuildAvailable(Parent side) {
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll");
  list->SetName("freight-item-rows");
  if (store.Pending()) {
    slot.toolkit.Notice(
        list, store.Operation() == FreightOperation::Send ? L::T("Запрос отправлен") : L::T("Получаем список"),
        store.Notice(), ToolkitNoticeKind::Loading);
    return;
  }
  if (!store.ListReady()) {
    slot.toolkit.Notice(list, L::T("Нужен свежий список"),
                        L::T("Обновите список у хранителя склада, прежде чем отправлять предметы."),
                        ToolkitNoticeKind::Info);
    return;
  }
  const std::vector<InventoryItem>& items = store.Available();
  if (items.empty()) ToolkitUI::EmptyState(list, L::T("Нет доступных предметов"), "bag");
  const auto [first, last] = paging.Rows(int(items.size()));
  for (int i = first; i < last; ++i) {
    const InventoryItem& item = items[i];
    const Ref<Element> line = slot.items.Row(list, {.name = Concat("freight-item-", item.objectId),
                                                    .itemId = item.itemId,
                                                    .figure = item.count > 1 ? "× " + ServiceAmount(item.count) : "",
                                                    .chosen = store.Selected(item.objectId) > 0,
                                                    .tap = [this, item] { Toggle(item); }});
    line->AddClass(Concat("item-", item.itemId));
    line->SetEnabled(!confirming);
  }
  Pager(slot.toolkit, side, paging, int(items.size()));
}

void FreightWindow::BuildFreight(Parent stage) {
  const FreightRecipient* recipient = store.FindRecipient(store.RecipientId());
  const Ref<Element> head = ToolkitUI::Box(stage, "row freight-head");
  ToolkitUI::Text(head, L::T("Получатель: ") + (recipient ? recipient->name : L::T("не выбран")),
                  "grow commerce-heading freight-recipient");
  const auto others = [this] {
    store.ShowRecipients();
    ClearList();
  };
  slot.toolkit.Button(
      head, "", others,
      {.name = "freight-recipients", .enabled = !store.Pending(), .glyph = "party", .hint = L::T("Получатели")});
  slot.toolkit.Request(head, "", [this] { return RequestFreightItems(store.RecipientId()); },
                       {.name = "freight-refresh",
                        .enabled = !store.Pending() && recipient,
                        .glyph = "refresh",
                        .hint = L::T("Обновить список")});
  if (store.Pending()) return;

  const Ref<Element> list = ToolkitUI::Scroll(stage, "commerce-scroll");
  list->SetName(confirming ? "freight-question" : "freight-chosen");  // the question starts at its top
  if (confirming) {
    slot.toolkit.Notice(
        list, L::T("Проверьте груз"),
        Concat(L::T("Получатель: "), recipient->name, L::T(". Комиссия и допустимость груза проверяются сервером.")),
        ToolkitNoticeKind::Info);
  }
  for (const InventoryItem& item : store.Available()) {
    if (store.Selected(item.objectId) > 0) AddFreightItem(list, item);
  }
  if (store.ListReady() && amounts.empty())
    ToolkitUI::Text(list, L::T("Комиссию рассчитывает сервер при отправке; в списке её сумма не передаётся."),
                    "dim freight-text");

  if (confirming) {
    // Away from the button that opened the question: a repeated press there takes it back.
    const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions");
    slot.toolkit.Request(
        actions, L::T("Подтвердить отправку"), [this] { return ConfirmFreight(); },
        {.name = "freight-confirm", .kind = ButtonKind::Confirm, .classes = "half", .enabled = Sendable()});
    PressOnBack(slot.toolkit.Button(actions, L::T("Изменить груз"), [this] { confirming = false; },
                                    {.name = "freight-change", .kind = ButtonKind::Weighty, .classes = "half"}));
    return;
  }
  const Ref<Element> foot = ToolkitUI::Box(stage, "row commerce-summary-row");
  ToolkitUI::Text(foot, L::T("Остра: "), "grow commerce-summary-label");
  const auto chosen = std::ranges::count_if(
      store.Available(), [this](const InventoryItem& item) { return store.Selected(item.objectId) > 0; });
  ToolkitUI::Text(foot, Concat(ServiceAmount(store.Ostra()), L::T(" · выбрано позиций: "), chosen));
  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions");
  ToolkitUI::Box(actions, "half");  // left free for the confirming button
  send = slot.toolkit.Button(
      actions, L::T("Отправить выбранное"), [this] { confirming = Sendable(); },
      {.name = "freight-send", .kind = ButtonKind::Primary, .classes = "half", .enabled = Sendable()});
}

void FreightWindow::AddFreightItem(Parent list, const InventoryItem& item) {
  const Ref<Element> row = ToolkitUI::Box(list, "commerce-deal-row");
  const Ref<Element> top = ToolkitUI::Box(row, "row commerce-deal-top");
  slot.items.Icon(top, item);
  const Ref<Element> text = ToolkitUI::Box(top, "commerce-item-text");
  ToolkitUI::RichText(text, slot.items.labels.ItemTitle(item.itemId, item.enchant), "commerce-item-name");
  if (confirming) {
    ToolkitUI::Text(top, "× " + ServiceAmount(store.Selected(item.objectId)), "commerce-price");
    return;
  }
  ToolkitUI::Text(text, L::T("Доступно: ") + ServiceAmount(item.count), "commerce-item-count");
  slot.toolkit.Button(top, "", [this, item] { Toggle(item); },
                      {.name = Concat("freight-remove-", item.objectId),
                       .kind = ButtonKind::Weighty,
                       .classes = "commerce-remove",
                       .glyph = "close",
                       .hint = L::T("Убрать")});
  if (item.count < 2) return;
  const Ref<Element> amount = ToolkitUI::Box(row, "row freight-amount");
  slot.toolkit.Button(amount, L::T("Всё"), [this, item] { SetAmount(item, Concat(item.count)); },
                      {.name = Concat("freight-all-", item.objectId)});
  Stepper(amount, Concat("freight-amount-", item.objectId), amounts[item.objectId], {1, item.count},
          [this, item](const std::string& typed) { SetAmount(item, typed); });
}

}  // namespace orvessa
