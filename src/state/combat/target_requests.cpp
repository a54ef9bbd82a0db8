#include "state/combat/target_requests.h"

#include "state/requests.h"

namespace orvessa {

namespace {

Bytes Request(int opcode, std::int32_t objectId, WorldPosition origin, bool shift) {
  RequireArgument(objectId >= 1, "objectId");
  return origin.Write(BeginRequest(opcode).D(objectId)).C(shift).Bytes();
}

}  // namespace

Bytes TargetRequests::Select(std::int32_t objectId, WorldPosition origin, bool shift) {
  return Request(ClientOpcode::Select, objectId, origin, shift);
}

Bytes TargetRequests::Attack(std::int32_t objectId, WorldPosition origin, bool shift) {
  return Request(ClientOpcode::Attack, objectId, origin, shift);
}

Bytes TargetRequests::SelectOnly(std::int32_t objectId) {
  return BeginRequest(ClientOpcode::SelectOnly).D(objectId).H(0).Bytes();
}

Bytes TargetRequests::ClearTarget() { return BeginRequest(ClientOpcode::CancelTarget).H(1).Bytes(); }

Bytes TargetRequests::CancelAction() { return BeginRequest(ClientOpcode::CancelTarget).H(0).Bytes(); }

}  // namespace orvessa
