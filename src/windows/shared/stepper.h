#pragma once

#include <functional>

#include "ui/toolkit/toolkit_ui.h"
#include "windows/shared/amounts.h"

namespace orvessa {

struct StepOptions {
  std::string name;  // a held button goes on stepping across a rebuild only if it has one
  std::string classes, hint;
  std::function<void(std::int64_t steps)> step;  // at least 1; direction and bounds are the caller's
  std::function<std::int64_t()> current;         // large values move faster
};

// Steps once for a click, and ever faster while it is held. It asks for no rebuild. "+" and "−" become glyphs.
Ref<ui::Button> StepButton(ToolkitUI::Parent parent, std::string_view text, StepOptions options);
// Steps a second.
double StepHoldRate(double heldSeconds, std::int64_t current);
// Beyond 64 bits it is 1 downwards, and the largest number upwards.
std::int64_t AddSteps(std::int64_t value, std::int64_t delta);

// A field called `name` between the buttons "name-less" and "name-more". `changed` hears every edit and step, valid or
// not; steps go on from the last valid amount, or begin anew at the lowest.
Ref<Element> Stepper(ToolkitUI::Parent parent, std::string_view name, std::string typed, AmountRange range,
                     ToolkitUI::TextChange changed, bool beginsAnew = false);

// How many of a stackable article go into the cart, on top of those that are there.
struct QuantityCard {
  std::int64_t stock = 0, inCart = 0;
  bool editable = true;
  std::function<std::string(std::int64_t amount)> cost;  // as a number
  std::function<void(std::int64_t total)> add;           // the card has closed by then
};
// Into the footer of the article's tooltip.
void BuildCardAmount(ToolkitUI& toolkit, ToolkitUI::Parent footer, QuantityCard card);

}  // namespace orvessa
