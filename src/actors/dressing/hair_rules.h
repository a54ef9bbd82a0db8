#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "models/catalogs/armor_binding.h"

namespace orvessa {

inline const std::string FrontHair = "ha", BackHair = "hb";

// Returns the number, from 0 to 10, in the last "_m" plus three digits of a head gear's mesh name; otherwise -1.
int HairSet(std::string_view mesh);
// The halves of the hair that a binding covers.
std::vector<std::string> HideHair(const ArmorBinding& binding);

}  // namespace orvessa
