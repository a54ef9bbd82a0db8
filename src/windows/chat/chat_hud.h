#pragma once

#include "windows/chat/chat_dictation.h"
#include "windows/chat/chat_lines.h"
#include "windows/chat/chat_log.h"
#include "windows/chat/chat_unread.h"
#include "windows/chat/chat_window.h"

namespace orvessa {

// The chat on the HUD: the block ".chat" with its tabs and its field, and optionally the block ".chat-system-log". The
// HUD places the blocks; they update themselves, including the tabs.
class ChatHud final : public WindowFeature {
 public:
  ChatHud(WindowSlot& slot, ChatLines& lines, ChatWindow& window, Device& device);

  // Writes the beginning of a whisper into the field, or the one that the player has begun to that name before. A line
  // for others waits until he has left the field empty on its tab, or turns to that tab.
  void BeginWhisper(std::string_view name);
  void CloseChatKeyboard() const;

  // True if the system's lines have a log of their own instead of a tab.
  bool splitSystem = false;
  // Returns the lines that an empty log of that type shows while the HUD is being arranged. While unset, it shows none.
  std::function<std::vector<std::string>(std::int32_t type)> demoLines;

 private:
  struct TabParts {
    Ref<ui::Button> button;
    Ref<Label> count;
    int shown = 0;
  };
  struct BegunLine {
    int tab = 0;
    std::string text;
    bool operator==(const BegunLine&) const = default;
  };

  void Observe() override;
  void Pause() override { dictation.Cancel(); }
  void Reset() override;
  void OtherCharacter() override;
  void HudKey(ViewKey& key) const override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;

  bool HasTab(int index) const;
  void BuildTabs(ToolkitUI::Parent row);
  void BuildInput(ToolkitUI::Parent row);
  Ref<ChatLog> AddLog(ToolkitUI::Parent parent, int tab);
  // Turns to another tab. A line waits on its own tab, so that nobody else reads it.
  void TurnTo(int tab);
  void Select(int tab);
  void ShowSelectedTab();
  void RefreshHudTabCounts();
  OutgoingChat Typed() const { return ParseChatPrefix(hudText, HudChatTabs[unread.Selected()].type); }
  bool HudChatReady() const;
  void ShowAddress();
  int NextTab() const;
  bool IsAwaited(int tab) const { return std::ranges::count(waiting, tab, &BegunLine::tab) > 0; }
  // Empties the field. The line waits as BeginWhisper describes.
  void PutLineAside();
  // Returns whether a line that has waited for the selected tab is in the field again.
  bool TakeBackLine();
  OutgoingChat Parsed(const BegunLine& line) const { return ParseChatPrefix(line.text, HudChatTabs[line.tab].type); }
  Task<> SendHudChat();

  ChatLines& lines;
  ChatWindow& window;
  ChatUnread unread;
  std::string hudText;
  std::vector<BegunLine> waiting;  // newest first
  ChatDictation dictation;
  std::array<ChatViewport, HudChatTabCount> viewports;
  Subscription locationAsked;

  Ref<Element> panel;
  Ref<ChatLog> log;
  std::array<TabParts, HudChatTabCount> tabs;
  // Shown where there is no room for the tabs: says to whom the line goes, and turns to the next tab.
  Ref<ui::Button> address;
  Ref<TextField> input;
  Ref<ui::Button> send;
  ViewKey sendKey;  // everything that the send button and the address depend on
  std::int64_t sendKeyShown = -1;
};

}  // namespace orvessa
