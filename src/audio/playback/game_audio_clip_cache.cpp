/*
 * Keeps decoded short sounds in memory, within limits on their number and bytes. Acquire finds or
 * reserves an entry, waits for its shared decoding and returns a lease; TryPin leases just what is
 * already decoded. Entries that are leased or still loading cannot be evicted, and the others go
 * in order of last use. A lease points back to the cache, which must therefore outlive it.
 */
#include "audio/playback/game_audio_clip_cache.h"

#include <cmath>

namespace orvessa {

using Lease = GameAudioClipCache::Lease;

// The bytes are counted from the reservation on, before the clip exists. `touch` is a running
// number, not a time.
struct GameAudioClipCache::Entry {
  std::string id;
  std::int64_t bytes = 0, touch = 0;
  int users = 0;
  Owned<AudioClip> clip;  // none while it loads
  Task<> loading;
  CancelSource request;
};

Lease::Lease(GameAudioClipCache& owner, std::shared_ptr<Entry> pinned) : cache(&owner), entry(std::move(pinned)) {
  ++entry->users;
  entry->touch = ++cache->touches;
}

// The old pin passes to the parameter by the swap and is released when that is destroyed.
Lease& Lease::operator=(Lease other) noexcept {
  std::swap(cache, other.cache);
  std::swap(entry, other.entry);
  return *this;
}

Lease::~Lease() {
  if (!entry) return;
  --entry->users;
  entry->touch = ++cache->touches;
}

AudioClip* Lease::Clip() const { return entry ? entry->clip.Get() : nullptr; }

GameAudioClipCache::GameAudioClipCache(std::shared_ptr<AudioBank> bank, int systemMemoryMegabytes, Clock& clock)
    : bank(std::move(bank)), budget(BudgetFor(systemMemoryMegabytes)), clock(clock) {}

GameAudioClipCache::~GameAudioClipCache() {
  StopTasks();
  CancelPending();
}

GameAudioClipCache::Budget GameAudioClipCache::BudgetFor(int systemMemoryMegabytes) {
  if (systemMemoryMegabytes <= 3072) return {32, 16 * Mebibyte};
  if (systemMemoryMegabytes <= 6144) return {64, 32 * Mebibyte};
  return {96, 48 * Mebibyte};
}

Lease GameAudioClipCache::TryPin(std::string_view id) {
  const auto found = entries.find(id);
  return found != entries.end() && found->second->clip ? Lease(*this, found->second) : Lease();
}

Task<Lease> GameAudioClipCache::Acquire(AudioBank::Track file, CancelToken token) {
  const auto found = entries.find(file->id);
  const std::shared_ptr<Entry> entry = found != entries.end() ? found->second : Reserve(*file);
  // Requests for the same sound await one decoding. A caller's token does not stop it, since
  // others may be waiting; it is checked afterwards.
  if (!entry->loading) entry->loading = Load(entry.get());
  co_await entry->loading;
  // The clip can be missing even after a successful load, if it was evicted before this caller
  // resumed.
  if (token.IsCancelled() || !entry->clip) throw CancelledError(token);
  co_return Lease(*this, entry);
}

std::shared_ptr<GameAudioClipCache::Entry> GameAudioClipCache::Reserve(const AudioBankFile& file) {
  const double bytes = std::ceil(AudioBankData::DecodedBytes(file));
  // Written so that NaN fails as well.
  if (!(bytes >= 1 && bytes <= MaximumClipBytes)) throw InvalidOperationError("Short sound requires bounded PCM");
  // Both limits must hold with the new entry included. If everything left is leased or loading,
  // the request fails.
  while (entries.size() >= budget.clips || reserved + std::int64_t(bytes) > budget.bytes) {
    if (!EvictOne()) throw InvalidOperationError("Short sound cache is busy");
  }
  const auto entry = std::make_shared<Entry>();
  entry->id = file.id;
  entry->bytes = std::int64_t(bytes);
  entry->touch = ++touches;
  entries.emplace(file.id, entry);
  reserved += entry->bytes;
  return entry;
}

// The caller keeps the entry alive until this has ended.
Task<> GameAudioClipCache::Load(Entry* entry) {
  entry->request.CancelAfter(DecodeSeconds, clock);
  try {
    AudioBankClip loaded = co_await bank->Load(entry->id, entry->request.Token(), AudioBank::Decoding::Whole);
    entry->request.Token().ThrowIfCancelled();
    // Lifts the time limit, which was meant for the decoding alone.
    entry->request.CancelAfter(INFINITY, clock);
    entry->clip = std::move(loaded.clip);
  } catch (const std::exception&) {
    Remove(*entry);
    throw;
  }
}

void GameAudioClipCache::Remove(const Entry& entry) {
  const auto found = entries.find(entry.id);
  // Compares the entry itself, not just its id: after CancelPending a new entry may bear the same
  // id, and the old one's late failure must neither erase it nor reduce `reserved` twice.
  if (found == entries.end() || found->second.get() != &entry) return;
  reserved -= entry.bytes;
  entries.erase(found);
}

bool GameAudioClipCache::EvictOne() {
  Entry* oldest = nullptr;
  for (const auto& [id, entry] : entries) {
    if (entry->clip && entry->users == 0 && (!oldest || entry->touch < oldest->touch)) oldest = entry.get();
  }
  if (!oldest) return false;
  // Frees the samples now, even if a waiting Acquire still holds the entry.
  oldest->clip.Reset();
  Remove(*oldest);
  return true;
}

void GameAudioClipCache::TrimIdle() {
  while (EvictOne()) {
  }
}

// Removes the entries at once, so that the next request does not join a decoding that is about to fail.
void GameAudioClipCache::CancelPending() {
  // Collected first, because Remove erases from the map; the shared pointers also keep the entries
  // alive until they are cancelled.
  std::vector<std::shared_ptr<Entry>> pending;
  for (const auto& [id, entry] : entries) {
    if (!entry->clip) pending.push_back(entry);
  }
  for (const auto& entry : pending) {
    Remove(*entry);
    entry->request.Cancel();
  }
}

}  // namespace orvessa
