#pragma once

#include <string>
#include <string_view>

#include "data/languages/localization_service.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"

namespace orvessa {

// Returns the path of a built-in table in the language of the game data. The tables are Russian, and may have a second
// version like "PATH-en".
inline std::string LocalizedResource(std::string_view path) {
  std::string twin = Concat(path, "-", LocalizationService::ContentLocale());
  return HasResource(twin, "json") ? twin : std::string(path);
}

}  // namespace orvessa
