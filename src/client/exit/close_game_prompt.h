#pragma once

#include "client/exit/game_exit.h"

namespace orvessa {

// Outside the world, the Back key asks whether to close the game.
class CloseGamePrompt {
 public:
  CloseGamePrompt(Engine& engine, const ClientState& client, UiState& ui, InterfaceDocument& document, GameExit& exit);

  // Call once in each pass of the interface.
  void UpdateCloseGameBackButton();
  void ShowCloseGamePrompt();
  // Does nothing in the frame that opened the prompt: one press must not open and close it.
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
  int backFrame = -1;  // last frame in which no element used the Back key
  Subscription backs;
};

}  // namespace orvessa
