#pragma once

#include "effects/skills/effect_component.h"

// The two built-in documents, which assign components to skills, states, shots and weapons.
namespace orvessa::SourceSkillEffectData {

struct Skill {
  std::int32_t id = 0, minLevel = 0, maxLevel = 0;
  std::optional<std::vector<std::int32_t>> visuals;
};
void Fields(auto& json, Skill& skill) {
  json("id", skill.id);
  json("minLevel", skill.minLevel);
  json("maxLevel", skill.maxLevel);
  json("visuals", skill.visuals);
}

enum Phase { PhaseCast, PhaseRelease, PhaseImpact };
enum Attach {
  AttachNone,
  AttachLocation,
  AttachRightHand,
  AttachLeftHand,
  AttachAlias = 8,
  AttachTrail,
  RightBlade = 20,
  LeftBlade
};

// One stage of a visual.
struct Binding {
  std::int32_t phase = 0, attach = 0;
  std::string component{};
  bool target = false;  // placed on the target instead of the caster
  bool multi = false;   // shown once for each target
  bool projectile = false;
  bool cylinder = false;  // the offset counts in the body's radius and half height
  float scale = 0, delay = 0;
  Vector offset{};
  std::string bone{};
};
void Fields(auto& json, Binding& binding) {
  json("phase", binding.phase);
  json("attach", binding.attach);
  json("component", binding.component);
  json("target", binding.target);
  json("multi", binding.multi);
  json("projectile", binding.projectile);
  json("cylinder", binding.cylinder);
  json("scale", binding.scale);
  json("delay", binding.delay);
  json("offset", binding.offset);
  json("bone", binding.bone);
}

struct Visual {
  std::int32_t id = 0;
  std::string source;
  float flight = 0;
  std::optional<std::vector<Binding>> stages;
};
void Fields(auto& json, Visual& visual) {
  json("id", visual.id);
  json("source", visual.source);
  json("flight", visual.flight);
  json("stages", visual.stages);
}

struct Abnormal {
  std::int32_t id = 0;
  std::string component, bone{};
  float scale = 0;
  Vector offset{};
  bool cylinder = false;  // scales with the body
};
void Fields(auto& json, Abnormal& abnormal) {
  json("id", abnormal.id);
  json("component", abnormal.component);
  json("bone", abnormal.bone);
  json("scale", abnormal.scale);
  json("offset", abnormal.offset);
  json("cylinder", abnormal.cylinder);
}

struct Catalog {
  std::int32_t schema = 0;
  std::optional<std::vector<Skill>> skills;
  std::optional<std::vector<Visual>> visuals;
  std::optional<std::vector<Abnormal>> abnormals;
};
void Fields(auto& json, Catalog& catalog) {
  json("schema", catalog.schema);
  json("skills", catalog.skills);
  json("visuals", catalog.visuals);
  json("abnormals", catalog.abnormals);
}

struct ShotSet {
  std::string soulStick, soulBook, spiritStick, spiritBook;  // effects of a charge
  std::string atk, atkCr;                                    // effects of a normal and a critical hit
};
void Fields(auto& json, ShotSet& set) {
  json("soulStick", set.soulStick);
  json("soulBook", set.soulBook);
  json("spiritStick", set.spiritStick);
  json("spiritBook", set.spiritBook);
  json("atk", set.atk);
  json("atkCr", set.atkCr);
}

struct ShotGrades {
  static constexpr std::string_view Letters = "NDCBASR";
  std::optional<ShotSet> sets[Letters.size()];
};
void Fields(auto& json, ShotGrades& grades) {
  for (std::size_t i = 0; i < ShotGrades::Letters.size(); ++i) json(ShotGrades::Letters.substr(i, 1), grades.sets[i]);
}

struct NpcShots {
  std::string soul, spirit;
};
void Fields(auto& json, NpcShots& shots) {
  json("soul", shots.soul);
  json("spirit", shots.spirit);
}

// Effects of a charge on each hand.
struct WeaponShotType {
  enum Draw { Nothing, Stick, Book };
  std::int32_t lh = Nothing, rh = Nothing;
};
void Fields(auto& json, WeaponShotType& type) {
  json("lh", type.lh);
  json("rh", type.rh);
}

struct EnchantLevel {
  std::int32_t min = 0;
  std::string rh, lh, rhVariation{}, lhVariation{};
};
void Fields(auto& json, EnchantLevel& level) {
  json("min", level.min);
  json("rh", level.rh);
  json("lh", level.lh);
  json("rhVariation", level.rhVariation);
  json("lhVariation", level.lhVariation);
}

struct EnchantGroup {
  std::vector<EnchantLevel> levels;
};
void Fields(auto& json, EnchantGroup& group) { json("levels", group.levels); }

struct EnchantGrade {
  std::int32_t radianceMin = 0, flowMin = 0;
  std::vector<float> radianceColors;  // for each level from 1 on: two colours from 0 to 255, and an opacity
};
void Fields(auto& json, EnchantGrade& grade) {
  json("radianceMin", grade.radianceMin);
  json("flowMin", grade.flowMin);
  json("radianceColors", grade.radianceColors);
}

struct EnchantData {
  std::vector<EnchantGroup> groups;
  std::vector<std::int32_t> weapons;  // groups of 5: item, group, parameter row of the right hand, of the left, unused
  std::vector<EnchantGrade> grades;
  std::vector<float> paramsFlat;           // rows of 21
  std::vector<std::int32_t> weaponGrades;  // for each weapon
};
void Fields(auto& json, EnchantData& data) {
  json("groups", data.groups);
  json("weapons", data.weapons);
  json("grades", data.grades);
  json("paramsFlat", data.paramsFlat);
  json("weaponGrades", data.weaponGrades);
}

struct VariationData {
  std::vector<std::int32_t> keys;         // groups of 5: two option qualities, lowest and highest enchant, weapon type
  std::vector<std::int32_t> qualityRuns;  // in pairs, ascending: first option, its quality
  std::vector<std::int32_t> weaponTypes;  // for each weapon of the enchant data
  std::vector<std::string> components;    // for each key
};
void Fields(auto& json, VariationData& data) {
  json("keys", data.keys);
  json("qualityRuns", data.qualityRuns);
  json("weaponTypes", data.weaponTypes);
  json("components", data.components);
}

struct CubicEffect {
  std::int32_t id = 0;
  std::string component;
};
void Fields(auto& json, CubicEffect& cubic) {
  json("id", cubic.id);
  json("component", cubic.component);
}

struct Items {
  std::int32_t schema = 0;
  ShotGrades shots;
  NpcShots npcShots;
  std::vector<std::optional<WeaponShotType>> weaponTypes;  // by WeaponPose::Handness
  EnchantData enchant;
  std::optional<VariationData> variation;
  std::vector<CubicEffect> cubics;
  std::string levelUp, hero;
};
void Fields(auto& json, Items& items) {
  json("schema", items.schema);
  json("shots", items.shots);
  json("npcShots", items.npcShots);
  json("weaponTypes", items.weaponTypes);
  json("enchant", items.enchant);
  json("variation", items.variation);
  json("cubics", items.cubics);
  json("levelUp", items.levelUp);
  json("hero", items.hero);
}

}  // namespace orvessa::SourceSkillEffectData
