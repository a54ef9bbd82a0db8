#pragma once

#include "state/clan/clan_management_store.h"

namespace orvessa {

struct ClanRequest {
  enum : int {
    Invite = 0x26,
    Leave = 0x28,
    Expel = 0x29,
    RankPrivileges = 0xCC,
    GradeCounts = Extended(0x0013),
    MemberPower = Extended(0x0014),
    MemberRank = Extended(0x0015),
    MemberDetails = Extended(0x0016),
  };
};

enum class ClanMutation { Invite, Leave, Expel, MemberRank, RankPrivileges };

// A change that the player has asked for but not confirmed yet.
struct ClanReview {
  ClanMutation kind;
  std::string description;  // the question
  std::string name{};       // name of the member or guest
  std::int32_t targetId = 0, unit = 0, rank = 0;
  std::int32_t before = 0, privileges = 0;
  std::int64_t epoch = 0;
};

// All of these throw InvalidOperationError, with a message for the player, for a request that is not allowed.
struct ClanManagementRequests {
  // All privileges that the academy's rank may have.
  static constexpr std::int32_t AcademyPrivileges = ClanPrivilege::WarehouseSearch | ClanPrivilege::HallEntry |
                                                    ClanPrivilege::HallFunctions | ClanPrivilege::CastleEntry |
                                                    ClanPrivilege::CastleFunctions;

  static Bytes Query(const ClanQuery& query);

  static ClanReview Invite(const ClanManagementStore& store, std::int32_t targetId, std::int32_t unit);
  static ClanReview Leave(const ClanManagementStore& store);
  static ClanReview Expel(const ClanManagementStore& store, std::string_view name);
  static ClanReview MemberRank(const ClanManagementStore& store, std::string_view name, std::int32_t rank);
  static ClanReview RankPrivileges(const ClanManagementStore& store, std::int32_t rank, std::int32_t privileges);
  // Repeats the review with the current state, and builds its request only if the review is still the same.
  static Bytes Confirm(const ClanManagementStore& store, const ClanReview& review);
};

}  // namespace orvessa
