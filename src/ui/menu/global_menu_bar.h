#pragma once

#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// The HUD's one toolbar: a button, and under it a panel in which the features' buttons stand in four categories.
// What is open or folded outlives its elements, but not the character.
class GlobalMenuBar {
 public:
  // An entry as the menu shows it.
  static void AddButton(const Ref<Element>& toolbar, std::string name, std::string glyph, std::string_view caption,
                        std::function<void()> action);

  void Follow(int character);
  // Gives the empty bar. The features add their buttons to it, and Distribute then sorts them by their names.
  Ref<Element> Begin(const Ref<Element>& layer);
  void Distribute();

  void SetOpen(bool wanted);
  bool Owns(const Ref<Element>& element) const { return bar && element && bar->Contains(element); }

 private:
  void BuildToggle();
  // Gives its grid.
  Ref<Element> AddCategory(const Ref<Element>& list, const std::string& key, std::string_view title);
  void AddItem(const Ref<Element>& grid, const Ref<Element>& item);

  Ref<Element> bar, dropdown;
  bool open = false;
  std::set<std::string> collapsed;
  int owner = 0;
};

}  // namespace orvessa
