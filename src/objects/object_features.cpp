/*
 * Owns the features for things in the world and connects them to the rest of the program. The
 * constructor puts their handlers into the movement hooks and the camera, and the destructor takes
 * those out again. Packets reach the features through the handlers set in Join. Some features are
 * updated by the frame steps called from outside, while drops and the fishing visuals are updated
 * by a component in the late update.
 */
#include "objects/object_features.h"

#include "actors/actor_features.h"
#include "controls/control_features.h"
#include "host/content_host.h"
#include "host/streamed_world.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "world/camera/game_camera.h"

namespace orvessa {

// Holds a plain reference to its owner. The scene object that carries it is declared after the
// features, so it is given up before they are destroyed.
class ObjectFeatures::Driver final : public Component {
 public:
  static constexpr int Order = 20;

  explicit Driver(ObjectFeatures& objects) : objects(objects) {}

  void OnLateUpdate() override {
    RunStep("ground items", [&] {
      const auto scope = GamePerformance::Measure("World.GroundItems");
      objects.groundItems.UpdateGroundItems();
    });
    RunStep("fishing", [&] {
      const auto scope = GamePerformance::Measure("Combat.FishingVisuals");
      objects.fishing.UpdateFishingVisuals();
    });
  }

 private:
  ObjectFeatures& objects;
};

// The ground callback reads m, which is declared after the walls, so it must not be called while
// the walls are being constructed. The subscription is declared last and so ends before the
// fishing it calls is destroyed.
ObjectFeatures::ObjectFeatures(ControlFeatures& controls, ActorFeatures& actors, const ContentHost& host)
    : doors(controls.movement, actors.spawner),
      doorQuestion(controls.movement),
      ships(controls.movement, actors, controls.movement.player),
      groundItems(controls.movement, host.Lookup(), actors.templates),
      fishing(controls.movement, controls.combat),
      fishingPanel(controls.movement, fishing),
      cinema(controls.movement, host.configuration),
      zoneWalls(controls.movement.ui, [this](Vec3 point) { return m.world.TryGround(point); }),
      m(controls.movement),
      driver(SceneObject::Create("World objects")),
      removals(m.actors.ActorRemoved.Subscribe([this](int id) { fishing.ForgetFishingActor(id); })) {
  driver->Add<Driver>(*this);
  m.hooks.tapTakers[MovementHooks::TownScreen] = std::bind_front(&Cinema::TryTap, &cinema);
  m.hooks.tapTakers[MovementHooks::Ships] = std::bind_front(&Ships::TryVehicleTap, &ships);
  m.hooks.tapTakers[MovementHooks::GroundItems] = std::bind_front(&GroundItems::TryPickGroundItem, &groundItems);
  m.hooks.dropPendingBoarding = std::bind_front(&Ships::DropPendingBoarding, &ships);
  m.hooks.resolveVehicleTarget = std::bind_front(&Ships::ResolveVehicleTarget, &ships);
  // The doors' limit becomes the ships' distance, so the nearer obstacle counts: if a door cuts 8
  // to 5, the ships are searched within 5.
  m.camera.actorLimit = [this](Vec3 anchor, Vec3 direction, float distance, float radius) {
    return ships.CameraLimit(anchor, direction, doors.DoorCameraLimit(anchor, direction, distance, radius), radius);
  };
}

ObjectFeatures::~ObjectFeatures() {
  for (const int taker : {MovementHooks::TownScreen, MovementHooks::Ships, MovementHooks::GroundItems})
    m.hooks.tapTakers[taker] = {};
  m.hooks.dropPendingBoarding = {};
  m.hooks.resolveVehicleTarget = {};
  m.camera.actorLimit = {};
}

void ObjectFeatures::Join(PacketChain& packets) {
  packets.Set(PacketConsumer::Cinema, std::bind_front(&Cinema::ApplyCinemaPacket, &cinema));
  packets.Set(PacketConsumer::Primitives,
              [this](const WorldPacket& packet) { return zoneWalls.ApplyPrimitivePacket(packet.bytes, packet.now); });
  packets.Set(PacketConsumer::Fishing, std::bind_front(&Fishing::ApplyFishingPacket, &fishing));
  // One observer slot serves both the pickup and the door question.
  packets.Set(PacketObserver::GroundItems, [this](const WorldPacket& packet) {
    groundItems.pickup.GroundItemsPacket(packet.bytes);
    doorQuestion.ObservePacket(packet.bytes);
  });
}

void ObjectFeatures::AfterPackets() {
  RunStep("town screen", [&] { cinema.UpdateCinema(); });
  // Ships wait until the player has entered; the town's screen does not.
  if (m.Entered()) RunStep("ships", [&] { ships.Update(); });
}

void ObjectFeatures::BeforeActors() {
  RunStep("doors", [&] { doors.UpdateServerDoors(); });
}

void ObjectFeatures::OnInterface() {
  doorQuestion.UpdateDoorConfirmation();
  m.Entered() ? zoneWalls.UpdateServerPrimitives(m.Now()) : zoneWalls.ClearServerPrimitives();
}

// Ships and doors keep their state here; Reset clears them as well.
void ObjectFeatures::LeaveRegion() {
  groundItems.ResetGroundItems();
  fishing.InvalidateFishingWater();
}

void ObjectFeatures::Reset() {
  doors.Reset();
  ships.Reset();
  groundItems.ResetGroundItems();
  fishing.Reset();
  cinema.ResetCinema();
  zoneWalls.ClearServerPrimitives();
}

}  // namespace orvessa
