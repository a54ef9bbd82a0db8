/*
 * Builds the packets for selecting, attacking and cancelling, and leaves the target state
 * untouched.
 */
#include "state/combat/target_requests.h"

#include "state/combat/combat_opcodes.h"
#include "state/requests.h"

namespace orvessa {

namespace {

Bytes Request(int opcode, std::int32_t objectId, WorldPosition origin, bool shift) {
  // Select and Attack differ only in the opcode, so both refuse an id below 1 here before anything
  // is written.
  RequireArgument(objectId >= 1, "objectId");
  return origin.Write(BeginRequest(opcode).D(objectId)).C(shift).Bytes();
}

}  // namespace

Bytes TargetRequests::Select(std::int32_t objectId, WorldPosition origin, bool shift) {
  return Request(CombatRequestOpcode::Select, objectId, origin, shift);
}

Bytes TargetRequests::Attack(std::int32_t objectId, WorldPosition origin, bool shift) {
  return Request(CombatRequestOpcode::Attack, objectId, origin, shift);
}

Bytes TargetRequests::SelectOnly(std::int32_t objectId) {
  return BeginRequest(CombatRequestOpcode::SelectOnly).D(objectId).H(0).Bytes();
}

Bytes TargetRequests::ClearTarget() { return BeginRequest(CombatRequestOpcode::CancelTarget).H(1).Bytes(); }

// Shares the opcode with ClearTarget; only the value, 0 instead of 1, tells the two apart.
Bytes TargetRequests::CancelAction() { return BeginRequest(CombatRequestOpcode::CancelTarget).H(0).Bytes(); }

}  // namespace orvessa
