#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/collections.h"

namespace orvessa {

class PartyStore;
class SocialStore;
class WorldState;
struct ChatMessage;

// The last line of each player nearby, for the bubble over his head.
class OverheadChatStore {
 public:
  static constexpr double LifetimeSeconds = 5;
  static constexpr std::size_t MaximumCharacters = 60, MaximumSpeakers = 128;

  // The stores decide whose lines are shown. They must outlive this object.
  OverheadChatStore(const WorldState& world, const PartyStore& party, const SocialStore& social)
      : world(world), party(party), social(social) {}

  void Receive(const ChatMessage& message, double now, double ageSeconds);
  // Returns null when the actor has no bubble. The pointer is valid until the next call of any of these functions.
  const std::string* TryGet(std::int32_t objectId, double now);
  void Prune(double now);
  void Reset() { entries.Clear(); }

  // Returns the text on one line, cut to MaximumCharacters.
  static std::string Shorten(std::string_view text);

 private:
  struct Entry {
    std::string text;
    std::int32_t channel, clanId;
    std::int64_t partyEpoch;
    double expires;
  };

  bool Allowed(std::int32_t objectId, std::int32_t channel) const;
  bool StillMeant(std::int32_t objectId, const Entry& entry) const;
  void DropSoonest();

  const WorldState& world;
  const PartyStore& party;
  const SocialStore& social;
  OrderedMap<std::int32_t, Entry> entries;
};

}  // namespace orvessa
