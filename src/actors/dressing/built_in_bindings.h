#pragma once

#include <map>
#include <string>
#include <tuple>

#include "models/catalogs/armor_binding.h"
#include "models/catalogs/weapon_visual_binding.h"

// The bindings that come with the program, for content that has none. Each table is read at the first look; DataError
// when it breaks a rule, and then the next look tries again. Main thread.
namespace orvessa {

// By item.
const std::map<int, ExternalWeaponBinding>& BuiltInWeapons();

// By profile, slot and item.
using ArmorBindings = std::map<std::tuple<std::string, int, int>, ArmorBinding>;
// Null when the program has no such table.
const ArmorBindings* BuiltInArmor();

}  // namespace orvessa
