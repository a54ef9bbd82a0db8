/*
 * Lays out the supply window: tabs for the modes, the current item with its switch, a threshold or
 * the weapon, and a paged list of items to choose from. Taps go to AutoSupplies, which decides
 * what happens and also holds the open mode. Whatever changes the layout is part of Key, while
 * counts, status and the state of buttons are renewed in place through Follow. A moved slider is
 * kept in threshold until Open drops it, and reaches AutoSupplies when the player saves.
 */
#include "inventory/supplies/supplies_page.h"

#include "inventory/items/bag_rules.h"
#include "runtime/numbers.h"
#include "state/inventory/automation.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.2;

// The first call is made at once, or the texts, which are created empty, would stay so until the
// timer first fires.
void Follow(const Ref<Element>& element, const std::function<void()>& refresh) {
  refresh();
  element->Every(RefreshSeconds, refresh);
}

std::int32_t ObjectOf(const InventoryItem* item) { return item ? item->objectId : 0; }

}  // namespace

// Also called on a change of tab: a threshold of 30 that was set for CP but not saved must not
// appear under MP.
void SuppliesPage::Open() {
  paging.page = 0;
  threshold.reset();
}

WindowFrame SuppliesPage::Frame() const {
  return {.title = L::T("Автоиспользование предметов"),
          .name = "panel-supplies",
          .classes = "inventory-window supply-window"};
}

// Counts and pending requests are not part of the key: they are updated in place.
void SuppliesPage::Key(ViewKey& key) const {
  const SupplyMode mode = supplies.supplyMode;
  // AutoSupplies keeps resources for three modes, none of them shots, so Threshold must not be
  // asked about shots; they add 0 instead. For HP, a new threshold from the server changes the key
  // too.
  key.Add(mode, paging.page, slot.Bag().ItemSetRevision(), slot.Bag().Equipment(), ObjectOf(supplies.SupplyItem(mode)),
          slot.Client().stores.automation.HasSettings(), IsShot(mode) ? 0 : supplies.Threshold(mode));
}

void SuppliesPage::Build(const ToolkitWindow& window) {
  const SupplyMode mode = supplies.supplyMode;
  window.body->AddClass("supply-body");
  std::vector<std::string> titles;
  for (const SupplyMode each : SupplyTabModes) titles.emplace_back(SupplyBadge(each));
  const auto choose = [this](int tab) {
    supplies.OpenSupply(SupplyTabModes[tab]);
    Open();
  };
  // Tabs count in the order of SupplyTabModes, not of the enum: HP has the value 0 but is tab 1.
  toolkit.Tabs(window.body, std::move(titles), int(std::ranges::find(SupplyTabModes, mode) - SupplyTabModes.begin()),
               choose, "supply-tabs");
  const Ref<Element> columns = ToolkitUI::Box(window.body, "row supply-columns");
  const Ref<Element> list = ToolkitUI::Scroll(columns, "supply-scroll");
  BuildCurrent(ToolkitUI::Box(list, "row supply-card supply-current"), mode);
  const Ref<Element> settings = ToolkitUI::Box(list, "supply-card supply-settings");
  IsShot(mode) ? BuildWeapon(settings) : BuildThreshold(settings, mode);
  BuildChoices(ToolkitUI::Scroll(columns, "supply-list"), mode);
}

void SuppliesPage::BuildCurrent(ToolkitUI::Parent card, SupplyMode mode) {
  const Ref<Element> icon = ToolkitUI::Box(card, "item-cell supply-current-icon");
  icon->SetName("supply-current-icon");
  supplies.BuildSupplyIcon(icon, mode);
  const Ref<Element> info = ToolkitUI::Box(card, "grow supply-current-info");
  ToolkitUI::Text(info, SupplyName(mode), "supply-kind");
  const Ref<Label> status = ToolkitUI::Text(info, "", "supply-item-name"),
                   chip = ToolkitUI::Text(info, "", "supply-chip");
  status->SetName("supply-status");
  const Ref<Toggle> toggle = CheckBox(card, L::T("Авто"), "supply-auto-toggle");
  toggle->AddClass("supply-toggle");
  const auto refresh = [=, this] {
    const InventoryItem* item = supplies.SupplyItem(mode);
    // For shots, waiting means that they are wanted, whether or not the server has switched them
    // on. For potions it is false.
    const bool active = supplies.SupplyActive(mode), waiting = supplies.Follows(mode);
    status->SetText(item ? Concat(items.labels.Item(item->itemId), " × ", ShortcutCount(item->count))
                         : L::T("Предмет не выбран"));
    chip->SetText(active ? L::T("● Авто включено") : waiting ? L::T("● Ожидает заряды") : L::T("○ Авто выключено"));
    chip->ToggleClass("on", active);
    chip->ToggleClass("pending", waiting && !active);
    // Set silently, or a refresh that moves the toggle would call OnChange and send a request that
    // nobody asked for.
    toggle->SetSilently(active || waiting);
    // Locked while a request runs, since a second one would be dropped. Shots that wait without a
    // fitting item can still be switched off.
    toggle->SetEnabled(supplies.SupplyOnline() && !supplies.Sending() && (item || waiting));
  };
  Follow(card, refresh);
  // The toggle moves only when the state has changed.
  toggle->OnChange([this, mode, refresh](bool wanted, bool) {
    supplies.ToggleSupply(mode, wanted);
    // Puts the toggle back to the real state at once. For CP and MP the flag changes after the
    // message has been sent, so until then the toggle shows the old state.
    refresh();
  });
}

void SuppliesPage::BuildThreshold(ToolkitUI::Parent card, SupplyMode mode) {
  ToolkitUI::Text(card, L::T("Порог срабатывания"), "section supply-section");
  const Ref<Element> row = ToolkitUI::Box(card, "row supply-threshold-row");
  // Moving the slider changes threshold alone: 63.7 is kept as 64, and nothing is sent before the
  // save button is tapped.
  ToolkitUI::SliderBlock(
      ToolkitUI::Box(row, "grow"), Concat(L::T("При "), SupplyName(mode), " ≤"), 1, 100,
      float(threshold.value_or(supplies.Threshold(mode))), [](float value) { return Concat(RoundTo<int>(value), '%'); },
      [this](float value) { threshold = RoundTo<int>(value); }, "supply-threshold");
  const bool isHp = mode == SupplyMode::Hp;
  // An unmoved slider saves the threshold in force. The one for HP is read from the server's
  // settings, so the button waits until those have arrived.
  toolkit.Button(row, L::T("Сохранить"),
                 [this, mode] { supplies.SaveThreshold(mode, threshold.value_or(supplies.Threshold(mode))); },
                 {.name = "supply-save",
                  .kind = ButtonKind::Primary,
                  .enabled = !isHp || slot.Client().stores.automation.HasSettings()});
  ToolkitUI::Text(card,
                  isHp ? L::T("HP использует выбранное зелье при заданном пороге.")
                       : L::T("CP/MP работают, пока игра открыта. Настройки также передаются для офлайн-фарма. После "
                              "входа включите автоиспользование."),
                  "dim supply-note");
}

void SuppliesPage::BuildWeapon(ToolkitUI::Parent card) {
  const InventoryItem* weapon = supplies.SupplyWeapon();
  // The catalog entry is read without a null check, because SupplyWeapon returns an item only if
  // it has one.
  ToolkitUI::Text(card,
                  weapon ? Concat(L::T("Оружие: "), items.labels.Item(weapon->itemId), L::T(" · грейд "),
                                  MobileAutoSupplyCatalog::Grade(supplies.Catalog().Get(weapon->itemId)->grade))
                         : L::T("Оружие не надето"),
                  "section supply-section");
  ToolkitUI::Text(
      card,
      L::T("Включено по умолчанию. При смене оружия автоматически выбираются совместимые заряды из инвентаря. "
           "Выбранный вручную тип имеет приоритет. Универсальные PvE-заряды подходят любому грейду."),
      "dim supply-note");
}

void SuppliesPage::BuildChoices(ToolkitUI::Parent list, SupplyMode mode) {
  std::vector<Snapshot<InventoryItem>> accepted = SortedItems(slot.Bag());
  std::erase_if(accepted, [&](const auto& item) { return !supplies.SupplyAccepts(mode, *item); });
  const int count = int(accepted.size());
  ToolkitUI::Text(list, Concat(L::T("Выбор предмета · "), count), "section supply-section");
  const Ref<Element> choices = ToolkitUI::Box(list, "supply-choices");
  const auto [first, end] = paging.Rows(count);
  for (int at = first; at < end; ++at) BuildChoice(choices, mode, *accepted[at]);
  // Without a weapon no shot is accepted, so the list is empty even with a bag full of shots. The
  // text names this cause instead of saying that nothing fits.
  if (count == 0 && IsShot(mode) && !supplies.SupplyWeapon()) {
    ToolkitUI::EmptyState(choices, L::T("Сначала наденьте оружие"), "equip-weapon");
  } else if (count == 0) {
    ToolkitUI::EmptyState(choices, L::T("Подходящих предметов в инвентаре нет"), "potion");
  }
  Pager(toolkit, list, paging, count);
}

void SuppliesPage::BuildChoice(ToolkitUI::Parent list, SupplyMode mode, const InventoryItem& item) {
  // The callbacks run later, when the item may be gone, so they hold its object id and look it up
  // again.
  const std::int32_t id = item.objectId;
  const bool chosen = id == ObjectOf(supplies.SupplyItem(mode));
  const Ref<Element> row = ToolkitUI::Box(list, "row supply-choice");
  row->SetName(Concat("supply-choice-", item.itemId));
  row->ToggleClass("selected", chosen);
  items.Picture(ToolkitUI::Box(row, "item-cell"), item.itemId, "item-image");
  const Ref<Element> info = ToolkitUI::Box(row, "grow supply-choice-info");
  ToolkitUI::RichText(info, items.labels.ItemTitle(item.itemId), "supply-choice-name");
  const Ref<Label> count = ToolkitUI::Text(info, "", "dim");
  const Ref<Element> button =
      toolkit.Button(row, chosen ? L::T("Выбрано") : L::T("Выбрать"), [this, mode, id] { supplies.Choose(mode, id); },
                     {.name = Concat("supply-choose-", item.itemId), .classes = chosen ? "selected" : ""});
  Follow(row, [this, id, count, button] {
    // If the stack has gone, the last count stays until the list is rebuilt.
    if (const InventoryItem* now = slot.Bag().FindItem(id)) count->SetText("× " + ShortcutCount(now->count));
    button->SetEnabled(!supplies.Sending());
  });
}

}  // namespace orvessa
