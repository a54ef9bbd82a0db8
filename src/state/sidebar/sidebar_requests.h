/*
 * Declares the sidebar's requests to the server together with the argument values and limits that
 * they accept. Requests without arguments are built right here from fixed fields, while those with
 * arguments are checked where they are defined. Every function is static and returns the bytes of
 * one request, so no object is needed and sending is left to the caller.
 */
#pragma once

#include <map>
#include <string_view>

#include "state/requests.h"
#include "state/sidebar/sidebar_opcodes.h"

namespace orvessa {

// ShopList and ShopBuy accept these two values and no others.
struct SidebarShop {
  enum Type : int { Tessar = 3, Clan = 100 };
};

// The values run 0, 1, 3; StoreSearch refuses 2.
struct StoreSearchType {
  enum : int { Selling, Buying, All = 3 };
};

// The gaps count here too: 1 and 3 are refused by StoreSearch.
struct StoreItemType {
  enum : int { Equipment = 0, Enhancements = 2, Supplies = 4, All = 255 };
};

// Invalid arguments throw a RangeError that names the argument.
struct SidebarRequests {
  // The maxima are inclusive, whereas CraftSlots is a count whose highest valid slot is 4.
  static constexpr int MaximumPurchase = 1'000'000, MaximumDraws = 100, CraftSlots = 5, MaximumSearchLength = 64;
  // The error text in CraftExtract spells out this limit, so the two must be changed together.
  static constexpr std::size_t MaximumMaterials = 100;

  static Bytes ShopList(int type);
  static Bytes ShopBuy(int type, std::int32_t product, std::int32_t amount);
  static Bytes Buffs() { return BeginRequest(SidebarRequest::Buffs).C(5).Bytes(); }

  static Bytes RankingInfo() { return BeginRequest(SidebarRequest::RankingInfo).Bytes(); }
  static Bytes RankingHistory() { return BeginRequest(SidebarRequest::RankingHistory).Bytes(); }
  static Bytes Rankers(int group, int scope, std::int32_t race, std::int32_t classId);
  static Bytes OlympiadMine() { return BeginRequest(SidebarRequest::OlympiadMine).Bytes(); }
  static Bytes Olympiad(int category, int scope, bool current, std::int32_t classId, std::int32_t world);
  static Bytes Heroes() { return BeginRequest(SidebarRequest::Heroes).Bytes(); }

  // Opening, closing, the favorites and the summary each carry one fixed zero field after the
  // opcode.
  static Bytes CollectionOpen() { return BeginRequest(SidebarRequest::CollectionOpen).C(0).Bytes(); }
  static Bytes CollectionClose() { return BeginRequest(SidebarRequest::CollectionClose).C(0).Bytes(); }
  static Bytes CollectionList(int category);
  static Bytes CollectionFavorite(std::int32_t id, bool enabled);
  static Bytes CollectionFavorites() { return BeginRequest(SidebarRequest::CollectionFavorites).C(0).Bytes(); }
  static Bytes CollectionSummary() { return BeginRequest(SidebarRequest::CollectionSummary).C(0).Bytes(); }
  static Bytes CollectionRegister(std::int32_t id, std::int32_t slot, std::int32_t objectId);
  static Bytes CollectionReward(std::int32_t id);

  static Bytes Missions() { return BeginRequest(SidebarRequest::Missions).C(9).C(1).Bytes(); }
  static Bytes MissionClaim(std::int32_t id);

  static Bytes Subjugation() { return BeginRequest(SidebarRequest::Subjugation).Bytes(); }
  static Bytes SubjugationRank(std::int32_t zone);
  static Bytes SubjugationRewards(std::int32_t zone);
  // `attempts` runs from 1 to MaximumDraws; 0 is refused.
  static Bytes SubjugationDraw(std::int32_t zone, std::int32_t attempts);

  static Bytes CraftInfo() { return BeginRequest(SidebarRequest::CraftInfo).Bytes(); }
  // `slot` counts from 0.
  static Bytes CraftLock(std::int32_t slot);
  static Bytes CraftRefresh() { return BeginRequest(SidebarRequest::CraftRefresh).Bytes(); }
  static Bytes CraftMake() { return BeginRequest(SidebarRequest::CraftMake).Bytes(); }
  // `materials`: the amount of each object.
  static Bytes CraftExtract(const std::map<std::int32_t, std::int64_t>& materials);

  // Throws ArgumentError for a search that the server does not know.
  static Bytes StoreSearch(std::string_view text, int type, int itemType, int subType, bool collection);
  static Bytes StoreStatistics() { return BeginRequest(SidebarRequest::StoreStatistics).Bytes(); }
};

}  // namespace orvessa
