#pragma once

#include <optional>
#include <string>
#include <vector>

#include "measure/base.h"
#include "runtime/collections.h"
#include "state/opcodes.h"

namespace orvessa {

struct ClanRelationOpcode {
  enum : int { AllianceInfo = 0xB5, AllianceInvitation = 0xBB, WarList = Extended(0x0040) };
};

// Bits that tell which side has declared the war.
enum class ClanWarSide { Declared = 1, Attacker = 2, Mutual = 3 };

struct ClanWar {
  std::string name;  // name of the other clan
  ClanWarSide side{};

  bool DeclaredByUs() const { return side != ClanWarSide::Attacker; }
  bool operator==(const ClanWar&) const = default;
};

struct AllianceClan {
  std::string name, leader;
  std::int32_t level = 0, total = 0, online = 0;

  bool operator==(const AllianceClan&) const = default;
};

struct AllianceInfo {
  std::string name, leaderClan, leaderName;
  std::int32_t total = 0, online = 0;
  std::vector<AllianceClan> clans;  // by name

  bool operator==(const AllianceInfo&) const = default;
};

struct AllyInvitation {
  std::int32_t requestorId = 0;
  std::string allyName, requestorName;  // an alliance may have no name yet

  bool operator==(const AllyInvitation&) const = default;
};

// The wars and the alliance of the player's clan, and a pending invitation into an alliance.
class ClanRelationsStore {
 public:
  static constexpr int MaximumWars = 1000, MaximumAllianceClans = 64;

  static bool Handles(ByteSpan packet);
  // `clanId` is the player's current clan. Returns false for packets that are not handled here. A DataError leaves the
  // store unchanged.
  bool Apply(ByteSpan packet, std::int32_t clanId);
  // Drops the wars and the alliance of any other clan.
  void ObserveClan(std::int32_t clanId);
  void NoAlliance(std::int32_t clanId);
  void ForgetAlliance();
  void ClearInvitation();
  void Reset();

  // True once both lists of wars have arrived.
  bool WarsKnown() const { return declared && attackers; }
  const std::vector<ClanWar>& Wars() const { return wars; }  // the mutual ones first
  int MutualCount() const { return mutualCount; }
  int DeclaredCount() const { return declared ? int(declared->size()) : 0; }
  int AttackerCount() const { return attackers ? int(attackers->size()) : 0; }
  bool AllianceKnown() const { return allianceKnown; }
  const std::optional<AllianceInfo>& Alliance() const { return alliance; }
  const Snapshot<AllyInvitation>& Invitation() const { return invitation; }
  std::int64_t InvitationRevision() const { return invitationRevision; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const ClanRelationsStore&) const = default;

 private:
  using Names = std::optional<std::vector<std::string>>;

  void ApplyAlliance(ByteSpan packet, std::int32_t clanId);
  void ApplyInvitation(ByteSpan packet);
  void ApplyWars(ByteSpan packet, std::int32_t clanId);
  void RebuildWars();
  void DropWars();

  Names declared, attackers;
  std::int32_t warClanId = 0, allianceClanId = 0;
  std::vector<ClanWar> wars;
  int mutualCount = 0;
  std::optional<AllianceInfo> alliance;
  bool allianceKnown = false;
  Snapshot<AllyInvitation> invitation;
  std::int64_t invitationRevision = 0, revision = 0;
};

}  // namespace orvessa
