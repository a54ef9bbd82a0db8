#pragma once

#include <memory>
#include <optional>

#include "data/labels/game_labels.h"
#include "data/labels/tooltip_catalog.h"
#include "ui/icons/icon_atlas.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

struct InventoryItem;

struct ItemRow {
  std::string name;
  int itemId = 0;
  std::string title;  // plain; empty: the item's own
  std::string detail, figure;
  bool chosen = false;
  ToolkitUI::Press tap;  // without it the row is no button
};

struct ItemTile {
  std::string name, classes, badge;
  bool enabled = true;
  ToolkitUI::Press tap;
  ToolkitUI::Press hold{};  // without it, holding it shows the item's tooltip
};

// Items and skills as the windows show them: names, tooltips, and icons that are loaded while they are in view.
class ItemViews {
 public:
  explicit ItemViews(ToolkitUI& toolkit);

  // In a frame of 44 units. A tap on an item's shows its tooltip.
  Ref<Element> Icon(ToolkitUI::Parent parent, int itemId);
  Ref<Element> Icon(ToolkitUI::Parent parent, const InventoryItem& item);
  Ref<Element> SkillIcon(ToolkitUI::Parent parent, int skillId, int level, int sublevel = 0);
  // The bare picture, which takes no pointer. Its classes give it its size.
  Ref<ui::Image> Picture(ToolkitUI::Parent parent, int itemId, std::string_view classes);
  Ref<ui::Image> Picture(ToolkitUI::Parent parent, const IconKey& key, std::string_view classes);
  // For the few pictures of the HUD and of cards: an "item-image" that is loaded at once, in view or not.
  Ref<ui::Image> Icon(ToolkitUI::Parent parent, const IconKey& key);
  void Bind(const Ref<ui::Image>& image, const IconKey& key) { atlas.ConfigureToolkitImage(image, key); }
  Ref<ui::Image> PagePicture(ToolkitUI::Parent parent, std::string_view reference);
  // With its enchantment, and `badge` for a count. Holding it shows its tooltip; a click is the caller's.
  Ref<ui::Button> Cell(ToolkitUI::Parent parent, const InventoryItem& item, std::string_view badge);
  // The same for one that can be tapped, in a grid to choose from. It also has the class "item-of-ID".
  Ref<ui::Button> Tile(ToolkitUI::Parent parent, const InventoryItem& item, ItemTile tile);
  // Holding it shows the item's tooltip.
  Ref<Element> Row(ToolkitUI::Parent parent, ItemRow row);
  // None for an item that neither the catalog nor the built-in labels have.
  std::optional<std::string> KnownName(int itemId);

  // Once a frame.
  void Observe(double now);
  // After a disconnect.
  void Release();

  MobileGameLabels labels;
  MobileTooltipCatalog tooltips;

 private:
  Ref<ui::Button> Face(ToolkitUI::Parent parent, const InventoryItem& item, std::string_view badge);
  Ref<Element> Framed(ToolkitUI::Parent parent, const IconKey& key);

  ToolkitUI& toolkit;
  MobileIconAtlas atlas;
  std::shared_ptr<ToolkitViewport> viewport;
  double refreshAt = 0;
};

}  // namespace orvessa
