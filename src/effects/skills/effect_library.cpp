/*
 * Parses the skill catalog and the item document into tables by id and answers lookups in them.
 * Parse builds the whole object and sets ready as its last step, so an early return leaves a
 * library that is not ready, even if some tables are already filled. Resolve turns a skill and
 * level into visual ids, and GetVisual turns such an id into its record.
 */
#include "effects/skills/effect_library.h"

#include "data/tables/built_in_table.h"

namespace orvessa::SourceSkillEffectData {
namespace {

bool Usable(const Skill& skill) {
  return skill.id > 0 && skill.minLevel > 0 && skill.maxLevel >= skill.minLevel && skill.visuals;
}

bool Usable(const Visual& visual) {
  return visual.id > 0 && visual.stages && visual.flight >= 0 && visual.flight <= Library::MaximumFlight &&
         visual.source == Concat("OrvessaSkillEffect.ov_", visual.id, "_skill");
}

Items ParseItems(std::string_view text) {
  try {
    if (Items items = FromJson<Items>(text); items.schema == 1) return items;
  } catch (const DataError&) {
    // Skills are shown without the items.
  }
  return {};
}

}  // namespace

Library Library::Parse(std::string_view catalogText, std::string_view itemsText) {
  Library library;
  const auto catalog = FromJson<Catalog>(catalogText);
  if (catalog.schema != 1 || !catalog.skills || !catalog.visuals || !catalog.abnormals) return library;
  for (const Skill& skill : *catalog.skills) {
    if (Usable(skill)) library.skills[skill.id].push_back(skill);
  }
  for (const Visual& visual : *catalog.visuals) {
    // A visual that fails the check is skipped, but a second usable one with the same id ends the
    // load.
    if (Usable(visual) && !library.visuals.emplace(visual.id, visual).second) return library;
  }
  for (const Abnormal& abnormal : *catalog.abnormals) library.abnormals[abnormal.id].push_back(abnormal);
  library.items = ParseItems(itemsText);
  library.ready = true;
  return library;
}

std::span<const std::int32_t> Library::Resolve(int skill, int level) const {
  if (const std::vector<Skill>* records = FindRow(skills, skill)) {
    for (const Skill& record : *records) {
      // Both ends of the range count and the first match wins: with records for levels 1-5 and
      // 5-9, level 5 takes the first.
      if (level >= record.minLevel && level <= record.maxLevel) return *record.visuals;
    }
  }
  return {};
}

const Visual* Library::GetVisual(int id) const { return FindRow(visuals, id); }

std::span<const Abnormal> Library::GetAbnormals(int id) const {
  const std::vector<Abnormal>* records = FindRow(abnormals, id);
  return records ? std::span(*records) : std::span<const Abnormal>();
}

const ShotSet* Library::Shots(int grade) const {
  const auto& sets = items.shots.sets;
  return grade >= 0 && grade < std::ssize(sets) && sets[grade] ? &*sets[grade] : nullptr;
}

}  // namespace orvessa::SourceSkillEffectData
