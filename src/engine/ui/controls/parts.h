#pragma once

#include <string_view>
#include <utility>

#include "engine/ui/element.h"

namespace engine::ui {

// Adds an inner element of a control. It takes no pointer, so presses belong to the control itself, whose name lets
// them survive a rebuild.
template <class T = Element, class... Args>
Ref<T> AddPart(Element& parent, std::string_view classes, Args&&... args) {
  Ref<T> part = parent.AddInner<T>(std::forward<Args>(args)...);
  part->AddClass(classes);
  part->SetPickable(false);
  return part;
}

}  // namespace engine::ui
