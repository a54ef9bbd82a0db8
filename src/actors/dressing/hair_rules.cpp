/*
 * Works out which halves of the hair a head gear covers, from the number in its mesh name or,
 * without one, from the binding's hide list.
 */
#include "actors/dressing/hair_rules.h"

#include <algorithm>

namespace orvessa {

int HairSet(std::string_view mesh) {
  constexpr std::size_t TokenLength = 5;
  constexpr int LastSet = 10;
  // Goes from the end, so the last token decides even if its number is too large: "a_m002_m015"
  // gives -1, not 2.
  for (std::size_t end = mesh.size(); end >= TokenLength; --end) {
    const std::string_view token = mesh.substr(end - TokenLength, TokenLength), digits = token.substr(2);
    if (end < mesh.size() && mesh[end] != '_' && mesh[end] != '.') continue;
    if (!(token.starts_with("_m") || token.starts_with("_M")) || digits.find_first_not_of("0123456789") != digits.npos)
      continue;
    const int set = std::stoi(std::string(digits));
    return set <= LastSet ? set : -1;
  }
  return -1;
}

std::vector<std::string> HideHair(const ArmorBinding& binding) {
  const auto accessory = std::ranges::find(binding.parts, "a", &ArmorBindingPart::part);
  switch (accessory == binding.parts.end() ? -1 : HairSet(accessory->mesh)) {
    case 1:
    case 2:
    case 3:
    case 7: return {FrontHair};
    case 0:
    case 6:
    case 9: return {};
    // Without a usable number, "h" in the hide list covers both halves, as 4, 5, 8 and 10 do.
    case -1:
      if (std::ranges::find(binding.hide, "h") == binding.hide.end()) return {};
      [[fallthrough]];
    default: return {FrontHair, BackHair};
  }
}

}  // namespace orvessa
