/*
 * Gives the map window its view of the scene, its walking functions and its images, and puts the
 * radar on the HUD. Positions flow from the shown avatars to the map, and walking requests flow
 * back to the routed movement. The windows, the controls and the HUD must exist first.
 */
#include "client/wiring/maps.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/hud_features.h"
#include "windows/game_windows.h"
#include "windows/map/map_window.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

// The functions keep references to the feature set and the routed movement, so the hooks must not
// outlive either.
MapHooks HooksOf(ClientFeatures& f) {
  RoutedMovement& routed = f.controls->movement.routed;
  return {
      .renderPosition = [&f](int id) -> std::optional<WorldPosition> {
        // Uses the position at which the avatar is drawn, converted to server coordinates. Without
        // an avatar the result is empty, so the map can tell this from a real position.
        const SceneObject* avatar = f.actors.Avatar(id);
        return avatar ? std::optional(ToServer(avatar->Position())) : std::nullopt;
      },
      .playerYaw =
          [&f] {
            // The heading comes from the drawn avatar too; without one it is 0, which cannot be
            // told apart from a real heading of 0.
            const SceneObject* avatar = f.actors.Avatar(f.client.stores.world.PlayerId());
            return avatar ? Angles(avatar->Rotation()).y : 0.0f;
          },
      .requestMapMove = std::bind_front(&RoutedMovement::RequestMapMove, &routed),
      .mapMovementStatus = std::bind_front(&RoutedMovement::GetMapMovementStatus, &routed),
      .cancelMapMove = [&routed] { routed.CancelMapMovement(AfterRoute::Stop); },
      .mapMovementActive = std::bind_front(&RoutedMovement::MapRouteActive, &routed),
  };
}

}  // namespace

void WireMaps(ClientFeatures& f, const FilePath& dataFolder) {
  MapWindow& window = f.windows->Get<MapWindow>();
  WorldMiniMap& map = window.map;
  map.hooks = HooksOf(f);
  f.controls->movement.hooks.mapTeleport = std::bind_front(&SandboxEntry::TryMapTeleport, &f.sandbox);
  // The map's answer is returned to the packet chain, so it must say whether the route was
  // applied.
  f.packets.Set(PacketConsumer::MoveRoute, [&](const WorldPacket& packet) { return map.ApplyMoveRoute(packet.bytes); });
  f.uiPass.updaters.push_back({"map images", [&f, &map, dataFolder] {
                                 const std::optional<ReleaseSource>& source = f.host.GameDelivery();
                                 // Images need both a delivery and a session. Until then the
                                 // updater returns early and tries again the next time it runs.
                                 if (!source || !f.client.session) return;
                                 map.images.RequestWorldMapImages(source->origin, source->key, dataFolder,
                                                                  f.host.configuration.Settings().network);
                               }});
  f.hud->layer.Add(HudOrder::Radar, {"radar", [&](const HudPlaces& places) { window.BuildRadar(places.layer); }});
}

}  // namespace orvessa
