#pragma once

#include <map>
#include <string>
#include <string_view>

namespace orvessa {

// Strict reader for the catalog's parameters: one JSON object whose members are all texts.
struct CatalogStringFields {
  using Map = std::map<std::string, std::string, std::less<>>;

  // Throws DataError for anything else.
  static Map Read(std::string_view json);
};

}  // namespace orvessa
