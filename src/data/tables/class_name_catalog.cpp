#include "data/tables/class_name_catalog.h"

#include <unordered_map>

#include "data/languages/localization_service.h"
#include "data/tables/built_in_table.h"
#include "protocol/localization.h"
#include "state/lobby/character_lobby.h"

namespace orvessa {
namespace {

struct Entry {
  int id = 0;
  std::string ru, en;
};
struct Data {
  std::vector<Entry> classes;
};

void Fields(auto& json, Data& data) { json("classes", data.classes); }
void Fields(auto& json, Entry& entry) {
  json("id", entry.id);
  json("ru", entry.ru);
  json("en", entry.en);
}

using Names = std::unordered_map<int, Entry>;

Names ReadNames() {
  Names names;
  try {
    for (const Entry& entry : ReadTable<Data>("Mobile/Classes/catalog").value_or(Data{}).classes)
      if (!entry.ru.empty()) names[entry.id] = entry;
  } catch (const FormatError&) {
    // No names are needed: the lobby has built-in ones.
  }
  return names;
}

std::optional<Names> cached;

}  // namespace

void ClassNameCatalog::Register() { CharacterLobby::SetClassNameResolver(Name); }

void ClassNameCatalog::Reset() {
  CharacterLobby::SetClassNameResolver({});
  cached.reset();
}

std::string ClassNameCatalog::Name(int id) {
  if (!cached) cached = ReadNames();
  const auto found = cached->find(id);
  if (found == cached->end()) return {};
  const Entry& entry = found->second;
  if (LocalizationService::ContentLocale() == "ru") return entry.ru;
  // A language pack may contain a third language, so its translation takes precedence over the table's English name.
  const std::string translated = L::T(entry.ru);
  return translated != entry.ru || entry.en.empty() ? translated : entry.en;
}

}  // namespace orvessa
