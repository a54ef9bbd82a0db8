/*
 * Lets the player pick a teleport destination, sends the request and follows it until an outcome
 * is known. Teleport marks the request as pending before it sends. After that a failed send, a
 * rejection, the visible start of the cast or the time limit ends it, and each of these goes
 * through End. The selection is kept as an id and looked up in the catalog at each use, while
 * SelectGroup changes the group, the selection and the list state together.
 */
#include "activities/teleports/teleport_window.h"

#include "activities/teleports/teleport_senders.h"
#include "data/tables/validated_catalog.h"
#include "ui/menu/global_menu_bar.h"
#include "ui/presses/presses.h"
#include "windows/map/world_mini_map.h"

namespace orvessa {
namespace {

// Returns null both for an unknown id and while there is no catalog, so one check covers both.
// Without a catalog `group` is not written.
const TeleportDestination* FindPlace(int id, int* group = nullptr) {
  const TeleportCatalog* catalog = CurrentCatalog<TeleportCatalog>();
  return catalog ? catalog->Find(id, group) : nullptr;
}

}  // namespace

// The callbacks look up the player and the catalog at each call, so the favourites follow a change
// of either. `listed` is false for an unknown id and also without a catalog; `catalogKnown` tells
// the two cases apart.
TeleportWindow::TeleportWindow(WindowSlot& slot, WorldMapImageBank& images)
    : GameWindow(slot),
      images(images),
      favorites({.character = [this] { return Stores().world.Player() ? Stores().world.PlayerId() : 0; },
                 .online = [this] { return Online(); },
                 .send = [this](int id, bool on) { Send(senders::SetTeleportFavorite, id, on).Detach(); },
                 .listed = [](int id) { return FindPlace(id) != nullptr; },
                 .catalogKnown = [] { return CurrentCatalog<TeleportCatalog>() != nullptr; }}) {}

void TeleportWindow::OpenAt(int teleportId) {
  int found = 0;
  const TeleportDestination* place = FindPlace(teleportId, &found);
  if (!place) return;
  // SelectGroup also selects the group's town, so the wanted id must be set after it.
  SelectGroup(found);
  selected = teleportId;
  reveals = true;
  slot.Open(GameWindowKind::Teleport);
}

// ---- One teleport

bool TeleportWindow::Casting() const {
  const WorldEntity* player = Stores().world.Player();
  return player && player->combatVisuals && player->combatVisuals->IsCasting(Now()) &&
         player->combatVisuals->castSkillId == TeleportRequests::CastSkillId;
}

std::int64_t TeleportWindow::PriceOf(const TeleportDestination& place) const {
  const WorldEntity* player = Stores().world.Player();
  // Needs a loaded catalog, since the pointer is used unchecked. Without a player the price is the
  // one for level 0.
  return CurrentCatalog<TeleportCatalog>()->Price(place, player ? player->level : 0);
}

bool TeleportWindow::CanTeleport(const TeleportDestination& place) const {
  const WorldEntity* player = Stores().world.Player();
  return Online() && !teleport.Pending() && !Casting() && player && !player->dead && Bag().Ostra() >= PriceOf(place);
}

Task<> TeleportWindow::Teleport(int teleportId) {
  const TeleportDestination* place = FindPlace(teleportId);
  // Choose starts this without checking anything, so a double tap while a request is pending ends
  // here.
  if (slot.Window() != GameWindowKind::Teleport || !place || !CanTeleport(*place)) co_return;
  selected = teleportId;
  teleport.Begin(teleportId, Now());
  notice = L::T("Ожидаем начала телепортации…");
  if (co_await FailureOf(senders::Teleport, teleportId)) {
    // The state may have changed during the wait, so a failure ends the request only if it is
    // still for this destination.
    if (teleport.current == teleportId) End(L::T("Запрос не отправлен. Проверьте подключение."));
  } else if (slot.Window() == GameWindowKind::Teleport) {
    // Closing the window does not end the request. It stays pending until Observe, Rejected or
    // Teleported ends it.
    slot.Close();
  }
}

void TeleportWindow::End(std::string text) {
  teleport.End();
  notice = std::move(text);
}

void TeleportWindow::Observe() {
  if (!teleport.Pending()) return;
  // Checked before the time limit, so a cast that is first seen after the 5 seconds still counts
  // as a success.
  if (Casting()) return Teleported();
  if (teleport.Overdue(Now()))
    End(L::T("Сервер не начал телепортацию. Возможно, персонаж в бою, использует умение или занят."));
}

void TeleportWindow::Rejected() {
  // Once the cast is visible, a rejection no longer ends the request; the next Observe completes
  // it.
  if (teleport.Pending() && !Casting())
    End(L::T(
        "Сервер отклонил телепортацию: бой, применение умения, карма, осада в месте прибытия или не хватает остр."));
}

void TeleportWindow::Teleported() {
  if (!teleport.Pending()) return;
  End({});
  slot.Close(GameWindowKind::Teleport);
}

// ---- The window

void TeleportWindow::Open() {
  opens = true;
  lastTap = 0;
  const TeleportCatalog* catalog = CurrentCatalog<TeleportCatalog>();
  // A selection from an earlier opening is kept. The size check matters because the remembered
  // index may not exist in the current catalog.
  if (catalog && selected == 0 && !showsFavorites && group < std::ssize(catalog->Groups())) SelectGroup(group);
  // The middle of all destinations can be out of sight of each of them.
  map.camera.CenterOn(SelectedPoint());
  // While a request is pending, its notice survives closing and opening the window again.
  if (!teleport.Pending()) notice = catalog ? "" : L::T("Список телепортов недоступен в этой сборке.");
  AskForFavorites().Detach();
}

void TeleportWindow::Close() { map.picture.reset(); }

void TeleportWindow::Reset() {
  teleport.End();
  favorites.Reset();
  notice.clear();
  map.loading = false;
  map.picture.reset();
}

Task<> TeleportWindow::AskForFavorites() {
  if (!Online()) co_return;
  favorites.Asked();
  co_await Send(senders::RequestTeleportFavorites);
}

Task<> TeleportWindow::LoadPicture() {
  // The flag is tested and set in one step, so a second call during the load returns here. If
  // there is already a picture, the flag is not touched.
  if (map.picture || std::exchange(map.loading, true)) co_return;
  SharedMapTexture picture = co_await images.Load(WorldMapDefinition::MeridelWorld().resource);
  map.loading = false;
  // The window may have been closed during the load. Storing the picture then would hold the
  // texture that Close is meant to release.
  if (slot.Window() == GameWindowKind::Teleport) map.picture = std::move(picture);
}

bool TeleportWindow::SecondTap(int teleportId) {
  if (PressIsIgnored()) return false;
  // Taps on one destination at 10.0 s and 10.3 s make a pair; at 10.0 s and 10.5 s the later one
  // counts as a new first tap. After a pair the id is cleared, so a third quick tap starts again.
  const bool second = teleportId != 0 && teleportId == lastTap && Now() - lastTapAt <= DoubleTapSeconds;
  lastTap = second ? 0 : teleportId;
  lastTapAt = Now();
  return second;
}

void TeleportWindow::SelectGroup(int index) {
  const TeleportDestination* town = CurrentCatalog<TeleportCatalog>()->Groups()[index].Town();
  group = index;
  selected = town ? town->id : 0;
  showsFavorites = false;
  zoneOffset = 0;
}

std::optional<WorldMapPoint> TeleportWindow::SelectedPoint() const {
  const TeleportDestination* place = FindPlace(selected);
  if (!place || !place->HasPoint()) return std::nullopt;
  return WorldMapProjection::ToMap({double(place->x), double(place->y)});
}

void TeleportWindow::Choose(const TeleportDestination& place, int groupIndex, bool town, bool hit) {
  // Without a hit SecondTap is not called, so such a choice neither completes a pair nor starts
  // one.
  const bool second = hit && SecondTap(place.id);
  town ? SelectGroup(groupIndex) : void(selected = place.id);
  if (second) Teleport(place.id).Detach();
}

void TeleportWindow::ToggleFavorite(int teleportId) {
  if (!favorites.Toggle(teleportId)) notice = L::F("В избранном не больше {0} мест.", FavoritePlaces::Limit);
}

void TeleportWindow::BuildHud(ToolkitUI::Parent, ToolkitUI::Parent toolbar) {
  if (!toolbar) return;
  GlobalMenuBar::AddButton(toolbar, "hud-teleport", "teleport", L::T("Телепорт"), [this] {
    slot.Open(GameWindowKind::Teleport);
  })->tooltip = L::T("Телепортация · перемещение по миру");
}

}  // namespace orvessa
