#pragma once

#include <array>

#include "windows/chat/chat_rules.h"

namespace orvessa {

// Counts the lines of each tab of the HUD's chat since the player last looked at it.
class ChatUnread {
 public:
  // The first call after a reset counts nothing. When the HUD is hidden, everything in the open tab counts as read.
  void Observe(const ChatStore& chat, std::int32_t ownId, bool hudVisible);
  // The new tab keeps its marker until it is left.
  void SwitchHudChannel(int index);

  int Selected() const { return selected; }
  int Shown(int tab) const { return tab == selected ? 0 : counts[tab]; }
  // The oldest unread line of the tab; may be null.
  const Snapshot<ChatMessage>& Marker(int tab) const { return markers[tab]; }

 private:
  void Count(const Snapshot<ChatMessage>& line, bool hudVisible);

  int selected = 0;
  std::array<int, HudChatTabCount> counts{};
  std::array<Snapshot<ChatMessage>, HudChatTabCount> markers;
  std::optional<std::int64_t> counted;  // revision of the store up to which the lines were counted
  bool visible = false;
};

}  // namespace orvessa
