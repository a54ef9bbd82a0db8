#include "inventory/auto_hunt/auto_farm_store.h"

#include <algorithm>

#include "runtime/errors.h"
#include "runtime/json.h"
#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {

static void Fields(auto& json, AutoFarmProfileSkill& skill) {
  json("SkillId", skill.skillId);
  json("Name", skill.name);
  json("Auto", skill.automatic);
  json("HasRule", skill.hasRule);
  json("Rule", skill.rule);
}

static void Fields(auto& json, AutoFarmProfileData& profile) {
  json("Name", profile.name);
  json("Owner", profile.owner);
  json("SavedAt", profile.savedAt);
  json("ClassId", profile.classId);
  json("Pickup", profile.pickup);
  json("ShortRange", profile.shortRange);
  json("Respectful", profile.respectful);
  json("TargetMode", profile.targetMode);
  json("Radius", profile.radius);
  json("Shape", profile.shape);
  json("Skills", profile.skills);
}

static void Fields(auto& json, AutoFarmSavedDraft& saved) {
  json("SkillId", saved.skillId);
  json("Draft", saved.draft);
  json("Sent", saved.sent);
}

static void Fields(auto& json, AutoFarmCharacterDrafts& character) {
  json("Key", character.key);
  json("Skills", character.skills);
}

namespace {

constexpr std::size_t LargestFile = 32 << 20;

struct Content {
  std::vector<AutoFarmProfileData> profiles;
  std::vector<AutoFarmCharacterDrafts> characters;
};
void Fields(auto& json, Content& content) {
  json("Profiles", content.profiles);
  json("Characters", content.characters);
}

void WarnUnreadable(const Error& error) { LogWarning("[AutoFarm] profiles unreadable: ", error.what()); }

}  // namespace

AutoFarmStore::AutoFarmStore(const FilePath& folder) : file(folder / "autofarm-profiles.json") {
  try {
    Merge();
  } catch (const Error& error) {
    WarnUnreadable(error);
  }
}

void AutoFarmStore::Merge() {
  Content content;
  try {
    if (InfoOf(file)) content = FromJson<Content>(SkipMark(DecodeUtf8(ReadFile(file, LargestFile))));
    fileState = FileState::Read;
  } catch (const DataError& error) {
    WarnUnreadable(error);
    fileState = FileState::Damaged;
  }
  std::erase_if(content.profiles,
                [this](const AutoFarmProfileData& profile) { return IsBlank(profile.name) || Find(profile.name); });
  profiles.insert(profiles.begin(), content.profiles.begin(), content.profiles.end());
  for (const AutoFarmCharacterDrafts& character : std::exchange(characters, std::move(content.characters))) {
    for (const AutoFarmSavedDraft& saved : character.skills)
      Remember(character.key, saved.skillId, saved.draft, saved.sent);
  }
}

void AutoFarmStore::Save() {
  if (fileState == FileState::Unreachable) Merge();
  if (fileState == FileState::Damaged && InfoOf(file)) MoveFile(file, FilePath(file) += ".bad", Existing::Replace);
  fileState = FileState::Read;
  MakeFolders(file.parent_path());
  WriteFileSafely(file, ToJson(Content{profiles, characters}));
}

AutoFarmProfileData* AutoFarmStore::Find(std::string_view name) {
  const auto found = std::ranges::find_if(
      profiles, [name](const AutoFarmProfileData& profile) { return EqualsNoCase(profile.name, name); });
  return found == profiles.end() ? nullptr : &*found;
}

void AutoFarmStore::Remember(const std::string& key, std::int32_t skillId, const AutoFarmRuleDraft& draft,
                             const AutoFarmServerRule& sent) {
  if (const auto found = std::ranges::find(characters, key, &AutoFarmCharacterDrafts::key); found != characters.end()) {
    std::rotate(found, found + 1, characters.end());
  } else {
    if (characters.size() >= MaximumCharacters) characters.erase(characters.begin());
    characters.push_back({key});
  }
  std::vector<AutoFarmSavedDraft>& skills = characters.back().skills;
  std::erase_if(skills, [skillId](const AutoFarmSavedDraft& saved) { return saved.skillId == skillId; });
  if (skills.size() >= MaximumSkills) skills.erase(skills.begin());
  skills.push_back({skillId, draft, sent});
}

const AutoFarmSavedDraft* AutoFarmStore::Remembered(std::string_view key, std::int32_t skillId) const {
  const auto character = std::ranges::find(characters, key, &AutoFarmCharacterDrafts::key);
  if (character == characters.end()) return nullptr;
  const auto saved = std::ranges::find(character->skills, skillId, &AutoFarmSavedDraft::skillId);
  return saved == character->skills.end() ? nullptr : &*saved;
}

}  // namespace orvessa
