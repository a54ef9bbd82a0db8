#pragma once

#include <set>

#include "sandbox/audio/voice_server.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {

// Answers ".voice ACTION" with a binding for the voice server, which runs while at least one player has a binding. The
// nearest companion repeats what a player has said.
class Voices final : public Feature {
 public:
  explicit Voices(World& world);

  // Returns 0 while the server is not running.
  int Port() const { return server ? server->Port() : 0; }

 private:
  void Answer(Actor& player, std::string_view action);
  void Place(const Actor& player);
  void Tick() override;
  void Leaving(Actor& player) override;

  std::map<std::int32_t, VoiceServer::Terms> terms;  // also of players who have left
  std::set<std::int32_t> bound;
  std::optional<VoiceServer> server;
};

}  // namespace orvessa::sandbox
