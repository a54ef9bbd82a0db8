#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/ui/controls/text_field.h"
#include "ui/base.h"

namespace orvessa {

// Lets Enter, or the Done key of the keyboard on the screen, submit a single-line field: once for each time that it
// had the focus. The field then loses the focus, whether or not `allowed` lets `submit` run.
class ToolkitKeyboardSubmit {
 public:
  static void Bind(const Ref<TextField>& field, std::function<void()> submit, std::function<bool()> allowed = {});
  // Removes the focus; the keyboard closes at the end of the frame. The field may be null.
  static void Close(const Ref<TextField>& field);
  static std::string SingleLine(std::string_view text);
  static bool TappedElsewhere();
};

}  // namespace orvessa
