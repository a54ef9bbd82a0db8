#pragma once

#include <string>
#include <vector>

#include "ui/base.h"

namespace orvessa {

// Describes each text or control below `root` that is cut off, broken within a word, or outside its box. Scrolled
// content may continue out of sight, and a name may end in "…", but not a button, a tab, a title or an amount.
std::vector<std::string> CutParts(const Ref<Element>& root);

}  // namespace orvessa
