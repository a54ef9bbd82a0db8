#pragma once

#include <memory>
#include <unordered_map>

#include "engine/render/texture.h"
#include "state/emblems/pledge_crest.h"
#include "ui/base.h"

namespace orvessa {

class GameSession;

// The small crests beside names. A missing one is requested from the server, a few at a time. Main thread.
class SmallCrestCache {
 public:
  static constexpr std::size_t MaximumEntries = 256;
  static constexpr int MaximumAttempts = 3, RequestsPerFrame = 4;
  static constexpr double RetrySeconds = 15;

  // Call before every Get and Accept. Pictures survive a reconnection; in another game world the same ids mean other
  // pictures.
  void Begin(const std::shared_ptr<GameSession>& session, int gameWorld);
  // Null until the picture has arrived, and when there is none. `now` is real time.
  Texture* Get(PledgeCrestKind kind, std::int32_t crestId, std::int32_t clanId, std::int32_t allyId, double now);
  // Returns whether the packet brought a crest that was requested.
  bool Accept(ByteSpan packet);
  void Dispose();

  std::size_t Count() const { return entries.size(); }

 private:
  struct Entry {
    Owned<Texture> texture;
    double requestedAt = -INFINITY;
    int attempts = 0;
    bool missing = false;  // the server has no picture, or an invalid one
    std::int64_t touched = 0;
  };

  static std::uint64_t Key(PledgeCrestKind kind, std::int32_t crestId) {
    return std::uint64_t(kind) << 32 | std::uint32_t(crestId);
  }
  void Request(Entry& entry, PledgeCrestKind kind, std::int32_t crestId, std::int32_t clanId, std::int32_t allyId,
               double now);
  void Evict();

  std::unordered_map<std::uint64_t, Entry> entries;
  std::weak_ptr<GameSession> owner;
  int world = 0;
  std::int64_t clock = 0;
  int frame = -1, requestsThisFrame = 0;
};

}  // namespace orvessa
