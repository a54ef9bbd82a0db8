/*
 * Turns optional figures into texts and meter settings for the current culture.
 */
#include "ui/toolkit/character_stat_view.h"

#include "runtime/culture.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

std::string CharacterStatView::Number(std::optional<std::int64_t> value) {
  return value ? Culture::Current().Number(*value, "N0") : "—";
}

std::string CharacterStatView::Decimal(std::optional<double> value) {
  return value ? Culture::Current().Number(*value, "0.##") : "—";
}

void CharacterStatView::Resource(const Ref<Element>& meter, std::string_view name, std::optional<double> value,
                                 std::optional<double> maximum) {
  // The meter needs numbers, so an unknown figure counts as 0 there, while the label keeps the
  // dash: 50 of an unknown maximum reads "50 / —".
  ToolkitUI::SetMeter(meter, name, value.value_or(0), maximum.value_or(0));
  meter->Find<Label>("#value")->SetText(Concat(name, "   ", Decimal(value), " / ", Decimal(maximum)));
}

}  // namespace orvessa
