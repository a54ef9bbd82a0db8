/*
 * Decides which views show a chat line, which channels the player can use now, and where a typed
 * line goes. No state is kept here: availability is read from the stores at each call. ChatUnread
 * counts by the same matching rules, so a change to them alters its numbers too.
 */
#include "windows/chat/chat_rules.h"

#include "session/world_stores.h"
#include "state/friends/social_store.h"
#include "state/party/party_store.h"
#include "state/player_name.h"

namespace orvessa {

using Channel = ChatChannel;

bool IsSystemChat(const ChatMessage& line) {
  return line.system || line.systemMessageId > 0 || line.channel == Channel::System || line.channel == Channel::Staff ||
         line.channel == Channel::Announcement || line.channel == Channel::Alert;
}

bool MirroredInNearby(std::int32_t channel) {
  return Between(channel, Channel::Shout, Channel::Clan) || channel == Channel::Alliance;
}

// The system test comes before the channel test, so a system line on the clan's channel stays out
// of the clan's view. An ordinary alliance line matches four views: all, its own, the clan's and
// the general one.
bool MatchesChat(const ChatMessage& line, std::int32_t type) {
  if (type == AllChat) return true;
  if (IsSystemChat(line)) return type == Channel::System;
  return line.channel == type || (type == Channel::Say && MirroredInNearby(line.channel)) ||
         (type == Channel::Clan && line.channel == Channel::Alliance);
}

bool ChatChannelAvailable(const WorldStores& stores, std::int32_t type) {
  if (type == Channel::Party) return stores.party.InParty();
  return (type != Channel::Clan && type != Channel::Alliance) || stores.social.OwnClanId(stores.world) > 0;
}

int ChatTabMask(const WorldStores& stores) {
  return ChatChannelAvailable(stores, Channel::Party) | ChatChannelAvailable(stores, Channel::Clan) << 1 |
         ChatChannelAvailable(stores, Channel::Alliance) << 2;
}

bool OutgoingChat::IsComplete() const {
  return channel >= 0 && !IsBlank(message) && (channel != Channel::Whisper || IsPlayerName(recipient));
}

OutgoingChat ParseChatPrefix(std::string_view typed, std::int32_t inputChannel) {
  const std::string_view text = Trim(typed);
  const auto from = [text](std::size_t start) { return std::string(Trim(text.substr(start))); };
  if (text.starts_with('"')) {
    // In "Anna hi there the space is at 5, so the name is Anna and the message is hi there.
    // Without a space, the rest is the name and the message is empty.
    const std::size_t space = std::min(text.find(' '), text.size());
    return {Channel::Whisper, std::string(text.substr(1, space - 1)), from(space)};
  }
  if (text.starts_with('$')) return {.channel = Channel::Alliance, .message = from(1)};
  // A lone ! and a line that starts with !! remain ordinary text.
  if (text.size() > 1 && text[0] == '!' && text[1] != '!') return {.channel = Channel::Shout, .message = from(1)};
  return {.channel = inputChannel, .message = from(0)};
}

std::string_view WithoutArrow(std::string_view name) { return name.substr(name.starts_with("->") ? 2 : 0); }

}  // namespace orvessa
