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

// A built-in table whose constructor checks it. None when it is missing; none and one warning when it is broken.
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

// The one that comes with the program, in the language of the game's data; null when it is missing or broken. It is
// read at the first look, and its rows stay where they are when the language changes.
template <class Catalog>
const Catalog* CurrentCatalog() {
  auto& byLocale = *SharedTable<NoCatalogsYet<Catalog>>();
  const auto& catalog = byLocale.try_emplace(LocalizationService::ContentLocale(), &Catalog::Load).first->second.Get();
  return catalog ? &*catalog : nullptr;
}

}  // namespace orvessa
