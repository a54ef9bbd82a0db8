#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace orvessa {

struct AugmentStatTable {
  std::string name;
  std::vector<float> solo, combined;  // by level of the option: alone, and together with another stat
};
void Fields(auto& json, AugmentStatTable& table) {
  json("name", table.name);
  json("solo", table.solo);
  json("combined", table.combined);
}

struct AugmentStatBlock {
  int order = 0;
  std::vector<AugmentStatTable> stats;
};
void Fields(auto& json, AugmentStatBlock& block) {
  json("order", block.order);
  json("stats", block.stats);
}

struct AugmentSkillReference {
  int id = 0, skillId = 0, skillLevel = 0;
  int description = 0;  // index into the texts
  std::string type;
};
void Fields(auto& json, AugmentSkillReference& skill) {
  json("id", skill.id);
  json("skillId", skill.skillId);
  json("skillLevel", skill.skillLevel);
  json("description", skill.description);
  json("type", skill.type);
}

struct AugmentDescriptionData {
  int schema = 0;
  std::vector<AugmentStatBlock> blocks;
  std::vector<AugmentSkillReference> skills;
  std::vector<std::string> texts;
};
void Fields(auto& json, AugmentDescriptionData& data) {
  json("schema", data.schema);
  json("blocks", data.blocks);
  json("skills", data.skills);
  json("texts", data.texts);
}

struct AugmentStatDescription {
  std::string name;
  float value = 0;
  bool operator==(const AugmentStatDescription&) const = default;
};

// Describes the effect of an option that a life stone has rolled: one or two stats, or a skill.
class AugmentOptionDescription {
 public:
  // Throws DataError when the data break a rule.
  explicit AugmentOptionDescription(AugmentDescriptionData source);
  // Returns the built-in description, or null when it is missing, too long or invalid. Main thread.
  static const AugmentOptionDescription* BuiltIn();

  std::vector<AugmentStatDescription> Stats(int optionId) const;
  const AugmentSkillReference* FindSkill(int optionId) const;
  std::string_view SkillDescription(const AugmentSkillReference* reference) const;
  // Returns the stat's name in the player's language.
  static std::string StatLabel(std::string_view name);

 private:
  AugmentDescriptionData data;
  std::unordered_map<int, AugmentSkillReference> skills;
};

}  // namespace orvessa
