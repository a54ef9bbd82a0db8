#pragma once

#include <deque>
#include <map>
#include <mutex>

#include "runtime/crypto.h"
#include "runtime/socket.h"
#include "runtime/thread.h"
#include "state/world/world_position.h"

namespace orvessa::sandbox {

// Relays speech between the players whom the game server has admitted, on a free loopback port and a thread of its own,
// in real time. All of them count as one party, clan and alliance. Any thread may call.
class VoiceServer {
 public:
  static constexpr int Party = 1, Clan = 2, Nearby = 4, Alliance = 8;

  struct Terms {
    bool transmit = true, listen = true;
    int routes = Party, volume = 100, radius = 700;
  };

  VoiceServer();
  ~VoiceServer();

  int Port() const { return port; }
  // Returns the key for the player's frames. For a player already admitted, only changes the terms and tells him.
  Hash256 Admit(std::int32_t playerId, Terms terms);
  void Dismiss(std::int32_t playerId);
  // Sets the player's position, and who repeats his words once he has finished speaking; 0: nobody.
  void Place(std::int32_t playerId, WorldPosition position, std::int32_t parrotId);

 private:
  struct Member {
    Hash256 ticket{};
    Terms terms;
    WorldPosition position;
    std::int32_t parrotId = 0;
    int port = 0;  // 0 until his first hello
    std::int64_t lastHeard = 0, lastSent = 0;
    double heardAt = 0, controlAt = 0;
    std::deque<Bytes> said;
    std::optional<double> repeatAt;  // the next frame of `said`
  };

  void Serve(Thread& self);
  void Answer(ByteSpan datagram);
  void Relay(std::int32_t speakerId, Member& speaker, ByteSpan coded);
  // Sends everything that is due. Returns whether a parrot is speaking.
  bool SendDue();
  void SendControl(Member& to);
  void SendAudio(Member& to, std::int32_t speakerId, ByteSpan coded);
  void Send(Member& to, int type, ByteSpan body);

  UdpSocket socket = UdpSocket::Bind();
  const int port = socket.Port();
  std::mutex gate;
  std::map<std::int32_t, Member> members;
  Thread thread;
};

}  // namespace orvessa::sandbox
