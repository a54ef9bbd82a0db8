#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "protocol/localization.h"
#include "state/messages/chat.h"

namespace orvessa {

struct WorldStores;

// Type of a view that shows all lines. Other views show those of one channel, or the system's lines.
inline constexpr std::int32_t AllChat = -1;

struct ChatTab {
  const char* title;
  std::int32_t type;
};
// The system's tab comes last: it is left out if the system has a log of its own.
inline constexpr ChatTab HudChatTabs[] = {{L::N("Общий"), ChatChannel::Say},
                                          {L::N("Торг"), ChatChannel::Trade},
                                          {L::N("Группа"), ChatChannel::Party},
                                          {L::N("Клан"), ChatChannel::Clan},
                                          {L::N("Система"), ChatChannel::System}};
inline constexpr int HudChatTabCount = std::size(HudChatTabs);

bool IsSystemChat(const ChatMessage& line);
// Whether the general view shows this channel in addition to its own.
bool MirroredInNearby(std::int32_t channel);
bool MatchesChat(const ChatMessage& line, std::int32_t type);
// The party's channel needs a party, those of the clan and the alliance a clan.
bool ChatChannelAvailable(const WorldStores& stores, std::int32_t type);
int ChatTabMask(const WorldStores& stores);

struct OutgoingChat {
  std::int32_t channel = ChatChannel::Say;
  std::string recipient, message;

  // True if the message is not blank, there is a channel, and a whisper has a valid name.
  bool IsComplete() const;
};
// A line of the form "name is a whisper, $ speaks to the alliance and ! shouts. Anything else goes to the input's own
// channel.
OutgoingChat ParseChatPrefix(std::string_view typed, std::int32_t inputChannel);
// Removes the arrow that the server puts before the recipient's name when it returns the player's own whisper.
std::string_view WithoutArrow(std::string_view name);

}  // namespace orvessa
