#pragma once

#include <string>
#include <string_view>

#include "engine/ui/element.h"

namespace engine::ui {

// What an element and all below it is about beyond their names, such as the number of a question, or a price. Focus and
// presses pass to a rebuilt element only if that is the same, too.
void SetSubject(const Ref<Element>& element, std::string_view subject);
// Its own, and those of all above it.
std::string SubjectOf(const Element& element);

}  // namespace engine::ui
