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

// Functions of the scene that the maps use. Each may be unset.
struct MapHooks {
  // Returns where an actor is drawn; nullopt: at the server's position.
  std::function<std::optional<WorldPosition>(int objectId)> renderPosition;
  std::function<float()> playerYaw;  // degrees
  // Returns an empty text when the walk has begun, else the reason as a text for the player.
  std::function<std::string(double x, double y)> requestMapMove;
  std::function<const std::string&()> mapMovementStatus;
  std::function<void()> cancelMapMove;
  std::function<bool()> mapMovementActive;
};

// Tells whether a view of the map is shown: while its element is on a panel, and for a moment after it was drawn in
// immediate mode.
struct MapViewPresence {
  static constexpr double DrawnSeconds = 1.25;

  bool Holds(double now) const { return (root && root->GetPanel()) || now < drawnAt + DrawnSeconds; }

  Ref<Element> root;
  double drawnAt = -INFINITY;
};

// State shared by the radar and the full map (the atlas): the current map, its image, and what is marked on it.
class WorldMiniMap final : public MainTasks {
 public:
  static constexpr double ClickStatusSeconds = 4, PartyTooltipSeconds = 4;
  static constexpr double PartyPickRadius = 28, ObjectivePickRadius = 24;

  explicit WorldMiniMap(ClientState& client) : client(client) {}
  ~WorldMiniMap() { StopTasks(); }

  // Once a frame.
  void Update();
  void Reset();
  // Returns true if the packet was a route, to any goal.
  bool ApplyMoveRoute(ByteSpan packet);

  // ---- What is shown
  bool Active() const { return client.InWorld() && !client.applicationPaused && Player(); }
  bool AtlasVisible() const { return Active() && atlas.Holds(Now()); }
  bool RadarVisible() const { return Active() && radar.Holds(Now()); }
  const WorldMapDefinition& ActiveMap() const { return atlasViewport.Map(); }
  Ref<Texture> Overview() const { return overview ? overview->Get() : nullptr; }
  // Null until the catalog was read, and permanently if it is damaged.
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
  // Returns the party member that the player has just tapped, or null.
  const PartyMember* SelectedPartyMember() const;

  // ---- Moving about in the atlas
  void ResizeAtlas(double width, double height);
  void PanAtlas(WorldMapPoint drag);
  void ScaleAtlas(double factor, WorldMapPoint about);
  // Switches from a plan to the world, and from the world to the plan of the place where the player stands.
  void SwitchScope();
  void OpenLocalPlan(const WorldMapDefinition& plan);
  // Call right after the window was opened. The objective is followed while it is among `objectives`.
  void FocusObjective(const WorldMapObjective& objective);
  // Handles a tap: selects a member of the party or an objective, or sends the player to that place.
  void SelectAtlasPoint(WorldMapPoint view);
  void StopAtlasMovement();
  const WorldMapViewport& AtlasViewport() const { return atlasViewport; }

  MapHooks hooks;
  WorldMapImageBank images;
  WorldMapObjectives objectives;  // belong to one character
  MapDestination destination;
  MapViewPresence atlas, radar;
  // The player has tapped the mark of an objective.
  Event<const WorldMapObjective&> ObjectiveSelected;
  Event<> Changed;  // the views update at once, without waiting for their timers

 private:
  struct SavedView {
    WorldMapPoint center;
    double zoom;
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
  const WorldMapDefinition* browsedMap = nullptr;  // the plan that the player has opened
  WorldMapViewport atlasViewport{worldMap};
  std::optional<SavedView> savedWorldView;
  bool showWorld = false, followPlayer = true, atlasWasVisible = false, centred = false;

  SharedMapTexture overview;  // of the active map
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
