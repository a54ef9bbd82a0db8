/*
 * Shows the card of one bag item and builds the commands under it, in a usual and a crystallizing
 * form. The buttons and refreshers of a footer share one Subject, which remembers the item as it
 * was at opening and finds it again in the store before acting. Refreshers poll the store and
 * adjust labels, prompts and enabled states, while a press repeats the checks itself, because the
 * last refresh may be out of date. Requests with an amount go through Subject::Send, and
 * irreversible ones first pass a confirming press. Using an item takes a shorter way through
 * UseItem.
 */
#include "inventory/items/item_card.h"

#include "data/tables/item_tables.h"
#include "data/tables/recipe_definitions.h"
#include "inventory/items/bag_rules.h"
#include "protocol/localization.h"
#include "session/senders/inventory_senders.h"
#include "ui/presses/second_press.h"
#include "ui/toolkit/character_stat_view.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.15;
// Enough for the largest signed 64-bit count, which has 19 digits.
constexpr int QuantityDigits = 19;

// The item that a card's footer acts on. It belongs to one session, and is looked up again at every press.
struct Subject {
  // Held by reference, so the slot must outlive the callbacks that share this Subject.
  PanelSlot& slot;
  // A copy from the moment of opening. It supplies the identity and fixed traits such as the body
  // part; the count and the worn state must come from Current().
  const InventoryItem opening;
  // False for crystallizing: if the item is put on while the card is open, Current() stops
  // returning it and the command goes dead.
  const bool mayBeWorn;
  // The raw text of the field. It is parsed at each use against the count of that moment, so a
  // number that was valid can become invalid when the stack shrinks.
  std::string quantity;
  // Weak, so that an open card does not prolong a session. After a reconnect the comparison in
  // Online() fails and the old card can no longer act.
  const std::weak_ptr<GameSession> owner = slot.windows.client.session;
  SecondPress confirm{};

  bool Confirming() const { return !confirm.armed.empty(); }
  // Null once the object has left the bag, holds another item id, is used up or is worn against
  // mayBeWorn. Call it again for each decision instead of keeping the pointer.
  const InventoryItem* Current() const {
    const InventoryItem* item = slot.Bag().FindItem(opening.objectId);
    const bool same = item && item->itemId == opening.itemId && item->count > 0 && (mayBeWorn || !item->equipped);
    return same ? item : nullptr;
  }
  bool Online() const { return owner.lock() == slot.windows.client.session && slot.CanAct() && Current(); }
  std::optional<std::int64_t> Count() const {
    return Current() ? AmountRange{1, Current()->count}.Parse(quantity) : std::nullopt;
  }
  // The precondition of Send, which dereferences both Current() and Count() without testing them.
  bool Ready() const { return Online() && Count(); }
  bool Moving() const { return slot.Player() && slot.Player()->moving; }
  // Returns an empty text if the item and the typed number are valid.
  std::string Complaint() const {
    // A missing item is reported first, because Count() is empty in that case too and would blame
    // the typed number.
    if (!Current()) return L::T("Предмет уже отсутствует в инвентаре");
    return Count() ? "" : L::T("Введи число от 1 до доступного количества");
  }

  template <class Sender, class... A>
  void Send(Sender sender, A... more) {
    PanelSlot& panel = slot;
    // The item and the count are copied into the task before it starts, so it needs nothing from
    // this Subject, which can disappear when the card closes.
    panel
        .Run([=, item = *Current(), count = *Count()](GameSession& session) {
          return sender(session, item, count, more...);
        })
        .Detach();
    // Must stay last: the footer's callbacks may hold the last shared pointers to this Subject, so
    // no member may be touched afterwards.
    panel.windows.toolkit.HideTooltip();  // closing the card destroys the footer
  }
  // For actions that cannot be undone: the first press only asks for confirmation.
  template <class Sender>
  void SendWhenConfirmed(Sender sender) {
    // Ready() is tested before the press is counted, so a press with an invalid amount does not
    // arm the confirmation.
    if (Ready() && confirm.Press("item", slot.windows.client.clock.Now())) Send(sender);
  }
  // The wait for the second press begins when the button shows the question.
  void ShowConfirming(const Ref<ui::Button>& button) {
    // The missing class marks the first refresh after arming. The time is therefore set once, and
    // later refreshes do not prolong the wait; removing the class elsewhere would restart it.
    if (Confirming() && !button->HasClass("confirming")) confirm.armedAt = slot.windows.client.clock.Now();
    button->ToggleClass("confirming", Confirming());
  }
};
using SharedSubject = std::shared_ptr<Subject>;

// Buttons that request no rebuild, because a card follows the store by itself.
constexpr auto CardButton = ToolkitUI::HudButton;

void Dress(ToolkitUI::Parent footer, std::string_view name) {
  footer->SetName(name);
  AddInventorySheet(footer);
}

void SetPrompt(Label& prompt, std::string_view text) {
  prompt.SetText(text);
  prompt.Show(!text.empty());
}

// The immediate call fills in texts and states that the builders leave blank, so the footer does
// not appear half empty until the first tick.
void Follow(ToolkitUI::Parent footer, const std::function<void()>& refresh) {
  refresh();
  footer->Every(RefreshSeconds, refresh);
}

void BuildQuantity(ToolkitUI::Parent parent, const SharedSubject& subject, std::string name, std::string hint) {
  // A single item needs no field: the initial quantity is "1" in both footers and stays valid.
  if (subject->opening.count <= 1) return;
  const Ref<Element> row = ToolkitUI::Box(parent, "row item-detail-quantity");
  const auto edited = [subject](const std::string& typed) {
    subject->quantity = typed;
    // A confirmation holds for the number that was shown with it, so editing the number withdraws
    // it.
    subject->confirm.armed.clear();
  };
  ToolkitUI::NumericField(row, "", subject->quantity, edited,
                          {.name = std::move(name), .classes = "item-detail-amount", .maxLength = QuantityDigits})
      ->tooltip = std::move(hint);
  ToolkitUI::Text(row, L::T("из ") + CharacterStatView::Number(subject->opening.count), "dim");
}

void BuildRecipeProduct(PanelSlot& slot, ToolkitUI::Parent parent, int itemId) {
  const RecipeDefinition* recipe = MobileRecipeDefinitions::Shared().ForRecipeItem(itemId);
  if (!recipe) return;
  ItemViews& items = slot.windows.items;
  const Ref<Element> box = ToolkitUI::Box(parent);
  box->SetName("inventory-recipe-product");
  const Ref<Element> row = ToolkitUI::Box(box, "row item-detail-result");
  ToolkitUI::Text(row, L::T("Создаёт:"), "dim");
  items.Picture(row, recipe->productItemId, "item-detail-picture");
  const std::string times = recipe->productCount > 1 ? " × " + CharacterStatView::Number(recipe->productCount) : "";
  ToolkitUI::RichText(row, items.labels.ItemTitle(recipe->productItemId) + times, "grow");
  std::string materials;
  for (const auto& [id, need] : recipe->materials) {
    // The owned amount is capped at the need: with 10 needed, 25 owned reads "10/10" and 3 owned
    // reads "3/10". The list is written once and does not follow the bag while the card is open.
    materials += Concat(materials.empty() ? "" : ", ", items.labels.Item(id), ' ',
                        CharacterStatView::Number(std::min(need, ServiceItemCount(slot.Bag(), id))), '/',
                        CharacterStatView::Number(need));
  }
  ToolkitUI::Text(box, L::F("Материалы (в сумке / нужно): {0}", materials), "dim");
  ToolkitUI::Text(
      box,
      L::F("Уровень ремесла: {0} · MP: {1} · шанс: {2}%", recipe->level, recipe->baseMpCost, recipe->baseSuccessRate),
      "dim");
}

void BuildUse(ToolkitUI::Parent row, const SharedSubject& subject) {
  const auto press = [subject] {
    if (subject->Online()) UseItem(subject->slot, subject->opening.objectId);
  };
  // What was put on can be taken off again.
  const ButtonKind kind = subject->opening.bodyPart ? ButtonKind::Bright : ButtonKind::Primary;
  const Ref<ui::Button> use = CardButton(row, "", press, {.name = "inventory-item-use", .kind = kind});
  Follow(use, [subject, use] {
    const InventoryItem* item = subject->Current();
    // Online() includes Current(), so the item is dereferenced only when it exists. An item that
    // is still cooling down keeps its button disabled.
    use->SetEnabled(subject->Online() && subject->slot.ItemRemaining(*item) == 0);
    use->SetText(item && item->equipped   ? L::T("Снять")
                 : item && item->bodyPart ? L::T("Надеть")
                                          : L::T("Использовать"));
  });
  // The callback is optional; a slot without it gets no button for the shortcut bar.
  if (!subject->slot.placeOnBar) return;
  const auto place = [subject] {
    if (subject->Online()) subject->slot.placeOnBar(ShortcutKind::Item, subject->opening.objectId);
  };
  const Ref<ui::Button> assign = CardButton(row, L::T("На панель"), place, {.name = "inventory-item-assign"});
  Follow(row, [subject, assign] { assign->SetEnabled(subject->Online()); });
}

void BuildItemAutoPeelAction(ToolkitUI::Parent footer, const SharedSubject& subject) {
  constexpr int AutoPeelMinimumStack = 2;
  PanelSlot& slot = subject->slot;
  const InventoryItem& item = subject->opening;
  // Offered only where the slot has an opener, for an unworn stack of at least two whose contents
  // are known. A single box is left to the ordinary use button.
  if (!slot.openItemAutoPeel || item.count < AutoPeelMinimumStack || item.equipped ||
      !slot.windows.items.tooltips.HasContents(item.itemId))
    return;
  const auto press = [&slot, subject, id = item.objectId] {
    if (!subject->Online()) return;
    slot.Close();
    slot.windows.toolkit.HideTooltip();
    slot.openItemAutoPeel(id);
  };
  const Ref<ui::Button> button =
      CardButton(ToolkitUI::Box(footer, "row item-detail-buttons"), L::T("Открыть все"), press,
                 {.name = "inventory-item-auto-peel", .hint = L::T("Открыть коробки одну за другой")});
  Follow(button, [subject, button] { button->SetEnabled(subject->Online()); });
}

void BuildDrop(ToolkitUI::Parent row, const SharedSubject& subject) {
  const auto press = [subject] {
    // The same conditions disable the button, but the character can start to move between two
    // refreshes. The drop request carries the character's position, so a press while moving leaves
    // a notice and sends nothing.
    if (!subject->Ready()) return;
    if (!subject->Moving()) return subject->Send(senders::DropInventoryItem, subject->slot.Player()->position);
    subject->slot.notice = L::T("Дождись подтверждённой остановки персонажа");
  };
  const Ref<ui::Button> drop =
      CardButton(row, L::T("Выбросить"), press, {.name = "inventory-item-drop", .kind = ButtonKind::Final});
  Follow(row, [subject, drop] { drop->SetEnabled(subject->Ready() && !subject->Moving()); });
}

void BuildDestroy(ToolkitUI::Parent row, const SharedSubject& subject) {
  const Ref<ui::Button> destroy =
      CardButton(row, "", [subject] { subject->SendWhenConfirmed(senders::DestroyInventoryItem); },
                 {.name = "inventory-item-destroy", .classes = "item-detail-destroy", .hint = L::T("Удалить")});
  ToolkitUI::Ignored(destroy->Add<ToolkitGlyph>("trash"))->AddClass("item-detail-destroy-glyph");
  const Ref<Label> confirm =
      ToolkitUI::Ignored(ToolkitUI::Text(destroy, L::T("Подтвердить"), "item-detail-destroy-confirm"));
  // Ready() also covers the typed amount, so an invalid number disables the button. The question
  // appears at the next refresh after the first press, not in the press itself.
  Follow(row, [subject, destroy, confirm] {
    destroy->SetEnabled(subject->Ready());
    subject->ShowConfirming(destroy);
    confirm->Show(subject->Confirming());
  });
}

void BuildCrystallizeFooter(PanelSlot& slot, ToolkitUI::Parent footer, const InventoryItem& item) {
  Dress(footer, "inventory-crystallize-actions");
  const CrystallizeCatalog::Entry* entry = CrystallizeCatalog::Find(item.itemId);
  if (!entry) return;
  // Starts with the whole stack, unlike the usual footer, which starts with one item.
  const auto subject = std::make_shared<Subject>(Subject{slot, item, false, Concat(item.count)});
  const int crystal = CrystallizeCatalog::CrystalItem(entry->grade);
  const int required = CrystallizeCatalog::RequiredSkillLevel(entry->grade);
  const std::int64_t each = CrystallizeCatalog::CrystalsPerItem(*entry, item.enchant);
  const std::string name = slot.windows.items.labels.Item(crystal);
  // Evaluated anew at each refresh and press, so learning the skill while the card is open enables
  // the button.
  const auto skilled = [&slot, required] { return CrystallizeLevel(slot.Bag()) >= required; };

  const Ref<Element> result = ToolkitUI::Box(footer, "row item-detail-result crystallize-result");
  result->SetName("crystallize-result");
  slot.windows.items.Picture(result, crystal, "item-detail-picture crystallize-icon");
  const Ref<Element> words = ToolkitUI::Box(result, "grow crystallize-text");
  const Ref<Label> gain = ToolkitUI::Text(words, "", "crystallize-yield");
  ToolkitUI::Text(words, L::F("Кристаллы грейда {0} · {1}", CrystallizeCatalog::GradeName(entry->grade), name),
                  "dim crystallize-grade");
  const Ref<Label> prompt = ToolkitUI::Text(footer, "", "dim item-detail-prompt");
  const Ref<Element> row = ToolkitUI::Box(footer, "row item-detail-buttons");
  BuildQuantity(row, subject, "inventory-crystallize-quantity", L::T("Сколько предметов кристаллизовать"));
  const auto press = [subject, skilled] {
    // The skill is tested before the press is counted, so an unskilled press cannot arm the
    // confirmation.
    if (skilled()) subject->SendWhenConfirmed(senders::CrystallizeInventoryItem);
  };
  const Ref<ui::Button> button =
      CardButton(row, "", press, {.name = "inventory-item-crystallize", .kind = ButtonKind::Primary});
  Follow(footer, [=] {
    // With 40 crystals per item and an amount of 3 this shows 120. While the amount is invalid,
    // the yield of one item is shown.
    gain->SetText(
        Concat(L::T("Получишь: "), CharacterStatView::Number(each * subject->Count().value_or(1)), " × ", name));
    button->SetEnabled(subject->Ready() && skilled());
    button->SetText(subject->Confirming() ? L::T("Подтвердить") : L::T("Кристаллизовать"));
    button->ToggleClass("primary", !subject->Confirming());
    subject->ShowConfirming(button);
    std::string text = subject->Complaint();
    // Replaces a complaint about the number, since the amount is irrelevant without the skill. The
    // report of a missing item is kept.
    if (subject->Current() && !skilled()) text = L::F("Нужен навык «Кристаллизация» уровня {0} или выше", required);
    if (text.empty() && subject->Confirming())
      text = L::T("Предмет исчезнет безвозвратно. Нажми ещё раз, чтобы кристаллизовать.");
    SetPrompt(*prompt, text);
  });
}

}  // namespace

void BuildItemDetailFooter(PanelSlot& slot, ToolkitUI::Parent footer, const InventoryItem& item) {
  // Worn items are allowed here, because this footer is also where they are taken off.
  const auto subject = std::make_shared<Subject>(Subject{slot, item, true, "1"});
  const bool canDrop = ItemDroppable(item), canDestroy = ItemDestroyable(item);
  Dress(footer, "inventory-item-detail-actions");
  BuildRecipeProduct(slot, footer, item.itemId);
  if (ItemUsable(item)) BuildUse(ToolkitUI::Box(footer, "row item-detail-buttons"), subject);
  BuildItemAutoPeelAction(footer, subject);
  const Ref<Label> prompt = ToolkitUI::Text(footer, "", "dim item-detail-prompt");
  if (canDrop || canDestroy) {
    const Ref<Element> row = ToolkitUI::Box(footer, "row item-detail-buttons item-detail-parting");
    BuildQuantity(row, subject, "inventory-item-detail-quantity", L::T("Сколько предметов выбросить или удалить"));
    if (canDrop) BuildDrop(row, subject);
    if (canDestroy) BuildDestroy(row, subject);
  }
  Follow(footer, [subject, prompt, canDrop] {
    std::string text = subject->Complaint();
    if (text.empty() && subject->Confirming())
      text = L::T("Удалить ×") + CharacterStatView::Number(*subject->Count()) + L::T(" безвозвратно?");
    // The lowest priority: an invalid amount or a pending confirmation hides the hint about
    // stopping.
    if (text.empty() && canDrop && subject->Moving()) text = L::T("Дождись остановки, чтобы выбросить предмет");
    SetPrompt(*prompt, text);
  });
}

void ShowItemCard(PanelSlot& slot, const Ref<Element>& anchor, std::int32_t objectId, ItemCommands commands) {
  const InventoryItem* item = slot.Bag().FindItem(objectId);
  if (!item) return;
  MobileTooltipCatalog& tooltips = slot.windows.items.tooltips;
  // Set before the text is made, and replaced for each card. It compares item ids and not object
  // ids, so another worn copy of the same item counts as well.
  tooltips.isWorn = [&bag = slot.Bag()](int itemId) {
    for (const auto& [id, owned] : *bag.Items()) {
      if (owned->equipped && owned->itemId == itemId) return true;
    }
    return false;
  };
  TooltipText shown = tooltips.Item(*item);
  // The text is taken out of the tooltip and given to the content callback, which lays it out as a
  // grid; left inside, it would be there twice.
  const std::string text = std::exchange(shown.text, "");
  // This and the callbacks below capture local variables by reference, so they may run only during
  // ShowTooltip. What must live longer is copied into the Subject.
  const auto footer = [&](Ref<Element> box) {
    (commands == ItemCommands::Crystallize ? BuildCrystallizeFooter : BuildItemDetailFooter)(slot, box, *item);
  };
  ToolkitUI& toolkit = slot.windows.toolkit;
  toolkit.ShowTooltip(shown, anchor,
                      {.footer = footer,
                       .icon = [&](Ref<Element> box) { slot.windows.items.Icon(box, IconKey::Item(item->itemId)); },
                       .content = [&](Ref<Element> box) { toolkit.StatGridText(box, text); }},
                      "tooltip-item");
}

bool UseItem(PanelSlot& slot, std::int32_t objectId) {
  const InventoryItem* item = slot.Bag().FindItem(objectId);
  // Presses on the card and double taps in the grid both end here, so the checks are made even
  // where no button was disabled beforehand.
  if (!item || item->count <= 0 || !slot.CanAct() || slot.ItemRemaining(*item) > 0) return false;
  slot.windows.toolkit.HideTooltip();
  slot.SendUse(objectId);
  // True means that the request was handed over, not that the server has accepted it.
  return true;
}

}  // namespace orvessa
