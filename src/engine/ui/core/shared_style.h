#pragma once

#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/ui/core/properties.h"
#include "engine/ui/style_sheet.h"

namespace engine::ui {

using SheetList = std::vector<std::shared_ptr<const StyleSheet>>;

// The styles from the sheets for all elements that are the same to selectors, and whose ancestors are, too. Shared
// styles form a tree of their own, in which rules are matched once for any number of elements.
struct SharedStyle {
  // The shared style of a child with these traits and sheets; null if it has not been made yet.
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

  // The new style of the last element that had this style when its parent's style changed, and the differences.
  // Remembered because a class on the root changes thousands of rows in the same way.
  struct Sequel {
    std::uint64_t pass = 0;  // valid only for this pass of the styler
    const SharedStyle* above = nullptr;
    const std::shared_ptr<SharedStyle>* style = nullptr;
    PropertySet differences = 0;
  };
  Sequel sequel;
};

}  // namespace engine::ui
