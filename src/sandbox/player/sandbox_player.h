#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "session/drain/event_drain.h"
#include "session/session_reconnector.h"
#include "session/world_stores.h"

namespace orvessa {

// Thrown when the session has ended for good. The message is the player's status line.
class PlayerStoppedError : public Error {
 public:
  using Error::Error;
};

// A client without a screen: it drains its session once a frame, reconnects automatically, and logs what a player would
// see. Only one operation may run at a time; each ends when its outcome has reached the stores, or fails with a
// PlayerStoppedError. Main thread.
class SandboxPlayer final : public MainTasks {
 public:
  SandboxPlayer(TransportOptions transport, std::string host, int port);
  ~SandboxPlayer();

  Task<> SignIn(std::string login, Secret password);
  Task<> ChooseWorld(int id);
  // Returns false when the server refuses; the status line says why.
  Task<bool> Create(std::string name);
  Task<> Enter(std::string name);
  Task<> WalkTo(WorldPosition destination);
  Task<> Say(std::string text);
  // Attacks the nearest beast, and returns its id once it has been hit.
  Task<std::int32_t> AttackBeast();
  Task<bool> ReturnToLobby();
  void Leave();

  // Waits until the condition holds, even during a reconnection.
  Task<> Until(std::function<bool()> condition);
  // Waits until the session's task has ended and its events are applied.
  Task<> Settle(Task<> operation);
  // Waits until all requests are answered and all data are in the stores, or the player has left the world.
  Task<> CatchUp();

  GameSession& Session() const { return *session; }
  bool InWorld() const { return inWorld && session->Stage() == SessionStage::InWorld; }
  const std::string& Status() const { return status; }
  // The status line at the last failure of a session, even if the connection was restored.
  const std::string& LastFailure() const { return lastFailure; }
  const std::vector<GameServerEntry>& Worlds() const { return worlds; }
  const CharacterSlot* FindCharacter(std::string_view name) const;
  const WorldStores& Stores() const { return stores; }
  const WorldEntity& Self() const { return *stores.world.Player(); }
  int Reconnections() const { return reconnections; }

 private:
  Task<> Live();
  Task<> Reconnect();
  void Show(const std::string& text);
  void Observe(const SessionEvent& event);
  void PrepareWorld(ByteSpan confirmation);
  void Narrate(const WorldPacket& packet);
  std::string NameOf(std::int32_t id) const;
  const WorldEntity* NearestBeast() const;

  const TransportOptions transport;
  const std::string host;
  const int port;
  Clock& clock;
  WorldStores stores;
  PacketChain chain;
  EventDrain drain;
  const std::shared_ptr<SessionReconnector> reconnector;
  std::shared_ptr<GameSession> session;

  std::string status, lastFailure;
  std::vector<GameServerEntry> worlds;
  std::vector<CharacterSlot> characters;
  int worldId = 0;
  bool inWorld = false, stopped = false;
  int reconnections = 0;
  std::int32_t struckId = 0;
  int ownLines = 0, skillLists = 0;
};

}  // namespace orvessa
