/*
 * Declares the rows of the sidebar definitions file and the class that looks them up. Each Fields
 * function ties the members of a row to their keys in the file, and nested rows are reached
 * through the lists that hold them. SidebarDefinitions keeps the data together with maps from key
 * to list position, and hands out pointers into its own lists.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/tables/built_in_table.h"

namespace orvessa {

// One row type serves rewards, the items of collection slots and the ranks of a purge, so a new
// member here appears in all of them.
struct SidebarItemDefinition {
  int id = 0, enchant = 0, blessed = 0, blessCondition = 0, index = 0;
  std::int64_t count = 0;
  float chance = 0;
};
// The quoted keys belong to the file format. A member can be renamed freely, but its key must stay
// in step with the files.
void Fields(auto& json, SidebarItemDefinition& item) {
  json("id", item.id);
  json("enchant", item.enchant);
  json("blessed", item.blessed);
  json("blessCondition", item.blessCondition);
  json("index", item.index);
  json("count", item.count);
  json("chance", item.chance);
}

// The id must be unique among missions, since one repeated id makes all the definitions
// unavailable, not just the missions.
struct SidebarMissionDefinition {
  int id = 0, minLevel = 0, maxLevel = 0, required = 0;
  std::string name, description, period, kind;
  std::vector<SidebarItemDefinition> rewards;
};
void Fields(auto& json, SidebarMissionDefinition& mission) {
  json("id", mission.id);
  json("minLevel", mission.minLevel);
  json("maxLevel", mission.maxLevel);
  json("required", mission.required);
  json("name", mission.name);
  json("description", mission.description);
  json("period", mission.period);
  json("kind", mission.kind);
  json("rewards", mission.rewards);
}

// A slot holds a list of items under one index. Neither the index nor the list is checked when the
// file is read.
struct SidebarCollectionSlotDefinition {
  int index = 0;
  std::vector<SidebarItemDefinition> items;
};
void Fields(auto& json, SidebarCollectionSlotDefinition& slot) {
  json("index", slot.index);
  json("items", slot.items);
}

// The start and end stay as text and are not parsed here. The period is a number, while that of a
// mission is text.
struct SidebarCollectionDefinition {
  int id = 0, category = 0, period = 0;
  std::string name, bonus, start, end;
  std::vector<SidebarCollectionSlotDefinition> slots;
  std::vector<SidebarItemDefinition> rewards;
};
void Fields(auto& json, SidebarCollectionDefinition& collection) {
  json("id", collection.id);
  json("category", collection.category);
  json("period", collection.period);
  json("name", collection.name);
  json("bonus", collection.bonus);
  json("start", collection.start);
  json("end", collection.end);
  json("slots", collection.slots);
  json("rewards", collection.rewards);
}

// Rewards and ranks are separate lists of the same row type, and either may be empty.
struct SidebarPurgeDefinition {
  int id = 0, minLevel = 0, maxLevel = 0, pointsPerKey = 0, cost = 0, maxDraw = 0;
  std::string name, hotTimes;
  std::vector<SidebarItemDefinition> rewards, ranks;
};
void Fields(auto& json, SidebarPurgeDefinition& purge) {
  json("id", purge.id);
  json("minLevel", purge.minLevel);
  json("maxLevel", purge.maxLevel);
  json("pointsPerKey", purge.pointsPerKey);
  json("cost", purge.cost);
  json("maxDraw", purge.maxDraw);
  json("name", purge.name);
  json("hotTimes", purge.hotTimes);
  json("rewards", purge.rewards);
  json("ranks", purge.ranks);
}

// The id alone does not identify a product. Type 1 with id 7 and type 2 with id 7 can stand side
// by side, but the same pair twice is rejected.
struct SidebarProductDefinition {
  int id = 0, type = 0, category = 0, minLevel = 0, maxLevel = 0;
  std::vector<int> limits;
  std::vector<SidebarItemDefinition> rewards;

  // One positive entry is enough: {0, 0, 5} is limited, while {0, -1} and an empty list are not.
  bool Limited() const {
    return std::ranges::any_of(limits, [](int limit) { return limit > 0; });
  }
};
void Fields(auto& json, SidebarProductDefinition& product) {
  json("id", product.id);
  json("type", product.type);
  json("category", product.category);
  json("minLevel", product.minLevel);
  json("maxLevel", product.maxLevel);
  json("limits", product.limits);
  json("rewards", product.rewards);
}

// Points and fee are 64 bits wide, unlike the int amounts in most of the neighbouring rows.
struct SidebarMaterialDefinition {
  int id = 0;
  std::int64_t points = 0, fee = 0;
};
void Fields(auto& json, SidebarMaterialDefinition& material) {
  json("id", material.id);
  json("points", material.points);
  json("fee", material.fee);
}

// There is one such block per file, not a list. Only its materials are indexed by id.
struct SidebarCraftDefinition {
  int pointsPerCharge = 0, maxCharges = 0, refreshCharges = 0, refreshItem = 0, createItem = 0, lockItem = 0,
      lockRefreshes = 0, maxLocks = 0;
  std::int64_t refreshFee = 0, createFee = 0;
  std::vector<int> lockPrices;
  // Must be present, though it may be empty. The rewards below are a plain list, so their absence
  // cannot be told from an empty one.
  std::optional<std::vector<SidebarMaterialDefinition>> materials;
  std::vector<SidebarItemDefinition> rewards;
};
void Fields(auto& json, SidebarCraftDefinition& craft) {
  json("pointsPerCharge", craft.pointsPerCharge);
  json("maxCharges", craft.maxCharges);
  json("refreshCharges", craft.refreshCharges);
  json("refreshItem", craft.refreshItem);
  json("createItem", craft.createItem);
  json("lockItem", craft.lockItem);
  json("lockRefreshes", craft.lockRefreshes);
  json("maxLocks", craft.maxLocks);
  json("refreshFee", craft.refreshFee);
  json("createFee", craft.createFee);
  json("lockPrices", craft.lockPrices);
  json("materials", craft.materials);
  json("rewards", craft.rewards);
}

// When SidebarDefinitions is available, all lists are present.
struct SidebarDefinitionData {
  // Both numbers are compared before any list is indexed, so a file of another format is turned
  // away early.
  int schema = 0, protocol = 0;
  // The optional separates a missing list, which makes the file invalid, from an empty one, which
  // is accepted.
  std::optional<std::vector<SidebarMissionDefinition>> missions;
  std::optional<std::vector<SidebarCollectionDefinition>> collections;
  std::optional<std::vector<SidebarPurgeDefinition>> purges;
  std::optional<std::vector<SidebarProductDefinition>> products;
  // This is not optional itself. A file without the block is noticed by its missing materials.
  SidebarCraftDefinition craft;
};
void Fields(auto& json, SidebarDefinitionData& data) {
  json("schema", data.schema);
  json("protocol", data.protocol);
  json("missions", data.missions);
  json("collections", data.collections);
  json("purges", data.purges);
  json("products", data.products);
  json("craft", data.craft);
}

// The constant data about missions, collections, subjugation, the coin shop and random craft. Main thread.
class SidebarDefinitions {
 public:
  // Returns the definitions in the player's language, if there is such a file. It is read on first use. A file that is
  // invalid, or for another revision of the protocol, makes the definitions unavailable.
  static const SidebarDefinitions& Current();

  // True only after the version check and all indexing have succeeded. A default-constructed
  // object is not available.
  bool Available() const { return data.has_value(); }
  // The pointer leads into this object and is valid only as long as the object is. It is null when
  // the definitions are unavailable.
  const SidebarDefinitionData* Data() const { return data ? &*data : nullptr; }
  // All of these return null for an unknown id.
  const SidebarMissionDefinition* Mission(int id) const;
  const SidebarCollectionDefinition* Collection(int id) const;
  const SidebarPurgeDefinition* Purge(int id) const;
  // Needs the type as well, because ids may repeat between types.
  const SidebarProductDefinition* Product(int type, int id) const;
  const SidebarMaterialDefinition* Material(int id) const;

 private:
  using Places = std::map<std::pair<int, int>, std::size_t>;  // by type and id
  // There is a table for each language, so that definitions stay valid when the language changes.
  using ByLocale = std::map<std::string_view, LazyTable<SidebarDefinitions>>;
  // Starts without any language; Current adds them. The pointer lets the map grow even when the
  // pointer itself can only be read as const.
  static std::unique_ptr<ByLocale> NoneYet();
  static SidebarDefinitions Read();

  // The maps below store positions in these lists, not pointers, so the object can be copied or
  // moved. Reordering a list after Read would make them wrong.
  std::optional<SidebarDefinitionData> data;
  Places missions, collections, purges, products, materials;
};

}  // namespace orvessa
