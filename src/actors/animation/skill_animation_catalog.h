#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "measure/base.h"
#include "runtime/task.h"

namespace orvessa {

// Maps a skill to its clips, by skill level, the caster's body and his weapon. Immutable.
class SkillAnimationCatalog {
 public:
  static constexpr std::array<std::string_view, 14> BodyNames{"MFighter", "FFighter", "MMagic",   "FMagic", "MElf",
                                                              "FElf",     "MDarkElf", "FDarkElf", "MOrc",   "FOrc",
                                                              "MShaman",  "FShaman",  "MDwarf",   "FDwarf"};
  static constexpr std::array<std::string_view, 7> FamilyOrder{"Hand", "1HS", "2HS", "Dual", "Pole", "Bow", "Fist"};

  struct Combo {
    std::vector<int> slots;  // one for each phase
    bool loops;              // applies to the first phase
  };
  struct Skill {
    const Combo* combo;
    int coolMilliseconds;
  };
  struct Clip {
    std::string name;
    std::optional<float> seconds{};
    std::optional<float> shot{};  // time of the shot as a share of the clip's length
  };

  // DataError for a text that is no catalog.
  explicit SkillAnimationCatalog(std::string_view json);

  // Returns -1 for a model that is not a plain body.
  static int Body(std::string_view characterModel);
  static std::string_view BodyName(int body);  // empty for -1
  static int Family(std::string_view family);  // returns bare hands for an unknown family

  int SkillCount() const { return int(skills.size()); }
  // Returns the highest row for a level that has no row of its own.
  std::optional<Skill> TryCombo(int skillId, int level) const;
  // Returns null when the body has no such clip.
  const Clip* ClipOf(int body, const Combo& combo, int phase, int family) const;
  std::string_view NpcSequence(int npcId, int skillId) const;

 private:
  struct SkillRow {
    int min, max, combo, cool;
  };

  std::vector<Clip> clips;
  std::vector<Combo> combos;
  std::map<int, std::vector<SkillRow>> skills;
  std::map<std::pair<int, int>, std::vector<int>> pawnSlots;  // by body and slot: a clip for each family
  std::map<std::pair<int, int>, std::string> npcSkills;
};

// The built-in catalog. A worker reads it on the first request.
class SharedSkillAnimationCatalog {
 public:
  // Returns null until the catalog is read, and always when it is missing or broken.
  const SkillAnimationCatalog* Get();

 private:
  Task<std::shared_ptr<const SkillAnimationCatalog>> reading;
  std::shared_ptr<const SkillAnimationCatalog> catalog;
  bool asked = false;
};

}  // namespace orvessa
