#include "sandbox/packets/movement_packets.h"
#include "sandbox/world/world.h"
#include "state/opcodes.h"

namespace orvessa::sandbox {
namespace {

// How far a client's idea of its position may be from ours before it is corrected.
constexpr double PositionTolerance = 300;
constexpr double LongestWalk = 10'000;

class Walking final : public Feature {
 public:
  explicit Walking(World& world) : Feature(world) {
    world.On(ClientOpcode::Appearing, [](Request) {});
    world.On(ClientOpcode::ValidatePosition, CheckPosition);
    world.On(ClientOpcode::Move, [this](Request r) { Move(r); });
    world.On(ClientOpcode::StopMoving, [&world](Request r) { world.Stop(r.player); });
    world.OnCommand("teleport", [&world](const Command& c) {
      world.Teleport(c.player, {c.Number(0), c.Number(1), c.Number(2, c.player.body.position.z)});
    });
  }

 private:
  static void CheckPosition(Request r) {
    const WorldEntity& body = r.player.body;
    if (SquaredDistance(WorldPosition::Read(r.fields), body.position) <= PositionTolerance * PositionTolerance) return;
    r.player.Tell(packets::ValidateLocation(body.objectId, body.position, body.heading));
  }

  void Move(Request r) {
    const WorldPosition destination = WorldPosition::Read(r.fields);
    CheckPosition(r);
    if (r.player.body.dead || HorizontalDistance(r.player.body.position, destination) > LongestWalk) return r.Refuse();
    world.Walk(r.player, destination);
  }
};

}  // namespace

void AddWalking(World& world) { world.Add<Walking>(); }

}  // namespace orvessa::sandbox
