#pragma once

#include <functional>

#include "client/lobby/character_lobby_panel.h"
#include "engine/gui/gui.h"

namespace orvessa {

// The lobby in the immediate-mode GUI, for when the one made of elements cannot be built. A tap on a row only selects,
// and a deletion is confirmed by typing the character's name.
class LobbyFallback {
 public:
  // `enter` goes into the world with the selected character.
  LobbyFallback(Engine& engine, ClientState& client, CharacterLobbyPanel& panel, CharacterPreview& preview,
                std::function<Task<>()> enter);

  bool inUse = false;  // in place of LobbyScreen, which could not be built

  // Call from OnGui while the panel is showing. `scale` is pixels per unit.
  void Draw(float scale);

 private:
  // The view that the scroll offset belongs to.
  struct Page {
    bool operator==(const Page&) const = default;

    std::int64_t revision = -1;
    CharacterLobbyPanel::View view{};
    Snapshot<CharacterSelectionPrompt> prompt;
  };

  void TouchScroll(float scale);
  void DrawLobby(const CharacterLobby& lobby, Rect frame);
  void DrawDeletion(const CharacterSlot* chosen, Rect area);
  void DrawCreation(Rect area);
  void DrawList(const CharacterLobby& lobby, Rect area);
  void DrawPortrait(Rect area);
  void DrawActions(const CharacterLobby& lobby, Rect row);
  void DrawSelectionPrompt(const Snapshot<CharacterSelectionPrompt>& prompt, Rect safe);
  [[nodiscard]] gui::Gui::Scope Scrolling(Rect area, float contentHeight);
  bool Button(Rect rect, std::string_view text, bool selected, bool enabled);
  bool ScrolledButton(Rect rect, std::string_view text, bool selected = false) const;

  Engine& engine;
  gui::Gui& gui;
  ClientState& client;
  CharacterLobbyPanel& panel;
  CharacterPreview& preview;
  const std::function<Task<>()> enter;

  Page page;
  Vec2 scroll{0, 0};
  Rect scrollPixels{};  // in pixels from the top left
  float dragged = 0;    // how far the current touch has scrolled
};

}  // namespace orvessa
