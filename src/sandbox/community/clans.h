#pragma once

#include <set>

#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// The one clan, that of the companions. Commands: "clan [0]", where 0 leaves it, and "invite-clan".
class Clans final : public Feature {
 public:
  static constexpr std::int32_t ClanId = 501;

  explicit Clans(World& world);

  void Invite(Actor& player);
  bool IsMember(const Actor& player) const { return members.contains(player.Id()); }

 private:
  void Entered(Actor& player) override;
  void SetMember(Actor& player, bool member);
  void TellRoster(const Actor& player) const;

  std::set<std::int32_t> members, invited;
};

}  // namespace orvessa::sandbox
