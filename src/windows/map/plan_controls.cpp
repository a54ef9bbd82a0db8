/*
 * Builds the buttons that open local plans from the full map and keeps them in step with the map
 * that is shown. The constructor makes empty containers; the first Refresh that finds a catalog
 * fills the list and creates the pins. Later calls renew the highlight and the floor buttons when
 * the active map has changed, and place the pins each time, since the viewport may have moved.
 * Plan buttons end in WorldMiniMap::OpenLocalPlan with a pointer or reference into the catalog, so
 * its maps must stay in place while the buttons exist.
 */
#include "windows/map/plan_controls.h"

#include "engine/ui/back.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

// Highlight finds the active entry by this prefix plus the id of the plan, so AddSection must name
// its buttons in the same way.
constexpr std::string_view EntryPrefix = "full-map-plan-item-";
constexpr Vec2 PinOffset{6, -36};  // keeps the town itself visible

Ref<Element> NamedBox(const Ref<Element>& parent, std::string_view name, std::string_view classes = {}) {
  const Ref<Element> box = ToolkitUI::Box(parent, classes);
  box->SetName(name);
  return box;
}

}  // namespace

PlanControls::PlanControls(WorldMiniMap& shown, const Ref<Element>& canvas, const Ref<Element>& pinParent)
    : map(shown), pinLayer(pinParent) {
  const Ref<Element> row = ToolkitUI::Ignored(NamedBox(canvas, "full-map-plan-row", "world-map-ui"));
  list = NamedBox(canvas, "full-map-plan-list", "world-map-ui");
  list->On<Back>([this](Back& event) {
    event.Stop();
    list->Show(false);
  });
  list->Show(false);
  entries = ToolkitUI::Scroll(list);
  ToolkitUI::HudButton(row, L::T("Карты местности"), [this] { list->Show(!list->IsVisible()); },
                       {.name = "full-map-plans", .classes = "world-map-action"});
  floors = ToolkitUI::Ignored(NamedBox(row, "full-map-floors"));
}

void PlanControls::Refresh() {
  if (!map.Catalog()) return;
  // Null until the first pass with a catalog, so it also tells that the list and the pins have not
  // been made yet.
  if (!shownFor) {
    AddSection(L::T("Города"), true);
    AddSection(L::T("Подземелья и катакомбы"), false);
    CreatePins();
  }
  // Stores the new map before the calls below, because both read `shownFor`. Maps are compared by
  // address.
  if (std::exchange(shownFor, &map.ActiveMap()) != &map.ActiveMap()) {
    Highlight();
    BuildFloors();
  }
  PlacePins();
}

void PlanControls::AddSection(std::string_view heading, bool towns) {
  ToolkitUI::Text(entries, heading, "world-map-plan-heading");
  std::vector<std::pair<std::string, const WorldMapDefinition*>> plans;
  for (const WorldMapDefinition& plan : map.Catalog()->maps) {
    if (plan.IsTown() == towns) plans.emplace_back(plan.Title(), &plan);
  }
  // The titles were looked up once, before sorting. Plans with equal titles keep the order of the
  // catalog.
  std::ranges::stable_sort(
      plans, [](const auto& a, const auto& b) { return Culture::Current().Compare(a.first, b.first) < 0; });
  for (const auto& [title, plan] : plans) {
    // Copies the pointer, which leads into the catalog; the vector `plans` is gone when the button
    // is pressed.
    const auto open = [this, plan] {
      list->Show(false);
      map.OpenLocalPlan(*plan);
    };
    ToolkitUI::HudButton(entries, title, open,
                         {.name = Concat(EntryPrefix, plan->id), .classes = "world-map-plan-item"});
  }
}

void PlanControls::CreatePins() {
  for (const WorldMapDefinition& plan : map.Catalog()->maps) {
    const std::optional<WorldMapPoint> anchor = MapAtlasCatalog::TownAnchor(plan);
    if (!anchor) continue;
    const ButtonOptions options{.name = "full-map-plan-" + plan.id,
                                .classes = "world-map-pin",
                                .glyph = "plus",
                                .hint = L::F("Карта: {0}", plan.Title())};
    pins.push_back({ToolkitUI::HudButton(pinLayer, {}, [this, &plan] { map.OpenLocalPlan(plan); }, options), *anchor});
  }
}

void PlanControls::Highlight() {
  const std::string active = Concat(EntryPrefix, shownFor->id);
  for (const Ref<Element>& entry : entries->FindAll(".world-map-plan-item")) entry->SetChecked(entry->Name() == active);
}

void PlanControls::BuildFloors() {
  floors->Clear();
  const std::vector<const WorldMapDefinition*> plans = map.Catalog()->PlanFloors(*shownFor);
  // With a single floor there is nothing to choose, so the row stays empty.
  if (plans.size() < 2) return;
  for (const WorldMapDefinition* plan : plans) {
    const auto open = [this, plan] {
      // Pressing the current floor does nothing; opening it again would reset the player's pan and
      // zoom.
      if (plan != shownFor) map.OpenLocalPlan(*plan);
    };
    ToolkitUI::HudButton(floors, MapAtlasCatalog::FloorLabel(plan->Title()), open,
                         {.name = "full-map-floor-" + plan->id, .classes = "world-map-action"})
        ->SetChecked(plan == shownFor);
  }
}

void PlanControls::PlacePins() {
  for (const auto& [button, anchor] : pins) {
    // Plans show no pins, and a town out of sight hides its pin. A town at (100, 80) in the view
    // puts its pin at left 106, top 44.
    const std::optional<WorldMapPoint> at = shownFor->IsWorld() ? map.AtlasViewport().Screen(anchor) : std::nullopt;
    button->Show(at.has_value());
    if (at) button->Set(style::Left, float(at->x) + PinOffset.x).Set(style::Top, float(at->y) + PinOffset.y);
  }
}

}  // namespace orvessa
