// Names and texts of the sample game that the catalog, the atlas and the built-in tables share.
#pragma once

#include <string>

#include "sample_game/items.h"
#include "sample_game/skills.h"

namespace modelling {

namespace sample = orvessa::sample;

struct Language {
  const char* locale;
  const char* suffix;  // of a built-in table
  std::string_view sample::Text::* text;

  std::string Of(const sample::Text& both) const { return std::string(both.*text); }
};
inline constexpr Language Languages[] = {{"ru", "", &sample::Text::ru}, {"en", "-en", &sample::Text::en}};

inline std::string IconName(const sample::Item& item) { return "icon.item_" + std::to_string(item.id); }
/// Skills that look alike share one.
inline std::string IconName(const sample::Skill& skill) {
  return "icon." + std::string(skill.sign) + "_" + std::to_string(int(skill.kind));
}

/// The parameters for the description of a level.
inline std::string ParametersOf(const sample::Skill& skill, int level) {
  return std::to_string(skill.Power(level)) + ";" + std::to_string(skill.seconds);
}

}  // namespace modelling
