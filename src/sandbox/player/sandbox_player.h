#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "session/drain/event_drain.h"
#include "session/session_reconnector.h"
#include "session/world_stores.h"

namespace orvessa {

// The session has ended for good. The message is the player's status line.
class PlayerStoppedError : public Error {
 public:
  using Error::Error;
};

// A client without a screen: it drains its session once a frame, comes back by itself when the connection is lost,
// and tells the log what a player would see. One operation at a time; each ends when its outcome has reached the
// stores, or fails with a PlayerStoppedError. Main thread.
class SandboxPlayer final : public MainTasks {
 public:
  SandboxPlayer(TransportOptions transport, std::string host, int port);
  ~SandboxPlayer();

  Task<> SignIn(std::string login, Secret password);
  Task<> ChooseWorld(int id);
  // False when the server refuses; the status line says why.
  Task<bool> Create(std::string name);
  Task<> Enter(std::string name);
  Task<> WalkTo(WorldPosition destination);
  Task<> Say(std::string text);
  // Gives the id of the nearest beast, once it has taken a blow.
  Task<std::int32_t> AttackBeast();
  Task<bool> ReturnToLobby();
  void Leave();

  // Also while a reconnection runs.
  Task<> Until(std::function<bool()> condition);
  // Until the session's task has ended and its events are applied.
  Task<> Settle(Task<> operation);
  // Until all that it has asked for is answered and all that the world has told it is in its stores, or it is out.
  Task<> CatchUp();

  GameSession& Session() const { return *session; }
  bool InWorld() const { return inWorld && session->Stage() == SessionStage::InWorld; }
  const std::string& Status() const { return status; }
  // The status line at the last failure of a session, whether or not it came back.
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
