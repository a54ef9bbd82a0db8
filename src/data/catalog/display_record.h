#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "measure/base.h"

namespace orvessa {

// "item", "skill", "npc" or "character".
bool IsCatalogKind(std::string_view kind);
// "ru" or "en".
bool IsCatalogLocale(std::string_view locale);

// Names one thing of the game in one language. It borrows nothing and allocates nothing.
struct MobileDisplayKey {
  // ArgumentError for an unknown kind or locale, RangeError for a negative number (but a character's id).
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
  std::string fieldsUtf8;  // for CatalogStringFields
  std::optional<std::string> warningsJson{};
};

// A row as the catalog holds it.
struct CatalogEntity {
  std::string kind, locale, category, sourceTable;
  std::optional<std::string> name, description;  // none without a localized row
  std::int64_t id = 0, level = 0, sublevel = 0, sourceLine = 0;
  bool localizationComplete = false;
  std::vector<CatalogReference> resources;
  std::optional<CatalogParameters> parameters;
};

// What the localized row of an entity adds to it.
struct CatalogLocalization {
  std::string table{};
  std::int64_t line = 0;
  std::string descriptionParameters{}, additionalName{};
  std::string enchantName{}, enchantNameParameters{}, enchantDescription{}, enchantDescriptionParameters{};
};

// What a list shows of a thing. What the catalog lacks is empty.
struct CatalogLabel {
  std::string name, additionalName, iconReference;
};

// The same, with how it is described.
struct CatalogDisplayRecord : CatalogLabel {
  CatalogDisplayRecord(const MobileDisplayKey& key, const CatalogEntity& entity, CatalogLocalization localized);

  static std::string PrimaryIcon(const CatalogEntity& entity);
  static std::string NormalizeIconReference(std::string_view reference);

  MobileDisplayKey key;
  // Templates with $s1, $s2 and so on, each with its values between semicolons.
  std::string description, descriptionParameters;
  std::string enchantName, enchantNameParameters, enchantDescription, enchantDescriptionParameters;
  bool localizationComplete;
  std::string definitionTable, localizedTable;
  std::int64_t definitionLine, localizedLine;
};

// Without the square brackets at its ends, in which the catalog's sources wrap their texts.
std::string_view TrimBrackets(std::string_view text);

}  // namespace orvessa
