/*
 * Hit-tests pointer and wheel events against the areas of the last finished frame and stores the
 * outcome for controls to query. Take updates presses, wheel sums, typed events, focus and hover.
 * Controls then read these and Add their areas, and EndFrame makes those areas current and drops
 * what lasts one frame. EndFrame therefore has to follow the controls, or clicks and wheel steps
 * vanish unread.
 */
#include "engine/gui/gui_input.h"

#include <algorithm>

namespace engine::gui {
namespace {

using Kind = InputEvent::Kind;
constexpr int Mouse = 0;

}  // namespace

bool GuiInput::Take(const InputEvent& event, Vec2 pixels) {
  switch (event.kind) {
    case Kind::Press: return TakePress(event, pixels);
    case Kind::Move: {
      const bool held = TakeForPress(event, pixels);
      if (event.pointer != Mouse) return held;
      mouse = pixels;
      // A mouse button that went down outside keeps hover off, so a drag begun there can cross
      // controls without being taken.
      const Area* area = foreignMouseButtons == 0 ? AreaAt(pixels) : nullptr;
      hovered = area ? area->id : 0;
      return held || area;
    }
    case Kind::Release:
    case Kind::Cancel:
      // Cancel clears the whole mask, a release just its own bit: with buttons 0 and 1 down the
      // mask is 3, and releasing 1 leaves 1.
      if (event.pointer == Mouse) foreignMouseButtons &= event.kind == Kind::Cancel ? 0 : ~(1u << (event.button & 31));
      return TakeForPress(event, pixels);
    case Kind::Wheel: {
      const Area* area = AreaAt(pixels);
      if (area) wheels[area->scroller] += event.wheel;
      return area;
    }
    default:
      if (focus != 0) typed.push_back(event);
      return focus != 0;
  }
}

bool GuiInput::TakePress(const InputEvent& event, Vec2 pixels) {
  const Area* area = AreaAt(pixels);
  // A press of any button moves the focus, and one that hits no key-taking area clears it.
  focus = area && area->takesKeys ? area->id : 0;
  if (area)
    presses.push_back({event.pointer, event.button, event.button == 0 ? area->id : 0, pixels, pixels});
  else if (event.pointer == Mouse)
    foreignMouseButtons |= 1u << (event.button & 31);
  return area;
}

bool GuiInput::TakeForPress(const InputEvent& event, Vec2 pixels) {
  bool taken = false;
  for (Press& press : presses) {
    if (press.pointer != event.pointer || press.released || press.cancelled) continue;
    // A cancel ends the pointer's presses whatever their button.
    if (event.kind == Kind::Release && press.button != event.button) continue;
    taken = true;
    press.released = event.kind == Kind::Release;
    press.cancelled = event.kind == Kind::Cancel;
    if (!press.cancelled) press.position = pixels;
  }
  return taken;
}

void GuiInput::EndFrame() {
  // The swap comes first because Exists and AreaAt below search `shown`.
  shown.swap(coming);
  coming.clear();
  typed.clear();
  wheels.clear();
  std::erase_if(presses, [](const Press& press) { return press.released || press.cancelled; });
  for (Press& press : presses) {
    press.began = false;
    press.before = press.position;
    // Drops the press of a control that has vanished, even if the control comes back.
    if (!Exists(press.id)) press.id = 0;
  }
  if (!Exists(focus)) focus = 0;
  // Looks again because controls can move under a resting mouse.
  const Area* area = mouse && foreignMouseButtons == 0 ? AreaAt(*mouse) : nullptr;
  hovered = area ? area->id : 0;
}

bool GuiInput::Exists(ControlId id) const { return std::ranges::find(shown, id, &Area::id) != shown.end(); }

const GuiInput::Area* GuiInput::AreaAt(Vec2 pixels) const {
  // Searches backwards, since areas added later lie on top.
  const auto top = std::find_if(shown.rbegin(), shown.rend(), [&](const Area& area) { return area.Contains(pixels); });
  return top != shown.rend() ? &*top : nullptr;
}

bool GuiInput::Holds(int pointer) const {
  return std::ranges::find(presses, pointer, &Press::pointer) != presses.end();
}

const GuiInput::Press* GuiInput::PressOf(ControlId id) const {
  const auto found =
      std::ranges::find_if(presses, [&](const Press& press) { return press.id == id && !press.cancelled; });
  // Presses without a control carry id 0, so that id must not match.
  return id != 0 && found != presses.end() ? &*found : nullptr;
}

std::optional<Vec2> GuiInput::ClickOf(const Area& area) const {
  for (const Press& press : presses) {
    if (area.id != 0 && press.id == area.id && press.released && area.Contains(press.position))
      return area.fromPixels.Apply(press.position);
  }
  return std::nullopt;
}

Vec2 GuiInput::WheelOf(ControlId scroller) const {
  const auto found = wheels.find(scroller);
  return scroller != 0 && found != wheels.end() ? found->second : Vec2(0);
}

}  // namespace engine::gui
