#pragma once

#include <string>
#include <string_view>

#include "data/languages/localization_service.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"

namespace orvessa {

// A built-in table is written in Russian, and may have a twin for another language of the game data: "PATH-en".
inline std::string LocalizedResource(std::string_view path) {
  std::string twin = Concat(path, "-", LocalizationService::ContentLocale());
  return HasResource(twin, "json") ? twin : std::string(path);
}

}  // namespace orvessa
