/*
 * Tells a hold from a tap or a scroll with one timer for the element: a press starts it, moving
 * too far or letting go pauses it, and running out calls back.
 */
#include "ui/toolkit/hold.h"

#include <memory>

#include "engine/ui/panel.h"

namespace orvessa {
namespace {

constexpr float Slack = 10;

}  // namespace

void ListenForHold(const Ref<Element>& element, double seconds, std::function<void()> held) {
  struct Press {
    Vec2 origin{0, 0};
    Timer timer;
  };
  const auto press = std::make_shared<Press>();
  press->timer = element->After(seconds, std::move(held));
  // The timer is made before the first press, so it has to wait; each press restarts it with the
  // full time.
  press->timer.Pause();
  element->On<PointerDown>(
      [press, seconds](PointerDown& event) {
        press->origin = event.position;
        press->timer.Restart(seconds);
      },
      Phase::TrickleDown);
  element->On<PointerMove>([press](PointerMove& event) {
    if (glm::distance(event.position, press->origin) > Slack) press->timer.Pause();
  });
  element->On<PointerUp>([press] { press->timer.Pause(); }, Phase::TrickleDown);
  element->On<PointerCancel>([press] { press->timer.Pause(); });
}

void EndPresses(const Ref<Element>& element) {
  const Ref<Panel> panel = element->GetPanel();
  // Without a panel the loop does not start.
  for (int pointer = 0; panel && pointer < PointerCount; ++pointer)
    if (element->Contains(panel->PointerHolder(pointer))) panel->ReleasePointer(pointer);
}

}  // namespace orvessa
