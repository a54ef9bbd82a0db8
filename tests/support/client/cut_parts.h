#pragma once

#include <string>
#include <vector>

#include "ui/base.h"

namespace orvessa {

// What a player would find cut, torn, or outside its box below this element: one line each. What scrolls may go on out
// of sight, and a name may end in "…". A button, a tab, a title and an amount may not.
std::vector<std::string> CutParts(const Ref<Element>& root);

}  // namespace orvessa
