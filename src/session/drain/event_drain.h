#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "session/drain/packet_chain.h"
#include "session/fault_window.h"
#include "session/game_session.h"

namespace orvessa {

// Applies a session's events on the main thread, as many in each frame as its budget allows. A packet that fails loses
// only its own effect; a server that keeps sending malformed packets loses the session. One drain serves all sessions.
class EventDrain {
 public:
  struct Budget {
    int events;
    double seconds;
  };
  static constexpr Budget Normal{64, 0.004};
  // Budget for a queue that holds more than one frame's events, the oldest of which is late.
  static constexpr Budget CatchingUp{4096, 0.050};
  static constexpr double LateSeconds = 1;

  static constexpr double FaultWindowSeconds = 10;
  static constexpr int ToleratedPacketFaults = 5;
  static constexpr int LoggedHandlerFaults = 3;

  // The owner's handlers for everything except world packets. Any of them may be empty, and any may drop the session.
  struct Listener {
    // Receives a text for the status line: an event's, or the drain's own.
    std::function<void(const std::string&)> showMessage;
    // Receives stage changes, lists, notices, and the session's end.
    std::function<void(GameSession&, const SessionEvent&)> observeEvent;
    // Receives the server's confirmation of the chosen character. The owner calls EnterWorld when it is ready.
    std::function<void(GameSession&, ByteSpan)> prepareWorld;
  };

  // `clock` is the clock of the sessions.
  EventDrain(const PacketChain& chain, Listener listener, Clock& clock = Clock::System());

  // To be called once a frame. Returns the number of events taken. An exception from a listener aborts the session.
  int Drain(std::shared_ptr<GameSession> session);

  // Returns the opcode as text: "0x2f", "0xfe:004b" or "empty".
  static std::string PacketLabel(ByteSpan packet);

 private:
  Budget ChooseBudget(const GameSession& session) const;
  void ApplyEvent(GameSession& session, double now);
  void ApplySessionEvent(GameSession& session);
  void ApplyWorldPacketGuarded(GameSession& session, const WorldPacket& packet);
  void NoteHandlerFault(const WorldPacket& packet, const std::exception& error);
  void Abort(GameSession& session, const std::exception& error);

  const PacketChain& chain;
  const Listener listener;
  Clock& clock;
  SessionEvent event;
  FaultWindow packetFaults{FaultWindowSeconds};
  FaultWindow handlerFaults{FaultWindowSeconds};
};

}  // namespace orvessa
