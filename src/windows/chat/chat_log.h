#pragma once

#include <functional>
#include <vector>

#include "engine/ui/controls/scroll_view.h"
#include "state/messages/chat.h"
#include "ui/base.h"
#include "windows/shared/message_texts.h"

namespace orvessa {

class WindowSlot;

// Where the player is reading. It outlives the views.
struct ChatViewport {
  bool follow = true;  // it sticks to the newest line
  float offset = 0;
  Snapshot<MainChatMessage> anchor;  // the first line in view
  float anchorOffset = 0;
};

struct ChatLogOptions {
  std::int32_t type = 0;
  std::size_t rows = MainChatState::MaximumLines;
  std::function<Snapshot<MainChatMessage>()> firstUnread;  // the line to be marked, if any; may be empty
  std::vector<std::string> demoLines;                      // until there is a real one
  std::function<void(std::string name)> chooseName;        // for a tap on what a player has said; may be empty
};

// The lines of one type. It follows the store by itself and touches only the lines that came, went or changed, so chat
// never has a window rebuilt. The slot and the viewport outlive it.
class ChatLog final : public ScrollView {
 public:
  ChatLog(WindowSlot& slot, ChatViewport& viewport, ChatLogOptions options);

  void Refresh();

 private:
  struct Row {
    Snapshot<MainChatMessage> line;
    std::string text;
    Ref<Element> element;
  };

  void FollowStore();
  Ref<Element> AddLine(const Snapshot<MainChatMessage>& line, const std::string& text);
  void FillIconLine(const Ref<Element>& row, std::string_view text);
  float Newest() const;
  void Save();
  float CutLine(float height);
  void Restore();

  WindowSlot& slot;
  ChatViewport& viewport;
  const ChatLogOptions options;
  std::vector<Row> rows;
  std::int64_t revision = -1;
  MessageTexts::NamesKey names;
  bool held = true;  // the offset does not move by the player's will
  Vec2 pressedAt{0, 0};
  float leftOut = 0;
};

}  // namespace orvessa
