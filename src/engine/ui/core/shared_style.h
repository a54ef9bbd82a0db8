#pragma once

#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/ui/core/properties.h"
#include "engine/ui/style_sheet.h"

namespace engine::ui {

using SheetList = std::vector<std::shared_ptr<const StyleSheet>>;

// What the sheets say for all elements that are alike, as far as selectors can tell, and whose ancestors are too.
// These form a tree of their own, in which rules are matched once for any number of elements.
struct SharedStyle {
  // The one for a child with these traits that carries these sheets; none if it was not made yet.
  const std::shared_ptr<SharedStyle>* FindBelow(const Traits& childTraits, const SheetList& childSheets) const;
  const std::shared_ptr<SharedStyle>& MakeBelow(const Traits& childTraits, const SheetList& childSheets);

  const SharedStyle* parent = nullptr;  // none for the one above a panel's root, which stands for no element
  Traits traits;
  SheetList sheets;

  Style values;
  PropertySet declared = 0;
  std::vector<CustomProperty> customs;
  std::span<const TransitionRule> transitions;
  std::unordered_multimap<Word, std::shared_ptr<SharedStyle>> below;

  // What became of the last element that had this style when its parent got another one, and what differed for it.
  // A class on the root sends thousands of rows the same way.
  struct Sequel {
    std::uint64_t pass = 0;  // it holds for this pass of the styler only
    const SharedStyle* above = nullptr;
    const std::shared_ptr<SharedStyle>* style = nullptr;
    PropertySet differences = 0;
  };
  Sequel sequel;
};

}  // namespace engine::ui
