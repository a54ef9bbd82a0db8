/*
 * Builds the sidebar requests that take arguments: each function starts a writer for its opcode,
 * appends the fields in the order in which they are sent and returns the bytes. Small helpers
 * check a value and hand it back, so that a check can stand inside the chain and a bad value ends
 * the call before any bytes are returned. Nothing is kept between calls, so their order does not
 * matter here.
 */
#include "state/sidebar/sidebar_requests.h"

#include <algorithm>
#include <limits>

#include "runtime/text.h"

namespace orvessa {
namespace {

// As an upper bound for a 32-bit argument, HighestId excludes nothing, so such a check only
// refuses values below the lower bound.
constexpr std::int32_t HighestId = std::numeric_limits<std::int32_t>::max(), HighestShortId = 65535;
constexpr int HighestRace = 20, HighestClass = 10'000, HighestSlot = 255, CategoryCount = 7;

// Compares in 64 bits and narrows afterwards. The cast loses nothing as long as both bounds fit in
// 32 bits, which a new caller must keep to. InRange(101, 1, 100, "attempts") fails under the name
// "attempts", while 100 is returned as it is.
std::int32_t InRange(std::int64_t value, std::int64_t low, std::int64_t high, const char* name) {
  RequireArgument(Between(value, low, high), name);
  return std::int32_t(value);
}

// Compares with the two values themselves, because 4 to 99 lie between them and must be refused.
int Type(int type) {
  RequireArgument(type == SidebarShop::Tessar || type == SidebarShop::Clan, "type");
  return type;
}

std::int32_t ShortId(std::int32_t id) { return InRange(id, 1, HighestShortId, "id"); }
std::int32_t Zone(std::int32_t zone) { return InRange(zone, 1, HighestId, "zone"); }
// Zero passes here, unlike in ShortId and Zone, which start at 1.
std::int32_t Class(std::int32_t id) { return InRange(id, 0, HighestClass, "classId"); }

}  // namespace

Bytes SidebarRequests::ShopList(int type) { return BeginRequest(SidebarRequest::ShopList).C(Type(type)).Bytes(); }

Bytes SidebarRequests::ShopBuy(int type, std::int32_t product, std::int32_t amount) {
  return BeginRequest(SidebarRequest::ShopBuy)
      .C(Type(type))
      .D(InRange(product, 1, HighestId, "product"))
      .D(InRange(amount, 1, MaximumPurchase, "amount"))
      .Bytes();
}

// Zero is accepted for all four arguments; only negative values and those above the bounds are
// refused.
Bytes SidebarRequests::Rankers(int group, int scope, std::int32_t race, std::int32_t classId) {
  return BeginRequest(SidebarRequest::Rankers)
      .C(InRange(group, 0, 4, "group"))
      .C(InRange(scope, 0, 1, "scope"))
      .D(InRange(race, 0, HighestRace, "race"))
      .D(Class(classId))
      .Bytes();
}

Bytes SidebarRequests::Olympiad(int category, int scope, bool current, std::int32_t classId, std::int32_t world) {
  return BeginRequest(SidebarRequest::Olympiad)
      .C(InRange(category, 0, 2, "category"))
      .C(InRange(scope, 0, 1, "scope"))
      .C(current)
      .D(Class(classId))
      .D(InRange(world, 0, HighestShortId, "world"))
      .Bytes();
}

// Categories count from 1, so 0 is refused and 7 is the last.
Bytes SidebarRequests::CollectionList(int category) {
  return BeginRequest(SidebarRequest::CollectionList).C(InRange(category, 1, CategoryCount, "category")).Bytes();
}

// The flag goes before the id, while CollectionRegister starts with the id. The order of the calls
// is the layout of the packet.
Bytes SidebarRequests::CollectionFavorite(std::int32_t id, bool enabled) {
  return BeginRequest(SidebarRequest::CollectionFavorite).C(enabled).H(ShortId(id)).Bytes();
}

// Slots count from 0, but an object id must be at least 1.
Bytes SidebarRequests::CollectionRegister(std::int32_t id, std::int32_t slot, std::int32_t objectId) {
  return BeginRequest(SidebarRequest::CollectionRegister)
      .H(ShortId(id))
      .D(InRange(slot, 0, HighestSlot, "slot"))
      .D(InRange(objectId, 1, HighestId, "objectId"))
      .Bytes();
}

Bytes SidebarRequests::CollectionReward(std::int32_t id) {
  return BeginRequest(SidebarRequest::CollectionReward).H(ShortId(id)).Bytes();
}

Bytes SidebarRequests::MissionClaim(std::int32_t id) {
  return BeginRequest(SidebarRequest::MissionClaim).H(ShortId(id)).Bytes();
}

Bytes SidebarRequests::SubjugationRank(std::int32_t zone) {
  return BeginRequest(SidebarRequest::SubjugationRank).D(Zone(zone)).Bytes();
}

Bytes SidebarRequests::SubjugationRewards(std::int32_t zone) {
  return BeginRequest(SidebarRequest::SubjugationRewards).D(Zone(zone)).Bytes();
}

Bytes SidebarRequests::SubjugationDraw(std::int32_t zone, std::int32_t attempts) {
  return BeginRequest(SidebarRequest::SubjugationDraw)
      .D(Zone(zone))
      .D(InRange(attempts, 1, MaximumDraws, "attempts"))
      .Bytes();
}

// CraftSlots is a count and slots start at 0, so 0 to 4 pass and 5 is refused.
Bytes SidebarRequests::CraftLock(std::int32_t slot) {
  return BeginRequest(SidebarRequest::CraftLock).D(InRange(slot, 0, CraftSlots - 1, "slot")).Bytes();
}

// Writes the number of entries, then an id and an amount for each. The map yields ascending ids
// and cannot hold an object twice: {7: 2, 9: 1} becomes 2, 7, 2, 9, 1.
Bytes SidebarRequests::CraftExtract(const std::map<std::int32_t, std::int64_t>& materials) {
  // Checked before the size is written, so that the count that precedes the entries lies within 1
  // to 100.
  if (materials.empty() || materials.size() > MaximumMaterials) throw ArgumentError("Select 1–100 materials");
  WireWriter w = BeginRequest(SidebarRequest::CraftExtract).D(std::int32_t(materials.size()));
  for (const auto& [objectId, amount] : materials) {
    // A bad entry throws in the middle of the list; the partly filled writer is local and is
    // dropped with it.
    RequireArgument(amount > 0, "materials");
    w.D(InRange(objectId, 1, HighestId, "objectId")).Q(amount);
  }
  return w.Bytes();
}

Bytes SidebarRequests::StoreSearch(std::string_view text, int type, int itemType, int subType, bool collection) {
  constexpr int Types[] = {StoreSearchType::Selling, StoreSearchType::Buying, StoreSearchType::All};
  constexpr int ItemTypes[] = {StoreItemType::Equipment, StoreItemType::Enhancements, StoreItemType::Supplies,
                               StoreItemType::All};
  // The values have gaps, so a range check would not do: 3 and 8 pass, 4 to 7 and 23 do not.
  constexpr int SubTypes[] = {0, 1, 2, 3, 8, 15, 16, 17, 18, 19, 20, 21, 22, 24, 255};
  const auto listed = [](const auto& values, int value) { return std::ranges::count(values, value) > 0; };
  // One message covers all these checks, so the caller does not learn which one failed. The length
  // limit applies to the result of Length16, not to the size of the view.
  if (Length16(text) > MaximumSearchLength || text.find('\0') != text.npos || !listed(Types, type) ||
      !listed(ItemTypes, itemType) || !listed(SubTypes, subType))
    throw ArgumentError("Invalid store search");
  return BeginRequest(SidebarRequest::StoreSearch).SS(text).C(type).C(itemType).C(subType).C(collection).Bytes();
}

}  // namespace orvessa
