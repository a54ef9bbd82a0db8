/*
 * Declares the packet builders for matching rooms and command channels, each returning one packet
 * by value. Lists come in as spans that are read only during the call, so the caller may drop the
 * records afterwards.
 */
#pragma once

#include <span>

#include "state/command_channel/command_channel_store.h"
#include "state/matching/matching_records.h"

namespace orvessa::packets {

Bytes MatchingRooms(std::span<const MatchingRoomSummary> rooms);
Bytes MatchingRoomDetails(const MatchingRoom& room);
Bytes MatchingRoster(std::span<const MatchingRoomMember> members);
// `mode` is written ahead of the member's record, unchecked.
Bytes MatchingMemberChanged(int mode, const MatchingRoomMember& member);
Bytes MatchingInvitation(std::string_view requester, std::string_view roomTitle);
Bytes MatchingWaiters(std::span<const MatchingWaiter> waiters);

Bytes ChannelInvitation(std::string_view inviter);
Bytes ChannelInfo(std::string_view leader, int players, std::span<const CommandChannelParty> parties);
Bytes ChannelPartyMembers(std::span<const CommandChannelMember> members);
Bytes ChannelPartyUpdate(const CommandChannelParty& party, bool present);

}  // namespace orvessa::packets
