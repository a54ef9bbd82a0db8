/*
 * Keeps the state of a command channel: its parties, the member lists received so far and a
 * pending invitation. Apply picks packets by opcode, and their contents are read to the end before
 * any field changes, so a failed read leaves the state as it was. An info packet replaces the
 * party list, updates alter single parties, and member lists are stored under their leader's id.
 */
#include "state/command_channel/command_channel_store.h"

#include <algorithm>

#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int NameLimit = 64;
constexpr int OwnPackets[] = {CommandChannelOpcode::Open,         CommandChannelOpcode::Close,
                              CommandChannelOpcode::AskJoin,      CommandChannelOpcode::Info,
                              CommandChannelOpcode::PartyMembers, CommandChannelOpcode::PartyUpdate};

}  // namespace

bool CommandChannelStore::Apply(ByteSpan packet, double now, double age) {
  const int key = PacketKey(packet);
  if (std::ranges::count(OwnPackets, key) == 0) return false;
  WireReader reader = BodyOf(packet);
  switch (key) {
    case CommandChannelOpcode::Open:
      reader.End();
      Join();
      break;
    case CommandChannelOpcode::Close:
      reader.End();
      Leave();
      break;
    case CommandChannelOpcode::AskJoin: {
      std::string name = reader.S(NameLimit);
      reader.D();
      reader.End();
      inviter = std::move(name);
      // The time that the packet waited is taken off: at 100 with an age of 2, the deadline is 100
      // + 15 - 2 = 113.
      invitationDeadline = now + InvitationSeconds - std::max(0.0, age);
      ++invitationGeneration;
      break;
    }
    case CommandChannelOpcode::Info: ApplyInfo(reader); break;
    case CommandChannelOpcode::PartyMembers: ApplyMembers(reader); break;
    case CommandChannelOpcode::PartyUpdate: ApplyUpdate(reader); break;
  }
  ++revision;
  return true;
}

void CommandChannelStore::Join() {
  // Counts only the step into the channel, because Join also runs for each info packet.
  membershipRevision += !inChannel;
  inChannel = true;
}

void CommandChannelStore::Leave() {
  parties.clear();
  members.clear();
  leaderName.clear();
  inChannel = rosterKnown = false;
  memberCount = 0;
  ++membershipRevision;
}

std::vector<CommandChannelParty>::iterator CommandChannelStore::Find(std::int32_t leaderId) {
  return std::ranges::find(parties, leaderId, &CommandChannelParty::leaderId);
}

void CommandChannelStore::ApplyInfo(WireReader& reader) {
  std::string leader = reader.S(NameLimit);
  reader.D();
  const std::int32_t players = reader.D();
  std::vector<CommandChannelParty> next(reader.Count(MaximumParties));
  // Braces evaluate their reads from left to right, so the fields are taken in packet order.
  for (CommandChannelParty& party : next) party = {reader.S(NameLimit), reader.D(), reader.D()};
  reader.End();
  Demand(players >= 0, "Invalid command channel size");
  parties = std::move(next);
  // Must follow the new party list, as Find searches it; member lists of parties that are gone are
  // dropped.
  std::erase_if(members, [this](const auto& entry) { return Find(entry.first) == parties.end(); });
  leaderName = std::move(leader);
  memberCount = players;
  rosterKnown = true;
  Join();
}

// The packet does not name the members' party: it is the one whose leader is among them, or the requested one.
void CommandChannelStore::ApplyMembers(WireReader& reader) {
  Members next(reader.Count(MaximumMembers));
  for (CommandChannelMember& member : next) member = {reader.S(NameLimit), reader.D(), reader.D()};
  reader.End();
  const auto leader = std::ranges::find_if(
      next, [this](const CommandChannelMember& member) { return Find(member.objectId) != parties.end(); });
  // An empty list has no leader in it, so it falls to the expected party; if that is 0, the list
  // is discarded.
  const std::int32_t party = leader == next.end() ? expectedMembersOf : leader->objectId;
  if (party != 0) members[party] = std::move(next);
}

void CommandChannelStore::ApplyUpdate(WireReader& reader) {
  CommandChannelParty next{reader.S(NameLimit), reader.D(), reader.D()};
  const bool present = reader.D() != 0;
  reader.End();
  const auto known = Find(next.leaderId);
  Demand(!present || known != parties.end() || std::ssize(parties) < MaximumParties, "Too many parties in a channel");
  // The old size must be taken off before the entry is replaced: with 20 members, an update from 9
  // to 7 gives 18, and removing the 9 gives 11. The 64 bits prevent an overflow before the clamp.
  std::int64_t count = memberCount;
  if (known != parties.end()) count -= known->memberCount;
  if (present) count += next.memberCount;
  if (!present) {
    members.erase(next.leaderId);
    if (known != parties.end()) parties.erase(known);
  } else if (known != parties.end()) {
    *known = std::move(next);
  } else {
    parties.push_back(std::move(next));
  }
  memberCount = std::int32_t(std::clamp<std::int64_t>(count, 0, std::numeric_limits<std::int32_t>::max()));
}

const CommandChannelStore::Members* CommandChannelStore::MembersOf(std::int32_t leaderId) const {
  const auto found = members.find(leaderId);
  return found == members.end() ? nullptr : &found->second;
}

bool CommandChannelStore::TakeInvitation(std::int64_t generation) {
  // A newer invitation raises the generation, so an answer to the replaced one is refused.
  if (!inviter || generation != invitationGeneration) return false;
  inviter.reset();
  ++revision;
  return true;
}

void CommandChannelStore::Reset() {
  CommandChannelStore fresh;
  // The counters go on instead of restarting at 0, so an old generation cannot match a later
  // invitation and observers notice the reset.
  fresh.invitationGeneration = invitationGeneration;
  fresh.revision = revision + 1;
  fresh.membershipRevision = membershipRevision + 1;
  *this = std::move(fresh);
}

}  // namespace orvessa
