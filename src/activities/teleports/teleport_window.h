#pragma once

#include "activities/teleports/favorite_places.h"
#include "activities/teleports/teleport_map_view.h"
#include "data/tables/teleport_catalog.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Where the server can take the character: by the lists, by the favourites and by the map.
class TeleportWindow final : public GameWindow {
 public:
  static constexpr double DoubleTapSeconds = 0.4, CastWaitSeconds = 5;

  TeleportWindow(WindowSlot& slot, WorldMapImageBank& images);

  // With that destination chosen. Nothing for one that the catalog does not have.
  void OpenAt(int teleportId);

 private:
  bool Apply(const WorldPacket& packet) override { return favorites.Apply(packet.bytes); }
  void Teleported() override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  void ForgetNotice() override;
  bool Busy() const override { return teleport.Pending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  // The server has begun the teleport.
  bool Casting() const;
  std::int64_t PriceOf(const TeleportDestination& place) const;
  bool CanTeleport(const TeleportDestination& place) const;
  // `since`: when the place came up. `movedAt`: when the list did in which it was tapped; the map stays where it is.
  bool SecondTap(int teleportId, double& since, double movedAt = -INFINITY);
  void FollowScroll(const Ref<ScrollView>& list, float& place, double& movedAt);
  void SelectGroup(int index);
  void Choose(const TeleportDestination& place, int groupIndex, bool town, double movedAt = -INFINITY);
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

  WorldMapImageBank& images;
  FavoritePlaces favorites;
  TeleportMapState map;

  int group = 0, selected = 0;  // a place in the catalog, and the id of a destination; 0: none
  bool showsFavorites = false;
  bool reveals = false;  // the next build scrolls to what is chosen
  int lastTap = 0;
  double lastTapAt = -INFINITY, openedAt = -INFINITY, listedAt = -INFINITY;
  float townsAt = 0, zonesAt = 0;  // how far their lists are scrolled
  double townsMovedAt = -INFINITY, zonesMovedAt = -INFINITY;
  int screenWidth = 0;
  std::vector<int> listed;  // the places since `listedAt`
  Outstanding<int> teleport{CastWaitSeconds};
  std::string notice;
  bool unread = false;  // it came while the window was closed
};

}  // namespace orvessa
