/*
 * Chat messages become short-lived bubble texts, at most one per speaker. Receive filters and
 * shortens a message, then stores it with its end time and with the clan id and party epoch of
 * that moment. TryGet checks these again on each call, so a line disappears early once the tie
 * that allowed it is gone. The callers pass the time in, so `now` must come from one clock in all
 * calls.
 */
#include "state/messages/overhead_chat.h"

#include <algorithm>

#include "runtime/text.h"
#include "state/friends/social_store.h"
#include "state/messages/chat.h"
#include "state/party/party_store.h"
#include "state/world/world_state.h"

namespace orvessa {

std::string OverheadChatStore::Shorten(std::string_view text) {
  std::string spaced;
  for (const char32_t sign : CodePoints(text)) {
    const bool gap = IsWhiteSpace(sign) || IsControl(sign);
    // A run of white space and control characters becomes one space, so a line break cannot split
    // the bubble.
    if (!gap || !spaced.ends_with(' ')) AppendCodePoint(spaced, gap ? U' ' : sign);
  }
  const std::string_view line = Trim(spaced);
  const std::vector<std::string_view> signs = Graphemes(line);
  if (signs.size() <= MaximumCharacters) return std::string(line);
  // The ellipsis counts towards the limit: of 61 graphemes the first 59 stay, and the sign makes
  // 60. Cutting at the start of a grapheme keeps combined characters whole.
  return Concat(TrimEnd(line.substr(0, signs[MaximumCharacters - 1].data() - line.data())), "…");
}

bool OverheadChatStore::Allowed(std::int32_t objectId, std::int32_t channel) const {
  if (objectId <= 0 || world.PlayerId() <= 0) return false;
  if (objectId == world.PlayerId()) return true;
  switch (channel) {
    case ChatChannel::Say:
    case ChatChannel::Shout:
    case ChatChannel::Clan:
    case ChatChannel::Trade:
    case ChatChannel::Alliance:
    case ChatChannel::World: return true;
    case ChatChannel::Party: return party.InParty() && party.Members()->Contains(objectId);
    default: return false;
  }
}

void OverheadChatStore::Receive(const ChatMessage& message, double now, double ageSeconds) {
  if (!message.playerSpeaker || message.system || message.systemMessageId != 0) return;
  if (!Allowed(message.objectId, message.channel) || !std::isfinite(now + ageSeconds)) return;
  std::string text = Shorten(message.text);
  if (ageSeconds >= LifetimeSeconds || text.empty()) return;
  Prune(now);
  // A known speaker's line is replaced, so only a new one needs room. Pruning first lets expired
  // lines go before a live one.
  if (!entries.Contains(message.objectId) && entries.size() >= MaximumSpeakers) DropSoonest();
  // Time already spent counts: a message 2 seconds old stays for 3 more. A negative age counts as
  // 0.
  entries.Set(message.objectId, {std::move(text), message.channel, social.OwnClanId(world), party.OwnerEpoch(),
                                 now + LifetimeSeconds - std::max(0.0, ageSeconds)});
}

// Drops the bubble that would end first, but never the player's own.
void OverheadChatStore::DropSoonest() {
  const auto end = [this](const auto& entry) {
    return entry.first == world.PlayerId() ? INFINITY : entry.second.expires;
  };
  entries.Remove(std::int32_t(std::ranges::min_element(entries, {}, end)->first));
}

bool OverheadChatStore::StillMeant(std::int32_t objectId, const Entry& entry) const {
  if (!Allowed(objectId, entry.channel)) return false;
  if (objectId == world.PlayerId()) return true;
  if (entry.channel == ChatChannel::Party) return entry.partyEpoch == party.OwnerEpoch();
  const bool ofTheClan = entry.channel == ChatChannel::Clan || entry.channel == ChatChannel::Alliance;
  return !ofTheClan || entry.clanId == social.OwnClanId(world);
}

const std::string* OverheadChatStore::TryGet(std::int32_t objectId, double now) {
  const Entry* entry = entries.Find(objectId);
  if (entry && now < entry->expires && StillMeant(objectId, *entry)) return &entry->text;
  // A line that was refused once is gone for good, even if its speaker joins the party again.
  entries.Remove(objectId);
  return nullptr;
}

void OverheadChatStore::Prune(double now) {
  entries.RemoveIf([now](std::int32_t, const Entry& entry) { return entry.expires <= now; });
}

}  // namespace orvessa
