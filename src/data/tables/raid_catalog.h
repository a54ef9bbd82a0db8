#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace orvessa {

struct RaidBossEntry {
  int id = 0, level = 0;
  int respawn = 0, random = 0;  // seconds, and the random part of it
  int x = 0, y = 0, z = 0;
  int teleport = 0;  // id of the teleport that leads there; below 1: none
  std::string name, place;

  std::int64_t EarliestRespawn() const { return std::max<std::int64_t>(0, std::int64_t{respawn} - random); }
  std::int64_t LatestRespawn() const { return std::int64_t{respawn} + random; }
};
void Fields(auto& json, RaidBossEntry& boss) {
  json("id", boss.id);
  json("level", boss.level);
  json("respawn", boss.respawn);
  json("random", boss.random);
  json("x", boss.x);
  json("y", boss.y);
  json("z", boss.z);
  json("teleport", boss.teleport);
  json("name", boss.name);
  json("place", boss.place);
}

struct RaidZoneEntry {
  int id = 0;
  std::string place;
};
void Fields(auto& json, RaidZoneEntry& zone) {
  json("id", zone.id);
  json("place", zone.place);
}

struct RaidCatalogData {
  int schemaVersion = 0;
  std::optional<std::vector<RaidBossEntry>> bosses;
  std::vector<RaidZoneEntry> zones;
};
void Fields(auto& json, RaidCatalogData& data) {
  json("schema_version", data.schemaVersion);
  json("bosses", data.bosses);
  json("zones", data.zones);
}

// The raid bosses, and the places of the hunting zones with limited time.
class RaidCatalog {
 public:
  static constexpr std::string_view ResourcePath = "MobileRaids/catalog";

  // Throws ArgumentError when the data break a rule.
  explicit RaidCatalog(const RaidCatalogData& data);
  // Returns the built-in one or, when it is invalid, logs a warning and returns nothing.
  static std::optional<RaidCatalog> Load();

  const RaidBossEntry* Find(int id) const;
  // Returns an empty text for an unknown zone.
  std::string_view ZonePlace(int zoneId) const;
  const std::vector<RaidBossEntry>& Bosses() const { return bosses; }
  const std::vector<int>& AllIds() const { return ids; }

 private:
  std::vector<RaidBossEntry> bosses;
  std::vector<int> ids;
  std::unordered_map<int, std::size_t> places;
  std::unordered_map<int, std::string> zones;
};

}  // namespace orvessa
