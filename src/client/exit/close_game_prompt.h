#pragma once

#include "client/exit/game_exit.h"

namespace orvessa {

// Outside the world, the Back key asks whether to close the game.
class CloseGamePrompt {
 public:
  CloseGamePrompt(Engine& engine, const ClientState& client, UiState& ui, InterfaceDocument& document, GameExit& exit);

  // Once in each pass of the interface.
  void UpdateCloseGameBackButton();
  void ShowCloseGamePrompt();
  // Not in the frame that opened it: one press does not do both.
  void DismissCloseGamePrompt();
  void BuildCloseGamePrompt(const Ref<Element>& layer);

 private:
  void SetOpen(bool open);

  Engine& engine;
  const ClientState& client;
  UiState& ui;
  InterfaceDocument& document;
  GameExit& exit;
  int closeGamePromptFrame = -1;
  int backFrame = -1;  // the last in which nothing on the screen took the key
  Subscription backs;
};

}  // namespace orvessa
