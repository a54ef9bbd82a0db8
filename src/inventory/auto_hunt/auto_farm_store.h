#pragma once

#include <string>
#include <vector>

#include "inventory/auto_hunt/auto_farm_rule.h"
#include "measure/base.h"
#include "runtime/files.h"

namespace orvessa {

struct AutoFarmProfileSkill {
  std::int32_t skillId = 0;
  std::string name;
  bool automatic = false, hasRule = false;
  AutoFarmRuleDraft rule;
};

// A complete setup of auto-hunt, stored under a name.
struct AutoFarmProfileData {
  std::string name, owner;
  UtcTicks savedAt = 0;  // in local time
  std::int32_t classId = 0;
  bool pickup = false, shortRange = false, respectful = true;
  std::int32_t targetMode = 1, radius = 1, shape = 0;  // `radius` and `shape` are indices in their tables
  std::vector<AutoFarmProfileSkill> skills;
};

// The server stores only percentages. This keeps the player's original input, for as long as the server still has the
// rule that was sent.
struct AutoFarmSavedDraft {
  std::int32_t skillId = 0;
  AutoFarmRuleDraft draft;
  AutoFarmServerRule sent;
};

struct AutoFarmCharacterDrafts {
  std::string key;
  std::vector<AutoFarmSavedDraft> skills;
};

// The file with profiles and remembered drafts. It is shared by all characters on the device, and by all clients that
// run at the same time. Main thread.
class AutoFarmStore {
 public:
  static constexpr std::size_t MaximumProfiles = 40, MaximumCharacters = 40, MaximumSkills = 160;

  // Never fails: if the file cannot be read, this is logged, and the store is empty.
  explicit AutoFarmStore(const FilePath& folder);

  // Writes the changes made here to the file, and takes over the changes made by other clients. Never destroys data
  // that it could not read: a damaged file is renamed. Throws if it fails.
  void Save();

  // Ignores upper and lower case.
  AutoFarmProfileData* Find(std::string_view name);
  void Remember(const std::string& key, std::int32_t skillId, const AutoFarmRuleDraft& draft,
                const AutoFarmServerRule& sent);
  const AutoFarmSavedDraft* Remembered(std::string_view key, std::int32_t skillId) const;

  std::vector<AutoFarmProfileData> profiles;

 private:
  FilePath file;
  std::vector<AutoFarmCharacterDrafts> characters;  // the last used one comes last
  // The contents of the file when it was last read or written.
  std::vector<AutoFarmProfileData> storedProfiles;
  std::vector<AutoFarmCharacterDrafts> storedCharacters;
};

}  // namespace orvessa
