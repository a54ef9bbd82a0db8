#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "measure/base.h"
#include "protocol/wire_reader.h"
#include "state/opcodes.h"

namespace orvessa {

struct ClanRecruitOpcode {
  enum : int {
    RecruitInfo = Extended(0x0140),
    ApplyInfo = Extended(0x0141),
    BoardSearch = Extended(0x0142),
    BoardDetail = Extended(0x0143),
    Applied = Extended(0x0144),
    WaitingList = Extended(0x0145),
    WaitingUser = Extended(0x0146),
    DraftSearch = Extended(0x0147),
    Alarm = Extended(0x0148),
  };
};

// A clan on the board. In all these records `karma` is the style of play.
struct ClanRecruitEntry {
  static constexpr std::int32_t OpenApplication = 1;

  bool OpenJoin() const { return applicationType == OpenApplication; }
  bool operator==(const ClanRecruitEntry&) const = default;

  std::int32_t clanId = 0, level = 0, members = 0, karma = 0;
  std::int32_t applicationType = 0;
  std::int32_t recruitType = 0;  // goes back with the request to join at once
  std::string clanName, leaderName, information;
};

struct ClanRecruitDetail {
  std::int32_t karma = 0, applicationType = 0;
  std::string information, detailedInformation;

  bool operator==(const ClanRecruitDetail&) const = default;
};

// The player's own application to a clan.
struct ClanRecruitApplication {
  std::int32_t clanId = 0, level = 0, members = 0, karma = 0;
  std::string clanName, leaderName, information, message;

  bool operator==(const ClanRecruitApplication&) const = default;
};

// A character that has applied to the player's clan, or that looks for any clan.
struct ClanRecruitPlayer {
  std::int32_t playerId = 0, classId = 0, level = 0;
  std::int32_t karma = 0;  // set only for those who look for any clan
  std::string name;

  bool operator==(const ClanRecruitPlayer&) const = default;
};

struct ClanRecruitInfo {
  std::string clanName, leaderName;
  std::int32_t level = 0, members = 0;
  std::vector<std::pair<std::int32_t, std::string>> subPledges;

  bool operator==(const ClanRecruitInfo&) const = default;
};

// Clans that look for members, and characters that look for a clan.
class ClanRecruitStore {
 public:
  static constexpr int MaximumBoardRows = 64, MaximumListRows = 512, MaximumSubPledges = 16, MaximumText = 512;
  static constexpr int MaximumTexts = 8192;  // descriptions of clans, and messages of applicants, that are kept

  enum Status : std::int32_t {
    StatusUnknown = -1,
    StatusNone = 0,
    StatusRegistered = 1,  // for a leader: his advert is on the board
    StatusWaiting = 4,     // for a character without a clan: it has applied, or is on the waiting list
  };

  struct Board {
    std::int32_t page = 1, pageCount = 0;
    std::vector<ClanRecruitEntry> clans;

    bool operator==(const Board&) const = default;
  };

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();
  void ForgetApplication();
  void ForgetDetail(std::int32_t clanId);
  void ClearAlarm();

  std::int32_t ApplyStatus() const { return status; }
  const std::optional<Board>& Clans() const { return board; }
  const ClanRecruitEntry* FindClan(std::int32_t clanId) const;  // searches the current page
  const ClanRecruitDetail* FindDetail(std::int32_t clanId) const;
  const std::optional<ClanRecruitApplication>& Application() const { return application; }
  const std::optional<std::vector<ClanRecruitPlayer>>& Applicants() const { return applicants; }
  const std::string* FindMessage(std::int32_t playerId) const;
  const std::optional<std::vector<ClanRecruitPlayer>>& Waiters() const { return waiters; }
  const std::optional<ClanRecruitInfo>& Info() const { return info; }
  bool Alarm() const { return alarm; }  // somebody has applied
  std::int64_t Revision() const { return revision; }

  bool operator==(const ClanRecruitStore&) const = default;

 private:
  void ApplyBoard(WireReader& reader);
  void ApplyApplicants(WireReader& reader);

  std::int32_t status = StatusUnknown;
  std::optional<Board> board;
  std::map<std::int32_t, ClanRecruitDetail> details;
  std::optional<ClanRecruitApplication> application;
  std::optional<std::vector<ClanRecruitPlayer>> applicants, waiters;
  std::map<std::int32_t, std::string> messages;
  std::optional<ClanRecruitInfo> info;
  bool alarm = false;
  std::int64_t revision = 0;
};

}  // namespace orvessa
