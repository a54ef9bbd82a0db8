/*
 * Keeps the latest siege and residence data from the server and answers lookups in it. Apply
 * matches the packet's key against Opcodes, a reader function turns the body into a new value, and
 * only then is that value stored and the revision raised. Castles, halls, the fortress count and
 * the siege info are each replaced as a whole by the next packet of their kind, while attackers
 * and defenders are kept per residence.
 */
#include "state/residences/residence_store.h"

#include <algorithm>

#include "state/kept_entries.h"

namespace orvessa {
namespace {

using Store = ResidenceStore;

// Apply turns away a key that is not listed here before it reaches the switch, so a new case there
// needs an entry here too.
constexpr int Opcodes[] = {ResidenceOpcode::SiegeInfo, ResidenceOpcode::AttackerList, ResidenceOpcode::DefenderList,
                           ResidenceOpcode::Castles,   ResidenceOpcode::Fortresses,   ResidenceOpcode::Halls};

std::string Name(WireReader& reader) { return reader.S(Store::MaximumName); }

const SiegeClanList* FindList(const std::map<std::int32_t, SiegeClanList>& lists, std::int32_t id) {
  const auto found = lists.find(id);
  return found == lists.end() ? nullptr : &found->second;
}

template <class T>
const T* FindIn(const std::optional<std::vector<T>>& all, std::int32_t id) {
  // Null covers two cases: the list has not arrived, or it has no such id. The pointer leads into
  // the stored vector, so it must not be kept past the next list of that kind or a Reset.
  if (!all) return nullptr;
  const auto found = std::ranges::find(*all, id, &T::id);
  return found == all->end() ? nullptr : &*found;
}

std::vector<ResidenceCastleInfo> ReadCastles(WireReader& reader) {
  std::vector<ResidenceCastleInfo> castles(reader.Count(Store::MaximumResidences));
  for (ResidenceCastleInfo& castle : castles) {
    castle.id = reader.D();
    castle.ownerClan = Name(reader);
    castle.taxPercent = reader.D();
    castle.siegeDate = reader.D();
    castle.inProgress = reader.C() != 0;
    reader.C();  // the side of its banner
  }
  reader.End();
  return castles;
}

std::vector<ResidenceHallInfo> ReadHalls(WireReader& reader) {
  std::vector<ResidenceHallInfo> halls(reader.Count(Store::MaximumResidences));
  for (ResidenceHallInfo& hall : halls) {
    hall.id = reader.D();
    hall.ownerClan = Name(reader);
    hall.ownerLeader = Name(reader);
    hall.type = reader.D();
  }
  reader.End();
  return halls;
}

SiegeInfoSnapshot ReadInfo(WireReader& reader) {
  SiegeInfoSnapshot info{.residenceId = ReadId(reader, "SiegeInfo residence")};
  info.ownerLeader = reader.D() != 0;
  info.ownerClanId = reader.D();
  info.ownerClan = Name(reader);
  info.ownerLeaderName = Name(reader);
  info.allyId = reader.D();
  info.allyName = Name(reader);
  reader.D();  // the server's time
  info.siegeDate = reader.D();
  for (int left = reader.Count(Store::MaximumTimeChoices); left > 0; --left) info.timeChoices.push_back(reader.D());
  reader.End();
  return info;
}

// Reads how many fortresses the server has. When there are any, the rest of the packet is not read.
int ReadFortressCount(WireReader& reader) {
  const int count = reader.Count(Store::MaximumResidences);
  // Only an empty list can be checked for its end, because otherwise the fortress rows are still
  // unread.
  if (count == 0) reader.End();
  return count;
}

}  // namespace

bool ResidenceStore::Apply(ByteSpan packet) {
  const int key = PacketKey(packet);
  if (!std::ranges::count(Opcodes, key)) return false;
  WireReader reader = BodyOf(packet);
  switch (key) {
    case ResidenceOpcode::SiegeInfo: info = ReadInfo(reader); break;
    case ResidenceOpcode::AttackerList: ApplyClans(reader, /*defending=*/false); break;
    case ResidenceOpcode::DefenderList: ApplyClans(reader, /*defending=*/true); break;
    case ResidenceOpcode::Castles: castles = ReadCastles(reader); break;
    case ResidenceOpcode::Fortresses: fortressCount = ReadFortressCount(reader); break;
    case ResidenceOpcode::Halls: halls = ReadHalls(reader); break;
  }
  ++revision;
  return true;
}

// Parses both kinds of siege list, which differ by one field: a defender row has its kind ahead of
// the ally id, and an attacker row does not, so an attacker keeps OtherKind. Reading that field
// for the wrong list would shift all that follows.
void ResidenceStore::ApplyClans(WireReader& reader, bool defending) {
  const std::int32_t residence = reader.D();
  reader.Skip(3 * 4);
  SiegeClanList clans(reader.Count(MaximumClans));
  // The count comes twice in a row, and both must agree before a row is read.
  Demand(reader.D() == std::ssize(clans), "Siege clan list count");
  for (SiegeClanEntry& clan : clans) {
    clan.clanId = reader.D();
    clan.name = Name(reader);
    clan.leader = Name(reader);
    clan.crestId = reader.D();
    reader.D();
    if (defending) clan.kind = reader.D();
    clan.allyId = reader.D();
    clan.allyName = Name(reader);
    Name(reader);
    clan.allyCrestId = reader.D();
  }
  reader.End();
  std::map<std::int32_t, SiegeClanList>& lists = defending ? defenders : attackers;
  // Room is checked before lists[residence] can create an entry, so a refusal leaves the map and
  // lastListResidence as they were.
  RequireRoom(lists, residence, MaximumResidences);
  lists[residence] = std::move(clans);
  lastListResidence = residence;
}

void ResidenceStore::Reset() {
  // Assigning a default store also sets revision to 0, so the old value is saved first. A store at
  // revision 7 comes out at 8, and a caller that compares revisions sees the reset as a change.
  const std::int64_t before = revision;
  *this = {};
  revision = before + 1;
}

const SiegeClanList* ResidenceStore::Attackers(std::int32_t id) const { return FindList(attackers, id); }
const SiegeClanList* ResidenceStore::Defenders(std::int32_t id) const { return FindList(defenders, id); }
const ResidenceCastleInfo* ResidenceStore::FindCastle(std::int32_t id) const { return FindIn(castles, id); }
const ResidenceHallInfo* ResidenceStore::FindHall(std::int32_t id) const { return FindIn(halls, id); }

}  // namespace orvessa
