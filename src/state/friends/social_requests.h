/*
 * Builds requests about friends, quests and clans as byte buffers, which the caller has to send;
 * friend names go through CheckedPlayerName before they are written.
 */
#pragma once

#include "state/player_name.h"

namespace orvessa {

struct SocialRequest {
  enum : int {
    AnswerClan = 0x27,
    Clan = 0x4D,
    Quests = 0x62,
    PledgeInfo = 0x65,
    InviteFriend = 0x77,
    AnswerFriend = 0x78,
    Friends = 0x79,
    RemoveFriend = 0x7A,
  };
};

struct SocialRequests {
  static Bytes InviteFriend(std::string_view name) {
    return BeginRequest(SocialRequest::InviteFriend).S(CheckedPlayerName(name)).Bytes();
  }
  static Bytes AnswerFriend(bool accepted) {
    // A fixed byte of 0 precedes the answer, so accepting writes C 0 and then D 1.
    return BeginRequest(SocialRequest::AnswerFriend).C(0).D(accepted).Bytes();
  }
  static Bytes Friends() { return BeginRequest(SocialRequest::Friends).Bytes(); }
  static Bytes RemoveFriend(std::string_view name) {
    return BeginRequest(SocialRequest::RemoveFriend).S(CheckedPlayerName(name)).Bytes();
  }
  static Bytes Quests() { return BeginRequest(SocialRequest::Quests).Bytes(); }
  static Bytes Clan() { return BeginRequest(SocialRequest::Clan).Bytes(); }
  static Bytes PledgeInfo(std::int32_t clanId) {
    // An id of 0, which means no clan in SocialStore, is refused here before a packet is begun.
    RequireArgument(clanId >= 1, "clanId");
    return BeginRequest(SocialRequest::PledgeInfo).D(clanId).Bytes();
  }
  static Bytes AnswerClan(bool accepted) { return BeginRequest(SocialRequest::AnswerClan).D(accepted).Bytes(); }
};

}  // namespace orvessa
