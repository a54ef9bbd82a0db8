#pragma once

#include <string_view>

namespace orvessa {

struct ArmorBinding;

// Armor that ships with the program, for items without a binding in the release. Item 0 of the leg slot is worn when
// that slot is empty. Main thread.
namespace StarterArmor {

// Returns null when there is no binding.
const ArmorBinding* Find(std::string_view profile, int slot, int item);
bool Contains(std::string_view job);

}  // namespace StarterArmor
}  // namespace orvessa
