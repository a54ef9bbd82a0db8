#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "windows/frame/game_window.h"

namespace orvessa {

class ChatLines;

// A question of another player that is answered in the window of its feature. When it arrives, the window opens by
// itself, but replaces another one only if the player expects questions there, and neither writes nor talks to a
// friend. Otherwise he is told, and the question waits until he presses that text or opens the window.
class WaitingQuestion {
 public:
  WaitingQuestion(WindowSlot& slot, ChatLines& chat, GameWindowKind window) : slot(slot), chat(chat), window(window) {}

  // Call in every frame while a question waits for its answer. Returns true once for each `generation`: when the window
  // has to open. `news` says who asks what.
  bool Opens(std::int64_t generation, const std::function<std::string()>& news);
  // Call in every frame without such a question: what the player was told of the last one leaves the screen.
  void ForgetNews();

 private:
  WindowSlot& slot;
  ChatLines& chat;
  const GameWindowKind window;
  // The last question for which the window has opened, that the player was told, and that he wants to see at once.
  std::int64_t shown = 0, told = 0, wanted = 0;
  std::string toldNews;  // the text on the screen; empty once the window has opened
};

}  // namespace orvessa
