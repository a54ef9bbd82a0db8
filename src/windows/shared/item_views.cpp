/*
 * Builds the elements that show items and skills, from bare images to cells, tiles and rows.
 * Pictures share one viewport, which loads their icons as they come into view and is driven by
 * Observe; when it is full, the atlas configures the image directly. Framed and Face are the
 * common bases, on which other methods put tooltips and press handling. The tooltip handlers keep
 * a pointer to this object, so it must outlive the elements.
 */
#include "windows/shared/item_views.h"

#include "data/catalog/display_data_provider.h"
#include "runtime/text.h"
#include "settings/sound/game_audio_settings.h"
#include "state/inventory/inventory_item.h"
#include "ui/icons/icon_viewport.h"
#include "ui/toolkit/hold.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr int ItemServiceIconLimit = 512;
constexpr double RefreshSeconds = 0.15, HoldSeconds = 0.42;

}  // namespace

ItemViews::ItemViews(ToolkitUI& toolkit) : toolkit(toolkit) { Release(); }

// Makes a new viewport once the atlas is disposed. The constructor runs this too, so the other
// methods find a viewport from the start.
void ItemViews::Release() {
  atlas.Dispose();
  viewport = atlas.CreateToolkitViewport(ItemServiceIconLimit);
  viewport->unbindOnDetach = true;
}

void ItemViews::Observe(double now) {
  // refreshAt is left alone while nothing is bound, so after an idle spell the first new picture
  // is refreshed on the next call, without waiting 0.15 seconds.
  if (now < refreshAt || viewport->BoundImages() == 0) return;
  refreshAt = now + RefreshSeconds;
  viewport->Refresh();
}

Ref<ui::Image> ItemViews::Picture(ToolkitUI::Parent parent, const IconKey& key, std::string_view classes) {
  const Ref<ui::Image> image = ToolkitUI::Ignored(parent->Add<ui::Image>());
  image->AddClass(classes);
  // Flushes only at the limit. If that releases 12 of the 512 images, the count falls to 500 and
  // the new one still fits; if it releases none, the image does without the viewport.
  if (viewport->BoundImages() == ItemServiceIconLimit) viewport->FlushDetached();
  // In a very long list, the images for which the viewport has no room load their icons themselves.
  viewport->BoundImages() < ItemServiceIconLimit ? viewport->Bind(image, key) : Bind(image, key);
  return image;
}

Ref<ui::Image> ItemViews::Picture(ToolkitUI::Parent parent, int itemId, std::string_view classes) {
  return Picture(parent, IconKey::Item(itemId), classes);
}

Ref<ui::Image> ItemViews::Icon(ToolkitUI::Parent parent, const IconKey& key) {
  const Ref<ui::Image> image = ToolkitUI::Ignored(parent->Add<ui::Image>());
  image->AddClass("item-image");
  Bind(image, key);
  return image;
}

Ref<ui::Image> ItemViews::PagePicture(ToolkitUI::Parent parent, std::string_view reference) {
  const Ref<ui::Image> image = ToolkitUI::Ignored(parent->Add<ui::Image>());
  image->tooltip = reference;
  atlas.ConfigureHtmlImage(image, reference);
  return image;
}

Ref<Element> ItemViews::Framed(ToolkitUI::Parent parent, const IconKey& key) {
  const Ref<Element> frame = ToolkitUI::Box(parent, "commerce-icon");
  Picture(frame, key, "commerce-icon-image");
  return frame;
}

Ref<Element> ItemViews::Icon(ToolkitUI::Parent parent, int itemId) {
  const Ref<Element> frame = Framed(parent, IconKey::Item(itemId));
  toolkit.Tip(frame, [this, itemId] { return tooltips.CatalogItem(itemId); }, {.showOnTap = true});
  return frame;
}

Ref<Element> ItemViews::Icon(ToolkitUI::Parent parent, const InventoryItem& item) {
  const Ref<Element> frame = Framed(parent, IconKey::Item(item.itemId));
  // Captures a copy of the item: the tooltip is composed when it is asked for, and the reference
  // may be gone by then.
  toolkit.Tip(frame, [this, item] { return tooltips.Item(item); }, {.showOnTap = true});
  return frame;
}

Ref<Element> ItemViews::SkillIcon(ToolkitUI::Parent parent, int skillId, int level, int sublevel) {
  return Framed(parent, IconKey::Skill(skillId, level, sublevel));
}

// Sets no tooltip and no click handler; Cell and Tile add their own.
Ref<ui::Button> ItemViews::Face(ToolkitUI::Parent parent, const InventoryItem& item, std::string_view badge) {
  const Ref<ui::Button> cell = parent->Add<ui::Button>();
  cell->SetName(Concat("item-", item.objectId));
  cell->AddClass("item-cell");
  if (const std::string grade = ToUpper(tooltips.Grade(item.itemId)); !grade.empty())
    cell->AddClass(ToolkitUI::GradeClass(grade));
  Picture(cell, item.itemId, "item-image");
  if (item.enchant > 0) ToolkitUI::Ignored(ToolkitUI::Text(cell, Concat('+', item.enchant), "badge"));
  if (!badge.empty()) ToolkitUI::Ignored(ToolkitUI::Text(cell, badge, "badge count"));
  if (item.equipped) ToolkitUI::Ignored(cell->Add<ToolkitGlyph>("equip-body"))->AddClass("item-worn");
  return cell;
}

Ref<ui::Button> ItemViews::Cell(ToolkitUI::Parent parent, const InventoryItem& item, std::string_view badge) {
  const Ref<ui::Button> cell = Face(parent, item, badge);
  toolkit.Tip(cell, [this, item] { return tooltips.Item(item); });
  return cell;
}

Ref<ui::Button> ItemViews::Tile(ToolkitUI::Parent parent, const InventoryItem& item, ItemTile tile) {
  const Ref<ui::Button> cell = Face(parent, item, tile.badge);
  // Replaces the name made from the object id, which Face has set.
  cell->SetName(tile.name);
  cell->AddClass(Concat("item-of-", item.itemId, ' ', tile.classes));
  cell->SetEnabled(tile.enabled);
  // Runs for taps and holds alike. The call of invalidate comes last, so whatever it refreshes
  // sees the result of the action.
  const auto act = [invalidate = toolkit.invalidate](const ToolkitUI::Press& action) {
    GameAudioSettings::Click();
    action();
    invalidate();
  };
  cell->On<Click>([act, tap = std::move(tile.tap)] { act(tap); });
  if (tile.hold) {
    ListenForHold(cell, HoldSeconds, [cell = cell.Get(), act, hold = std::move(tile.hold)] {
      EndPresses(cell);
      act(hold);
    });
  } else {
    toolkit.Tip(cell, [this, item] { return tooltips.Item(item); });
  }
  return cell;
}

Ref<Element> ItemViews::Row(ToolkitUI::Parent parent, ItemRow row) {
  const Ref<Element> line =
      row.tap ? Ref<Element>(toolkit.Button(parent, "", std::move(row.tap))) : ToolkitUI::Box(parent);
  line->RemoveClass("dialog-action");
  line->AddClass("row commerce-item-row");
  line->ToggleClass("commerce-chosen", row.chosen);
  line->SetName(row.name);
  if (row.explains) {
    // Ends the click at the icon, which lies inside the row; otherwise it would go on to the row's
    // own handler.
    Icon(line, row.itemId)->On<Click>([](Click& event) { event.Stop(); });
  } else {
    Framed(line, IconKey::Item(row.itemId));
  }
  const Ref<Element> text = ToolkitUI::Box(line, "commerce-item-text");
  if (row.title.empty()) {
    ToolkitUI::RichText(text, labels.ItemTitle(row.itemId), "commerce-item-name");
  } else {
    ToolkitUI::Text(text, row.title, "commerce-item-name");
  }
  if (!row.detail.empty()) ToolkitUI::Text(text, row.detail, "commerce-item-count");
  if (!row.figure.empty()) ToolkitUI::Text(line, row.figure, "commerce-price");
  toolkit.Tip(line, [this, itemId = row.itemId] { return tooltips.CatalogItem(itemId); });
  return line;
}

// Looks in the display overlay first, and in the bundled labels only if that has no record. The
// name itself comes from labels.Item, not from the record that was found.
std::optional<std::string> ItemViews::KnownName(int itemId) {
  if (!MobileDisplayOverlay::FindLabel("item", itemId).record && labels.BundledItem(itemId).empty())
    return std::nullopt;
  return labels.Item(itemId);
}

}  // namespace orvessa
