/*
 * Feeds the environment with server weather, the game time and the player's lantern, and passes
 * actors' steps to the track effects. The actor pass reports each placed actor, and the removal
 * event drops its tracks.
 */
#include "client/wiring/weather.h"

#include "actors/animation/avatar_animation.h"
#include "actors/dressing/avatar_equipment.h"
#include "client/client_features.h"
#include "effects/tracks/actor_tracks.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

// Prefers the place where the avatar is shown; before it has one, the position in the world data
// is converted instead.
std::optional<Vec3> PlayerPosition(const ClientFeatures& f) {
  const WorldEntity* player = f.client.stores.world.Player();
  if (!player) return {};
  const SceneObject* avatar = f.actors.Avatar(player->objectId);
  return avatar ? avatar->Position() : EnginePosition(player->position);
}

// Needs both a held model and a left-hand item that counts as a lantern; with either missing, no
// light is carried.
std::optional<Vec3> PlayerLantern(ClientFeatures& f) {
  const ShownActor* own = f.actors.Find(f.client.stores.world.PlayerId());
  if (!own || !own->view.equipment || !own->view.observedEquipment) return {};
  const SceneObject* held = own->view.equipment->WeaponModel(true);
  const int item = own->view.observedEquipment->Effective(AvatarEquipment::LeftHandSlot);
  return held && f.scenery.environment.lamps.IsLantern(item) ? std::optional(held->Position()) : std::nullopt;
}

}  // namespace

void WireWeather(ClientFeatures& f) {
  WorldEnvironment& environment = f.scenery.environment;
  f.packets.Set(PacketConsumer::Weather,
                [&](const WorldPacket& packet) { return environment.serverWeather.Apply(packet.bytes, packet.age); });
  environment.sky.clock = [&f] { return f.client.stores.world.GameMinuteOfDayExact(); };
  environment.lamps.carried = [&f] { return PlayerLantern(f); };

  f.tracks = std::make_unique<ActorTracks>(f.engine.drawing, f.engine.frame, environment.weather,
                                           [&f] { return PlayerPosition(f); });
  // The moving flag alone is not enough: the animation must also have a speed, so an actor stuck
  // in place does not count as walking.
  f.actorPass.observeStep = [&f](const WorldEntity& actor, const ShownActor& shown, Vec3 presented) {
    f.tracks->Observe(actor, shown.avatar->Position(), presented,
                      actor.moving && shown.view.animation->MovementMetresPerSecond() > 0);
  };
  f.wires.push_back(f.actors.ActorRemoved.Subscribe([&f](int id) { f.tracks->Forget(id); }));
}

}  // namespace orvessa
