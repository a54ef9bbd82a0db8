#pragma once

#include <functional>

#include "ui/toolkit/toolkit_ui.h"
#include "windows/shared/amounts.h"

namespace orvessa {

struct StepOptions {
  std::string name;  // only a button with a name continues stepping across a rebuild
  std::string classes, hint;
  std::function<void(std::int64_t steps)> step;  // called with at least 1; the caller applies direction and limits
  std::function<std::int64_t()> current;         // the current value; large ones change faster
};

// Steps once for a click, and faster and faster while held. Requests no rebuild. "+" and "−" are shown as glyphs.
Ref<ui::Button> StepButton(ToolkitUI::Parent parent, std::string_view text, StepOptions options);
// Returns the number of steps per second.
double StepHoldRate(double heldSeconds, std::int64_t current);
// If the sum exceeds 64 bits, returns 1 for a decrease and the largest number for an increase.
std::int64_t AddSteps(std::int64_t value, std::int64_t delta);

// A field called `name` between the buttons "name-less" and "name-more". `changed` is called for every edit and step,
// whether valid or not. While the text is no valid amount, steps begin at `anew`, or else at the last valid amount.
Ref<Element> Stepper(ToolkitUI::Parent parent, std::string_view name, std::string typed, AmountRange range,
                     ToolkitUI::TextChange changed, std::optional<std::int64_t> anew = 1);

// Content of a card that asks how many pieces of a stackable article to add to those in the cart.
struct QuantityCard {
  std::int64_t stock = 0, inCart = 0;
  bool editable = true;
  std::function<std::string(std::int64_t amount)> cost;  // returns the cost as a number
  std::function<void(std::int64_t total)> add;           // called after the card has closed
};
// Adds the amount to the footer of the article's tooltip.
void BuildCardAmount(ToolkitUI& toolkit, ToolkitUI::Parent footer, QuantityCard card);

}  // namespace orvessa
