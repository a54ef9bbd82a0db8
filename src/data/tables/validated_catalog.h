#pragma once

#include <map>
#include <memory>

#include "data/languages/localized_resource.h"
#include "data/tables/built_in_table.h"
#include "runtime/log.h"

namespace orvessa {

inline void CatalogRule(bool holds, const char* message) {
  if (!holds) throw ArgumentError(message);
}

// Loads a built-in table whose constructor validates it. Returns nothing when it is missing or, after a warning,
// invalid.
template <class Catalog, class Data>
std::optional<Catalog> LoadCatalog(std::string_view path, std::string_view warning) {
  try {
    if (std::optional<Data> data = ReadTable<Data>(LocalizedResource(path))) return Catalog(std::move(*data));
  } catch (const Error& error) {
    LogWarning(warning, error.Message());
  }
  return std::nullopt;
}

template <class Catalog>
auto NoCatalogsYet() {
  return std::make_unique<std::map<std::string_view, LazyTable<std::optional<Catalog>>>>();
}

// Returns the built-in catalog in the language of the game data, or null when it is missing or invalid. It is read on
// first use, and its rows stay valid when the language changes.
template <class Catalog>
const Catalog* CurrentCatalog() {
  auto& byLocale = *SharedTable<NoCatalogsYet<Catalog>>();
  const auto& catalog = byLocale.try_emplace(LocalizationService::ContentLocale(), &Catalog::Load).first->second.Get();
  return catalog ? &*catalog : nullptr;
}

}  // namespace orvessa
