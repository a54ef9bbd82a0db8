#pragma once

#include <map>
#include <string>
#include <tuple>

#include "models/catalogs/armor_binding.h"
#include "models/catalogs/weapon_visual_binding.h"

// Bindings that are part of the program, for content without its own. Each table is read on first use; DataError when
// it is invalid, and the next use tries again. Main thread.
namespace orvessa {

// Weapon bindings by item.
const std::map<int, ExternalWeaponBinding>& BuiltInWeapons();

// By profile, slot and item.
using ArmorBindings = std::map<std::tuple<std::string, int, int>, ArmorBinding>;
// Null when the program has no such table.
const ArmorBindings* BuiltInArmor();

}  // namespace orvessa
