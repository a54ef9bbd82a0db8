/*
 * Puts HUD markers on the nearest dropped items that are on screen. Show rescans at intervals to
 * decide which item has which marker, and moves the taken markers on each call so that they follow
 * the camera. A marker with objectId 0 is free; its elements stay for the next item. At tests a
 * tap against the markers that are visible. Show does nothing until Build has made the layer.
 */
#include "objects/ground_items/ground_item_markers.h"

#include "engine/render/camera.h"
#include "engine/ui/controls.h"
#include "engine/ui/panels.h"
#include "objects/ground_items/nearest_drops.h"
#include "runtime/culture.h"
#include "ui/icons/icon_viewport.h"
#include "ui/shell/interface_document.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr double ScanSeconds = 0.25;
constexpr float AnchorLift = 0.1f, TapSlop = 7, LeastMove = 0.5f;
constexpr Vec2 AnchorInMarker{64, 35};

}  // namespace

// Hide comes first because it unbinds the old images, which are lost once markers is reset. The
// viewport is made once and serves later HUDs too.
void GroundItemMarkers::Build(const Ref<Element>& parent) {
  Hide();
  if (!viewport) viewport = icons.CreateToolkitViewport(MaximumMarkers);
  markers = {};
  layer = ToolkitUI::Ignored(ToolkitUI::Box(parent, "ground-items"));
  layer->SetName("ground-items");
  if (const auto sheet = c.engine.panels.LoadSheet("MobileInterface/CombatWorld")) layer->AddSheet(sheet);
  layer->MoveTo(0);
}

void GroundItemMarkers::Show() {
  if (!layer) return;
  if (c.Now() >= nextScan) {
    nextScan = c.Now() + ScanSeconds;
    Scan();
    viewport->Refresh();
  }
  for (Marker& marker : markers) {
    if (marker.objectId != 0) Place(marker);
  }
}

void GroundItemMarkers::Hide() {
  for (Marker& marker : markers) Free(marker);
  // Makes the next Show scan at once.
  nextScan = 0;
}

// Empty if the item is out of range, behind the camera or outside the picture. Distances are
// compared squared: the limit is 400 * 400 = 160000.
std::optional<Vec2> GroundItemMarkers::OnScreen(const GroundItem& item, float lift) const {
  if (SquaredDistance(item.position, c.Player()->position) > VisibleRange * VisibleRange) return {};
  const Camera& camera = c.camera.View();
  const Vec3 seen = camera.ToScreen(EnginePosition(item.position) + Vec3(0, lift, 0));
  return seen.z > 0 && Rect{0, 0, camera.PixelSize().x, camera.PixelSize().y}.Contains(seen) ? std::optional(Vec2(seen))
                                                                                             : std::nullopt;
}

// An item keeps its marker for as long as it is among the nearest.
void GroundItemMarkers::Scan() {
  NearestDrops<MaximumMarkers> nearest;
  for (const auto& [id, item] : c.client.stores.world.lifecycle.Drops()) {
    if (OnScreen(item, 0)) nearest.Offer({SquaredDistance(item.position, c.Player()->position), id});
  }
  // Freeing must come before assigning. At most 16 items are chosen for 16 markers, and each holds
  // one at most, so the search for a free marker below always succeeds.
  for (Marker& marker : markers) {
    if (!nearest.Contains(marker.objectId)) Free(marker);
  }
  for (const auto& entry : nearest.Sorted()) {
    auto marker = std::ranges::find(markers, entry.objectId, &Marker::objectId);
    if (marker == markers.end()) marker = std::ranges::find(markers, 0, &Marker::objectId);
    // Also done for items that keep their marker, so that a changed count reaches the text.
    Assign(*marker, *ItemOf(entry.objectId));
  }
}

void GroundItemMarkers::Assign(Marker& marker, const GroundItem& item) {
  if (!marker.root) {
    marker.root = ToolkitUI::Ignored(ToolkitUI::Box(layer, "ground-item-marker"));
    marker.root->SetName("ground-item-marker");
    marker.image = ToolkitUI::Ignored(marker.root->Add<ui::Image>());
    marker.image->AddClass("ground-item-icon");
    marker.name = ToolkitUI::Ignored(ToolkitUI::Text(marker.root, {}, "ground-item-name"));
  }
  marker.objectId = item.objectId;
  marker.name->SetText(labels.Item(item.itemId) +
                       (item.count >= 2 ? " ×" + Culture::Current().Number(item.count, "N0") : ""));
  viewport->Bind(marker.image, IconKey::Item(item.itemId));
}

void GroundItemMarkers::Free(Marker& marker) {
  // The exchange makes a second call harmless: a marker that is already free is not unbound again.
  if (std::exchange(marker.objectId, 0) == 0 || !marker.root) return;
  viewport->Unbind(marker.image);
  marker.root->Show(false);
}

void GroundItemMarkers::Place(Marker& marker) {
  const GroundItem* item = ItemOf(marker.objectId);
  // An item can vanish between scans; its marker is hidden here and freed by the next scan.
  const std::optional<Vec2> seen = item ? OnScreen(*item, AnchorLift) : std::nullopt;
  marker.root->Show(seen.has_value());
  if (!seen) return;
  // The anchor, not the corner, goes on the item: for an item at (200, 100) the marker is moved to
  // (136, 65).
  const Vec2 point = layer->FromPanel(c.document.panel->FromScreen(*seen)) - AnchorInMarker;
  // Skips tiny moves. placed outlives Free because the element keeps its translation too, so the
  // comparison still holds for the next item.
  if (marker.placed && glm::distance(point, *marker.placed) <= LeastMove) return;
  marker.placed = point;
  marker.root->Set(ui::style::Translate, ui::Offset{point.x, point.y});
}

int GroundItemMarkers::At(Vec2 pixels) const {
  const Vec2 tap = c.document.panel->FromScreen(pixels);
  NearestDrops<1> nearest;
  for (const Marker& marker : markers) {
    const GroundItem* item = marker.root && marker.root->IsVisible() ? ItemOf(marker.objectId) : nullptr;
    if (!item || !IsGroundItemInPickupRange(c.Player()->position, item->position)) continue;
    const Rect icon = marker.image->PanelRect();
    // Half the icon plus the slop on each axis: an icon 40 wide accepts taps up to 27 from its
    // centre. Where icons overlap, the item nearest to the player wins.
    if (glm::all(glm::lessThanEqual(glm::abs(tap - icon.Center()), icon.Size() / 2.0f + TapSlop)))
      nearest.Offer({SquaredDistance(item->position, c.Player()->position), item->objectId});
  }
  return nearest.Sorted().empty() ? 0 : nearest.Sorted().front().objectId;
}

// Includes markers that are assigned but hidden because their item is off screen.
int GroundItemMarkers::Count() const { return MaximumMarkers - int(std::ranges::count(markers, 0, &Marker::objectId)); }

}  // namespace orvessa
