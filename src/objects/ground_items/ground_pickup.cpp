/*
 * Carries one pickup at a time from the tap to its end. A tap stops the character and starts a
 * task, which waits for the stop, looks the item up again and sends the request. The item then
 * stays pending until a packet or the frame's check clears it. Each task remembers its generation,
 * and clearing raises the number, so a task that has been overtaken ends without touching the
 * state.
 */
#include "objects/ground_items/ground_pickup.h"

#include "objects/ground_items/nearest_drops.h"
#include "protocol/localization.h"
#include "runtime/wait.h"
#include "session/senders/world_senders.h"
#include "state/combat/combat_opcodes.h"

namespace orvessa {
namespace {

// Both are counted from the tap: a stop that takes 1.5 seconds leaves 8.5 for the answer.
constexpr double StopPatienceSeconds = 2, AnswerPatienceSeconds = 10;

}  // namespace

bool GroundPickup::GroundItemsAvailable() const { return m.client.InWorld() && m.LivingPlayer() && !m.Halted(); }

const GroundItem* GroundPickup::InReach(int objectId) const {
  const GroundItem* item = m.client.stores.world.lifecycle.Drops().Find(objectId);
  return item && IsGroundItemInPickupRange(m.Player()->position, item->position) ? item : nullptr;
}

bool GroundPickup::PickGroundItem(int objectId) {
  if (!GroundItemsAvailable() || m.GroundBlocked() || !InReach(objectId)) return false;
  // Uses the tap up, but lets the pickup under way go on.
  if (pending != 0) return true;
  m.routed.CancelMapMovement(AfterRoute::GoOn);
  if (m.hooks.cancelMacro) m.hooks.cancelMacro();
  m.state.ReleaseStick();
  m.state.commands.Stop();
  pending = objectId;
  startedAt = m.Now();
  RequestGroundPickup().Detach();
  return true;
}

bool GroundPickup::IsCurrent(std::int64_t request) const {
  return request == generation && GroundItemsAvailable() && !m.GroundBlocked();
}

Task<bool> GroundPickup::AwaitStop(std::int64_t request) {
  const SerializedMovementCommands& commands = m.state.commands;
  while (IsCurrent(request) && m.Now() - startedAt < StopPatienceSeconds) {
    m.player.FlushMovement();
    if (!commands.Sending() && !commands.StopOutstanding()) co_return commands.StopSettled();
    co_await NextFrame();
  }
  co_return false;
}

// After the request has been sent, the item stays pending until it is gone, the server refuses, or no answer has come
// in time.
Task<> GroundPickup::RequestGroundPickup() {
  const std::int64_t request = ++generation;
  const char* failure = nullptr;
  try {
    if (!co_await AwaitStop(request)) {
      failure = L::N("Не удалось дождаться остановки для подбора предмета");
    } else if (const GroundItem* item = IsCurrent(request) ? InReach(pending) : nullptr) {
      // Returning here leaves the item pending, as the answer is still to come.
      if (co_await senders::PickUp(*m.client.session, *item, m.Player()->position)) co_return;
      throw IoError("It was not sent");
    }
  } catch (const std::exception&) {
    failure = L::N("Не удалось отправить подбор предмета");
  }
  // Without this, a late task would clear the pickup that has replaced it.
  if (request != generation) co_return;
  Clear();
  // No failure is set when the item is gone or out of reach by now, so that case ends quietly.
  if (failure && m.hooks.refused) m.hooks.refused(L::T(failure));
}

void GroundPickup::GroundItemsPacket(ByteSpan packet) {
  if (pending != 0 && PacketKey(packet) == CombatOpcode::ActionFailed) Clear();
  Expire();
}

void GroundPickup::Expire() {
  if (pending != 0 &&
      (!m.client.stores.world.lifecycle.Drops().Contains(pending) || m.Now() - startedAt >= AnswerPatienceSeconds))
    Clear();
}

void GroundPickup::Clear() {
  pending = 0;
  ++generation;
}

}  // namespace orvessa
