#pragma once

#include <optional>

#include "client/lobby/character_lobby_panel.h"
#include "ui/base.h"

namespace orvessa {

// Handles taps on the rows of the lobby and drags over its portrait. The state of a gesture is kept here and not in the
// elements, so it continues when the screen is rebuilt under the finger.
class LobbyGestures {
 public:
  static constexpr double LongestTapSeconds = 0.6;
  static constexpr float TapSlack = 10;
  static constexpr float DegreesAcrossPortrait = -180;

  LobbyGestures(Engine& engine, CharacterLobbyPanel& panel, CharacterPreview& preview)
      : engine(engine), panel(panel), preview(preview) {}

  void BindRow(const Ref<Element>& button, const CharacterLobbyPanel::Row& row);
  void BindPortraitDrag(const Ref<Element>& display);

 private:
  struct Press {
    CharacterLobbyPanel::Row row;
    Ref<Element> button;
    int pointer;
    Vec2 position;
    double at;
    bool moved = false;
  };

  bool Holds(const PointerEvent& event) const { return press && press->pointer == event.pointer; }
  void Release();
  void Lift(const PointerUp& event);
  void Tap(const CharacterLobbyPanel::Row& row, CharacterLobbyPanel::TapInput input);

  Engine& engine;
  CharacterLobbyPanel& panel;
  CharacterPreview& preview;
  std::optional<Press> press;
  int dragPointer = -1;
  float dragX = 0;
};

}  // namespace orvessa
