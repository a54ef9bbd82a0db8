#pragma once

#include <gmock/gmock.h>

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "protocol/packet_connection.h"
#include "protocol/packet_stream_factory.h"
#include "protocol/wire_writer.h"
#include "runtime/numbers.h"
#include "session/game_session.h"
#include "session/network_change_source.h"
#include "support/await.h"
#include "support/session/jumping_clock.h"

namespace orvessa {

using support::Await;
using support::Thrown;

inline void WaitUntil(const std::function<bool()>& condition) { MainThread::RunUntil(condition, 60); }

// The servers' side of a session, played by the test one packet at a time.
class ScriptedServer final : public IPacketStreamFactory {
 public:
  static constexpr int WorldId = 3;
  static constexpr int HeroId = 501;

  struct Character {
    int objectId = HeroId;
    int deleteSeconds = 0;
  };

  static Bytes WorldList(bool up = true);
  static Bytes CharacterList(const std::vector<Character>& characters = {{HeroId, 0}});
  // The page about a character that is still in the game, with or without the links that answer it.
  static Bytes Prompt(bool withActions);

  Task<std::shared_ptr<Stream>> Login(std::string, int, CancelToken) override { return Open(); }
  Task<std::shared_ptr<Stream>> Game(GameServerEntry, CancelToken) override { return Open(); }

  // Accepts the client's next connection, which Send and Receive use from now on.
  void Accept();
  void Send(Bytes packet) { Await(connection->Send(std::move(packet), {})); }
  Bytes Receive() { return Await(connection->Receive({})); }
  void Answer(Bytes packet) {
    Receive();
    Send(std::move(packet));
  }
  void Hang() { connection->Dispose(); }

  // The steps of a sign-in that goes well, in their order. They check what the client sends.
  void Greet(int revision = 0xC621);
  void CheckSession();
  void AcceptCredentials();
  void ListWorlds(bool up = true);
  void AllowPlay();
  void SendGameKey();
  void ListCharacters(const std::vector<Character>& characters = {{HeroId, 0}});
  void ConfirmSelection();
  // Plays the first `count` of these steps.
  void Play(int count);

  // Makes the client connect through a tunnel, whose service end is `tunnel`.
  bool tunnelled = false;
  std::shared_ptr<class GuardStream> tunnel;

 private:
  Task<std::shared_ptr<Stream>> Open();

  std::mutex gate;
  std::deque<std::shared_ptr<Stream>> waiting;
  std::shared_ptr<PacketConnection> connection;
  std::shared_ptr<PacketConnection> previous;
};

struct ScriptedNetwork final : INetworkChangeSource {
  std::int64_t Generation() override { return generation; }
  bool Connected() override { return connected; }

  std::atomic<std::int64_t> generation = 0;
  std::atomic<bool> connected = true;
};

// A session, its scripted servers and a clock that stands still.
class SessionTest : public testing::Test {
 protected:
  ~SessionTest() override;

  // Starts again with a new server and a new session.
  void Restart();
  Task<> BeginLogin() { return session->Login("host.invalid", 2106, "Player", Secret("PassWord")); }
  Task<> BeginSelectServer() { return session->SelectServer({.id = ScriptedServer::WorldId, .host = "h", .up = true}); }
  // Each of these continues where the previous one ended, and leaves no event in the queue.
  void ReachServers();
  void ReachLobby();
  void ReachEntering();
  void ReachWorld();

  // Returns the session's events as "Stage: message", "Stage: 2 servers", "Stage: 1 characters", or "Stage: " and a
  // packet in hexadecimal.
  std::vector<std::string> TakeEvents();
  // Waits for the session to fail, and returns the reason.
  std::string Failure();
  void WaitForEvents(int count);
  // Sends filler until a write has to wait for the server to read, and returns that write.
  Task<bool> Clog();
  // Returns what the session has sent in the world since the last call, in hexadecimal and without the filler.
  std::vector<std::string> Requests();

  support::JumpingClock clock;
  std::shared_ptr<ScriptedServer> server = std::make_shared<ScriptedServer>();
  std::shared_ptr<GameSession> session = std::make_shared<GameSession>(server, clock);

 private:
  void EndSession();
};

}  // namespace orvessa
