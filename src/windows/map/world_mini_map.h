#pragma once

#include <functional>
#include <set>

#include "runtime/event.h"
#include "session/client_state.h"
#include "state/party/party_records.h"
#include "ui/base.h"
#include "windows/map/map_atlas_catalog.h"
#include "windows/map/map_destination.h"
#include "windows/map/world_map_image_bank.h"
#include "windows/map/world_map_objectives.h"
#include "windows/map/world_map_viewport.h"

namespace orvessa {

// What the maps ask of the scene. Each may be left unset.
struct MapHooks {
  // Where an actor is drawn. Nothing: where the server has it.
  std::function<std::optional<WorldPosition>(int objectId)> renderPosition;
  std::function<float()> playerYaw;  // degrees
  // Empty when the walk has begun; else the text for the player.
  std::function<std::string(double x, double y)> requestMapMove;
  std::function<const std::string&()> mapMovementStatus;
  std::function<void()> cancelMapMove;
  std::function<bool()> mapMovementActive;
};

// A view of the map is there while its element is on a panel, and for a moment after it was drawn in immediate mode.
struct MapViewPresence {
  static constexpr double DrawnSeconds = 1.25;

  bool Holds(double now) const { return (root && root->GetPanel()) || now < drawnAt + DrawnSeconds; }

  Ref<Element> root;
  double drawnAt = -INFINITY;
};

// What the radar and the full map (the atlas) share: which map is shown, its image, and what is marked on it.
class WorldMiniMap final : public MainTasks {
 public:
  static constexpr double ClickStatusSeconds = 4, PartyTooltipSeconds = 4;
  static constexpr double PartyPickRadius = 28, ObjectivePickRadius = 24;

  explicit WorldMiniMap(ClientState& client) : client(client) {}
  ~WorldMiniMap() { StopTasks(); }

  // Once a frame.
  void Update();
  void Reset();
  // Whether it was a route, whatever its goal.
  bool ApplyMoveRoute(ByteSpan packet);

  // ---- What is shown
  bool Active() const { return client.InWorld() && !client.applicationPaused && Player(); }
  bool AtlasVisible() const { return Active() && atlas.Holds(Now()); }
  bool RadarVisible() const { return Active() && radar.Holds(Now()); }
  const WorldMapDefinition& ActiveMap() const { return atlasViewport.Map(); }
  Ref<Texture> Overview() const { return overview.texture ? overview.texture->Get() : nullptr; }
  // Null until it is read, and for good when it is damaged.
  const MapAtlasCatalog* Catalog() const { return catalog ? &*catalog : nullptr; }
  bool HasOtherScope() const { return localMap || browsedMap; }
  bool AtlasShowsWorld() const { return !browsedMap && (showWorld || !localMap); }
  std::string_view AtlasStatus() const;

  // ---- Who is marked
  double Now() const { return client.clock.Now(); }
  WorldStores& Stores() const { return client.stores; }
  const WorldEntity* Player() const { return client.stores.world.Player(); }
  float ArrowAngle() const { return 180 + (hooks.playerYaw ? hooks.playerYaw() : 0); }
  WorldPosition MapPosition(const WorldEntity& actor) const;
  std::optional<WorldPosition> PartyMemberPosition(const PartyMember& member) const;
  bool MarkerOnSurface(WorldPosition place) const { return ActiveMap().IsWorld() || ActiveMap().ShowsHeight(place.z); }
  // Whom the player has tapped a moment ago, or null.
  const PartyMember* SelectedPartyMember() const;

  // ---- Moving about in the atlas
  void ResizeAtlas(double width, double height);
  void PanAtlas(WorldMapPoint drag);
  void ScaleAtlas(double factor, WorldMapPoint about);
  // From a plan to the world, and from there to the plan of the place where the player stands.
  void SwitchScope();
  void OpenLocalPlan(const WorldMapDefinition& plan);
  // Right after the window was opened. The objective is followed while it is among `objectives`.
  void FocusObjective(const WorldMapObjective& objective);
  // A tap: picks a member of the party or an objective, or sends the player there.
  void SelectAtlasPoint(WorldMapPoint view);
  void StopAtlasMovement();
  const WorldMapViewport& AtlasViewport() const { return atlasViewport; }

  MapHooks hooks;
  WorldMapImageBank images;
  WorldMapObjectives objectives;  // of one character
  MapDestination destination;
  MapViewPresence atlas, radar;
  Event<const WorldMapObjective&> ObjectiveSelected;
  Event<> Changed;  // the views need not wait for their timers

 private:
  struct SavedView {
    WorldMapPoint center;
    double zoom;
  };
  struct Image {
    const WorldMapDefinition* map = nullptr;
    SharedMapTexture texture;
  };

  WorldMapPoint PlayerPoint() const;
  void ReadAtlasCatalog();
  void UpdateMapSurface();
  void FollowOwner();
  bool FollowFocus();
  void Show(const WorldMapDefinition& map);
  void UpdateMapAtlas();
  void OpenAtlas();
  void ForgetBrowsing();
  Task<> LoadOverview(const WorldMapDefinition* map);
  void ShowWorld();
  void CenterAtlasOnOpen();
  bool PickPartyMember(WorldMapPoint view);
  bool PickObjective(WorldMapPoint view);
  std::string RequestMove(WorldMapPoint goal);
  void SetClickStatus(std::string text);

  ClientState& client;
  const WorldMapDefinition worldMap = WorldMapDefinition::MeridelWorld();
  std::optional<MapAtlasCatalog> catalog;
  std::string catalogError;
  const WorldMapDefinition* localMap = nullptr;    // the plan on which the player stands
  const WorldMapDefinition* browsedMap = nullptr;  // the one that he has opened
  WorldMapViewport atlasViewport{worldMap};
  std::optional<SavedView> savedWorldView;
  bool showWorld = false, followPlayer = true, atlasWasVisible = false, centred = false;

  Image overview, previous;  // of the active map, and of the one before, to which one mostly returns
  bool loading = false;
  std::set<const WorldMapDefinition*> failedImages;

  std::weak_ptr<WorldEntity> owner;
  bool hadOwner = false;
  std::optional<WorldMapObjective> focus;
  std::string clickStatus;
  double clickStatusUntil = 0;
  int selectedMember = 0;
  double selectedMemberUntil = 0;
};

inline WorldMapPoint MapPointOf(WorldPosition place) { return {double(place.x), double(place.y)}; }

}  // namespace orvessa
