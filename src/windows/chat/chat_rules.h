#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "protocol/localization.h"
#include "state/messages/chat.h"

namespace orvessa {

struct WorldStores;

// A view shows the lines of one type: a channel, the system's lines, or all.
inline constexpr std::int32_t AllChat = -1;

struct ChatTab {
  const char* title;
  std::int32_t type;
};
// The system's comes last: it is left out where the system has a log of its own.
inline constexpr ChatTab HudChatTabs[] = {{L::N("Общий"), ChatChannel::Say},
                                          {L::N("Торг"), ChatChannel::Trade},
                                          {L::N("Группа"), ChatChannel::Party},
                                          {L::N("Клан"), ChatChannel::Clan},
                                          {L::N("Система"), ChatChannel::System}};
inline constexpr int HudChatTabCount = std::size(HudChatTabs);

bool IsSystemChat(const MainChatMessage& line);
// Whether the general view shows this channel beside its own.
bool MirroredInNearby(std::int32_t channel);
bool MatchesChat(const MainChatMessage& line, std::int32_t type);
// The party's needs a party, the clan's and the alliance's a clan.
bool ChatChannelAvailable(const WorldStores& stores, std::int32_t type);
int ChatTabMask(const WorldStores& stores);

struct OutgoingChat {
  std::int32_t channel = ChatChannel::Say;
  std::string recipient, message;

  // Its message is not blank, it has a channel, and a whisper has a name that can be sent.
  bool IsComplete() const;
};
// "name whispers, $ speaks to the alliance and ! shouts; anything else goes to the input's own channel.
OutgoingChat ParseChatPrefix(std::string_view typed, std::int32_t inputChannel);
// A whisper of the player comes back with an arrow before the name of its recipient.
std::string_view WithoutArrow(std::string_view name);

}  // namespace orvessa
