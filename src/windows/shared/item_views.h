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
  std::string title;  // plain text; if empty, the item's own name
  std::string detail, figure;
  bool chosen = false;
  bool explains = false;  // a tap on the icon shows the item's tooltip, and does not press the row
  ToolkitUI::Press tap;   // if unset, the row is no button
};

struct ItemTile {
  std::string name, classes, badge;
  bool enabled = true;
  ToolkitUI::Press tap;
  ToolkitUI::Press hold{};  // if unset, a hold shows the item's tooltip
};

// Shows items and skills in the windows: names, tooltips, and icons that are loaded while they are in view.
class ItemViews {
 public:
  explicit ItemViews(ToolkitUI& toolkit);

  // Icons in a frame of 44 units. A tap on the icon of an item shows its tooltip.
  Ref<Element> Icon(ToolkitUI::Parent parent, int itemId);
  Ref<Element> Icon(ToolkitUI::Parent parent, const InventoryItem& item);
  Ref<Element> SkillIcon(ToolkitUI::Parent parent, int skillId, int level, int sublevel = 0);
  // Pictures without a frame, which take no pointer. Their size is set by the classes.
  Ref<ui::Image> Picture(ToolkitUI::Parent parent, int itemId, std::string_view classes);
  Ref<ui::Image> Picture(ToolkitUI::Parent parent, const IconKey& key, std::string_view classes);
  // For the few pictures of the HUD and of cards: an "item-image" that is loaded at once, whether it is in view or not.
  Ref<ui::Image> Icon(ToolkitUI::Parent parent, const IconKey& key);
  void Bind(const Ref<ui::Image>& image, const IconKey& key) { atlas.ConfigureToolkitImage(image, key); }
  Ref<ui::Image> PagePicture(ToolkitUI::Parent parent, std::string_view reference);
  // Shows the enchantment, and `badge` for a count. A hold shows the item's tooltip; clicks are left to the caller.
  Ref<ui::Button> Cell(ToolkitUI::Parent parent, const InventoryItem& item, std::string_view badge);
  // Does the same for an item that can be tapped, in a grid to choose from. The tile also has the class "item-of-ID".
  Ref<ui::Button> Tile(ToolkitUI::Parent parent, const InventoryItem& item, ItemTile tile);
  // A hold on the row shows the item's tooltip.
  Ref<Element> Row(ToolkitUI::Parent parent, ItemRow row);
  // Returns nullopt for an item that neither the catalog nor the built-in labels contain.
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
