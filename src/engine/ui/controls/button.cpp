#include "engine/ui/controls/button.h"

namespace engine::ui {

Button::Button(std::string_view text) : TextElement(text) { MakeClickable(*this); }

void MakeClickable(Element& element) {
  element.SetFocusable(true);
  // An empty handler makes the element a click area, even if only an ancestor handles the click.
  element.On<Click>([] {});
  element.On<Submit>([&element](Submit& event) {
    if (event.target.Get() != &element) return;
    event.Stop();
    Click click;
    click.position = element.PanelRect().Center();
    element.Send(click);
  });
}

}  // namespace engine::ui
