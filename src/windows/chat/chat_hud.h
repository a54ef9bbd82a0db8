#pragma once

#include "windows/chat/chat_dictation.h"
#include "windows/chat/chat_lines.h"
#include "windows/chat/chat_log.h"
#include "windows/chat/chat_unread.h"

namespace orvessa {

// The chat on the HUD: the block ".chat" with its tabs and its field, and optionally the block ".chat-system-log". The
// HUD places the blocks; they update themselves, including the tabs.
class ChatHud final : public WindowFeature {
 public:
  ChatHud(WindowSlot& slot, ChatLines& lines, Device& device);

  // Writes the beginning of a whisper into the field.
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

  void Observe() override;
  void Pause() override { dictation.Cancel(); }
  void Reset() override;
  void HudKey(ViewKey& key) const override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;

  bool HasTab(int index) const;
  void BuildTabs(ToolkitUI::Parent row);
  void BuildInput(ToolkitUI::Parent row);
  Ref<ChatLog> AddLog(ToolkitUI::Parent parent, int tab);
  void Select(int tab);
  void ShowSelectedTab();
  void RefreshHudTabCounts();
  OutgoingChat Typed() const { return ParseChatPrefix(hudText, HudChatTabs[unread.Selected()].type); }
  bool HudChatReady() const;
  Task<> SendHudChat();

  ChatLines& lines;
  ChatUnread unread;
  std::string hudText;
  ChatDictation dictation;
  std::array<ChatViewport, HudChatTabCount> viewports;
  Subscription locationAsked;

  Ref<Element> panel;
  Ref<ChatLog> log;
  std::array<TabParts, HudChatTabCount> tabs;
  Ref<TextField> input;
  Ref<ui::Button> send;
  ViewKey sendKey;  // everything that the state of the send button depends on
  std::int64_t sendKeyShown = -1;
};

}  // namespace orvessa
