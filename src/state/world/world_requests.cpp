/*
 * Builds the bytes of the client's requests for movement, actions, vehicles, pickup, restart and
 * answers. Each function checks the arguments it restricts, then writes the fields in wire order
 * after the opcode. Nothing is sent or stored here: the caller gets the finished bytes.
 */
#include "state/world/world_requests.h"

#include "state/combat/target_requests.h"
#include "state/requests.h"
#include "state/world/world_lifecycle.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

namespace {

constexpr std::int32_t FirstCoupleAction = 16, LastCoupleAction = 18;

// Returns by value because the chain yields a reference to a temporary writer, which is gone after
// the return statement.
WireWriter VehicleRequest(int opcode, std::int32_t id, WorldPosition point) {
  RequireArgument(id >= 1, "id");
  return point.Write(BeginRequest(opcode).D(id));
}

}  // namespace

Bytes MovementRequests::Move(WorldPosition target, WorldPosition origin) {
  // Write takes a reference that cannot bind to a temporary, so the writer needs a name.
  WireWriter writer = BeginRequest(WorldRequestOpcode::Move);
  // The inner call runs first, so the target precedes the origin in the packet.
  return origin.Write(target.Write(writer)).D(1).Bytes();
}

Bytes MovementRequests::Stop() { return {WorldRequestOpcode::StopMoving}; }

Bytes MovementRequests::Position(WorldPosition position, std::int32_t heading) {
  WireWriter writer = BeginRequest(WorldRequestOpcode::ValidatePosition);
  return position.Write(writer).D(heading).D(0).Bytes();
}

Bytes ActionRequests::Use(std::int32_t id, bool control, bool shift) {
  RequireArgument(Between(id, 0, LastActionId), "id");
  // The two modifiers differ in width: control takes four bytes and shift one.
  return BeginRequest(WorldRequestOpcode::UseAction).D(id).D(control).C(shift).Bytes();
}

Bytes ActionRequests::CoupleReply(std::int32_t actionId, std::int32_t objectId, bool accepted) {
  RequireArgument(Between(actionId, FirstCoupleAction, LastCoupleAction) && objectId >= 1, "actionId");
  // The reply stands between the two ids, unlike in the parameter list.
  return BeginRequest(WorldRequestOpcode::CoupleReply).D(actionId).D(accepted).D(objectId).Bytes();
}

Bytes VehicleRequests::Board(std::int32_t id, WorldPosition local) {
  return VehicleRequest(WorldRequestOpcode::BoardVehicle, id, local).Bytes();
}

Bytes VehicleRequests::Leave(std::int32_t id, WorldPosition world) {
  return VehicleRequest(WorldRequestOpcode::LeaveVehicle, id, world).Bytes();
}

Bytes VehicleRequests::Move(std::int32_t id, WorldPosition target, WorldPosition origin) {
  // VehicleRequest has already written the id and the target, so only the origin is left to add.
  WireWriter writer = VehicleRequest(WorldRequestOpcode::MoveInVehicle, id, target);
  return origin.Write(writer).Bytes();
}

Bytes WorldActionRequests::Pickup(const GroundItem& item, WorldPosition origin) {
  if (item.objectId < 1) throw ArgumentError("Known ground item required", "item");
  // There is no separate pickup request: the item is selected by its object id, like any other
  // target.
  return TargetRequests::Select(item.objectId, origin, false);
}

Bytes WorldActionRequests::Restart(const DeathOptions& options, std::int32_t type) {
  // Allows also refuses types outside its table, so a type that passes is one whose bit the server
  // has set.
  if (!options.Allows(type)) throw ArgumentError("Restart option not offered by server", "type");
  return BeginRequest(WorldRequestOpcode::RestartPoint).D(type).D(0).D(0).Bytes();
}

Bytes WorldActionRequests::Answer(const ServerConfirmation& value, bool accept) {
  // The message id and the requester id are echoed from the question. The question stays open in
  // the store until DismissConfirmation is called.
  return BeginRequest(WorldRequestOpcode::AnswerConfirmation)
      .D(value.message.id)
      .D(accept)
      .D(value.requesterId)
      .Bytes();
}

Bytes WorldActionRequests::Appearing() { return {WorldRequestOpcode::Appearing}; }

}  // namespace orvessa
