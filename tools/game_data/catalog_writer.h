#pragma once

#include <filesystem>
#include <span>
#include <string>

namespace modelling {

/// An entry of the game's catalog in one language.
struct CatalogRow {
  std::string kind, locale;
  int id = 0, level = 0;
  std::string name, description{};
  std::string parameters{};  // of a skill's description, between semicolons
  std::string icon{};        // the name of a sprite
  int sublevel = 0;          // of an enchanted skill, which has two texts more
  std::string enchantName{}, enchantDescription{};
};

/// Fills an empty folder with the source of the role "catalog": a shard for each kind and language, the shared
/// database, `descriptor.json` and the manifest.
void WriteCatalogRole(const std::filesystem::path& folder, std::span<const CatalogRow> rows);

}  // namespace modelling
