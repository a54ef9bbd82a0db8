#pragma once

#include <map>
#include <optional>
#include <set>

#include "state/sidebar/sidebar_opcodes.h"
#include "state/sidebar/sidebar_pages.h"
#include "state/sidebar/sidebar_records.h"

namespace orvessa {

// The server's data for the features of the sidebar. Each part counts its changes; a count never goes back.
class SidebarStore {
 public:
  static constexpr int MyRankCount = 6, MyOlympiadCount = 15, CraftSlotCount = 5, CategoryCount = 7;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged, except that a list of
  // several pages with a missing page starts anew.
  bool Apply(ByteSpan packet);
  void Reset();

  // Returns the collection including what was registered since its category arrived, or null for an unknown one.
  const SidebarCollection* Collection(std::int32_t id) const;
  bool CollectionFavorite(std::int32_t id) const { return favorites.contains(id); }
  bool CollectionClaimed(std::int32_t id) const { return claimedCollections.contains(id); }
  const std::map<std::int32_t, SidebarCollectionCategory>& CollectionCategories() const { return categories; }
  // The bonuses and the seconds that each still lasts.
  const std::map<std::int32_t, std::int32_t>& CollectionPeriods() const { return periods; }

  // Returns whether the last packet was a page of a list with further pages.
  bool HasMorePages() const;

  bool operator==(const SidebarStore&) const = default;

  // ---- The last packet, and the last answer to an action
  std::int64_t revision = 0;
  std::int32_t lastOpcode = 0, lastId = 0;  // lastId: the product or the collection
  bool lastSuccess = false;
  std::vector<SidebarReward> lastRewards;

  // ---- Shop
  std::vector<SidebarShopProduct> products;
  std::int32_t shopType = 0;
  bool shopReceived = false;
  std::optional<std::int64_t> honorCoins;
  std::optional<std::int32_t> pcCafePoints;
  std::int64_t shopRevision = 0;

  // ---- Rankings
  std::vector<std::int32_t> myRanks, myOlympiad;
  std::vector<SidebarRanker> rankers, olympiadRankers, heroes;
  std::vector<SidebarRankHistory> rankingHistory;
  std::int32_t rankGroup = 0, rankScope = 0, rankRace = 0, rankClass = 0;
  std::int32_t olympiadCategory = 0, olympiadScope = 0, olympiadClass = 0, olympiadWorld = 0, olympiadUsers = 0,
               olympiadQualifying = 0;
  bool olympiadCurrent = false;
  bool rankersReceived = false, olympiadReceived = false, heroesReceived = false, rankHistoryReceived = false;
  std::int64_t rankingRevision = 0;

  // ---- Collections
  std::vector<std::int32_t> activeCollections;
  bool collectionOpened = false;
  std::int64_t collectionRevision = 0;

  // ---- Missions
  std::vector<SidebarMission> missions;
  bool missionsReceived = false;
  std::int32_t missionDaySeconds = 0, missionWeekSeconds = 0, missionMonthSeconds = 0;  // when the list was sent
  std::int32_t missionClass = 0, missionDay = 0, claimableMissions = 0;
  std::int64_t missionRevision = 0;

  // ---- Random craft
  std::vector<SidebarCraftSlot> craftSlots;
  bool craftInfoReceived = false, craftSlotsReceived = false, craftBonus = false;
  std::int32_t craftCharges = 0, craftPoints = 0;
  std::int64_t craftRevision = 0;

  // ---- Subjugation
  std::vector<SidebarPurge> purges;
  bool purgesReceived = false;
  std::optional<SidebarPurge> activePurge;
  std::vector<SidebarPurgeRank> purgeRanks;
  std::int32_t purgeRankCategory = 0, purgePersonalPoints = 0, purgePersonalRank = 0;
  std::int32_t purgeRewardCategory = 0, purgeRewardKeys = 0;
  std::vector<std::int32_t> purgeChances;  // in hundredths of a percent
  std::int64_t purgeRevision = 0;

  // ---- The stores of players
  std::vector<SidebarStoreOffer> storeOffers;
  std::vector<SidebarStoreHistory> storeHistory;
  std::vector<SidebarStoreStatistic> mostTraded, highestPrices;
  bool storesReceived = false, storeHistoryReceived = false, storeStatisticsReceived = false;
  std::int64_t storeRevision = 0;

 private:
  // All of these return whether they handled the packet. `reader` is expected right after the opcode.
  bool ReadShop(int opcode, WireReader& reader);
  bool ReadRanking(int opcode, WireReader& reader);
  bool ReadCollections(int opcode, WireReader& reader);
  bool ReadActivities(int opcode, WireReader& reader);
  bool ReadCraft(int opcode, WireReader& reader);
  bool ReadSubjugation(int opcode, WireReader& reader);
  bool ReadStoreSearch(int opcode, WireReader& reader);

  void ReadPurchase(WireReader& reader);
  void ReadShopPage(WireReader& reader);
  void ReadCategory(WireReader& reader);
  void ReadRegistration(WireReader& reader);
  void ReadCollectionReset(WireReader& reader);
  void ReadMissions(WireReader& reader);
  void Answered(bool success, std::vector<SidebarReward> rewards = {});

  SidebarPages<SidebarShopProduct> shopPages;
  std::int32_t loadingShopType = 0;
  SidebarPages<SidebarStoreOffer> storePages;
  SidebarPages<SidebarStoreHistory> historyPages;
  std::map<std::int32_t, SidebarCollectionCategory> categories;
  std::map<std::int32_t, SidebarCollection> collectionUpdates;  // received after their category
  std::map<std::int32_t, std::int32_t> periods;
  std::set<std::int32_t> favorites, claimedCollections;
};

}  // namespace orvessa
