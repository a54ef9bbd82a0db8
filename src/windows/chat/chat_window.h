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

 private:
  void Observe() override;
  void Reset() override;
  WindowFrame Frame() const override;
  bool Busy() const override { return lines.Sending(); }
  void Key(ViewKey& key) const override { key.Add(channel, filter, ChatTabMask(Stores())); }
  void Build(const ToolkitWindow& window) override;

  void WriteTo(std::string name);
  // Builds tabs for the available types. Choosing one stores its type in `chosen`.
  void BuildTabs(ToolkitUI::Parent parent, std::span<const ChatTab> tabs, std::int32_t& chosen, std::string_view name);
  void BuildInput(ToolkitUI::Parent row);
  Task<> SendChat();

  ChatLines& lines;
  std::int32_t channel = ChatChannel::Say, filter = AllChat;
  std::string text, recipient;
  Ref<TextField> input;
  std::map<std::int32_t, ChatViewport> viewports;  // by filter
  Subscription locationAsked;
};

}  // namespace orvessa
