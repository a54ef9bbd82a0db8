#pragma once

#include "activities/teleports/favorite_places.h"
#include "activities/teleports/teleport_map_view.h"
#include "data/tables/teleport_catalog.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// The destinations to which the server can teleport the character: as lists, as favourites and on the map.
class TeleportWindow final : public GameWindow {
 public:
  static constexpr double DoubleTapSeconds = 0.4, CastWaitSeconds = 5;

  TeleportWindow(WindowSlot& slot, WorldMapImageBank& images);

  // Opens the window with that destination selected. Does nothing for an unknown one.
  void OpenAt(int teleportId);

 private:
  bool Apply(const WorldPacket& packet) override { return favorites.Apply(packet.bytes); }
  void Rejected() override;
  void Teleported() override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  bool Busy() const override { return teleport.Pending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  // True when the server has begun the teleport.
  bool Casting() const;
  std::int64_t PriceOf(const TeleportDestination& place) const;
  bool CanTeleport(const TeleportDestination& place) const;
  bool SecondTap(int teleportId);
  void SelectGroup(int index);
  // Returns where the selected destination is on the map, if it is there.
  std::optional<WorldMapPoint> SelectedPoint() const;
  // A quick second tap that hits the same place travels there.
  void Choose(const TeleportDestination& place, int groupIndex, bool town, bool hit = true);
  void ToggleFavorite(int teleportId);
  Task<> Teleport(int teleportId);
  Task<> AskForFavorites();
  Task<> LoadPicture();
  void End(std::string text);

  void BuildMap(ToolkitUI::Parent layout, const TeleportCatalog& catalog);
  void BuildTowns(ToolkitUI::Parent columns, const TeleportCatalog& catalog);
  void BuildZones(ToolkitUI::Parent columns, const TeleportCatalog& catalog);
  void BuildZone(ToolkitUI::Parent list, const TeleportDestination& place);
  void BuildAction(ToolkitUI::Parent lists, const TeleportDestination* place);
  void BuildStar(ToolkitUI::Parent row, int teleportId);
  // Keeps the offset of a list while the window is closed.
  void KeepOffset(const Ref<ScrollView>& list, float& offset) const;

  WorldMapImageBank& images;
  FavoritePlaces favorites;
  TeleportMapState map;

  int group = 0, selected = 0;  // index of a group in the catalog, and id of a destination; 0: none
  bool showsFavorites = false;
  float townOffset = 0, zoneOffset = 0;  // of the lists
  bool opens = false;                    // the next build is the first one since the window was opened
  bool reveals = false;                  // the next build scrolls to the selected destination
  int lastTap = 0;
  double lastTapAt = -INFINITY;
  Outstanding<int> teleport{CastWaitSeconds};
  std::string notice;
};

}  // namespace orvessa
