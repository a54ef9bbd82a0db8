#pragma once

#include <array>

#include "windows/chat/chat_rules.h"

namespace orvessa {

// How many lines each tab of the HUD's chat has had since the player last looked at it.
class ChatUnread {
 public:
  // The first call after a reset counts nothing. Of the tab that is open, what the HUD shows has been read by the time
  // it is hidden.
  void Observe(const MainChatState& chat, std::int32_t ownId, bool hudVisible);
  // The new tab keeps its marker until it is left.
  void SwitchHudChannel(int index);

  int Selected() const { return selected; }
  int Shown(int tab) const { return tab == selected ? 0 : counts[tab]; }
  // The oldest unread line; may be null.
  const Snapshot<MainChatMessage>& Marker(int tab) const { return markers[tab]; }

 private:
  void Count(const Snapshot<MainChatMessage>& line, bool hudVisible);

  int selected = 0;
  std::array<int, HudChatTabCount> counts{};
  std::array<Snapshot<MainChatMessage>, HudChatTabCount> markers;
  std::optional<std::int64_t> counted;  // the store's revision
  bool visible = false;
};

}  // namespace orvessa
