/*
 * Shows the full map with its route, markers, plans and buttons, all read anew from the shared map
 * object. Refresh does this work, and runs on the map's change signal, on a resize and on a timer.
 * Positions on the server are turned into points of this view by the map's viewport; a mark whose
 * point is not in sight is hidden.
 */
#include "windows/map/atlas_view.h"

#include "protocol/localization.h"
#include "ui/toolkit/toolkit_ui.h"
#include "windows/map/map_marks.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.25;
constexpr float ArrowSize = 28, NameLift = 12;

template <class T>
Ref<T> Decoration(Ref<T> element, std::string_view name) {
  element->SetName(name);
  return ToolkitUI::Ignored(element);
}

// The button starts hidden; Refresh decides when it appears.
Ref<ui::Button> Action(Element& canvas, std::string name, std::string_view text, ToolkitUI::Press press) {
  const auto button =
      ToolkitUI::HudButton(canvas, text, std::move(press), {.name = std::move(name), .classes = "world-map-action"});
  button->Show(false);
  return button;
}

}  // namespace

AtlasView::AtlasView(WorldMiniMap& shown)
    : map(shown),
      overview(Decoration(Add<ui::Image>(Sprite{}, ui::Image::Fit::Stretch), "world-map-overview")),
      pinLayer(Decoration(Add(), "full-map-plan-pins")),
      routeLine(Add<MapRouteLine>()),
      routeTarget(Add<MapDestinationMarker>()),
      markers(Add<MapMarkerLayer>(ArrowSize)),
      memberName(Decoration(Add<Label>(), "world-map-party-name")),
      status(Decoration(Add<Label>(), "world-map-status")),
      stop(Action(*this, "full-map-stop", L::T("Стоп"), [this] { map.StopAtlasMovement(); })),
      scope(Action(*this, "full-map-scope", {}, [this] { map.SwitchScope(); })),
      plans(shown, *this, pinLayer),
      gestures(shown, *this),
      toLocal(L::T("Местность")),
      toWorld(L::T("Весь мир")),
      changes(shown.Changed.Subscribe([this] { Refresh(); })) {
  SetName("full-map-viewport");
  AddClass("world-map-canvas");
  SetFocusable(true, false);
  map.atlas.root = *this;
  On<GeometryChanged>([this] {
    // The size has to reach the map first, because Refresh projects with the viewport and gives up
    // while that is not ready.
    map.ResizeAtlas(ContentRect().width, ContentRect().height);
    Refresh();
  });
  // Keeps the view current even when neither a change signal nor a resize arrives.
  Every(RefreshSeconds, [this] { Refresh(); });
}

std::optional<Vec2> AtlasView::InSight(WorldMapPoint server) const {
  const std::optional<WorldMapPoint> at = map.AtlasViewport().Screen(server);
  return at ? std::optional(ViewPoint(*at)) : std::nullopt;
}

void AtlasView::Refresh() {
  // The code below, DrawRoute included, dereferences the player without asking again.
  if (!GetPanel() || !map.Player() || !map.AtlasViewport().Ready()) return;
  stop->Show(map.destination.Point().has_value());
  scope->Show(map.HasOtherScope());
  // The text names the scope that a press leads to, not the one on display.
  scope->SetText(map.AtlasShowsWorld() ? toLocal : toWorld);
  plans.Refresh();
  overview->SetSprite(PictureInSight(map.Overview(), map.AtlasViewport()));
  const WorldPosition player = map.MapPosition(*map.Player());
  FillMarkerLayer(*markers, map, player, [this](WorldMapPoint server) { return InSight(server); });
  DrawRoute(player);
  ShowMemberName();
  status->SetText(map.AtlasStatus());
  status->Show(!status->Text().empty());
}

void AtlasView::DrawRoute(WorldPosition player) {
  const std::optional<WorldMapPoint>& goal = map.destination.Point();
  routeTarget->ShowAt(goal ? InSight(*goal) : std::nullopt);
  if (!goal) return routeLine->Clear();
  // Unlike the target marker, the line also takes points out of sight, so it uses Project, which
  // gives a point for every position, rather than InSight.
  const auto add = [this](WorldMapPoint server) { way.push_back(ViewPoint(map.AtlasViewport().Project(server))); };
  way.clear();
  add(MapPointOf(player));
  const std::span<const WorldPosition> route = map.destination.AdvanceRoute(MapPointOf(player));
  for (const WorldPosition& point : route) add(MapPointOf(point));
  // Without a route the line runs straight from the player to the goal, with two points. A route
  // of three points gives four, and the goal is not added separately.
  if (route.empty()) add(*goal);
  const bool underWay = map.Player()->moving && map.destination.IsGoal(map.Player()->destination);
  // The flag is set only while there is no route and the player is not already moving to this
  // goal.
  routeLine->Set(way, route.empty() && !underWay);
}

void AtlasView::ShowMemberName() {
  const PartyMember* member = map.SelectedPartyMember();
  // No selected member, an unknown position and a point out of sight all end as an empty `at`,
  // which hides the name. Past that check `member` cannot be null.
  const std::optional<WorldPosition> place = member ? map.PartyMemberPosition(*member) : std::nullopt;
  const std::optional<Vec2> at = place ? InSight(MapPointOf(*place)) : std::nullopt;
  memberName->Show(at.has_value());
  if (!at) return;
  memberName->SetText(member->name);
  // The label's top lies 12 above the member's point: 88 for a point at 100.
  memberName->Set(style::Left, at->x).Set(style::Top, at->y - NameLift);
}

}  // namespace orvessa
