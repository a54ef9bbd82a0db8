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

// Which clips a skill plays, by its level, the caster's body and his weapon. It never changes.
class SkillAnimationCatalog {
 public:
  static constexpr std::array<std::string_view, 14> BodyNames{"MFighter", "FFighter", "MMagic",   "FMagic", "MElf",
                                                              "FElf",     "MDarkElf", "FDarkElf", "MOrc",   "FOrc",
                                                              "MShaman",  "FShaman",  "MDwarf",   "FDwarf"};
  static constexpr std::array<std::string_view, 7> FamilyOrder{"Hand", "1HS", "2HS", "Dual", "Pole", "Bow", "Fist"};

  struct Combo {
    std::vector<int> slots;  // one for each phase
    bool loops;              // the first phase does
  };
  struct Skill {
    const Combo* combo;
    int coolMilliseconds;
  };
  struct Clip {
    std::string name;
    std::optional<float> seconds{};
    std::optional<float> shot{};  // as a share of its length
  };

  // DataError for a text that is no catalog.
  explicit SkillAnimationCatalog(std::string_view json);

  // -1 for a job that is no plain body.
  static int Body(std::string_view characterModel);
  static std::string_view BodyName(int body);  // empty for -1
  static int Family(std::string_view family);  // bare hands for one that it does not know

  int SkillCount() const { return int(skills.size()); }
  // A level without a row of its own gets the highest.
  std::optional<Skill> TryCombo(int skillId, int level) const;
  // Null where that body has none.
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

// The built-in catalog, which a worker reads when it is first asked for.
class SharedSkillAnimationCatalog {
 public:
  // Null until it is read, and for ever when it is missing or broken.
  const SkillAnimationCatalog* Get();

 private:
  Task<std::shared_ptr<const SkillAnimationCatalog>> reading;
  std::shared_ptr<const SkillAnimationCatalog> catalog;
  bool asked = false;
};

}  // namespace orvessa
