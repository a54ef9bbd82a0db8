/*
 * Builds the form for writing a letter, with the inventory beside the draft, and the review shown
 * before sending. The store holds the draft and the chosen items, and the builders read them from
 * there. Picking an item or typing writes back to the store; typing then calls ShowObstacle, which
 * updates the send button and hint in place. Sending takes two steps: the form asks for the Send
 * operation, and the review's button runs ConfirmSend.
 */
#include <algorithm>

#include "community/mail/mail_window.h"
#include "state/inventory/inventory_skills_store.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/count_badge.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

constexpr int PriceLength = 19;

// Used by both the form and the review, so the two word the fee alike.
std::string PostageText(const MailStore& store) {
  return store.FeesKnown() ? L::F("Сбор: {0} остр", ServiceAmount(store.Postage())) : L::T("Сбор уточняется");
}

}  // namespace

// Returns copies whose count is the chosen amount, not the whole stack: 20 chosen from a stack of
// 500 gives an item with count 20. The order follows the available items, and a chosen item that
// is no longer available is left out.
std::vector<InventoryItem> MailWindow::SelectedItems() const {
  std::vector<InventoryItem> items;
  for (const InventoryItem& item : store.Available()) {
    const auto chosen = store.Selected().find(item.objectId);
    if (chosen == store.Selected().end()) continue;
    items.push_back(item);
    items.back().count = chosen->second;
  }
  return items;
}

// ---- Items

void MailWindow::BuildAttachments(Parent parent, const std::vector<InventoryItem>& items, CellRole role, bool padded) {
  const Ref<Element> grid = ToolkitUI::Box(parent, "row wrap mail-attachment-grid");
  grid->SetName("mail-attachment-grid");
  for (const InventoryItem& item : items) AddCell(grid, item, role);
  // Fills the rest of the grid with plus signs up to the maximum number of attachments. With that
  // many items or more, the loop adds nothing.
  for (std::size_t i = items.size(); padded && i < MailCodec::MaximumAttachments; ++i)
    ToolkitUI::Ignored(ToolkitUI::Box(grid, "item-cell mail-cell-empty"))->Add<ToolkitGlyph>("plus");
}

// The count shown is that of the item passed in: the whole stack in the inventory, the chosen
// amount in the letter.
void MailWindow::AddCell(Parent parent, const InventoryItem& item, CellRole role) {
  const bool selected = store.Selected().contains(item.objectId);
  const Ref<ui::Button> cell =
      slot.items.Cell(parent, item, item.count > 1 ? TradeCountBadge(item.count) : std::string());
  cell->AddClass("mail-cell");
  cell->SetName(Concat(role == CellRole::Inventory ? "mail-item-" : "mail-attachment-", item.objectId));
  cell->tooltip = Concat(slot.items.labels.Item(item.itemId), " × ", ServiceAmount(item.count));
  if (role == CellRole::Attachment) cell->tooltip += L::T(" · Нажмите, чтобы изменить количество");
  // Review cells stop here. They show the item's tooltip but can't change the selection.
  if (role == CellRole::Shown) {
    cell->On<Click>([this, item, cell] { slot.toolkit.ShowTooltip(slot.items.tooltips.Item(item), cell); });
    return;
  }
  cell->ToggleClass("selected", role == CellRole::Inventory && selected);
  // When the letter is full, the chosen items stay enabled so that they can still be changed or
  // removed; the others are disabled.
  cell->SetEnabled(store.CanEdit() && (selected || store.Selected().size() < MailCodec::MaximumAttachments));
  // Looks the item up again by id on each click. An attachment's copy holds the chosen amount, say
  // 20 of 500, while the picker needs the full stack as its limit. If the item is gone by then,
  // the click does nothing.
  cell->On<Click>([this, id = item.objectId, cell] {
    const auto found = std::ranges::find(store.Available(), id, &InventoryItem::objectId);
    if (found != store.Available().end()) PickItem(*found, cell);
  });
}

void MailWindow::PickItem(const InventoryItem& item, const Ref<Element>& cell) {
  if (!store.CanEdit() || !store.ItemsReady()) return;
  slot.toolkit.HideTooltip();
  // A single item leaves no amount to choose, so it is added at once. Once it is chosen, a click
  // opens the picker, which offers to remove it.
  if (item.count == 1 && !store.Selected().contains(item.objectId)) {
    store.Select(item.objectId, 1);
    return;
  }
  slot.toolkit.ShowTooltip(slot.items.tooltips.Item(item), cell,
                           {.footer = [this, item](Ref<Element> footer) { BuildAmount(footer, item); }});
}

void MailWindow::BuildAmount(Parent footer, const InventoryItem& item) {
  const AmountRange range{1, item.count};
  const auto chosen = store.Selected().find(item.objectId);
  const bool known = chosen != store.Selected().end();
  // Shared by the field's handler and the add button, both of which outlive this call. It starts
  // at the amount already chosen, or at 1, and is empty while the typed text is not a valid
  // amount.
  const auto amount = std::make_shared<std::optional<std::int64_t>>(known ? chosen->second : 1);
  // The picker closes only if the store accepts the amount. A count of 0 takes the item out of the
  // letter.
  const auto select = [this, id = item.objectId](std::int64_t count) {
    if (store.Select(id, count)) slot.toolkit.HideTooltip();
  };
  footer->AddClass("mail-quantity-picker");
  const Ref<Element> row = ToolkitUI::Box(footer, "row mail-quantity-controls");
  // Finds the button and the limits text by name, because both are created after this handler.
  const auto typed = [footer, range, amount](const std::string& now) {
    *amount = range.Parse(now);
    footer->Find("#mail-add-item")->SetEnabled(amount->has_value());
    footer->Find("#mail-quantity-limits")->Show(!amount->has_value());
  };
  const Ref<Element> stepper = Stepper(row, "mail-quantity", Concat(**amount), range, typed);
  // Only fills in the field; the selection does not change until the player presses the add
  // button.
  slot.toolkit.Button(row, L::T("Всё"),
                      [stepper, count = item.count] { stepper->Find<TextField>()->SetValue(Concat(count)); },
                      {.name = "mail-quantity-all"});
  const Ref<Label> limits = ToolkitUI::Text(footer, L::T("От 1 до ") + ServiceAmount(item.count), "mail-error");
  limits->SetName("mail-quantity-limits");
  limits->Show(false);
  const Ref<Element> actions = ToolkitUI::Box(footer, "row commerce-card-amount-actions");
  if (known)
    slot.toolkit.Button(actions, L::T("Убрать из письма"), [select] { select(0); }, {.name = "mail-remove-item"});
  // An empty amount selects nothing, so invalid text can't reach the store even if the button is
  // pressed.
  const auto add = [select, amount] {
    if (*amount) select(**amount);
  };
  slot.toolkit.Button(actions, known ? L::T("Сохранить") : L::T("Добавить"), add,
                      {.name = "mail-add-item", .kind = ButtonKind::Bright, .classes = "grow"});
}

// ---- The form

// Updates the hint after each edit, in place: a rebuild would disturb the player's typing.
void MailWindow::ShowObstacle(const Ref<Element>& form) const {
  // The button follows the obstacle strictly, but the hint is held back while the store is busy or
  // the recipient is blank. A fresh form thus has a disabled button and no error text.
  const std::string obstacle = store.ObstacleToSend(Bag().Ostra());
  form->Find("#mail-review-send")->SetEnabled(obstacle.empty());
  const Ref<Label> label = form->Find<Label>("#mail-validation");
  label->SetText(store.Busy() || IsBlank(store.Draft().recipient) ? "" : obstacle);
  label->Show(!label->Text().empty());
}

// Makes the change handler for one text of the draft, chosen by a member pointer. It edits a copy
// and hands the whole draft to the store.
ToolkitUI::TextChange MailWindow::Edits(std::string MailDraft::* text, const Ref<Element>& form) {
  return [this, text, form](const std::string& now) {
    MailDraft next = store.Draft();
    next.*text = now;
    // Payment is on as soon as the price has a character other than zero: "" and "000" turn it
    // off, "050" turns it on. It is worked out again after an edit of any field.
    next.cod = next.payment.find_first_not_of('0') != std::string::npos;
    store.Edit(std::move(next));
    ShowObstacle(form);
  };
}

void MailWindow::BuildCompose(Parent body) {
  const Ref<Element> columns = ToolkitUI::Box(body, "commerce-trade-columns mail-compose-columns");
  BuildInventory(ToolkitUI::Box(columns, "commerce-available mail-inventory"));
  BuildDraft(ToolkitUI::Box(columns, "commerce-offers mail-draft-pane"));
  // Must come last, since it looks up the send button and the hint that BuildDraft creates.
  ShowObstacle(columns);
}

void MailWindow::BuildInventory(Parent pane) {
  const Ref<Element> heading = ToolkitUI::Box(pane, "row commerce-pane-heading");
  ToolkitUI::Text(heading, L::T("Ваш инвентарь"), "grow commerce-heading");
  slot.toolkit.Request(heading, "", [this] { return RequestItems(); },
                       {.name = "mail-refresh-items",
                        .classes = "commerce-add",
                        .enabled = store.CanLoadItems(),
                        .glyph = "refresh",
                        .hint = L::T("Обновить предметы")});
  // The loaded list comes first, so it stays visible during a refresh if the store still reports
  // its items as ready. The loading sign and the empty states follow.
  if (store.ItemsReady() && !store.Available().empty()) {
    inventory.Build(pane, "mail-inventory-list", int(store.Available().size()), [this](Parent row, int index) {
      // The row callback reads the store when it runs, so it checks the index again in case the
      // list has become shorter than the count given above.
      if (index < std::ssize(store.Available())) AddCell(row, store.Available()[index], CellRole::Inventory);
    });
    ToolkitUI::Text(pane, L::T("Нажмите на предмет, чтобы добавить"), "dim mail-inventory-hint");
    return;
  }
  if (store.Pending()) {
    ToolkitUI::Loading(pane);
    return;
  }
  const bool ready = store.ItemsReady();
  ToolkitUI::EmptyState(pane, ready ? L::T("Нет предметов для отправки") : L::T("Предметы не загружены"), "bag");
  // A list that was loaded but is empty gets no load button here; the refresh button in the
  // heading remains.
  if (!ready)
    slot.toolkit.Request(pane, L::T("Загрузить"), [this] { return RequestItems(); },
                         {.name = "mail-load-items", .enabled = store.CanLoadItems()});
}

void MailWindow::BuildDraft(Parent pane) {
  const MailDraft& draft = store.Draft();
  const bool editable = store.CanEdit();
  // The parent holds both panes. It is the same element that BuildCompose passes to ShowObstacle,
  // so edits find the same button and hint.
  const Ref<Element> form = pane->Parent();
  const Ref<Element> view = ToolkitUI::Scroll(pane, "mail-draft");
  ToolkitUI::Field(view, L::T("Кому"), draft.recipient, Edits(&MailDraft::recipient, form),
                   {.name = "mail-recipient",
                    .classes = "mail-recipient-field",
                    .enabled = editable,
                    .maxLength = MailCodec::MaximumReceiverLength,
                    .placeholder = L::T("Имя персонажа")});
  const Ref<Element> heading = ToolkitUI::Box(view, "row mail-label");
  ToolkitUI::Text(heading, L::T("В письме"), "dim grow");
  ToolkitUI::Text(heading, Concat(store.Selected().size(), " / ", MailCodec::MaximumAttachments), "dim");
  BuildAttachments(view, SelectedItems(), CellRole::Attachment, /*padded=*/true);

  // Until the player uses the toggle, the texts are open if the draft has a subject or a message.
  // After that the player's choice decides.
  const bool open = textsOpen.value_or(!draft.subject.empty() || !draft.body.empty());
  const auto toggle = [this, open] {
    // Both get the same value: opening also asks the next build to scroll to the texts, closing
    // does not.
    textsOpen = revealsTexts = !open;
    ++changes;
  };
  slot.toolkit.Button(
      view, L::T("Тема и сообщение"), toggle,
      {.name = "mail-text-options", .classes = "mail-text-options", .glyph = open ? "chevron-up" : "chevron-down"});
  if (open) {
    const Ref<Element> texts = ToolkitUI::Box(view);
    ToolkitUI::Field(texts, L::T("Тема · необязательно"), draft.subject, Edits(&MailDraft::subject, form),
                     {.name = "mail-subject", .enabled = editable, .maxLength = MailCodec::MaximumSubjectLength});
    ToolkitUI::Field(texts, L::T("Сообщение · необязательно"), draft.body, Edits(&MailDraft::body, form),
                     {.name = "mail-body",
                      .classes = "mail-body-input",
                      .enabled = editable,
                      .multiline = true,
                      .maxLength = MailCodec::MaximumBodyLength});
    // The exchange uses up the request, so later rebuilds don't move the player's scroll position
    // again.
    if (std::exchange(revealsTexts, false)) view->Closest<ScrollView>()->Reveal(texts);
  }
  // Above a phone's keyboard there is only room for the letter or for its price. The press that closes the keyboard
  // must not change the layout, or its target would move away from under the finger.
  for (const Ref<TextField>& field : view->FindAll<TextField>())
    field->On<FocusIn>([pane = pane] { pane->AddClass("writing"); });
  // Starts empty and is filled by ShowObstacle. It belongs to the pane, not to the scrolled view,
  // so it does not scroll away with the fields.
  ToolkitUI::Text(pane, "", "mail-error")->SetName("mail-validation");

  ToolkitUI::Text(pane, PostageText(store), "mail-fee")->SetName("mail-postage");
  const Ref<Element> actions = ToolkitUI::Box(pane, "row mail-actions");
  const Ref<TextField> price = ToolkitUI::NumericField(
      actions, L::T("Цена за всё, остр"), draft.payment, Edits(&MailDraft::payment, form),
      {.name = "mail-price", .classes = "mail-price-field", .enabled = editable, .maxLength = PriceLength});
  price->tooltip = L::T("Оплата за все предметы. 0 — без оплаты");
  // Focusing the price undoes what the other fields set; merely leaving one of them changes
  // nothing.
  price->On<FocusIn>([pane = pane] { pane->RemoveClass("writing"); });
  // Checks the obstacle again at the press, because the money or the draft may have changed since
  // the button was last updated.
  const auto ask = [this] {
    if (store.ObstacleToSend(Bag().Ostra()).empty()) Ask(MailOperation::Send);
  };
  slot.toolkit.Button(actions, L::T("Отправить"), ask, {.name = "mail-review-send", .kind = ButtonKind::Primary});
}

void MailWindow::BuildSendReview(Parent body) {
  const MailDraft& draft = store.Draft();
  const Ref<Element> view = ToolkitUI::Scroll(body, "mail-letter-view");
  ToolkitUI::Text(view, L::T("Кому: ") + std::string(Trim(draft.recipient)), "mail-heading");
  // Uses the same padded grid as the form, with cells that can't be edited.
  BuildAttachments(view, SelectedItems(), CellRole::Shown, /*padded=*/true);
  // A payment the store can't give a value for is shown like 0, as a letter without payment.
  const std::int64_t payment = store.Payment().value_or(0);
  ToolkitUI::Text(
      view,
      payment > 0 ? L::F("Получатель заплатит: {0} остр", ServiceAmount(payment)) : L::T("Без оплаты получателем"),
      "mail-price");
  if (!draft.subject.empty()) ToolkitUI::Text(view, draft.subject, "mail-heading");
  if (!draft.body.empty()) ToolkitUI::Text(view, draft.body, "mail-message");

  // "Назад" lies where the question was asked, so that a repeated press sends nothing.
  const Ref<Element> actions = ToolkitUI::Box(body, "row mail-actions");
  // The obstacle is checked once more while the review is built, so a letter that can no longer be
  // sent gets a disabled button.
  slot.toolkit.Request(actions, L::T("Подтвердить отправку"), [this] { return ConfirmSend(); },
                       {.name = "mail-confirm-send",
                        .kind = ButtonKind::Confirm,
                        .enabled = store.ObstacleToSend(Bag().Ostra()).empty()});
  ToolkitUI::Text(actions, PostageText(store), "grow mail-fee");
  // Disabled while a request is pending, so the review can't be dropped with this button during
  // the send.
  PressOnBack(
      slot.toolkit.Button(actions, L::T("Назад"), [this] { DropReview(); },
                          {.name = "mail-review-back", .kind = ButtonKind::Weighty, .enabled = !store.Pending()}));
}

}  // namespace orvessa
