// The built-in tables that hold an id of the sample game.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "game_data/wording.h"
#include "modelling/json.h"
#include "modelling/output.h"

namespace modelling {

/// The folder of the built-in resources.
struct Tables {
  void Save(const std::string& path, const Json::Members& members) const {
    SaveFile(folder / (path + ".json"), Json::Object(members).Text());
  }
  std::filesystem::path folder;
};

/// A table of rows as one flat list.
struct Numbers : std::vector<int> {
  void Add(std::initializer_list<int> row) { insert(end(), row); }
  operator Json() const { return Json::List(static_cast<const std::vector<int>&>(*this)); }
};

/// Pads a number with leading zeros, as in the names of shards.
inline std::string Padded(int number, size_t digits) {
  const std::string text = std::to_string(number);
  return std::string(digits - std::min(digits, text.size()), '0') + text;
}

void WriteItemTables(const Tables& tables);
/// Quests, destinations and raids.
void WriteJourneyTables(const Tables& tables);
/// Labels, tooltips, system messages and the names of classes.
void WriteTextTables(const Tables& tables);
/// Missions, collections, subjugation, the coin shop and random craft.
void WriteSidebarTables(const Tables& tables, const Language& language);

}  // namespace modelling
