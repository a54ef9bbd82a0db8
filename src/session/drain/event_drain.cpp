/*
 * Moves events from a session's queue into the game, limited by count and time per call. An event
 * without a packet is passed to the listener, a packet in the stage Entering prepares the world,
 * and other packets go through the packet chain. A fault in one world packet normally costs only
 * that packet, and lists that it may have spoiled are requested again. Errors that get past this
 * guard reach `Drain`, which aborts the session.
 */
#include "session/drain/event_drain.h"

#include "measure/crash_reports.h"
#include "measure/game_performance.h"
#include "measure/stall_stage_log.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "session/senders/inventory_senders.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/lobby/lobby_opcodes.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

bool IsEnd(SessionStage stage) { return stage == SessionStage::Disconnected || stage == SessionStage::Failed; }

void LogDropped(ByteSpan packet, const std::string& why) {
  LogWarning("[GameConnection] dropped packet ", EventDrain::PacketLabel(packet.first(1)), " (", packet.size(),
             " bytes): ", why);
}

// Requests the lists again that a lost packet would leave wrong permanently. A failed send ends the session.
void ResyncAfterFault(GameSession& session, ByteSpan packet) {
  switch (PacketKey(packet)) {
    case InventoryOpcode::ItemList:
    case InventoryOpcode::InventoryUpdate: senders::RequestInventory(session).Detach(); break;
    case InventoryOpcode::SkillList: senders::RequestSkills(session).Detach(); break;
  }
}

}  // namespace

EventDrain::EventDrain(const PacketChain& chain, Listener listener, Clock& clock)
    : chain(chain), listener(std::move(listener)), clock(clock) {}

int EventDrain::Drain(std::shared_ptr<GameSession> session) {
  const Budget budget = ChooseBudget(*session);
  const auto scope = GamePerformance::Measure("Network.Drain");
  const double started = clock.Now();
  int taken = 0;
  try {
    // Time is checked only between events. With a budget of 4 ms, an event that starts at 3 ms and
    // takes 5 is still finished, and the loop stops at 8.
    for (double now = started; taken < budget.events && now - started < budget.seconds; now = clock.Now()) {
      if (!session->TryEvent(event)) break;
      ++taken;
      ApplyEvent(*session, now);
      // Nothing is taken after the event that ends the session, though that event itself is
      // counted.
      if (IsEnd(event.stage)) break;
    }
  } catch (const std::exception& error) {
    Abort(*session, error);
  }
  return taken;
}

// The larger budget needs both a backlog and a delay. A queue of exactly `Normal.events` stays
// normal, since one ordinary call can take that many.
EventDrain::Budget EventDrain::ChooseBudget(const GameSession& session) const {
  const QueueMetrics queue = session.ReadQueueMetrics();
  return queue.count > Normal.events && queue.oldestAgeSeconds > LateSeconds ? CatchingUp : Normal;
}

void EventDrain::ApplyEvent(GameSession& session, double now) {
  const auto scope = GamePerformance::Measure("Network.ApplyEvent");
  const auto stage = StallStageLog::Begin("network.event.apply", "sync_elapsed");
  const double age = event.AgeSeconds(now);
  GamePerformance::Increment("Network.EventsApplied");
  // Counted in whole microseconds: an age of 0.0025 s adds 2500.
  GamePerformance::Increment("Network.AppliedAgeUs", TruncateTo<std::int64_t>(age * 1e6));
  GamePerformance::Increment("Network.PacketBytesApplied", std::ssize(event.packet));

  // Must come first, because the steps below read the packet's opcode.
  if (event.packet.empty()) return ApplySessionEvent(session);
  if (event.stage != SessionStage::Entering) {
    return ApplyWorldPacketGuarded(session, {event.packet, now, age});
  }
  // This path has no guard: a wrong packet, or an error while the world is prepared, aborts the
  // session.
  Demand(PacketKey(event.packet) == LobbyOpcode::CharacterSelected, "Invalid character selection event");
  if (listener.prepareWorld) listener.prepareWorld(session, event.packet);
}

void EventDrain::ApplySessionEvent(GameSession& session) {
  if (event.message && listener.showMessage) listener.showMessage(*event.message);
  if (IsEnd(event.stage)) {
    // An end without a message is named after its stage. Both kinds of end are logged, but only
    // Failed is reported as a crash.
    const std::string message = event.message.value_or(std::string(StageName(event.stage)));
    LogWarning("[GameConnection] ", message, "; ", session.LastFailureDetail());
    if (event.stage == SessionStage::Failed) CrashReports::Report("disconnect", message, session.LastFailureDetail());
  }
  if (listener.observeEvent) listener.observeEvent(session, event);
}

// An unsupported packet returns early and requests nothing. Malformed data and handler errors both
// go on to the resync, but only malformed data can end the session, once it exceeds its limit.
void EventDrain::ApplyWorldPacketGuarded(GameSession& session, const WorldPacket& packet) {
  try {
    return chain.ApplyWorldPacket(packet);
  } catch (const UnsupportedPacketError& error) {
    // The packet uses a newer feature of the server: requesting it again would return the same packet.
    return LogDropped(packet.bytes, DescribeCauses(error));
  } catch (const DataError& error) {
    // With a limit of 3, a count of 3 still drops the packet, and 4 rethrows the error to `Drain`.
    if (packetFaults.Add(packet.now) > ToleratedPacketFaults) throw;
    LogDropped(packet.bytes, DescribeError(error));
  } catch (const std::exception& error) {
    NoteHandlerFault(packet, error);
  }
  ResyncAfterFault(session, packet.bytes);
}

void EventDrain::NoteHandlerFault(const WorldPacket& packet, const std::exception& error) {
  const std::string label = PacketLabel(packet.bytes);
  const std::string detail = DescribeError(error);
  // The limit applies to the log alone; the crash report below is made for each fault.
  if (handlerFaults.Add(packet.now) <= LoggedHandlerFaults) {
    LogError("[GameConnection] packet ", label, " handler failed, packet dropped: ", detail);
  }
  CrashReports::Report("packet-handler", Concat(label, " ", ErrorName(error)), detail);
}

void EventDrain::Abort(GameSession& session, const std::exception& error) {
  const std::string detail = DescribeError(error);
  LogWarning("[GameConnection] packet handling failed: ", detail);
  CrashReports::Report("packet-fault", Concat(ErrorName(error), ": ", error.what()), detail);
  if (listener.showMessage) listener.showMessage(L::T("Ошибка пакета: ") + error.what());
  // `current_exception` is null outside a handler, so this method must be called from within a
  // catch block.
  session.Abort(std::current_exception());
}

std::string EventDrain::PacketLabel(ByteSpan packet) {
  if (packet.empty()) return "empty";
  // A negative value marks a packet without an extended opcode. Opcode 0x11 gives "0x11", and
  // extended opcode 0x1a gives "0xfe:001a".
  const int extended = WirePacket::ExtendedOpcode(packet);
  return extended < 0 ? Format(Culture::Invariant(), "0x{0:x2}", WirePacket::Opcode(packet))
                      : Format(Culture::Invariant(), "0xfe:{0:x4}", extended);
}

}  // namespace orvessa
