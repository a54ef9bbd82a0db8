/*
 * Builds the party packets that the client sends, appending the fields to the opcode in wire
 * order. Player names and loot rules are checked here, but nothing asks whether the party's state
 * permits the request; PartyStore has methods for that.
 */
#pragma once

#include "state/party/party_records.h"
#include "state/player_name.h"

namespace orvessa {

struct PartyRequest {
  enum : int {
    Invite = 0x42,
    Answer = 0x43,
    Leave = 0x44,
    Kick = 0x45,
    Leader = Extended(0x000C),
    LootRule = Extended(0x0076),
    LootVote = Extended(0x0077),
  };
};

struct PartyRequests {
  static Bytes Invite(std::string_view name, std::int32_t rule) {
    RequireArgument(Between(rule, 0, PartyLootRule::Last), "rule");
    return BeginRequest(PartyRequest::Invite).S(CheckedPlayerName(name)).D(rule).Bytes();
  }
  // The bool is sent as a whole number: 1 accepts, 0 declines.
  static Bytes Answer(bool accepted) { return BeginRequest(PartyRequest::Answer).D(accepted).Bytes(); }
  static Bytes Leave() { return BeginRequest(PartyRequest::Leave).Bytes(); }
  static Bytes Kick(std::string_view name) {
    return BeginRequest(PartyRequest::Kick).S(CheckedPlayerName(name)).Bytes();
  }
  static Bytes Leader(std::string_view name) {
    return BeginRequest(PartyRequest::Leader).S(CheckedPlayerName(name)).Bytes();
  }
  static Bytes LootRule(std::int32_t rule) {
    // The same range as in Invite: Last is the highest rule, so 0 to 4 pass.
    RequireArgument(Between(rule, 0, PartyLootRule::Last), "rule");
    return BeginRequest(PartyRequest::LootRule).D(rule).Bytes();
  }
  static Bytes LootVote(bool accepted) { return BeginRequest(PartyRequest::LootVote).D(accepted).Bytes(); }
};

}  // namespace orvessa
