/*
 * Builds a button per title in a sideways scroll view and keeps the chosen index as the value, so
 * that a click goes through SetValue, and ShowValue moves the check mark.
 */
#include "engine/ui/controls/tab_bar.h"

namespace engine::ui {

TabBar::TabBar(std::vector<std::string> titles) : ValueElement(-1) {
  scroller = AddInner<ScrollView>(false, true);
  scroller->SetBars(ScrollView::Bar::Hidden, ScrollView::Bar::Hidden);
  scroller->Set(style::FlexGrow, 1);
  for (const std::string& title : titles) {
    const Ref<Button> header = scroller->Add<Button>(title);
    header->Set(style::FlexShrink, 0);
    header->On<Click>([this, index = int(headers.size())] { SetValue(index); });
    headers.push_back(header);
  }
  // Comes after the headers exist, because Accepted looks them up; without titles it turns the 0
  // into -1.
  SetSilently(0);
}

Ref<Button> TabBar::Header(int at) const {
  return at >= 0 && at < int(headers.size()) ? headers[std::size_t(at)] : Ref<Button>();
}

int TabBar::Accepted(int wanted) const { return Header(wanted) ? wanted : -1; }

void TabBar::ShowValue(const int& before) {
  if (const Ref<Button> closed = Header(before)) closed->SetChecked(false);
  if (const Ref<Button> open = Header(Value())) {
    open->SetChecked(true);
    scroller->Reveal(open);
  }
}

}  // namespace engine::ui
