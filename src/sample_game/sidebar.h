#pragma once

#include <cstdint>
#include <span>

#include "sample_game/text.h"

// The content of the sidebar: the coin shop, daily missions, collections, subjugation and random craft.
namespace orvessa::sample {

struct SidebarItem {
  int id;
  std::int64_t count = 1;
  int chance = 0;  // chance in a draw, in hundredths of a percent
  int place = 0;   // place in a ranking
};

enum class MissionTask { Arrive, DefeatBeasts, DefeatBoss };

struct Mission {
  int id;
  std::string_view period;  // DAY, WEEK, MONTH; empty: only once
  Text name, description;
  MissionTask task;
  int required;
  std::span<const SidebarItem> rewards;
  int minLevel = 1, maxLevel = 999;
};
std::span<const Mission> Missions();

// A slot of a collection, which accepts any one of its variants.
struct CollectionSlot {
  std::span<const SidebarItem> variants;
};

struct Collection {
  int id, category;  // 1 to 7
  Text name, bonus;
  std::span<const CollectionSlot> slots;
  std::span<const SidebarItem> rewards{};
  int seconds = 0;  // duration of the bonus; 0: permanent
};
std::span<const Collection> Collections();

struct HuntingGround {
  int id;
  Text name, hotTimes;
  int minLevel, maxLevel, pointsPerKey, cost, maxDraw;
  std::span<const SidebarItem> rewards, ranks;
};
std::span<const HuntingGround> HuntingGrounds();

struct CoinProduct {
  int id, category;                       // gear, supplies, other, ancient coins
  std::span<const SidebarItem> contents;  // with more than one, the item is drawn by chance
  SidebarItem price;
  int limit = 0;  // purchases for each character; 0: no limit
  int minLevel = 1, maxLevel = 999;
};
std::span<const CoinProduct> CoinProducts();

struct CraftMaterial {
  int itemId, points, fee;
};

namespace craft {
inline constexpr int PointsPerCharge = 1000, MaximumCharges = 10, RefreshCharges = 1, Slots = 5;
inline constexpr int LockRefreshes = 20, MaximumLocks = 3, LockPrices[] = {5, 15, 30};
extern const SidebarItem RefreshPrice, MakingPrice, LockItem;
std::span<const CraftMaterial> Materials();
std::span<const SidebarItem> Rewards();
}  // namespace craft

}  // namespace orvessa::sample
