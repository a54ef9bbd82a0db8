#pragma once

#include <string_view>

namespace orvessa {

struct ArmorBinding;

// The armor that ships with the program, for items to which the release gives none. Item 0 of the leg slot is what
// somebody wears who has nothing there. Main thread.
namespace StarterArmor {

// Null when there is none.
const ArmorBinding* Find(std::string_view profile, int slot, int item);
bool Contains(std::string_view job);

}  // namespace StarterArmor
}  // namespace orvessa
