#pragma once

#include <string>
#include <string_view>

#include "engine/ui/element.h"

namespace engine::ui {

// Sets what an element and everything below it refers to, such as the number of a question, or a price. A rebuilt
// element takes over focus and presses only if its subject is the same, too.
void SetSubject(const Ref<Element>& element, std::string_view subject);
// The subjects of an element and of all its ancestors.
std::string SubjectOf(const Element& element);

}  // namespace engine::ui
