#pragma once

#include <string>
#include <vector>

#include "engine/ui/controls/button.h"
#include "engine/ui/controls/scroll_view.h"
#include "engine/ui/controls/value_element.h"

namespace engine::ui {

// Headers only: what a tab shows is built by its owner. The value is the open one, which is :checked: at first 0, and
// -1 for none. Too many headers scroll by dragging.
class TabBar : public ValueElement<int> {
 public:
  explicit TabBar(std::vector<std::string> titles);

  // None for an index that it does not have.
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
