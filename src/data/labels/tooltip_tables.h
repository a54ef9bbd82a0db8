#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

// A row of a built-in tooltip shard.
struct TooltipEntry {
  std::string text, parameters;
  // Only for the kind "extra": lists of skills, and chances in percent (below 1: not stated).
  std::string skills, oncrit, oncast, enchant4;
  int oncritChance = 0, oncastChance = 0;
};

struct ArmorSet {
  std::array<std::vector<int>, 5> pieces;  // chest, legs, head, gloves, feet; one item of each is enough
  std::vector<int> shield;
  int skill = 0, shieldSkill = 0, enchant6 = 0;
  int minPieces = 0, levels = 0;
};

struct CapsuleContent {
  static constexpr int Certain = 10'000;
  int itemId, minimum, maximum, chance;
};

// The built-in tables for tooltips, read on first use. Missing data are empty. Main thread.
class TooltipTables {
 public:
  // The kinds are "item", "skill", "base" and "extra". Throws FormatError for a malformed shard.
  std::optional<TooltipEntry> LocalEntry(std::string_view kind, int id, int level = 0, int sublevel = 0);
  std::span<const CapsuleContent> CapsuleOf(int itemId);

  // `stat`: 0 physical attack, 1 magic attack, 2 physical defence, 3 magic defence.
  static int EnchantStep(int itemId, int stat);
  static std::int64_t EnchantBonus(int itemId, int stat, int enchant);
  static std::vector<const ArmorSet*> SetsOf(int itemId);

  struct SkillLevel {
    int id, level;
    bool operator==(const SkillLevel&) const = default;
  };
  // Reads a list like "1204-2;1059".
  static std::vector<SkillLevel> SkillList(std::string_view value);

 private:
  struct Shard {
    std::string name;
    std::map<std::array<int, 3>, TooltipEntry> entries;  // by id, level and sublevel
  };
  static Shard ReadShard(std::string name);

  std::deque<Shard> shards;                                            // oldest first
  std::map<int, std::map<int, std::vector<CapsuleContent>>> capsules;  // by shard, then by item
};

}  // namespace orvessa
