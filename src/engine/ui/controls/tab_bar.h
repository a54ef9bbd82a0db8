#pragma once

#include <string>
#include <vector>

#include "engine/ui/controls/button.h"
#include "engine/ui/controls/scroll_view.h"
#include "engine/ui/controls/value_element.h"

namespace engine::ui {

// A row of tab headers; the owner builds the contents. The value is the index of the open tab, whose header is
// :checked: at first 0, and -1 for none. Headers that do not fit scroll by dragging.
class TabBar : public ValueElement<int> {
 public:
  explicit TabBar(std::vector<std::string> titles);

  // Empty for an index out of range.
  Ref<Button> Header(int index) const;
  Ref<ScrollView> Scroller() const { return scroller; }

  std::string_view TypeName() const override { return "tab-bar"; }

 protected:
  int Accepted(int wanted) const override;
  void ShowValue(const int& before) override;

 private:
  Ref<ScrollView> scroller;
  std::vector<Ref<Button>> headers;
};

}  // namespace engine::ui
