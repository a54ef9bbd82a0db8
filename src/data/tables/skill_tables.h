#pragma once

// What the server does not say about skills. A table is read once, at the first question; one that is missing or
// malformed is empty. Main thread.
namespace orvessa {

// What may be set to automatic use. While it is not loaded, callers restrict nothing.
struct AutoUseCatalog {
  static bool Loaded();
  static int SkillCount();
  static int ActionCount();
  static bool SkillAllowed(int skillId);
  static bool ActionAllowed(int actionId);
};

// The skills that the client repeats by itself while the server's auto-hunt is off, and how.
struct AutoUseOutsideFarmCatalog {
  enum Use : int { None, Buff, BuffOnPlayer, Toggle, Sweep };
  static int Kind(int skillId);
};

struct DebuffSkillCatalog {
  static bool IsDebuff(int skillId);
};

// The skills that are cast at a point.
struct GroundSkillCatalog {
  struct Reach {
    int castRange = 0, radius = 0;  // server units
  };
  static const Reach* Find(int skillId);
  static bool Contains(int skillId) { return Find(skillId) != nullptr; }
};

}  // namespace orvessa
