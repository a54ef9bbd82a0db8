/*
 * Turns pointer events on rows into taps, and those on the portrait into rotation. A press is
 * stored when the pointer goes down, marked if it strays, and judged in Lift, which either passes
 * a tap to the panel or makes the panel forget an earlier one. A portrait drag is tracked
 * separately but also clears the panel's tap, so it cannot fall between two halves of a double
 * tap.
 */
#include "client/lobby/lobby_gestures.h"

#include <algorithm>

#include "engine/engine.h"
#include "settings/sound/game_audio_settings.h"

namespace orvessa {

using TapInput = CharacterLobbyPanel::TapInput;

void LobbyGestures::BindRow(const Ref<Element>& button, const CharacterLobbyPanel::Row& row) {
  // A list rebuilt during a press hands over its new button here. The object id is compared
  // because the revision may have changed.
  if (press && press->row.objectId == row.objectId) press->button = button;
  const auto down = [this, button, row](PointerDown& event) {
    // If the row of the previous press has left the screen, that press never ended, so it does not block this one.
    const bool held = press && press->button && press->button->HasPointer(press->pointer) && !Holds(event);
    if (event.button != 0 || held) return;
    press = Press{row, button, event.pointer, event.position, engine.frame.now};
    button->CapturePointer(event.pointer);
    button->AddClass("held");
    event.StopNow();
  };
  button->On<PointerDown>(down, Phase::TrickleDown);
  button->On<PointerMove>([this](PointerMove& event) {
    if (!Holds(event) || glm::distance(event.position, press->position) <= TapSlack) return;
    // The mark stays for the rest of the press: moving 12 units away and back is no tap.
    press->moved = true;
    panel.ClearCharacterTap();
  });
  button->On<PointerUp>([this](PointerUp& event) {
    if (!Holds(event)) return;
    event.StopNow();
    Lift(event);
  });
  button->On<PointerCancel>([this](PointerCancel& event) {
    if (!Holds(event)) return;
    Release();
    panel.ClearCharacterTap();
  });
  const auto submit = [this, row](Submit& event) {
    event.StopNow();
    Tap(row, TapInput::Keyboard);
  };
  button->On<Submit>(submit, Phase::TrickleDown);
}

void LobbyGestures::Release() {
  if (press->button) press->button->RemoveClass("held");
  press.reset();
}

void LobbyGestures::Lift(const PointerUp& event) {
  // Copied first, because Release empties press.
  const Press ended = *press;
  Release();
  if (ended.moved || engine.frame.now - ended.at > LongestTapSeconds ||
      !event.current->PanelRect().Contains(event.position))
    return panel.ClearCharacterTap();
  Tap(ended.row, event.pointer == MousePointer ? TapInput::Mouse : TapInput::Touch);
}

void LobbyGestures::Tap(const CharacterLobbyPanel::Row& row, TapInput input) {
  GameAudioSettings::Click();
  panel.TapCharacter(row, input);
}

void LobbyGestures::BindPortraitDrag(const Ref<Element>& display) {
  display->SetName("lobby-portrait-drag");
  display->On<PointerDown>([this, display](PointerDown& event) {
    // A second pointer is refused while the display still holds the first. If the display has lost
    // that one, the new pointer takes over.
    if (event.button != 0 || (dragPointer >= 0 && dragPointer != event.pointer && display->HasPointer(dragPointer)))
      return;
    panel.ClearCharacterTap();
    dragPointer = event.pointer;
    dragX = event.position.x;
    display->CapturePointer(event.pointer);
    event.Stop();
  });
  display->On<PointerMove>([this, display](PointerMove& event) {
    if (event.pointer != dragPointer || !display->HasPointer(dragPointer)) return;
    // Each event turns the figure by its own step: on a width of 200, 20 units to the right give
    // -18 degrees.
    const float moved = event.position.x - std::exchange(dragX, event.position.x);
    preview.Rotate(moved * DegreesAcrossPortrait / std::max(display->ContentRect().width, 1.0f));
    event.Stop();
  });
  const auto release = [this](PointerEvent& event) {
    // Another pointer lifted here must not end the drag.
    if (event.pointer == dragPointer) dragPointer = -1;
  };
  display->On<PointerUp>(release);
  display->On<PointerCancel>(release);
}

}  // namespace orvessa
