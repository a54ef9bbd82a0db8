/*
 * Follows the watching of fights and the request to leave it. Apply offers each packet to
 * `observation` first and then, if it is an NPC page, to `takePage`. LeaveObservation marks `exit`
 * as pending, and it stays so until a packet ends the watching, the request fails, a teleport
 * dismisses it or ObserveExit finds it overdue.
 */
#include "activities/olympiad/combat_world.h"

#include "activities/olympiad/observation_senders.h"
#include "state/messages/message_opcodes.h"
#include "state/messages/npc_dialogue.h"
#include "state/packet_checks.h"

namespace orvessa {

bool CombatWorld::Apply(const WorldPacket& packet) {
  // Read before the packet is applied, so that `changed` is called only if the revision moved.
  const std::int64_t before = observation.Revision();
  if (observation.Apply(packet.bytes)) {
    if (!observation.Watching()) {
      exit.End();
      exitFailed = false;
    }
    if (observation.Revision() != before && changed) changed();
    return true;
  }
  return PacketKey(packet.bytes) == MessageOpcode::NpcPage && takePage && ApplyPage(packet.bytes);
}

// Offers an NPC page to `takePage`. A page that cannot be read is left to the dialogue.
bool CombatWorld::ApplyPage(ByteSpan packet) {
  std::int32_t npc = 0;
  std::string html;
  Watch([&] {
    WireReader reader = BodyOf(packet);
    npc = reader.D();
    html = reader.S(NpcDialogue::MaximumPageLength);
  });
  return !html.empty() && takePage(npc, html);
}

void CombatWorld::Teleported() {
  if (observation.Watching()) observation.ForgetFighters();
  // A teleport while leaving is pending counts as the exit.
  if (exit.Pending()) DismissObservation();
}

Task<> CombatWorld::LeaveObservation() {
  if (exit.Pending() || !Online() || !observation.Watching()) co_return;
  // Begun before the wait, so that a second call meanwhile returns at once.
  exit.Begin(true, Now());
  exitFailed = false;
  const bool fromArena = observation.Kind() == ObservationKind::Olympiad;
  const auto failure =
      co_await (fromArena ? FailureOf(senders::EndOlympiadObservation) : FailureOf(senders::ReturnFromObservation));
  if (!failure) co_return;
  exit.End();
  exitFailed = true;
}

void CombatWorld::ObserveExit() {
  if (!exit.Overdue(Now())) return;
  exit.End();
  // Being late is a failure only if the player is still watching.
  exitFailed = observation.Watching();
}

void CombatWorld::DismissObservation() {
  observation.Reset();
  exit.End();
  exitFailed = false;
  arena = -1;
  if (changed) changed();
}

}  // namespace orvessa
