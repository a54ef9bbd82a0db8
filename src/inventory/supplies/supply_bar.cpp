/*
 * Builds the row of supply slots on the HUD and the automatic-use controls at the foot of an item
 * shortcut's details. A slot shows the chosen item or a hidden icon with a placeholder over it,
 * and a click opens the supplies page for its mode. Counts and the check box poll the bag on a
 * timer, while the choice of items goes into the view key instead.
 */
#include "inventory/items/bag_rules.h"
#include "inventory/supplies/auto_supplies.h"
#include "protocol/localization.h"
#include "ui/toolkit/overlays/toolkit_auto_use_effect.h"
#include "ui/toolkit/toolkit_supply_placeholder.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.25;
// Indexed by int(mode), so the order must follow the enum: the mode with value 2 shows item 728.
constexpr int PlaceholderItems[] = {1539, 5592, 728, 1467, 3952};  // by mode
constexpr int PlainAutoUseKinds[] = {1, 4};                        // values of `automatic` in the catalog

}  // namespace

// The mode is set and the old notice cleared before Show, because the supplies page reads its
// notice from this object.
void AutoSupplies::OpenSupply(SupplyMode mode) {
  supplyMode = mode;
  notice.clear();
  slot.Show(PanelTab::Supplies);
}

void AutoSupplies::SupplyBarKey(ViewKey& key) const {
  for (const SupplyMode mode : SupplyTabModes) {
    const InventoryItem* item = SupplyItem(mode);
    // A mode without an item still adds 0, so each id keeps its place. Counts are left out, as the
    // timer in BuildSupplyBar renews them.
    key.Add(item ? item->itemId : 0);
  }
}

void AutoSupplies::BuildSupplyIcon(ToolkitUI::Parent cell, SupplyMode mode) const {
  const InventoryItem* item = SupplyItem(mode);
  const int itemId = item ? item->itemId : PlaceholderItems[int(mode)];
  const Ref<ui::Image> picture = slot.windows.items.Icon(cell, IconKey::Item(itemId));
  // Without a chosen item the icon is hidden but kept, because the placeholder is built from it.
  if (item) return;
  picture->Set(style::Visibility, Visibility::Hidden);
  ToolkitUI::Ignored(cell->Add<ToolkitSupplyPlaceholder>(picture, itemId))->AddClass("item-image supply-placeholder");
}

void AutoSupplies::BuildSupplyBar(ToolkitUI::Parent parent) {
  const Ref<Element> bar = ToolkitUI::Box(parent, "row supply-bar");
  bar->SetName("auto-supplies-bar");
  AddInventorySheet(bar);
  std::vector<std::pair<SupplyMode, Ref<Label>>> counts;
  for (const SupplyMode mode : SupplyTabModes) {
    const Ref<Element> cell = ToolkitUI::HudButton(bar, "", [this, mode] { OpenSupply(mode); },
                                                   {.name = Concat("supply-slot-", mode),
                                                    .classes = "supply-slot",
                                                    .hint = SupplyName(mode) + L::T(" · выбор и автоиспользование")});
    BuildSupplyIcon(cell, mode);
    ToolkitUI::Ignored(ToolkitUI::Text(cell, SupplyBadge(mode), "badge shortcut-index"));
    counts.emplace_back(mode, ToolkitUI::Ignored(ToolkitUI::Text(cell, "", "badge count")));
    cell->Add<ToolkitAutoUseEffect>([this, mode] { return slot.Online() && SupplyActive(mode); });
  }
  auto refresh = [this, counts, shown = std::int64_t(-1)]() mutable {
    // `shown` lives in the closure. The timer gets its copy after the first direct call, so it
    // does nothing until the bag's revision moves.
    if (const std::int64_t now = slot.Bag().ContentRevision(); std::exchange(shown, now) == now) return;
    for (const auto& [mode, label] : counts) {
      const InventoryItem* item = SupplyItem(mode);
      label->SetText(item && item->count > 0 ? ShortcutCount(item->count) : "");
    }
  };
  refresh();
  bar->Every(RefreshSeconds, refresh);
}

void AutoSupplies::BuildItemShortcutAutoFooter(ToolkitUI::Parent footer, int index) {
  const KnownShortcut* shortcut = slot.Bag().FindShortcut(index);
  const InventoryItem* item =
      shortcut && shortcut->kind == ShortcutKind::Item ? slot.Bag().FindItem(shortcut->id) : nullptr;
  if (!item) return;
  // An item that belongs to a supply mode gets a button to that mode's settings instead of a check
  // box of its own.
  if (const std::optional<SupplyMode> mode = ModeOf(item->itemId)) {
    ToolkitUI::HudButton(ToolkitUI::Box(footer, "row item-detail-buttons"),
                         L::T("Настроить авто · ") + SupplyName(*mode), [this, mode] { OpenSupply(*mode); },
                         {.name = "shortcut-supply-settings"});
    return;
  }
  const MobileAutoSupplyCatalog::Entry* entry = Catalog().Get(item->itemId);
  if (!entry || std::ranges::count(PlainAutoUseKinds, entry->automatic) == 0) return;
  const Ref<Toggle> toggle =
      CheckBox(ToolkitUI::Box(footer, "row shortcut-auto-line"), L::T("Авто использовать"), "shortcut-item-auto-use");
  // Keeps a copy of the shortcut and looks it up again on each use. When nothing is found, the box
  // shows unchecked and a click changes nothing.
  const auto current = [this, built = *shortcut] { return slot.Bag().FindStill(built); };
  const auto show = [toggle, current] { toggle->SetSilently(current() && current()->autoUse); };
  show();
  toggle->Every(RefreshSeconds, show);
  toggle->OnChange([=, this](bool wanted, bool) {
    // Puts the box back to the bag's state first. The player's wish shows once a later poll finds
    // it in the bag.
    show();
    if (current()) SetItemAutoUse(index, wanted);
  });
}

}  // namespace orvessa
