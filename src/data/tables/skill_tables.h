#pragma once

// Data about skills that the server does not send. A table is read once, on first use; one that is missing or malformed
// is empty. Main thread.
namespace orvessa {

// Skills and actions that may be used automatically. While the table is not loaded, callers allow everything.
struct AutoUseCatalog {
  static bool Loaded();
  static int SkillCount();
  static int ActionCount();
  static bool SkillAllowed(int skillId);
  static bool ActionAllowed(int actionId);
};

// The skills that the client repeats automatically while the server's auto-hunt is off, and how.
struct AutoUseOutsideFarmCatalog {
  enum Use : int { None, Buff, BuffOnPlayer, Toggle, Sweep };
  static int Kind(int skillId);
};

struct DebuffSkillCatalog {
  static bool IsDebuff(int skillId);
};

// The skills that are cast at a place.
struct GroundSkillCatalog {
  struct Reach {
    int castRange = 0, radius = 0;  // server units
  };
  static const Reach* Find(int skillId);
  static bool Contains(int skillId) { return Find(skillId) != nullptr; }
};

}  // namespace orvessa
