#include "engine/ui/controls/button.h"

namespace engine::ui {

Button::Button(std::string_view text) : TextElement(text) { MakeClickable(*this); }

void MakeClickable(Element& element) {
  element.SetFocusable(true);
  // A handler makes it the click area, also where only an ancestor listens.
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
