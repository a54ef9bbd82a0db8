#pragma once

#include <span>
#include <string_view>

#include "state/clan/clan_invitation_store.h"
#include "state/clan/clan_records.h"
#include "state/party/party_records.h"

namespace orvessa::packets {

Bytes PartyInvitation(std::string_view inviter, std::int32_t rule);
Bytes PartyJoinAnswer(bool accepted);
// `members` does not include the player who receives the packet.
Bytes PartyMembers(std::int32_t leaderId, std::int32_t rule, std::span<const PartyMember> members);
// The member's six gauge values and maximums.
Bytes PartyMemberStats(const PartyMember& member);
Bytes PartyPositions(std::span<const PartyMember> members);
Bytes PartyVoteRequest(std::string_view requester, std::int32_t rule);
Bytes PartyVoteResult(bool accepted, std::int32_t rule);

Bytes ClanInvitation(const orvessa::ClanInvitation& invitation);
// `unit` must have an overview.
Bytes ClanRoster(const Clan& unit);
Bytes ClanIdentity(const PledgeInfo& identity);

}  // namespace orvessa::packets
