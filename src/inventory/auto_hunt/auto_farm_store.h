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

// A whole setup of auto-hunt under a name.
struct AutoFarmProfileData {
  std::string name, owner;
  UtcTicks savedAt = 0;  // of the local clock
  std::int32_t classId = 0;
  bool pickup = false, shortRange = false, respectful = true;
  std::int32_t targetMode = 1, radius = 1, shape = 0;  // the last two are places in their tables
  std::vector<AutoFarmProfileSkill> skills;
};

// The server keeps percent only. This keeps what the player meant, for as long as the server holds what was sent.
struct AutoFarmSavedDraft {
  std::int32_t skillId = 0;
  AutoFarmRuleDraft draft;
  AutoFarmServerRule sent;
};

struct AutoFarmCharacterDrafts {
  std::string key;
  std::vector<AutoFarmSavedDraft> skills;
};

// The file of profiles and remembered drafts, which all characters on the device share, and all clients that run at the
// same time. Main thread.
class AutoFarmStore {
 public:
  static constexpr std::size_t MaximumProfiles = 40, MaximumCharacters = 40, MaximumSkills = 160;

  // Never fails: what cannot be read is logged, and the store is empty.
  explicit AutoFarmStore(const FilePath& folder);

  // Puts into the file what was changed here, and takes over what others have changed there. Destroys nothing that it
  // could not read: a damaged file is moved aside. Throws when it fails.
  void Save();

  // In any letter case.
  AutoFarmProfileData* Find(std::string_view name);
  void Remember(const std::string& key, std::int32_t skillId, const AutoFarmRuleDraft& draft,
                const AutoFarmServerRule& sent);
  const AutoFarmSavedDraft* Remembered(std::string_view key, std::int32_t skillId) const;

  std::vector<AutoFarmProfileData> profiles;

 private:
  FilePath file;
  std::vector<AutoFarmCharacterDrafts> characters;  // the last used is the last
  // As they were in the file when it was last read or written.
  std::vector<AutoFarmProfileData> storedProfiles;
  std::vector<AutoFarmCharacterDrafts> storedCharacters;
};

}  // namespace orvessa
