/*
 * Decides for each question whether its window opens now or a line in the chat announces it first.
 */
#include "windows/invitations/waiting_question.h"

#include "windows/chat/chat_lines.h"
#include "windows/shared/invitation_view.h"

namespace orvessa {

bool WaitingQuestion::Opens(std::int64_t generation, const std::function<std::string()>& news) {
  if (generation == shown) return false;
  if (generation == wanted || slot.Window() == window || (generation != told && MayAsk(slot))) {
    shown = generation;
    ForgetNews();
    return true;
  }
  // When 7 follows 5, the player is told once; in the next frame `told` is already 7, so nothing
  // is repeated.
  if (std::exchange(told, generation) != generation) {
    ForgetNews();
    toldNews = news();
    chat.TellAtTop(toldNews, [this, generation] { wanted = generation; });
  }
  return false;
}

void WaitingQuestion::ForgetNews() { chat.ForgetAtTop(std::exchange(toldNews, {})); }

}  // namespace orvessa
