#pragma once

#include <array>

#include "data/labels/game_labels.h"
#include "hud/hud_context.h"
#include "ui/icons/icon_atlas.h"
#include "ui/shell/display_lookup_watch.h"

namespace orvessa {

// What lies within the player's reach: a short list on the HUD or, when that cannot be built, a slot over each item.
class NearbyLoot {
 public:
  explicit NearbyLoot(const HudContext& context) : c(context) {}

  void BuildLootToolkit(ToolkitUI::Parent parent);
  // From OnGui; `safe` is in the units of the GUI.
  void DrawMarkers(const Rect& safe);

  // Picks an item up. Unset, a tap does nothing.
  std::function<void(int objectId)> pickup;

 private:
  static constexpr std::size_t ToolkitLootLimit = 3, MarkerLimit = 8;
  // Object ids, nearest first, filled up with 0.
  template <std::size_t Limit>
  std::array<int, Limit> Nearest() const;
  const GroundItem* InReach(int objectId) const;
  void Refresh();
  Ref<Element> LootEntry(const GroundItem& item);
  void SelectLoot(int objectId);
  bool IsFree(const Rect& slot, const Rect& safe) const;
  std::optional<Rect> SlotFor(const GroundItem& item, const Rect& safe) const;

  const HudContext& c;
  MobileGameLabels items;
  MobileIconAtlas icons;
  DisplayLookupWatch names;  // names may arrive later than their items

  Ref<Element> list;
  std::optional<std::pair<std::array<int, ToolkitLootLimit>, std::int64_t>> shown;
  bool fallsBack = false;
  std::vector<Rect> markerAreas;
};

}  // namespace orvessa
