#pragma once


#include "data/tables/built_in_table.h"
#include "data/languages/localized_resource.h"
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

}  // namespace orvessa
