/*
 * Keeps the latest recruitment data from the server and answers lookups in it. Apply selects a
 * reader by the packet's key; the body is read to its end into local values, and only then do
 * these replace the stored ones, which is what keeps the store unchanged when reading throws. The
 * revision rises with each accepted packet, with Reset, and with a Forget or Clear call that
 * really removed something, so a caller can detect changes by comparing it. The Find functions
 * return pointers into the store, so these should not be held across later changes.
 */
#include "state/clan_search/clan_recruit_store.h"

#include <algorithm>
#include <utility>

#include "state/kept_entries.h"

namespace orvessa {
namespace {

using Store = ClanRecruitStore;

std::string Text(WireReader& reader) { return reader.S(Store::MaximumText); }

template <class T>
const T* FindIn(const std::map<std::int32_t, T>& all, std::int32_t id) {
  const auto found = all.find(id);
  return found == all.end() ? nullptr : &found->second;
}

ClanRecruitInfo ReadInfo(WireReader& reader) {
  // Initializers in braces run from left to right, so the two names are read in the order of the
  // packet.
  ClanRecruitInfo info{.clanName = Text(reader), .leaderName = Text(reader)};
  info.level = reader.D();
  info.members = reader.D();
  for (int left = reader.Count(Store::MaximumSubPledges); left > 0; --left) {
    // Read in a statement of its own, because the order in which function arguments are evaluated
    // is not fixed and the text could otherwise be read first.
    const std::int32_t id = reader.D();
    info.subPledges.emplace_back(id, Text(reader));
  }
  reader.End();
  return info;
}

// Serves two lists whose rows differ in one field. Without withKarma the packet has no such field,
// and karma keeps its default of 0.
std::vector<ClanRecruitPlayer> ReadPlayers(WireReader& reader, bool withKarma) {
  std::vector<ClanRecruitPlayer> players(reader.Count(Store::MaximumListRows));
  for (ClanRecruitPlayer& player : players) {
    player.playerId = reader.D();
    player.name = Text(reader);
    if (withKarma) player.karma = reader.D();
    player.classId = reader.D();
    player.level = reader.D();
  }
  reader.End();
  return players;
}

ClanRecruitApplication ReadApplication(WireReader& reader) {
  ClanRecruitApplication own{.clanId = reader.D()};
  own.clanName = Text(reader);
  own.leaderName = Text(reader);
  own.level = reader.D();
  own.members = reader.D();
  own.karma = reader.D();
  own.information = Text(reader);
  own.message = Text(reader);
  reader.End();
  return own;
}

}  // namespace

bool ClanRecruitStore::Apply(ByteSpan packet) {
  const int key = PacketKey(packet);
  // Relies on the opcodes from RecruitInfo to Alarm being consecutive. One added outside this
  // range would be turned away here, even with a case of its own below.
  if (!Between(key, ClanRecruitOpcode::RecruitInfo, ClanRecruitOpcode::Alarm)) return false;
  WireReader reader = BodyOf(packet);
  switch (key) {
    case ClanRecruitOpcode::RecruitInfo: info = ReadInfo(reader); break;
    case ClanRecruitOpcode::ApplyInfo: {
      const std::int32_t next = reader.D();
      reader.End();
      status = next;
      // Without a registration or a pending application, the stored application is out of date.
      // Other statuses leave it alone.
      if (status == StatusNone) application.reset();
      break;
    }
    case ClanRecruitOpcode::BoardSearch: ApplyBoard(reader); break;
    case ClanRecruitOpcode::BoardDetail: {
      const std::int32_t clan = reader.D();
      ClanRecruitDetail detail{.karma = reader.D()};
      detail.information = Text(reader);
      detail.detailedInformation = Text(reader);
      detail.applicationType = reader.D();
      // The value is not used, but must be read to reach the end of the packet.
      reader.D();
      reader.End();
      // Must precede the assignment, since the index operator inserts an entry by itself.
      RequireRoom(details, clan, MaximumTexts);
      details[clan] = std::move(detail);
      break;
    }
    case ClanRecruitOpcode::Applied: application = ReadApplication(reader); break;
    case ClanRecruitOpcode::WaitingList: ApplyApplicants(reader); break;
    case ClanRecruitOpcode::WaitingUser: {
      const std::int32_t player = reader.D();
      std::string message = Text(reader);
      reader.End();
      RequireRoom(messages, player, MaximumTexts);
      messages[player] = std::move(message);
      break;
    }
    case ClanRecruitOpcode::DraftSearch: waiters = ReadPlayers(reader, /*withKarma=*/true); break;
    case ClanRecruitOpcode::Alarm:
      reader.End();
      alarm = true;
      break;
  }
  // An exception above skips this line, so a rejected packet does not count as a change.
  ++revision;
  return true;
}

// The packet holds the ids of all rows first, then the rows.
void ClanRecruitStore::ApplyBoard(WireReader& reader) {
  Board next{.page = reader.D(), .pageCount = reader.D()};
  next.clans.resize(reader.Count(MaximumBoardRows));
  Demand(next.page >= 1 && next.pageCount >= 0, "Invalid recruitment page");
  // Row n of the second loop belongs to id n of this one. For two clans the order is id, unused
  // value, id, unused value, first row, second row.
  for (ClanRecruitEntry& clan : next.clans) {
    clan.clanId = reader.D();
    reader.D();
  }
  for (ClanRecruitEntry& clan : next.clans) {
    reader.Skip(8);  // both crests
    clan.clanName = Text(reader);
    clan.leaderName = Text(reader);
    clan.level = reader.D();
    clan.members = reader.D();
    clan.karma = reader.D();
    clan.information = Text(reader);
    clan.applicationType = reader.D();
    clan.recruitType = reader.D();
  }
  reader.End();
  board = std::move(next);
}

void ClanRecruitStore::ApplyApplicants(WireReader& reader) {
  applicants = ReadPlayers(reader, /*withKarma=*/false);
  // Keeps only the messages of players on the new list: after a list of 7 and 9, the message of 8
  // is dropped. The list must be assigned first, because the condition searches it.
  std::erase_if(messages, [this](const auto& entry) {
    return std::ranges::count(*applicants, entry.first, &ClanRecruitPlayer::playerId) == 0;
  });
}

void ClanRecruitStore::Reset() {
  // The count goes on instead of returning to 0, so 5 becomes 6. Otherwise a reader that
  // remembered an old number could meet it again and miss the change.
  const std::int64_t before = revision;
  *this = {};
  revision = before + 1;
}

void ClanRecruitStore::ForgetApplication() {
  if (!application) return;
  application.reset();
  ++revision;
}

// Erasing by key returns 0 or 1, so the revision rises only if there was an entry.
void ClanRecruitStore::ForgetDetail(std::int32_t clanId) { revision += details.erase(clanId); }

// Adds the old value of the flag: 1 if it was set, otherwise 0.
void ClanRecruitStore::ClearAlarm() { revision += std::exchange(alarm, false); }

const ClanRecruitEntry* ClanRecruitStore::FindClan(std::int32_t clanId) const {
  if (!board) return nullptr;
  const auto found = std::ranges::find(board->clans, clanId, &ClanRecruitEntry::clanId);
  return found == board->clans.end() ? nullptr : &*found;
}

const ClanRecruitDetail* ClanRecruitStore::FindDetail(std::int32_t clanId) const { return FindIn(details, clanId); }
const std::string* ClanRecruitStore::FindMessage(std::int32_t playerId) const { return FindIn(messages, playerId); }

}  // namespace orvessa
