#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "engine/render/material.h"
#include "runtime/event.h"
#include "runtime/task.h"
#include "state/emblems/pledge_emblem.h"
#include "state/emblems/pledge_emblem_decoder.h"
#include "ui/base.h"

namespace orvessa {

class GameSession;

// The large emblems that clans show on people and things of the world, and the materials that carry them. Main thread.
class PledgeEmblemCache final : public MainTasks {
 public:
  static constexpr std::size_t MaximumTextures = 12, MaximumEntries = 64;
  static constexpr int MaximumAttempts = 3;
  static constexpr double RetrySeconds = 20;

  // An emblem for which `inUse` returns true is never dropped.
  explicit PledgeEmblemCache(std::function<bool(std::int32_t crestId)> inUse) : inUse(std::move(inUse)) {}
  ~PledgeEmblemCache() { StopTasks(); }

  // Call before every Get and Accept, as with the small crests.
  void Begin(const std::shared_ptr<GameSession>& session, int gameWorld);
  // Null until all chunks of the emblem have arrived; then `Ready` is raised.
  Texture* Get(std::int32_t crestId, std::int32_t pledgeId, double now);
  void Accept(ByteSpan packet);
  // Returns a copy of the source that shows the emblem. Null without the emblem, or when the source has no picture to
  // replace.
  Material* MaterialFor(std::int32_t crestId, const Ref<Material>& source);

  Event<std::int32_t> Ready;

 private:
  struct Copy {
    Ref<Material> source;
    Owned<Material> instance;
  };
  struct Entry {
    Owned<Texture> texture;
    std::vector<Copy> copies;
    double requestedAt = -1;
    int attempts = 0;
    bool decoding = false, failed = false;
    std::int64_t touched = 0;
  };

  bool MakeRoom();
  void Request(std::int32_t crestId, Entry& entry, std::int32_t pledgeId, double now);
  Task<> Decode(std::int32_t crestId, Bytes dds);
  void Trim(std::int32_t kept);

  std::function<bool(std::int32_t)> inUse;
  std::map<std::int32_t, Entry> entries;
  PledgeEmblemAssembler assembler;
  std::weak_ptr<GameSession> owner;
  int world = 0;
  std::int64_t clock = 0;
};

}  // namespace orvessa
