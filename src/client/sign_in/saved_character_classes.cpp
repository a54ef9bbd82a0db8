/*
 * Keeps character classes in a single text preference and puts them back into account snapshots.
 * Each change reads all rows, edits the list and writes it back through Save, which also enforces
 * the limit; Apply only reads. Rows are found by their leading fields, so the order of the fields
 * matters.
 */
#include "client/sign_in/saved_character_classes.h"

#include <unordered_map>

#include "runtime/preferences.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

// Returns the beginning of a row: the fields, each followed by the separator.
template <class... F>
std::string Prefix(const F&... fields) {
  // Prefix("a", 3) gives "a|3|". The closing separator keeps world 3 from matching the rows of
  // world 30.
  return (Concat(fields, SavedCharacterClasses::FieldSeparator) + ...);
}

bool RemoveRows(std::vector<std::string>& rows, const std::string& prefix) {
  return std::erase_if(rows, [&](const std::string& row) { return row.starts_with(prefix); }) > 0;
}

}  // namespace

std::vector<std::string> SavedCharacterClasses::Rows() {
  const std::string text = Prefs().GetText(Preference);
  std::vector<std::string> rows;
  for (const std::string_view row : Split(text, RowSeparator)) {
    if (!row.empty()) rows.emplace_back(row);
  }
  return rows;
}

void SavedCharacterClasses::Save(std::vector<std::string> rows) {
  // With 1125 rows the first 5 go. Remember appends its rows at the end, so these are the ones
  // written longest ago.
  if (rows.size() > MaximumRows) rows.erase(rows.begin(), rows.end() - MaximumRows);
  Prefs().Set(Preference, Join(rows, Concat(RowSeparator)));
  Prefs().Save();
}

void SavedCharacterClasses::Remember(std::string_view account, int world, std::span<const SavedCharacter> fresh) {
  if (account.empty()) return;
  std::vector<std::string> rows = Rows();
  RemoveRows(rows, Prefix(account, world));
  for (const SavedCharacter& character : fresh) {
    if (character.classId >= 0) rows.push_back(Concat(Prefix(account, world, character.objectId), character.classId));
  }
  Save(std::move(rows));
}

void SavedCharacterClasses::Forget(std::string_view account) {
  std::vector<std::string> rows = Rows();
  if (!account.empty() && RemoveRows(rows, Prefix(account))) Save(std::move(rows));
}

void SavedCharacterClasses::Clear() {
  Prefs().Remove(Preference);
  Prefs().Save();
}

void SavedCharacterClasses::Apply(SavedAccountSnapshot& snapshot) {
  std::unordered_map<std::string, int> classes;
  for (const std::string& row : Rows()) {
    // Splits "a|3|77|5" into the key "a|3|77|" and the class 5. The key keeps its last separator,
    // as Prefix builds it below. A row whose class isn't a number is skipped.
    const std::size_t lastField = row.rfind(FieldSeparator) + 1;
    if (const std::optional<int> classId = ParseInteger<int>(std::string_view(row).substr(lastField)))
      classes[row.substr(0, lastField)] = *classId;
  }
  for (SavedAccount& account : snapshot.accounts) {
    for (SavedCharacter& character : account.characters) {
      const auto known = classes.find(Prefix(account.id, character.world, character.objectId));
      character.classId = known == classes.end() ? SavedCharacter::UnknownClass : known->second;
    }
  }
}

}  // namespace orvessa
