/*
 * Chooses the map that is shown, keeps the atlas on the player or on an objective, and handles
 * taps. Update first runs UpdateMapSurface, which derives the active map from the browsed plan,
 * the chosen scope and the player's position, and then UpdateMapAtlas, which reacts to opening and
 * loads the image. Actions that switch maps set these fields first, then call UpdateMapSurface,
 * and position the viewport last, because Show centers it anew. Changed tells the views to
 * refresh.
 */
#include "windows/map/world_mini_map.h"

#include "protocol/localization.h"
#include "state/party/party_store.h"

namespace orvessa {
namespace {

// Returns the item whose point is nearest to a tap and within `radius`; the first of equally near ones.
template <class Items, class PointOf>
auto Nearest(const Items& items, WorldMapPoint tap, double radius, PointOf pointOf) {
  decltype(&*items.begin()) nearest = nullptr;
  for (const auto& item : items) {
    const std::optional<WorldMapPoint> point = pointOf(item);
    // An item without a point gets an infinite distance and is rejected below.
    const double distance = point ? std::hypot(point->x - tap.x, point->y - tap.y) : INFINITY;
    if (distance >= radius) continue;
    // Shrinks the search to the best distance so far. With distances 12, 12 and 5 and a radius of
    // 20, the first item is taken, the second is not nearer, and the third wins.
    radius = distance;
    nearest = &item;
  }
  return nearest;
}

}  // namespace

void WorldMiniMap::Update() {
  if (Active()) UpdateMapSurface();
  UpdateMapAtlas();
}

void WorldMiniMap::Reset() {
  StopTasks();
  // A stopped LoadOverview does not get to clear `loading` itself, and while it is set no other
  // image is loaded.
  loading = hadOwner = atlasWasVisible = false;
  owner.reset();
  overview.reset();
  objectives.Clear();
  destination.Set({});
  ForgetBrowsing();
}

// The result tells whether the packet was of this kind, even if it changed nothing.
bool WorldMiniMap::ApplyMoveRoute(ByteSpan packet) {
  if (!MoveRouteProtocol::Is(packet)) return false;
  if (destination.ApplyMoveRoute(packet)) Changed.Raise();
  return true;
}

// ---- What is shown

void WorldMiniMap::ReadAtlasCatalog() {
  // Tries once: a loaded catalog or a stored error ends further attempts.
  if (catalog || !catalogError.empty()) return;
  try {
    catalog = MapAtlasCatalog::BuiltIn();
  } catch (const Error& error) {
    catalogError = error.Message();
  }
}

void WorldMiniMap::UpdateMapSurface() {
  ReadAtlasCatalog();
  if (!Player()) return;
  FollowOwner();
  const bool visible = AtlasVisible();
  // Detects the closing of the atlas. UpdateMapAtlas stores the new state later, so it must run
  // after this method.
  if (!visible && atlasWasVisible) ForgetBrowsing();
  // Comes before Show, which centers on the focus and so needs its latest position.
  const bool focusMoved = FollowFocus();

  const WorldPosition player = MapPosition(*Player());
  localMap = catalog ? WorldMapDefinition::Select(catalog->maps, MapPointOf(player), player.z) : nullptr;
  // Outside any local map, and in the atlas when the world was chosen, the world is shown. A
  // browsed plan has priority, but only while the atlas is visible; the radar goes by the player's
  // position.
  const bool world = !localMap || (visible && showWorld);
  Show(visible && browsedMap ? *browsedMap : world ? worldMap : *localMap);
  if (focusMoved) {
    atlasViewport.CenterPlayer(focus->point);
    SetClickStatus(focus->title);
  }
  if (visible && followPlayer) {
    const WorldMapPoint before = atlasViewport.Center();
    // Keeps the zoom. At the edge of the map the clamped center may stay the same, and then no
    // refresh is raised.
    atlasViewport.Follow(MapPointOf(player));
    if (atlasViewport.Center() != before) Changed.Raise();
  }
  if (destination.Point() && hooks.mapMovementActive && !hooks.mapMovementActive()) destination.Set({});
}

// Objectives that were set before the first character appeared belong to that character.
void WorldMiniMap::FollowOwner() {
  // Compares the entity itself, so a new object counts as a new owner even if its id is the same.
  if (owner.lock().get() == Player()) return;
  if (std::exchange(hadOwner, true)) {
    objectives.Clear();
    focus.reset();
  }
  owner = *Stores().world.Entities().Find(Player()->objectId);
  destination.Set({});
  followPlayer = !focus;
}

// Returns true if the objective has moved.
bool WorldMiniMap::FollowFocus() {
  if (!focus) return false;
  const WorldMapObjective* now = objectives.Find(focus->id);
  if (!now) {
    focus.reset();
    clickStatus.clear();
    followPlayer = true;
    return false;
  }
  // Compared before the copy below overwrites the old place. A changed title is taken over too,
  // but does not count as a move.
  const bool moved = now->point != focus->point || now->z != focus->z;
  focus = *now;
  return moved;
}

void WorldMiniMap::Show(const WorldMapDefinition& map) {
  if (&map == &ActiveMap()) return;
  // The image belongs to the previous map and must not be drawn with the new geometry.
  overview.reset();
  atlasViewport.SetMap(map);
  // Without a focus this needs a player.
  atlasViewport.CenterPlayer(focus ? focus->point : PlayerPoint());
  if (!focus) followPlayer = true;
  clickStatus.clear();
  Changed.Raise();
}

void WorldMiniMap::UpdateMapAtlas() {
  const bool visible = AtlasVisible();
  // The exchange stands first so that the state is stored on each call, and OpenAtlas runs once
  // per opening.
  if (!std::exchange(atlasWasVisible, visible) && visible) OpenAtlas();
  // Lets go of the texture while neither view is visible.
  if (!visible && !RadarVisible()) return overview.reset();
  // One image is loaded at a time. A map that failed is not tried again until the atlas is next
  // opened.
  if (catalog && !loading && !overview && !failedImages.contains(&ActiveMap())) LoadOverview(&ActiveMap()).Detach();
}

void WorldMiniMap::OpenAtlas() {
  failedImages.clear();
  images.TryAgain();
  browsedMap = nullptr;
  savedWorldView.reset();
  showWorld = focus.has_value();
  CenterAtlasOnOpen();
}

void WorldMiniMap::ForgetBrowsing() {
  followPlayer = true;
  centred = false;
  focus.reset();
  browsedMap = nullptr;
  savedWorldView.reset();
  selectedMember = 0;
}

Task<> WorldMiniMap::LoadOverview(const WorldMapDefinition* map) {
  loading = true;
  const SharedMapTexture image = co_await images.Load(map->resource);
  loading = false;
  if (!image) failedImages.insert(map);
  // The active map may have changed during the wait. Its image is then still missing, and a later
  // Update can load it, since `loading` is clear again.
  if (map == &ActiveMap()) overview = image;
  Changed.Raise();
}

std::string_view WorldMiniMap::AtlasStatus() const {
  static const L::Strings texts{L::N("Не удалось загрузить изображение карты."), L::N("Загружаем карту…")};
  // Errors come before the result of a tap, and that before the loading text and the state of the
  // walk.
  if (!catalogError.empty()) return catalogError;
  if (failedImages.contains(&ActiveMap())) return texts[0];
  if (!clickStatus.empty() && Now() < clickStatusUntil) return clickStatus;
  if (!overview) return texts[1];
  return hooks.mapMovementStatus ? hooks.mapMovementStatus() : std::string_view();
}

void WorldMiniMap::SetClickStatus(std::string text) {
  clickStatus = std::move(text);
  clickStatusUntil = Now() + ClickStatusSeconds;
  Changed.Raise();
}

// ---- Who is marked

WorldPosition WorldMiniMap::MapPosition(const WorldEntity& actor) const {
  // Prefers the position at which the actor is drawn, so that a marker agrees with the scene.
  return hooks.renderPosition ? hooks.renderPosition(actor.objectId).value_or(actor.position) : actor.position;
}

WorldMapPoint WorldMiniMap::PlayerPoint() const { return MapPointOf(MapPosition(*Player())); }

std::optional<WorldPosition> WorldMiniMap::PartyMemberPosition(const PartyMember& member) const {
  if (member.id == Stores().world.PlayerId()) return std::nullopt;
  // A member whose entity is known uses that, and gets no marker when dead. The position from the
  // party data serves for the others.
  if (const WorldEntity* actor = Stores().world.Find(member.id))
    return actor->dead ? std::nullopt : std::optional(MapPosition(*actor));
  return member.hasPosition ? std::optional(member.position) : std::nullopt;
}

const PartyMember* WorldMiniMap::SelectedPartyMember() const {
  return Now() < selectedMemberUntil ? Stores().party.Members()->Find(selectedMember) : nullptr;
}

// ---- Moving about in the atlas

void WorldMiniMap::ResizeAtlas(double width, double height) {
  atlasViewport.Resize(width, height);
  // Centers once, when the size first becomes known; later changes of size keep the player's view.
  if (atlasViewport.Ready() && !std::exchange(centred, true)) CenterAtlasOnOpen();
}

void WorldMiniMap::CenterAtlasOnOpen() {
  if (!Player()) return;
  followPlayer = !focus;
  // Selects the map first, so that the centering below applies to the right one.
  UpdateMapSurface();
  atlasViewport.CenterPlayer(focus ? focus->point : PlayerPoint());
  SetClickStatus(focus ? focus->title : std::string());
}

void WorldMiniMap::PanAtlas(WorldMapPoint drag) {
  // Otherwise the next update would pull the view back to the player.
  followPlayer = false;
  atlasViewport.Pan(drag);
  Changed.Raise();
}

void WorldMiniMap::ScaleAtlas(double factor, WorldMapPoint about) {
  followPlayer = false;
  atlasViewport.Scale(factor, about);
  Changed.Raise();
}

void WorldMiniMap::SwitchScope() {
  const bool toWorld = !AtlasShowsWorld();
  // The saved view is kept only for the way back from a browsed plan to the world.
  if (!browsedMap || !toWorld) savedWorldView.reset();
  browsedMap = nullptr;
  focus.reset();
  showWorld = toWorld;
  toWorld ? ShowWorld() : CenterAtlasOnOpen();
}

// Restores the view that was left for a plan; without one, shows as much as possible.
void WorldMiniMap::ShowWorld() {
  // Must precede the restoring, since a change of map centers the view and would overwrite it.
  UpdateMapSurface();
  followPlayer = false;
  const std::optional<SavedView> saved = std::exchange(savedWorldView, std::nullopt);
  saved ? atlasViewport.Restore(saved->center, saved->zoom) : atlasViewport.FitWorld();
  SetClickStatus({});
}

void WorldMiniMap::OpenLocalPlan(const WorldMapDefinition& plan) {
  if (!Player()) return;
  // Saved before the map changes. Going from one plan to another does not save again, so the view
  // of the world survives.
  if (ActiveMap().IsWorld() && atlasViewport.Ready()) savedWorldView = {atlasViewport.Center(), atlasViewport.Zoom()};
  browsedMap = &plan;
  focus.reset();
  selectedMember = 0;
  UpdateMapSurface();
  // Set after the update, because Show turns following on when there is no focus.
  followPlayer = false;
  atlasViewport.FitWorld();
  SetClickStatus({});
}

void WorldMiniMap::FocusObjective(const WorldMapObjective& objective) {
  browsedMap = nullptr;
  savedWorldView.reset();
  focus = objective;
  // The world shows every objective, whichever map it belongs to.
  showWorld = true;
  CenterAtlasOnOpen();
}

void WorldMiniMap::SelectAtlasPoint(WorldMapPoint view) {
  // A tap picks a party member first, then an objective; only a tap on neither can start a walk.
  if (!Active() || PickPartyMember(view) || PickObjective(view)) return;
  selectedMember = 0;
  // A plan of another place can be viewed, but not walked on.
  if (browsedMap && browsedMap != localMap) return SetClickStatus(L::T("Карта для просмотра: вы сейчас не здесь."));
  const std::optional<WorldMapPoint> goal = atlasViewport.Hit(view);
  // An accepted walk returns an empty text, which clears the previous message.
  SetClickStatus(goal ? RequestMove(*goal) : L::T("Нажми внутри карты."));
}

bool WorldMiniMap::PickPartyMember(WorldMapPoint view) {
  const auto* picked = Nearest(*Stores().party.Members(), view, PartyPickRadius, [&](const auto& entry) {
    const std::optional<WorldPosition> place = PartyMemberPosition(entry.second);
    // Members without a known place, or out of sight, cannot be picked.
    return place ? atlasViewport.Screen(MapPointOf(*place)) : std::nullopt;
  });
  if (!picked) return false;
  selectedMember = picked->first;
  selectedMemberUntil = Now() + PartyTooltipSeconds;
  Changed.Raise();
  return true;
}

bool WorldMiniMap::PickObjective(WorldMapPoint view) {
  const auto* picked = Nearest(objectives.Values(), view, ObjectivePickRadius, [&](const WorldMapObjective& objective) {
    return objective.VisibleOn(ActiveMap()) ? atlasViewport.Screen(objective.point) : std::nullopt;
  });
  if (!picked) return false;
  const WorldMapObjective objective = *picked;  // a copy, since a listener may remove the objective
  SetClickStatus(objective.title);
  ObjectiveSelected.Raise(objective);
  return true;
}

// If the walk is refused, a running one and its destination stay as they are.
std::string WorldMiniMap::RequestMove(WorldMapPoint goal) {
  if (!hooks.requestMapMove) return L::T("Движение по карте недоступно.");
  const std::string refusal = hooks.requestMapMove(goal.x, goal.y);
  // An empty refusal means that the walk was accepted.
  if (refusal.empty()) destination.Set(goal);
  return refusal;
}

void WorldMiniMap::StopAtlasMovement() {
  // The hook is optional; the destination is removed with or without it.
  if (hooks.cancelMapMove) hooks.cancelMapMove();
  destination.Set({});
  SetClickStatus({});
}

}  // namespace orvessa
