#pragma once

#include <unordered_map>

#include "effects/skills/effect_catalog.h"

namespace orvessa::SourceSkillEffectData {

// The two documents, checked and indexed. It never changes.
class Library {
 public:
  static constexpr float MaximumFlight = 30;

  // FormatError for a malformed catalog. Items that are missing or bad are as good as empty.
  static Library Parse(std::string_view catalog, std::string_view items);

  // False for a catalog with another schema, a missing list or a duplicate visual.
  bool Ready() const { return ready; }
  std::span<const std::int32_t> Resolve(int skill, int level) const;
  // Returns null for an unknown visual. An existing one always has stages.
  const Visual* GetVisual(int id) const;
  std::span<const Abnormal> GetAbnormals(int id) const;
  const Items& GetItems() const { return items; }
  const ShotSet* Shots(int grade) const;
  int SkillCount() const { return int(skills.size()); }
  int VisualCount() const { return int(visuals.size()); }

  // visit(visual, index, stage) for all stages of a skill.
  void ForEachStage(int skill, int level, auto visit) const {
    for (const int id : Resolve(skill, level)) {
      const Visual* visual = GetVisual(id);
      for (int index = 0; visual && index < std::ssize(*visual->stages); ++index)
        visit(*visual, index, (*visual->stages)[index]);
    }
  }

 private:
  bool ready = false;
  std::unordered_map<int, std::vector<Skill>> skills;
  std::unordered_map<int, Visual> visuals;
  std::unordered_map<int, std::vector<Abnormal>> abnormals;
  Items items;
};

}  // namespace orvessa::SourceSkillEffectData
