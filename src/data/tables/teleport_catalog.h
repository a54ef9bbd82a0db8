#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace orvessa {

struct TeleportDestination {
  // Without one it is on no map.
  bool HasPoint() const { return x != 0 || y != 0; }

  int id = 0, price = 0;
  int minLevel = 0, maxLevel = 0;  // shown beside it; a least level below 1 shows none
  int x = 0, y = 0;
  std::string name;
  bool town = false;
};
void Fields(auto& json, TeleportDestination& entry) {
  json("id", entry.id);
  json("price", entry.price);
  json("min_level", entry.minLevel);
  json("max_level", entry.maxLevel);
  json("x", entry.x);
  json("y", entry.y);
  json("name", entry.name);
  json("town", entry.town);
}

struct TeleportGroup {
  // The town's own teleport point, or null.
  const TeleportDestination* Town() const;

  int id = 0;
  std::string name;
  std::vector<TeleportDestination> entries;
};
void Fields(auto& json, TeleportGroup& group) {
  json("id", group.id);
  json("name", group.name);
  json("entries", group.entries);
}

struct TeleportCatalogData {
  int schemaVersion = 0, freeLevel = 0;
  std::vector<TeleportGroup> groups;
};
void Fields(auto& json, TeleportCatalogData& data) {
  json("schema_version", data.schemaVersion);
  json("free_level", data.freeLevel);
  json("groups", data.groups);
}

// Where teleports lead, and what they cost.
class TeleportCatalog {
 public:
  // ArgumentError for a broken rule.
  explicit TeleportCatalog(TeleportCatalogData data);
  // The built-in one; none, with a warning, when it is broken.
  static std::optional<TeleportCatalog> Load();

  const std::vector<TeleportGroup>& Groups() const { return groups; }
  // The first with that id, and the place of its group. Null for one that is not listed.
  const TeleportDestination* Find(int id, int* group = nullptr) const;
  // Up to this level they cost nothing.
  int FreeLevel() const { return freeLevel; }
  std::int64_t Price(const TeleportDestination& entry, int playerLevel) const {
    return playerLevel >= 1 && playerLevel <= freeLevel ? 0 : entry.price;
  }

 private:
  std::vector<TeleportGroup> groups;
  int freeLevel;
};

}  // namespace orvessa
