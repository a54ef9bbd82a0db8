#pragma once

#include <map>

#include "windows/chat/chat_lines.h"
#include "windows/chat/chat_log.h"

namespace orvessa {

// Window with the whole history, and a field for messages on any channel.
class ChatWindow final : public GameWindow {
 public:
  ChatWindow(WindowSlot& slot, ChatLines& lines);

  // Opens the window with a private line to that player begun.
  void OpenWhisper(std::string name);
  // Call with the channel that the player has chosen to read. He also answers there, unless he has begun a line for
  // others. The window never turns to a larger circle by itself: what he writes to his party must not become public,
  // nor a whisper known to his party.
  void Follow(std::int32_t type);

 private:
  void Observe() override;
  void Reset() override;
  void OtherCharacter() override;
  WindowFrame Frame() const override;
  bool Busy() const override { return lines.Sending(); }
  void Key(ViewKey& key) const override { key.Add(channel, filter, ChatTabMask(Stores())); }
  void Build(const ToolkitWindow& window) override;

  // Turns to a channel or, for a whisper, to a player. A line for others waits until the player turns to them again.
  void WriteTo(std::int32_t newChannel, std::string name);
  void TakeDraft();
  // Turns from a party or clan that does not exist to everybody.
  void LeaveEnded();

  // Builds tabs for the available types.
  void BuildTabs(ToolkitUI::Parent parent, std::span<const ChatTab> tabs, std::int32_t chosen, std::string_view name,
                 std::function<void(std::int32_t type)> choose);
  void BuildInput(ToolkitUI::Parent row);
  Task<> SendChat();

  ChatLines& lines;
  std::int32_t channel = ChatChannel::Say, filter = AllChat;
  std::string text, recipient;
  std::vector<OutgoingChat> drafts;  // what the player has begun to write to others
  Ref<TextField> input;
  std::map<std::int32_t, ChatViewport> viewports;  // by filter
  Subscription locationAsked;
};

}  // namespace orvessa
