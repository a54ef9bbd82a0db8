/*
 * Reads game packets one by one, records each in the health figures and offers it to
 * CharacterSelection. What that declines goes to the world queue; when the queue is full, the loop
 * waits and offers the same packet again before reading on. Any exception ends the session.
 */
#include "session/conversation/game_receiver.h"

#include "session/conversation/handshake_replies.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int ServerClose = 0x20;
constexpr int NoOpcode = -1;

void ThrowIfFarewell(ByteSpan packet) {
  // No packet has opcode -1, so Expect always throws here.
  if (packet[0] == GameAuthResult) Expect(packet, NoOpcode, Peer::GameServer);
  if (packet[0] == ServerClose) {
    Demand(packet.size() == 1, "Malformed ServerClose");
    throw EndOfStreamError("Server closed game connection");
  }
}

}  // namespace

Task<> GameReceiver::ReceiveGame() {
  try {
    const std::shared_ptr<PacketConnection> game = core->GameConnection();
    Bytes packet;
    while (!core->HasEnded()) {
      if (!game->TryReceive(packet)) packet = co_await game->Receive(core->Lifetime());
      const double now = core->clock.Now();
      core->health.GamePacketReceived(packet[0], now);
      ThrowIfFarewell(packet);
      if (selection->Receive(packet, now)) continue;
      while (std::optional<Task<>> room = core->queue.PublishWorld(packet, now)) co_await *room;
    }
  } catch (...) {
    core->Fail(std::current_exception());
  }
}

}  // namespace orvessa
