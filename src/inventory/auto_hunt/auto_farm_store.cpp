/*
 * Keeps auto-hunt profiles and the drafts of each character in memory and shares them with other
 * clients through one JSON file. The constructor loads the lists, and the stored copies record
 * what the file held at the last load or save. Find and Remember work on the lists in memory. Save
 * carries the differences from the stored copies into the file's present content, writes it and
 * adopts the merged result.
 */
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

// Returns nullopt if there is no file. Throws for an error of the disk, and a DataError for a damaged file.
std::optional<Content> Read(const FilePath& file) {
  if (!InfoOf(file)) return {};
  Content content = FromJson<Content>(SkipMark(DecodeUtf8(ReadFile(file, LargestFile))));
  // Profiles are matched by name, so one with a blank name is dropped on reading.
  std::erase_if(content.profiles, [](const AutoFarmProfileData& profile) { return IsBlank(profile.name); });
  return content;
}

// Applies the changes made since `before` to the list of another client. The entry changed last is put at the end.
template <class T>
void PutChanges(std::vector<T>& theirs, const std::vector<T>& before, const std::vector<T>& ours,
                std::string T::* key) {
  const auto find = [key](const std::vector<T>& list, const T& wanted) {
    return std::ranges::find_if(list, [&](const T& one) { return EqualsNoCase(one.*key, wanted.*key); });
  };
  // An entry that is in `before` but gone from `ours` was deleted here. With before {A, B}, ours
  // {A, C} and theirs {A, B, D}, B goes, D stays and C is added, which gives A, D, C.
  std::erase_if(theirs,
                [&](const T& one) { return find(before, one) != before.end() && find(ours, one) == ours.end(); });
  for (const T& one : ours) {
    // Comparing the JSON covers every stored field. An unchanged entry is skipped, so that another
    // client's newer version or deletion of it stands.
    if (const auto old = find(before, one); old != before.end() && ToJson(*old) == ToJson(one)) continue;
    if (const auto place = find(theirs, one); place != theirs.end()) theirs.erase(place);
    theirs.push_back(one);
  }
}

void WarnUnreadable(const Error& error) { LogWarning("[AutoFarm] profiles unreadable: ", error.what()); }

}  // namespace

AutoFarmStore::AutoFarmStore(const FilePath& folder) : file(folder / "autofarm-profiles.json") {
  try {
    const Content content = Read(file).value_or(Content());
    // Reached only after the whole file has been read, so a damaged one leaves the lists empty.
    profiles = storedProfiles = content.profiles;
    characters = storedCharacters = content.characters;
  } catch (const Error& error) {
    WarnUnreadable(error);
  }
}

void AutoFarmStore::Save() {
  std::optional<Content> found;
  try {
    found = Read(file);
  } catch (const DataError& error) {
    // Just a damaged file is set aside. An error of the disk leaves Save at this point, before
    // anything is written.
    WarnUnreadable(error);
    MoveFile(file, FilePath(file) += ".bad", Existing::Replace);
  }
  if (!found) {  // without a file, everything here counts as changed
    // If the copies were kept, PutChanges would skip unchanged entries, which would then be
    // missing from the new file and, after the adoption below, from memory.
    storedProfiles.clear();
    storedCharacters.clear();
  }
  Content content = std::move(found).value_or(Content());
  PutChanges(content.profiles, storedProfiles, profiles, &AutoFarmProfileData::name);
  PutChanges(content.characters, storedCharacters, characters, &AutoFarmCharacterDrafts::key);
  // PutChanges puts changed characters at the end, so the cut at the front takes those changed
  // longest ago.
  if (content.characters.size() > MaximumCharacters)
    content.characters.erase(content.characters.begin(), content.characters.end() - MaximumCharacters);
  MakeFolders(file.parent_path());
  // Writing comes before the lists are replaced: if it throws, the local changes remain and the
  // next Save tries them again.
  WriteFileSafely(file, ToJson(content));
  // Pointers from Find and Remembered do not survive this.
  profiles = storedProfiles = std::move(content.profiles);
  characters = storedCharacters = std::move(content.characters);
}

AutoFarmProfileData* AutoFarmStore::Find(std::string_view name) {
  const auto found = std::ranges::find_if(
      profiles, [name](const AutoFarmProfileData& profile) { return EqualsNoCase(profile.name, name); });
  return found == profiles.end() ? nullptr : &*found;
}

void AutoFarmStore::Remember(const std::string& key, std::int32_t skillId, const AutoFarmRuleDraft& draft,
                             const AutoFarmServerRule& sent) {
  if (const auto found = std::ranges::find(characters, key, &AutoFarmCharacterDrafts::key); found != characters.end()) {
    // Moves the character to the end and keeps the order of the others: for B, the list A, B, C
    // becomes A, C, B. Both branches thus leave the character at back(), which is used below.
    std::rotate(found, found + 1, characters.end());
  } else {
    if (characters.size() >= MaximumCharacters) characters.erase(characters.begin());
    characters.push_back({key});
  }
  std::vector<AutoFarmSavedDraft>& skills = characters.back().skills;
  // The old draft goes before the limit is checked, so replacing one in a full list drops no other
  // skill.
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
