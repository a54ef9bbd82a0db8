/*
 * Plays out command channels between a player's party and parties led by companions. A channel
 * starts when a companion accepts the player's invitation or the player accepts a companion's;
 * both ways end in Form, which adds the party and sends the roster. The other handlers list a
 * party's members, oust a party, or close the channel. Channels are kept by player id, and one
 * without parties counts as not yet opened.
 */
#include "sandbox/community/channels.h"

#include <algorithm>

#include "sandbox/community/companions.h"
#include "sandbox/community/parties.h"
#include "sandbox/packets/gathering_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "state/command_channel/command_channel_requests.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

constexpr double ThinkingSeconds = 1;
constexpr int CompanionsPartySize = 3;

}  // namespace

Channels::Channels(World& world) : Feature(world) {
  world.On(CommandChannelRequest::Invite, [this, &world](Request r) {
    // The name is read from the request at once. The companion found is then copied into the
    // timer, so the later answer does not depend on this request.
    const auto companion = FindCompanion(world, r.fields.S(MaximumPlayerNameLength));
    if (!companion) return r.player.Tell(MessageId::NobodyOfThatName);
    if (world.Get<Parties>().Members(r.player).empty()) return r.Refuse();
    world.After(ThinkingSeconds, r.player,
                [this, body = *companion](Actor& player) { Form(player, body, /*ledByPlayer=*/true); });
  });
  world.On(CommandChannelRequest::Answer, [this, &world](Request r) {
    // Any answer but 1 is a refusal and changes nothing. The companion must be the one that
    // "invite-channel" named, so both take the last in the list, which must not be empty.
    if (r.fields.D() == 1) Form(r.player, Companions(world).back(), /*ledByPlayer=*/false);
  });
  world.On(CommandChannelRequest::PartyMembers, [this](Request r) { TellMembers(r.player, r.fields.D()); });
  world.On(CommandChannelRequest::Oust, [this](Request r) {
    // A player without a channel gets an empty one here. The search then finds nothing and the
    // request is refused.
    std::vector<CommandChannelParty>& parties = channels[r.player.Id()].parties;
    const auto party =
        std::ranges::find(parties, r.fields.S(MaximumPlayerNameLength), &CommandChannelParty::leaderName);
    if (party == parties.end()) return r.Refuse();
    // Sent before erasing, because `party` points into the list.
    r.player.Tell(packets::ChannelPartyUpdate(*party, /*present=*/false));
    parties.erase(party);
  });
  world.OnCommand("invite-channel", [&world](const Command& c) {
    c.player.Tell(packets::ChannelInvitation(Companions(world).back().name));
  });
}

CommandChannelParty Channels::PartyOf(const Actor& player) const {
  // Members leaves out the player himself, hence the one more.
  return {player.body.name, player.Id(), int(world.Get<Parties>().Members(player).size()) + 1};
}

void Channels::Form(Actor& player, const WorldEntity& companion, bool ledByPlayer) {
  Channel& channel = channels[player.Id()];
  // Only the first party names the leader and opens the window; later ones are just added. A
  // player with two members who invites a companion gets two parties of three, six players in all.
  if (channel.parties.empty()) {
    channel = {ledByPlayer ? player.body.name : companion.name, {PartyOf(player)}};
    player.Tell(packets::Words(CommandChannelOpcode::Open, {}));
  }
  channel.parties.push_back({companion.name, companion.objectId, CompanionsPartySize});
  TellRoster(player);
}

void Channels::TellRoster(const Actor& player) const {
  const auto found = channels.find(player.Id());
  if (found == channels.end()) return;
  int players = 0;
  for (const CommandChannelParty& party : found->second.parties) players += party.memberCount;
  player.Tell(packets::ChannelInfo(found->second.leader, players, found->second.parties));
}

void Channels::TellMembers(const Actor& player, std::int32_t leaderId) const {
  std::vector<CommandChannelMember> members;
  const auto add = [&members](const WorldEntity& body) { members.push_back({body.name, body.objectId, body.classId}); };
  // The player's own party is listed in full; for a companion's party only its leader is named. An
  // unknown id gives an empty list, which is still sent.
  if (leaderId == player.Id()) {
    add(player.body);
    // Each party member must be a companion who can be found by name, otherwise value() throws.
    for (const std::string& name : world.Get<Parties>().Members(player)) add(FindCompanion(world, name).value());
  } else {
    for (const WorldEntity& body : Companions(world)) {
      if (body.objectId == leaderId) add(body);
    }
  }
  player.Tell(packets::ChannelPartyMembers(members));
}

// Returns whether the command was one of the channel's. Dismissing and leaving do the same here:
// the whole channel is forgotten and the window closed.
bool Channels::UserCommand(Actor& player, std::int32_t id) {
  switch (id) {
    case CommandChannelRequests::InfoCommand: TellRoster(player); return true;
    case CommandChannelRequests::DismissCommand:
    case CommandChannelRequests::LeaveCommand:
      channels.erase(player.Id());
      player.Tell(packets::Words(CommandChannelOpcode::Close, {}));
      return true;
    default: return false;
  }
}

void AddChannels(World& world) { world.Add<Channels>(); }

}  // namespace orvessa::sandbox
