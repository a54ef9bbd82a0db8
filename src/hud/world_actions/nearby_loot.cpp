/*
 * Offers the ground items within reach of a living player and passes the chosen one to `pickup`.
 * Nearest supplies the candidates for both views: Refresh fills the list from it, and DrawMarkers
 * places slots in the world while `fallsBack` is set, which it stays if building the list throws.
 * Object ids are kept instead of pointers, and InReach looks the item up again before each use,
 * since a drop can vanish or the player can move or die in between.
 */
#include "hud/world_actions/nearby_loot.h"

#include "engine/gui/gui.h"
#include "engine/render/camera.h"
#include "hud/combat/combat_context.h"
#include "objects/ground_items/nearest_drops.h"
#include "runtime/culture.h"
#include "ui/toolkit/mobile_ui_theme.h"
#include "windows/shared/amounts.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr double LootPollSeconds = 0.25;
constexpr int DemoLootItemId = 57, DemoLootCount = 1250;
constexpr float SlotSize = 48, SlotPitch = 52, MarkerLift = 0.15f;

}  // namespace

// Null when the player is not alive, the drop is gone or it is too far away. Callers skip the
// zeros that fill up Nearest through this check alone, so no drop may have the id 0.
const GroundItem* NearbyLoot::InReach(int objectId) const {
  const GroundItem* item = c.LivingPlayer() ? c.Stores().world.lifecycle.Drops().Find(objectId) : nullptr;
  return item && IsGroundItemInPickupRange(c.Player()->position, item->position) ? item : nullptr;
}

template <std::size_t Limit>
std::array<int, Limit> NearbyLoot::Nearest() const {
  NearestDrops<Limit> nearest;
  for (const auto& [id, item] : c.Stores().world.lifecycle.Drops()) {
    // Squared distances sort in the same order as distances and need no root.
    if (InReach(id)) nearest.Offer({SquaredDistance(item.position, c.Player()->position), id});
  }
  std::array<int, Limit> ids{};
  std::ranges::transform(nearest.Sorted(), ids.begin(), &NearestDrops<Limit>::Entry::objectId);
  return ids;
}

void NearbyLoot::BuildLootToolkit(ToolkitUI::Parent parent) {
  fallsBack = true;  // until the build has succeeded
  RequireCombatSheet(c);
  list = ToolkitUI::Ignored(ToolkitUI::Box(parent, "loot"));
  list->SetName("hud-loot");
  // Forces the next Refresh to fill the new, empty list even if the same items lie around.
  shown.reset();
  Refresh();
  list->Every(LootPollSeconds, [this] { Refresh(); });
  fallsBack = false;
}

void NearbyLoot::Refresh() {
  // The key of the names is part of the comparison, so a name that arrives late refills the list
  // although the ids are the same.
  const std::pair wanted(Nearest<ToolkitLootLimit>(), names.Key());
  if (std::exchange(shown, wanted) == wanted) return;
  list->Clear();
  names.Begin();
  for (const int id : wanted.first) {
    if (const GroundItem* item = InReach(id)) LootEntry(*item);
  }
  // While the HUD is being edited, a sample entry keeps an empty list visible.
  if (list->Count() == 0 && c.hud.Editing())
    LootEntry({.itemId = DemoLootItemId, .count = DemoLootCount})->AddClass("hud-demo");
  names.End();
  list->Show(list->Count() > 0);
}

Ref<Element> NearbyLoot::LootEntry(const GroundItem& item) {
  const Ref<Element> entry =
      ToolkitUI::HudButton(list, {}, [this, id = item.objectId] { SelectLoot(id); },
                           {.name = Concat("hud-loot-", list->Count()), .classes = "loot-entry"});
  const Ref<ui::Image> icon = ToolkitUI::Ignored(entry->Add<ui::Image>());
  icon->AddClass("loot-icon");
  icons.ConfigureToolkitImageOrNothing(icon, item.itemId);
  const std::string amount = item.count >= 2 ? " ×" + Culture::Current().Number(item.count, "N0") : "";
  ToolkitUI::Ignored(ToolkitUI::Text(entry, items.Item(item.itemId) + amount, "loot-name"));
  return entry;
}

void NearbyLoot::SelectLoot(int objectId) {
  // The list can be a quarter of a second old, so reach is checked again here.
  if (pickup && c.Entered() && InReach(objectId)) pickup(objectId);
}

// ---- In immediate mode

void NearbyLoot::DrawMarkers(const Rect& safe) {
  // Cleared before the early return, so areas of an earlier frame do not remain.
  markerAreas.clear();
  if (!fallsBack || c.ui.open.CoversWorld()) return;
  for (const int id : Nearest<MarkerLimit>()) {
    const GroundItem* item = InReach(id);
    const std::optional<Rect> slot = item ? SlotFor(*item, safe) : std::nullopt;
    if (!slot) continue;
    // Recorded at once, so the slots of the following items keep clear of this one.
    markerAreas.push_back(*slot);
    if (MobileUITheme::Slot(*slot, false, false)) SelectLoot(id);
    icons.Draw({slot->x + 3, slot->y + 3, SlotSize - 6, SlotSize - 6}, IconKey::Item(item->itemId));
    if (item->count > 1)
      MobileUITheme::Badge({slot->x, slot->MaxY() - 14, SlotSize, 14},
                           ShortAmount(item->count, 1000, std::array{"K", "M", "G"}));
  }
}

// Returns a place over the item, else the first free one from the middle of the bottom edge outwards and upwards.
std::optional<Rect> NearbyLoot::SlotFor(const GroundItem& item, const Rect& safe) const {
  const Vec3 seen = c.camera.View().ToScreen(EnginePosition(item.position) + Vec3(0, MarkerLift, 0));
  const Vec2 at = c.document.panel->FromScreen(Vec2(seen));
  // A point behind the camera has no usable place on the screen, hence the test of `z`. The slot
  // ends 2 units above the point: it starts 50 higher and is 48 tall.
  if (const Rect over{at.x - SlotSize / 2, at.y - 50, SlotSize, SlotSize}; seen.z > 0 && IsFree(over, safe))
    return over;
  for (float y = safe.MaxY() - 60; y >= safe.y + 86; y -= SlotPitch) {
    for (int i = 0; float(i) < safe.width / SlotPitch; ++i) {
      // Columns alternate around the middle: 0, 1, 2, 3, 4 become 0, -1, 1, -2, 2, which shifts
      // the slot by 0, -52, 52, -104, 104.
      const int column = i % 2 ? -(i + 1) / 2 : i / 2;
      const Rect slot{safe.Center().x - SlotSize / 2 + float(column) * SlotPitch, y, SlotSize, SlotSize};
      if (IsFree(slot, safe)) return slot;
    }
  }
  return std::nullopt;
}

bool NearbyLoot::IsFree(const Rect& slot, const Rect& safe) const {
  const auto isOpen = [&](Vec2 share) {
    // The safe area and the panel use GUI units, but the interface and joystick areas are in
    // pixels, so the point is needed in both.
    const Vec2 point = slot.Position() + share * slot.Size(), pixels = point * c.engine.gui.scale;
    return safe.Contains(point) && !c.ui.interfaceAreas.Contains(pixels) && !c.ui.joystickArea.Contains(pixels) &&
           !c.document.IsInterfaceElement(c.document.panel->Pick(point));
  };
  // The interface is tested at the centre and the four corners, the earlier markers by their whole
  // rectangle.
  return std::ranges::all_of(std::array<Vec2, 5>{{{0.5f, 0.5f}, {0, 0}, {1, 1}, {1, 0}, {0, 1}}}, isOpen) &&
         std::ranges::none_of(markerAreas, [&](const Rect& taken) { return taken.Overlaps(slot); });
}

}  // namespace orvessa
