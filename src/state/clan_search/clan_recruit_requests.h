#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "state/opcodes.h"

namespace orvessa {

struct ClanRecruitRequest {
  enum : int {
    InviteByName = Extended(0x00BA),
    RecruitInfo = Extended(0x00D4),
    BoardSearch = Extended(0x00D5),
    BoardAccess = Extended(0x00D6),
    BoardDetail = Extended(0x00D7),
    Apply = Extended(0x00D8),
    Applied = Extended(0x00D9),
    Applicants = Extended(0x00DA),
    Applicant = Extended(0x00DB),
    Answer = Extended(0x00DC),
    DraftSearch = Extended(0x00DD),
    DraftApply = Extended(0x00DE),
    ApplyStatus = Extended(0x00DF),
    OpenJoin = Extended(0x0111),
  };
};

// Filter for the board of clans. -1 means any level or any style.
struct ClanBoardFilter {
  enum Subject : std::int32_t { Clan = 1, Leader = 2 };

  std::int32_t clanLevel = -1, karma = -1;
  std::int32_t searchType = Clan;
  std::string_view query;
  std::int32_t sort = 1;  // name, leader, level, style
  bool descending = false;
};

// Filter for the list of characters without a clan.
struct ClanDraftFilter {
  std::int32_t minimumLevel = 1, maximumLevel = 99, classId = 0;
  std::string_view query;
  std::int32_t sort = 3;  // name, style, level, class
  bool descending = true;
};

struct ClanAdvert {
  std::int32_t karma = 0;
  std::string_view information, detailed;
  bool openJoin = false;
};

enum class ClanAdvertAction { Remove, Register, Edit };

// All of these throw ArgumentError, with a message for the player, for an invalid text. Texts are sent trimmed.
struct ClanRecruitRequests {
  static constexpr int SearchLength = 16, InformationLength = 50, DetailedLength = 255, MessageLength = 255,
                       NameLength = 16;

  static Bytes RecruitInfo(std::int32_t clanId);
  static Bytes BoardSearch(const ClanBoardFilter& filter, std::int32_t page);
  static Bytes BoardAccess(ClanAdvertAction action, const ClanAdvert& advert);
  static Bytes BoardDetail(std::int32_t clanId);
  static Bytes Apply(std::int32_t karma, std::int32_t clanId, std::string_view message);
  static Bytes Applied();
  static Bytes Applicants(std::int32_t clanId);
  static Bytes Applicant(std::int32_t clanId, std::int32_t playerId);
  static Bytes Answer(bool accept, std::int32_t playerId, std::int32_t clanId);
  static Bytes DraftSearch(const ClanDraftFilter& filter);
  // Puts the character on the list of those who look for a clan, or takes it off.
  static Bytes DraftApply(bool join, std::int32_t karma);
  static Bytes ApplyStatus();
  static Bytes InviteByName(std::string_view name);
  static Bytes OpenJoin(std::int32_t clanId, std::int32_t recruitType);
};

}  // namespace orvessa
