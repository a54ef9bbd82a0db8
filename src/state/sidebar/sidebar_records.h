#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "state/inventory/inventory_item.h"
#include "state/world/world_position.h"

namespace orvessa {

// An item that an action has given, or that it costs.
struct SidebarReward {
  std::int32_t itemId = 0, index = 0, enchant = 0;
  std::int64_t count = 0;

  bool operator==(const SidebarReward&) const = default;
};

// Currencies that are not items have negative ids.
struct SidebarCurrency {
  enum : std::int32_t { HonorCoins = -700, PcCafePoints = -100 };
};

struct SidebarShopProduct {
  static constexpr int CostCount = 5;

  std::int32_t id = 0, itemId = 0;
  std::array<SidebarReward, CostCount> costs{};  // entries with item 0 or count 0 are unused
  std::int32_t remaining = 0, remainingSeconds = 0, serverRemaining = 0, circle = 0;
  std::array<std::int32_t, CostCount> probabilities{};  // probability of each content, in 1/100 000 of a percent

  bool operator==(const SidebarShopProduct&) const = default;
};

// A player in a ranking. Each list fills only some of the fields.
struct SidebarRanker {
  std::string name, clan;
  std::int32_t world = 0, level = 0, classId = 0, race = 0, rank = 0, previous = 0, previousRace = 0, previousClass = 0;
  std::int32_t matches = 0, clanLevel = 0, wins = 0, losses = 0, draws = 0, points = 0, heroCount = 0, legendCount = 0,
               sex = 0;

  bool operator==(const SidebarRanker&) const = default;
};

struct SidebarRankHistory {
  std::int32_t timestamp = 0;  // Unix seconds
  std::int32_t rank = 0;
  std::int64_t experience = 0;

  bool operator==(const SidebarRankHistory&) const = default;
};

struct SidebarCollectionItem {
  std::int32_t slot = 0, itemId = 0, enchant = 0, blessCondition = 0, count = 0;
  bool blessed = false;

  bool operator==(const SidebarCollectionItem&) const = default;
};

struct SidebarCollection {
  std::int32_t id = 0;
  std::vector<SidebarCollectionItem> items;  // at most one for each slot

  bool operator==(const SidebarCollection&) const = default;
};

struct SidebarCollectionCategory {
  std::int32_t id = 0, total = 0;
  std::vector<SidebarCollection> collections;
  std::vector<std::int32_t> favorites, rewards;  // ids of collections; `rewards`: those already rewarded

  bool operator==(const SidebarCollectionCategory&) const = default;
};

enum class MissionStatus { Ready = 1, Running, Received };

struct SidebarMission {
  std::int32_t id = 0;
  MissionStatus status = MissionStatus::Running;
  std::int32_t progress = 0, required = 0;
  bool counter = false;

  bool operator==(const SidebarMission&) const = default;
};

struct SidebarCraftSlot {
  bool locked = false;
  std::int32_t lockLeft = 0;  // number of refreshes for which the lock still lasts
  std::int32_t itemId = 0;    // 0: empty
  std::int64_t count = 0;

  bool operator==(const SidebarCraftSlot&) const = default;
};

// A zone of the subjugation.
struct SidebarPurge {
  std::int32_t id = 0, points = 0, keys = 0;
  std::int32_t remainingKeys = 0;  // keys that can still be earned in this period

  bool operator==(const SidebarPurge&) const = default;
};

struct SidebarPurgeRank {
  std::string name;
  std::int32_t points = 0, rank = 0;

  bool operator==(const SidebarPurgeRank&) const = default;
};

struct SidebarStoreOffer {
  enum Kind : int { Sells, Buys, SellsPackage };

  std::string vendor;
  std::int32_t vendorId = 0, type = 0;
  std::int64_t price = 0;  // price of one piece
  WorldPosition position;
  InventoryItem item;

  bool operator==(const SidebarStoreOffer&) const = default;
};

struct SidebarStoreHistory {
  std::int32_t itemId = 0, type = 0, enchant = 0;
  std::int64_t price = 0, count = 0;  // the price of one piece

  bool operator==(const SidebarStoreHistory&) const = default;
};

struct SidebarStoreStatistic {
  InventoryItem item;
  std::int64_t value = 0;  // traded amount, or price of the deal

  bool operator==(const SidebarStoreStatistic&) const = default;
};

}  // namespace orvessa
