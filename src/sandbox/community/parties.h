#pragma once

#include <map>

#include "sandbox/world/feature.h"
#include "state/party/party_records.h"

namespace orvessa::sandbox {

// A player's party with the companions. Commands: "party [MEMBERS]", where 0 ends it, "invite-party [NAME]", and
// "party-vote [RULE]", by which a companion who leads proposes a loot rule.
class Parties final : public Feature {
 public:
  explicit Parties(World& world);

  void Invite(Actor& player, std::string_view inviter);
  // Returns the names of the other members.
  std::vector<std::string> Members(const Actor& player) const;

 private:
  struct Party {
    std::vector<std::string> members;
    std::string leader;  // empty: the player
    std::int32_t rule = PartyLootRule::Random;
    std::optional<std::int32_t> proposed;  // proposed by the leader, not answered by the player yet
  };

  void Leaving(Actor& player) override;
  void Tick() override;
  void Answer(Request request);
  void InviteCompanion(Request request);
  void Kick(Request request);
  void ChangeLeader(Request request);
  void Propose(Request request);
  void Vote(Request request);
  // Returns null unless the player leads a party.
  Party* LedBy(const Actor& player);
  void Form(Actor& player, Party party);
  std::vector<PartyMember> Records(const Party& party) const;

  std::map<std::int32_t, Party> parties;         // by player
  std::map<std::int32_t, std::string> inviters;  // by player
  double reportAt = 0;
};

}  // namespace orvessa::sandbox
