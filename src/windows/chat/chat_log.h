#pragma once

#include <functional>
#include <vector>

#include "engine/ui/controls/scroll_view.h"
#include "state/messages/chat.h"
#include "ui/base.h"
#include "windows/shared/message_texts.h"

namespace orvessa {

class WindowSlot;

// The position at which the player is reading. It survives rebuilds of the view.
struct ChatViewport {
  bool follow = true;  // stays at the newest line
  float offset = 0;
  Snapshot<ChatMessage> anchor;  // the first line in view
  float anchorOffset = 0;
};

struct ChatLogOptions {
  std::int32_t type = 0;
  std::size_t rows = ChatStore::MaximumLines;
  std::function<Snapshot<ChatMessage>()> firstUnread;  // returns the line to be marked, or null; may be empty
  std::vector<std::string> demoLines;                  // shown until there is a real line
  std::function<void(std::string name)> chooseName;    // called for a tap on what a player has said; may be empty
};

// The lines of one type. It follows the store by itself and changes only lines that were added, removed or modified, so
// that the chat never causes a rebuild of a window. The slot and the viewport must outlive it.
class ChatLog final : public ScrollView {
 public:
  ChatLog(WindowSlot& slot, ChatViewport& viewport, ChatLogOptions options);

  void Refresh();

 private:
  struct Row {
    Snapshot<ChatMessage> line;
    std::string text;
    Ref<Element> element;
  };

  void FollowStore();
  Ref<Element> AddLine(const Snapshot<ChatMessage>& line, const std::string& text);
  void FillIconLine(const Ref<Element>& row, std::string_view text);
  void Save();
  void Restore();

  WindowSlot& slot;
  ChatViewport& viewport;
  const ChatLogOptions options;
  std::vector<Row> rows;
  std::int64_t revision = -1;
  MessageTexts::NamesKey names;
  bool held = true;  // true while the offset is not changed by the player
  Vec2 pressedAt{0, 0};
  float restoredLimit = -1;
};

}  // namespace orvessa
