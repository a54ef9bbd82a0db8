/*
 * Turns the growth of the store's revision into unread counts and markers for the HUD's tabs.
 * Observe has to be called repeatedly, as it compares the store and the HUD's visibility with what
 * it saw last time.
 */
#include "windows/chat/chat_unread.h"

#include <algorithm>

namespace orvessa {

void ChatUnread::Observe(const ChatStore& chat, std::int32_t ownId, bool hudVisible) {
  if (std::exchange(visible, hudVisible) && !hudVisible) {
    counts[selected] = 0;
    markers[selected].reset();
  }
  const auto& lines = chat.Messages();
  // On the first call value_or yields the current revision, so the difference is 0. Later the
  // difference is the number of lines to take from the end, limited below to those still held.
  const std::int64_t fresh = chat.Revision() - std::exchange(counted, chat.Revision()).value_or(chat.Revision());
  for (auto line = lines.end() - std::min<std::int64_t>(fresh, std::ssize(lines)); line != lines.end(); ++line) {
    if (!IsSystemChat(**line) && (ownId == 0 || (*line)->objectId != ownId)) Count(*line, hudVisible);
  }
}

void ChatUnread::Count(const Snapshot<ChatMessage>& line, bool hudVisible) {
  std::int32_t type = line->channel;
  if (type == ChatChannel::Whisper) type = ChatChannel::Say;
  if (type == ChatChannel::Alliance) type = ChatChannel::Clan;
  const auto tab = std::ranges::find(HudChatTabs, type, &ChatTab::type) - HudChatTabs;
  if (tab == HudChatTabCount || (hudVisible && MatchesChat(*line, HudChatTabs[selected].type))) return;
  if (counts[tab]++ == 0 && !markers[tab]) markers[tab] = line;
}

void ChatUnread::SwitchHudChannel(int index) {
  if (index == selected) return;
  // Lines that arrived while the HUD was hidden have been seen, too.
  counts[selected] = counts[index] = 0;
  markers[selected].reset();
  selected = index;
}

}  // namespace orvessa
