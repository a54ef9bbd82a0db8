/*
 * Keeps a meter's bar and text in step with the last figures shown, and leaves the elements alone
 * while these stay the same.
 */
#include "ui/toolkit/live_meter.h"

#include <algorithm>

#include "runtime/text_numbers.h"
#include "ui/toolkit/character_stat_view.h"

namespace orvessa {

LiveMeter::LiveMeter(ToolkitUI::Parent parent, std::string_view classes)
    : bar(ToolkitUI::Meter(parent, "", 0, 0, classes)) {
  // Show returns early while both figures are still missing, so their first text is written here.
  bar->Find<Label>("#value")->SetText(Figures());
}

void LiveMeter::Show(Figure newCurrent, Figure newMaximum, std::string_view caption) {
  if (current == newCurrent && maximum == newMaximum) return;
  current = newCurrent;
  maximum = newMaximum;
  // 30 of 120 fills 25 percent; a missing figure or a maximum of 0 leaves the bar empty.
  const float share = current && maximum > 0 ? std::clamp(float(*current) / float(*maximum), 0.f, 1.f) : 0;
  bar->Find("#fill")->Set(style::Width, Percent(share * 100));
  bar->Find<Label>("#value")->SetText(caption.empty() ? Figures() : Concat(caption, "   ", Figures()));
}

std::string LiveMeter::Figures() const {
  return Concat(CharacterStatView::Decimal(current), " / ", CharacterStatView::Decimal(maximum));
}

}  // namespace orvessa
