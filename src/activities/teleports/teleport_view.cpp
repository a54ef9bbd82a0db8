/*
 * Builds the teleport window from the catalog: a map, a column of towns, a column of zones or
 * favourites, and a row with the teleport button. The lists and the map read the same group,
 * selection and favourites flag, which taps change and the next build shows. Build() must first
 * correct the group and the selection, because the parts index the catalog with them. Handlers
 * capture the window, and some also catalog entries, so both must outlive the rows.
 */
#include <algorithm>

#include "activities/shared/list_row.h"
#include "activities/teleports/teleport_window.h"
#include "data/tables/validated_catalog.h"
#include "engine/ui/subject.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/map/world_mini_map.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// Levels 20 and 30 give "Lv 20–30"; 20 and 20, or an upper level below the lower one, give "Lv
// 20". A lower level under 1 means no text.
std::string LevelText(const TeleportDestination& place) {
  if (place.minLevel < 1) return {};
  return Concat("Lv ", place.minLevel, place.minLevel >= place.maxLevel ? "" : Concat("–", place.maxLevel));
}

}  // namespace

WindowFrame TeleportWindow::Frame() const {
  return {.title = L::T("Телепортация"), .sheet = "MobileInterface/Teleports", .maxWidth = 1040};
}

void TeleportWindow::Key(ViewKey& key) const {
  const WorldEntity* player = Stores().world.Player();
  // Whatever the build reads has to be represented here: the bag's ostra colours the prices, the
  // player's level marks fitting zones, and the catalog's presence decides between the lists and
  // the empty state. Add a value here when a new one is shown.
  key.Add(favorites.Revision(), group, selected, showsFavorites, teleport.current, Casting(), Bag().Ostra(), notice,
          player && !player->dead, player ? player->level : 0, CurrentCatalog<TeleportCatalog>() != nullptr);
}

void TeleportWindow::Build(const ToolkitWindow& window) {
  window.body->SetName("teleport-body");
  window.body->AddClass("teleport-body");
  const TeleportCatalog* catalog = CurrentCatalog<TeleportCatalog>();
  if (!catalog) {
    ToolkitUI::EmptyState(window.body, L::T("Список телепортов недоступен"), "teleport");
    return;
  }
  // Keeps a stored group usable as an index: 9 in a catalog of 6 groups becomes 5. The catalog
  // must have at least one group, or the upper bound would be below the lower one.
  group = std::clamp(group, 0, int(catalog->Groups().size()) - 1);
  const TeleportDestination* place = catalog->Find(selected);
  // A selection that the catalog does not know falls back to the group's town, or to 0 if it has
  // none. Favourites have no such default, so there the action row asks for a choice.
  if (!place && !showsFavorites) {
    place = catalog->Groups()[group].Town();
    selected = place ? place->id : 0;
  }

  const Ref<Element> layout = ToolkitUI::Box(window.body, "teleport-layout");
  BuildMap(layout, *catalog);
  const Ref<Element> lists = ToolkitUI::Box(layout, "teleport-lists");
  const Ref<Element> columns = ToolkitUI::Box(lists, "teleport-columns");
  BuildTowns(columns, *catalog);
  BuildZones(columns, *catalog);
  BuildAction(lists, place);
  // Both flags are meant for one build; left set, they would move the lists again at every
  // rebuild.
  opens = reveals = false;
}

// ---- The lists

void TeleportWindow::KeepOffset(const Ref<ScrollView>& list, float& offset) const {
  // The stored offset is applied only when `opens` is set. The scroll handler below keeps a
  // reference to `offset`, so the caller must pass a member and not a local variable.
  if (opens) list->ScrollTo({0, offset});
  list->OnScroll([&offset](Vec2 now) { offset = now.y; });
}

void TeleportWindow::BuildTowns(Parent columns, const TeleportCatalog& catalog) {
  const Ref<Element> towns = ToolkitUI::Box(columns, "teleport-towns");
  const Ref<Element> all = ListRow(slot.toolkit, towns,
                                   [this] {
                                     showsFavorites = true;
                                     // The old selection may not be among the favourites, so it is
                                     // cleared, and the list starts from the top.
                                     selected = 0;
                                     zoneOffset = 0;
                                   },
                                   {"teleport-favorites", "teleport-favorites", showsFavorites});
  ToolkitUI::Ignored(all->Add<ToolkitGlyph>("star-filled"));
  ToolkitUI::Ignored(ToolkitUI::Text(all, L::F("Избранное ({0}/{1})", favorites.Ids().size(), FavoritePlaces::Limit),
                                     "teleport-favorites-text"));

  const Ref<ScrollView> list = ToolkitUI::Scroll(towns, "commerce-scroll teleport-town-scroll");
  list->SetName("teleport-town-scroll");
  KeepOffset(list, townOffset);
  SetWeight(list->Content(), Weight::Checked);  // a second tap on a row travels, which costs money
  for (int index = 0; index < std::ssize(catalog.Groups()); ++index) {
    const TeleportGroup& each = catalog.Groups()[index];
    const TeleportDestination* town = each.Town();
    // While favourites are shown, no town is highlighted, although `group` keeps its value.
    const bool chosen = !showsFavorites && index == group;
    const Ref<Element> row = ListRow(slot.toolkit, list,
                                     [this, index, town] {
                                       // Asked before SelectGroup(), so it judges the state from
                                       // before this tap. A group without a town passes 0, for
                                       // which the answer must be false, because `town` is
                                       // dereferenced below.
                                       const bool second = SecondTap(town ? town->id : 0);
                                       SelectGroup(index);
                                       if (second) Teleport(town->id).Detach();
                                     },
                                     {Concat("teleport-group-", each.id), "teleport-town", chosen});
    ToolkitUI::Ignored(ToolkitUI::Text(row, each.name, "grow commerce-item-name teleport-town-name"));
    if (town) BuildStar(row, town->id);
    if (chosen && reveals) list->Reveal(row);
  }
}

void TeleportWindow::BuildZones(Parent columns, const TeleportCatalog& catalog) {
  const Ref<Element> zones = ToolkitUI::Box(columns, "teleport-zones");
  ToolkitUI::Text(zones, showsFavorites ? L::T("Избранное") : L::T("Зоны охоты"), "section teleport-zones-heading");
  const Ref<ScrollView> list = ToolkitUI::Scroll(zones, "commerce-scroll teleport-zone-scroll");
  list->SetName(showsFavorites ? "teleport-scroll-favorites" : Concat("teleport-scroll-", group));
  KeepOffset(list, zoneOffset);
  SetWeight(list->Content(), Weight::Checked);

  // The pointers refer to entries of the catalog, so no destination is copied.
  std::vector<const TeleportDestination*> rows;
  for (const TeleportGroup& each : catalog.Groups()) {
    for (const TeleportDestination& place : each.entries) {
      // Favourites are gathered from all groups, towns included, and a place that is in two groups
      // gets one row. Otherwise only the chosen group counts, found by its address, without its
      // towns, which have their own column.
      const bool listed = showsFavorites ? favorites.Contains(place.id) &&
                                               std::ranges::count(rows, place.id, &TeleportDestination::id) == 0
                                         : &each == &catalog.Groups()[group] && !place.town;
      if (listed) rows.push_back(&place);
    }
  }
  std::string listed;
  for (const TeleportDestination* place : rows) {
    BuildZone(list, *place);
    listed += Concat(place->id, ' ');
  }
  // The subject is made of the ids in row order, such as "12 15 ", so it differs when a row is
  // added, removed or moved.
  SetSubject(list, listed);
  if (!rows.empty() && reveals) {
    // The selection may have no row here, for example when it is a town in a list of zones; then
    // nothing is scrolled.
    if (const Ref<Element> chosen = list->Find(Concat("#teleport-row-", selected))) list->Reveal(chosen);
  }
  if (!rows.empty()) return;
  if (showsFavorites) {
    ToolkitUI::EmptyState(list, L::T("Избранное пусто"), "star",
                          L::T("Нажмите на звезду рядом с местом, чтобы добавить его."));
  } else {
    ToolkitUI::EmptyState(list, L::T("Зон охоты нет"), "teleport");
  }
}

void TeleportWindow::BuildZone(Parent list, const TeleportDestination& place) {
  const WorldEntity* player = Stores().world.Player();
  const int level = player ? player->level : 0;
  // The place is captured by reference and belongs to the catalog. `group` is read through the
  // window at the time of the tap, not when the row is built.
  const Ref<Element> row = ListRow(slot.toolkit, list, [this, &place] { Choose(place, group, /*town=*/false); },
                                   {Concat("teleport-row-", place.id), "teleport-zone", place.id == selected});
  const Ref<Element> words = ToolkitUI::Ignored(ToolkitUI::Box(row, "commerce-item-text teleport-zone-text"));
  ToolkitUI::Ignored(ToolkitUI::Text(words, place.name, "commerce-item-name teleport-zone-name"));
  const Ref<Element> bottom = ToolkitUI::Ignored(ToolkitUI::Box(words, "row teleport-zone-bottom"));
  // An upper level below the lower one counts as equal to it, so 40 and 0 fit level 40 only.
  // Without a player the level is 0, which fits nothing, since the lower level must be positive.
  const bool fits = place.minLevel > 0 && level >= place.minLevel && level <= std::max(place.minLevel, place.maxLevel);
  ToolkitUI::Ignored(ToolkitUI::Text(bottom, LevelText(place), "commerce-item-count grow teleport-zone-level"))
      ->ToggleClass("gain teleport-level-fit", fits);
  // A price of 0 is shown as free. The price is marked as short only when the bag holds less, so
  // the exact amount is enough.
  const std::int64_t price = PriceOf(place);
  ToolkitUI::Ignored(ToolkitUI::Text(bottom, price != 0 ? ServiceAmount(price) + L::T(" остр") : L::T("Бесплатно"),
                                     "commerce-item-count teleport-zone-price"))
      ->ToggleClass("commerce-short teleport-short", Bag().Ostra() < price);
  BuildStar(row, place.id);
}

// The star keeps only the id, so towns and zones share it and it does not depend on the catalog
// entry.
void TeleportWindow::BuildStar(Parent row, int teleportId) {
  const bool on = favorites.Contains(teleportId);
  RowStar(slot.toolkit, row, on, Concat("teleport-star-", teleportId),
          on ? L::T("Убрать из избранного") : L::T("В избранное"), [this, teleportId] { ToggleFavorite(teleportId); });
}

void TeleportWindow::BuildAction(Parent lists, const TeleportDestination* place) {
  const Ref<Element> row = ToolkitUI::Box(lists, "row teleport-action");
  std::string text = L::T("Выберите место");
  if (place) {
    const std::int64_t price = PriceOf(*place);
    text = Concat(place->name, " · ", price != 0 ? ServiceAmount(price) + L::T(" остр") : L::T("бесплатно"));
  }
  // Comes last so that a running teleport replaces the name and price of the selected place.
  if (teleport.Pending() || Casting()) text = L::T("Идёт телепортация…");
  ToolkitUI::Text(row, text, "grow teleport-place");
  // The id is copied at build time, so the button travels to the place named beside it even if the
  // selection changes before the next build. The null check must precede CanTeleport(), which gets
  // the dereferenced place.
  slot.toolkit.Request(row, L::T("Телепорт"), [this, id = selected] { return Teleport(id); },
                       {.name = "teleport-confirm",
                        .kind = ButtonKind::Primary,
                        .classes = "teleport-go",
                        .enabled = place && CanTeleport(*place)});
}

// ---- The map

void TeleportWindow::BuildMap(Parent layout, const TeleportCatalog& catalog) {
  // The area is set once and kept in `map` with the center and zoom, so a rebuild leaves the
  // player's view of the map as it was.
  if (!map.camera.HasArea()) map.camera.SetArea(TeleportMapCamera::DestinationArea(catalog));
  // The build does not wait for the picture; the map view looks for it in `map` on a timer.
  LoadPicture().Detach();
  std::vector<TeleportPin> pins;
  for (int index = 0; index < std::ssize(catalog.Groups()); ++index) {
    const TeleportGroup& each = catalog.Groups()[index];
    // A group without a town is represented by its first entry, so it can still be chosen on the
    // map. Such a group must not be empty.
    const TeleportDestination& town = each.Town() ? *each.Town() : each.entries.front();
    pins.push_back({&town, index, /*town=*/true, town.id == selected});
    for (const TeleportDestination& place : each.entries) {
      // Zones of other groups get no pin unless favourites are shown, which come from every group.
      if (!place.town && (showsFavorites ? favorites.Contains(place.id) : index == group))
        pins.push_back({&place, index, /*town=*/false, place.id == selected});
    }
  }
  layout->Add<TeleportMapView>(map, std::move(pins),
                               TeleportMapView::Owner{.player = [this]() -> std::optional<WorldMapPoint> {
                                                        // The player is looked up at each call, because the
                                                        // view asks again while it is open and the entity
                                                        // may be gone by then.
                                                        const WorldEntity* player = Stores().world.Player();
                                                        if (!player) return std::nullopt;
                                                        return WorldMapProjection::ToMap(MapPointOf(player->position));
                                                      },
                                                      .chosen =
                                                          [this](const TeleportPin& pin, bool hit) {
                                                            GameAudioSettings::Click();
                                                            // Set before the window is invalidated, so the next
                                                            // build scrolls the lists to the row of the chosen
                                                            // pin. Taps on rows leave it unset, as those rows
                                                            // are already in sight.
                                                            reveals = true;
                                                            Choose(*pin.place, pin.group, pin.town, hit);
                                                            slot.toolkit.invalidate();
                                                          }});
}

}  // namespace orvessa
