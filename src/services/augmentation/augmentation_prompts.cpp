/*
 * Builds the dialogs of the augmentation window: the stone picker, the details of an item, and the
 * confirmations for replacing and for removing augmentations. Their buttons close or switch
 * dialogs through Ask() and hand the work to ToggleQueue(), RequestRemoval(), StartRun() or
 * RemoveOne(). Handlers capture ids instead of item references, because the bag can change between
 * building and tapping. Ticked "remember" boxes set members that let later runs and removals skip
 * the question.
 */
#include "data/tables/item_tables.h"
#include "runtime/text.h"
#include "services/augmentation/augmentation_window.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/prompt.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// Indexed by the numeric value of the target's kind, so the order here must match that enum. The
// entries are translated with L::T where they are shown.
constexpr const char* Kinds[] = {L::N("Оружие"), L::N("Броня"), L::N("Бижутерия")};

// The item holds its augmentation in three separate fields; BuildEffects() wants them as one
// option.
AugmentOption OptionOf(const InventoryItem& item) {
  return {item.augmentation1, item.augmentation2, item.augmentation3};
}

void Line(Parent prompt, std::string_view text, std::string_view classes = "augment-dialog-detail") {
  ToolkitUI::Text(prompt, text, Concat("window-prompt-text ", classes));
}

// A price of zero or less adds no line at all, so callers pass the amount without checking it
// first.
void Price(Parent prompt, std::string_view caption, std::int64_t price) {
  if (price > 0) Line(prompt, Concat(caption, ServiceAmount(price), L::T(" остры")), "augment-dialog-fee");
}

}  // namespace

void AugmentationWindow::BuildStones(const ToolkitWindow& window) {
  const Ref<Element> prompt = BuildPrompt(
      slot.toolkit, window,
      {.name = "augment-stone-picker", .title = L::T("Камень жизни"), .close = [this] { Ask(Prompt::None); }});
  const Ref<Element> list = ToolkitUI::Scroll(prompt, "window-prompt-content augment-stone-list");
  for (const auto& [objectId, item] : *Bag().Items()) {
    if (!AugmentStore::LifeStone(item.get())) continue;
    // A stone that the catalog does not know is still listed, with the default grade and level.
    const AugmentCatalog::Stone stone =
        AugmentCatalog::FindStone(item->itemId) ? *AugmentCatalog::FindStone(item->itemId) : AugmentCatalog::Stone{};
    // The choice is kept as an item id, not an object id. Two stacks of the same stone therefore
    // both appear as chosen.
    const auto choose = [this, id = item->itemId] {
      stoneItemId = id;
      Ask(Prompt::None);
    };
    const Ref<Element> row = slot.items.Row(
        list, {.name = Concat("augment-stone-", item->itemId),
               .itemId = item->itemId,
               .detail = L::F("{0} · с {1} уровня · в сумке {2}", AugmentCatalog::StoneGrade(stone.grade),
                              stone.playerLevel, ServiceAmount(item->count)),
               .chosen = item->itemId == stoneItemId,
               .tap = choose});
    // A stone above the player's level stays in the list but cannot be tapped: for a stone of
    // level 76, a player of level 75 gets a disabled row with the count marked as short.
    const bool usable = PlayerLevel() >= stone.playerLevel;
    row->SetEnabled(usable);
    row->Find(".commerce-item-count")->ToggleClass("commerce-short", !usable);
  }
  // Tested after the loop, since only then is it known whether any item passed the life stone
  // filter.
  if (list->Content()->Count() == 0)
    ToolkitUI::EmptyState(list, L::T("В сумке нет камней жизни"), "bag",
                          L::T("Камни жизни выпадают из монстров с 46 уровня."));
}

// An empty detail leaves out the second line, as BuildRemove() does.
void AugmentationWindow::Heading(Parent prompt, const InventoryItem& item, std::string_view detail) {
  const Ref<Element> row = ToolkitUI::Box(prompt, "row augment-dialog-heading");
  slot.items.Icon(row, item);
  const Ref<Element> copy = ToolkitUI::Box(row, "grow augment-dialog-copy");
  ToolkitUI::RichText(copy, slot.items.labels.ItemTitle(item.itemId, item.enchant), "augment-dialog-title");
  if (!detail.empty()) ToolkitUI::Text(copy, detail, "dim augment-dialog-detail");
}

void AugmentationWindow::BuildDetail(const ToolkitWindow& window, const InventoryItem& item) {
  const std::int32_t id = item.objectId;
  const bool augmented = AugmentStore::Augmented(&item), queued = Queued(id);
  const auto close = [this] { Ask(Prompt::None); };
  const Ref<Element> prompt = BuildPrompt(
      slot.toolkit, window,
      {.name = "augment-detail", .title = augmented ? L::T("Аугментация") : L::T("Аугментации нет"), .close = close});
  const Ref<Element> content = ToolkitUI::Scroll(prompt, "window-prompt-content");
  const AugmentCatalog::Target* target = TargetOf(&item);
  // A default target stands in when the item has none, so grade and kind can be read below without
  // null checks.
  const AugmentCatalog::Target known = target ? *target : AugmentCatalog::Target{};
  Heading(content, item,
          L::F("Грейд {0} · {1}", MobileAutoSupplyCatalog::Grade(known.grade), ToLower(L::T(Kinds[int(known.kind)]))) +
              (item.equipped ? L::T(" · надет") : ""));
  if (augmented) BuildEffects(content, OptionOf(item));
  if (const AugmentCatalog::Fee* fee = AugmentCatalog::FindFee(known.grade)) {
    const std::string gem =
        fee->gemItemId > 0 ? Concat(slot.items.labels.Item(fee->gemItemId), " ×", fee->gemCount, " · ") : "";
    // The gems are part of the caption, so this line, gems included, appears only if the ostra fee
    // is above zero.
    Price(content, L::T("Вставка: ") + gem, fee->ostra);
  }
  Price(content, L::T("Снятие: "), ReplacePrice(item));
  if (augmented && queued)
    Line(content, L::T("Текущая аугментация будет заменена новой."), "commerce-short augment-warning");

  const Ref<Element> buttons = ToolkitUI::Box(prompt, "row commerce-actions augment-dialog-buttons");
  if (augmented) {
    slot.toolkit.Button(buttons, L::T("Снять аугментацию"),
                        [this, id] {
                          // Closing comes first because RequestRemoval() may open the removal
                          // prompt through Ask(). In the opposite order that prompt would be
                          // closed at once.
                          Ask(Prompt::None);
                          RequestRemoval(id);
                        },
                        {.name = "augment-detail-remove",
                         .kind = ButtonKind::Weighty,
                         .classes = "augment-remove",
                         .enabled = !Busy() && store.IsOpen()});
  }
  const auto toggle = [this, id] {
    ToggleQueue(id);
    Ask(Prompt::None);
  };
  // The queue limit applies only to adding. With a full queue, an item that is already in it can
  // still be taken out, while others get a disabled button.
  slot.toolkit.Button(buttons,
                      queued      ? L::T("Убрать из очереди")
                      : augmented ? L::T("Заменить")
                                  : L::T("В очередь"),
                      toggle,
                      {.name = "augment-detail-queue",
                       .kind = queued ? ButtonKind::Plain : ButtonKind::Primary,
                       .classes = queued ? "grow augment-plain" : "",
                       .enabled = !Busy() && (queued || queue.size() < QueueLimit)});
}

void AugmentationWindow::BuildReplace(const ToolkitWindow& window) {
  const std::vector<InventoryItem> augmented = AugmentedInQueue();
  // The queue can change while this prompt is up, as Observe() drops items that left the bag. With
  // no augmented item left there is nothing to confirm.
  if (augmented.empty()) return Ask(Prompt::None);
  const auto close = [this] { Ask(Prompt::None); };
  const Ref<Element> prompt = BuildPrompt(
      slot.toolkit, window, {.name = "augment-replace-prompt", .title = L::T("Заменить аугментацию?"), .close = close});
  const Ref<Element> content = ToolkitUI::Scroll(prompt, "window-prompt-content");
  const Ref<Element> items = ToolkitUI::Box(content, "row wrap augment-replace-items");
  std::int64_t price = 0;
  for (const InventoryItem& item : augmented) {
    slot.items.Cell(items, item, "")->AddClass("bench-tile");
    // One sum for all items: removals of 1000 and 2500 are shown as 3500.
    price += ReplacePrice(item);
  }
  Line(content, L::F("С выбранных предметов ({0}) прежняя аугментация будет снята автоматически, затем вставлен новый "
                     "камень жизни.",
                     augmented.size()));
  Price(content, L::T("Снятие: "), price);
  Line(content, L::T("Прежние свойства пропадут, камни жизни не вернутся. Надетые предметы будут сняты с персонажа."));
  const Ref<Toggle> remember =
      PromptToggle(content, L::T("Запомнить выбор до перезапуска игры"), "augment-replace-remember");

  const Ref<Element> buttons = ToolkitUI::Box(prompt, "row commerce-actions augment-dialog-buttons");
  slot.toolkit.Button(buttons, L::T("Отмена"), close, {.name = "augment-replace-cancel", .classes = "augment-plain"});
  const auto accept = [this, remember] {
    // The |= keeps an earlier "remember" even if the box is left unticked this time.
    replaceRemembered |= remember->Value();
    // The argument skips the question about augmented items, which would otherwise lead straight
    // back here. StartRun() closes the prompt itself once its other checks pass.
    StartRun(true);
  };
  slot.toolkit.Button(buttons, L::T("Подтвердить"), accept,
                      {.name = "augment-replace-accept",
                       .kind = ButtonKind::Confirm,
                       .classes = "augment-replace-go",
                       .enabled = store.IsOpen() && !store.Pending()});
}

void AugmentationWindow::BuildRemove(const ToolkitWindow& window, const InventoryItem& item) {
  const auto close = [this] { Ask(Prompt::None); };
  const Ref<Element> prompt = BuildPrompt(
      slot.toolkit, window, {.name = "augment-remove-prompt", .title = L::T("Снять аугментацию?"), .close = close});
  const Ref<Element> content = ToolkitUI::Scroll(prompt, "window-prompt-content");
  Heading(content, item, {});
  BuildEffects(content, OptionOf(item));
  Price(content, L::T("Стоимость: "), ReplacePrice(item));
  Line(content, L::T("Эти свойства пропадут, камень жизни не вернётся.") +
                    (item.equipped ? L::T(" Предмет будет снят с персонажа.") : ""));
  const Ref<Toggle> remember =
      PromptToggle(content, L::T("Больше не спрашивать до перезапуска игры"), "augment-remove-remember");

  const Ref<Element> buttons = ToolkitUI::Box(prompt, "row commerce-actions augment-dialog-buttons");
  slot.toolkit.Button(buttons, L::T("Отмена"), close, {.name = "augment-remove-cancel", .classes = "augment-plain"});
  const auto remove = [this, remember, id = item.objectId] {
    // The box is read before RemoveOne(), whose first act is to close this prompt.
    removeRemembered |= remember->Value();
    return RemoveOne(id);
  };
  // The handler returns the task of RemoveOne(), so it goes through Request() instead of Button().
  slot.toolkit.Request(buttons, L::T("Снять"), remove,
                       {.name = "augment-remove-accept",
                        .kind = ButtonKind::Danger,
                        .classes = "augment-remove",
                        .enabled = store.IsOpen() && !store.Pending()});
}

}  // namespace orvessa
