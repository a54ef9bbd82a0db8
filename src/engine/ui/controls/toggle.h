#pragma once

#include <string_view>

#include "engine/ui/controls/value_element.h"

namespace engine::ui {

// A switch that is flipped by clicking, and :checked while it is on. Inside: .toggle-box, which draws a tick in its
// --check-tick-color, and, with a label, .toggle-label.
class Toggle : public ValueElement<bool> {
 public:
  explicit Toggle(std::string_view label = {});

  std::string_view TypeName() const override { return "toggle"; }

 protected:
  void ShowValue(const bool& before) override;

 private:
  Ref<Element> box;
};

}  // namespace engine::ui
