#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "measure/base.h"

namespace orvessa {

// Returns whether the kind is "item", "skill", "npc" or "character".
bool IsCatalogKind(std::string_view kind);
// Returns whether the locale is "ru" or "en".
bool IsCatalogLocale(std::string_view locale);

// Identifies one entity of the game in one language. It holds no references and allocates nothing.
struct MobileDisplayKey {
  // Throws ArgumentError for an unknown kind or locale, and RangeError for a negative number (except a character's id).
  MobileDisplayKey(std::string_view kind, std::string_view locale, std::int64_t id, std::int64_t level = 0,
                   std::int64_t sublevel = 0);

  std::string_view kind, locale;
  std::int64_t id, level, sublevel;

  bool operator==(const MobileDisplayKey&) const = default;
  struct Hash {
    std::size_t operator()(const MobileDisplayKey& key) const noexcept;
  };
};

enum class MobileDisplayStatus { Loading, Ready, Missing, Failed, Retired };

struct CatalogReference {
  std::string field, reference, role;
};

struct CatalogParameters {
  std::string fieldsUtf8;  // to be read with CatalogStringFields
  std::optional<std::string> warningsJson{};
};

// A row of the catalog.
struct CatalogEntity {
  std::string kind, locale, category, sourceTable;
  std::optional<std::string> name, description;  // empty without a localized row
  std::int64_t id = 0, level = 0, sublevel = 0, sourceLine = 0;
  bool localizationComplete = false;
  std::vector<CatalogReference> resources;
  std::optional<CatalogParameters> parameters;
};

// Data from the localized row of an entity.
struct CatalogLocalization {
  std::string table{};
  std::int64_t line = 0;
  std::string descriptionParameters{}, additionalName{};
  std::string enchantName{}, enchantNameParameters{}, enchantDescription{}, enchantDescriptionParameters{};
};

// The data of an entity that lists show. Missing data are empty.
struct CatalogLabel {
  std::string name, additionalName, iconReference;
};

// The same data with the descriptions.
struct CatalogDisplayRecord : CatalogLabel {
  CatalogDisplayRecord(const MobileDisplayKey& key, const CatalogEntity& entity, CatalogLocalization localized);

  static std::string PrimaryIcon(const CatalogEntity& entity);
  static std::string NormalizeIconReference(std::string_view reference);

  MobileDisplayKey key;
  // Templates with $s1, $s2 and so on, each followed by its values, which are separated by semicolons.
  std::string description, descriptionParameters;
  std::string enchantName, enchantNameParameters, enchantDescription, enchantDescriptionParameters;
  bool localizationComplete;
  std::string definitionTable, localizedTable;
  std::int64_t definitionLine, localizedLine;
};

// Returns the text without the square brackets around it, which come from the catalog's sources.
std::string_view TrimBrackets(std::string_view text);

}  // namespace orvessa
