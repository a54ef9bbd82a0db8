#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace orvessa {

struct TeleportDestination {
  // A destination without a point is not on any map.
  bool HasPoint() const { return x != 0 || y != 0; }

  int id = 0, price = 0;
  int minLevel = 0, maxLevel = 0;  // levels shown beside the name; none when `minLevel` is below 1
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
  // Returns the town's own teleport point, or null.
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

// The destinations of teleports, and their prices.
class TeleportCatalog {
 public:
  // Throws ArgumentError when the data break a rule.
  explicit TeleportCatalog(TeleportCatalogData data);
  // Returns the built-in one or, when it is invalid, logs a warning and returns nothing.
  static std::optional<TeleportCatalog> Load();

  const std::vector<TeleportGroup>& Groups() const { return groups; }
  // Returns the first destination with that id, and the index of its group. Null for an unknown id.
  const TeleportDestination* Find(int id, int* group = nullptr) const;
  // Up to this level teleports are free.
  int FreeLevel() const { return freeLevel; }
  std::int64_t Price(const TeleportDestination& entry, int playerLevel) const {
    return playerLevel >= 1 && playerLevel <= freeLevel ? 0 : entry.price;
  }

 private:
  std::vector<TeleportGroup> groups;
  int freeLevel;
};

}  // namespace orvessa
