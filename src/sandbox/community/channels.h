#pragma once

#include <map>

#include "sandbox/world/feature.h"
#include "state/command_channel/command_channel_store.h"

namespace orvessa::sandbox {

// Channels of a player's party with those that the companions lead. Command: "invite-channel".
class Channels final : public Feature {
 public:
  explicit Channels(World& world);

  // Answers the user commands about channels. Returns false for any other.
  bool UserCommand(Actor& player, std::int32_t id);

 private:
  struct Channel {
    std::string leader;
    std::vector<CommandChannelParty> parties;
  };

  void Leaving(Actor& player) override { channels.erase(player.Id()); }
  CommandChannelParty PartyOf(const Actor& player) const;
  void Form(Actor& player, const WorldEntity& companion, bool ledByPlayer);
  void TellMembers(const Actor& player, std::int32_t leaderId) const;
  void TellRoster(const Actor& player) const;

  std::map<std::int32_t, Channel> channels;  // by player
};

}  // namespace orvessa::sandbox
