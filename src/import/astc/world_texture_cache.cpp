/*
 * Lets callers that ask for the same key share one upload. A shelf holds weak pointers only, so an
 * entry lives as long as a lease or a waiting caller does. Acquire finds or creates the entry,
 * Entry::Fill runs the load, and each caller waits for it with its own token. The two stores have
 * separate entries and counters, but one set of texture ids.
 */
#include "import/astc/world_texture_cache.h"

#include <unordered_map>
#include <unordered_set>

#include "measure/game_performance.h"
#include "runtime/process_wide.h"

namespace orvessa {

// Owned by its leases and by the callers that wait for it.
struct WorldTextureCache::Entry {
  struct Shelf {
    std::unordered_map<std::string, std::weak_ptr<Entry>> entries;
    std::int64_t hits = 0, uploads = 0;
  };

  struct Shelves {
    Shelf world, actors;
    std::unordered_set<ObjectId> textures;
  };

  static Shelf& ShelfOf(Store store) {
    return store == Store::World ? ProcessWide<Shelves>().world : ProcessWide<Shelves>().actors;
  }

  static void Publish(Store store) {
    if (store != Store::Actors) return;
    GamePerformance::Counter("Actors.SharedTextures", Count(store));
    GamePerformance::Counter("Actors.SharedTextureUploads", Uploads(store));
  }

  // A texture that is no longer wanted is destroyed with the load's result.
  static Task<> Fill(std::weak_ptr<Entry> wanted, Load load, SharedBoost boost, CancelToken token) {
    // Runs on every way out. An entry left without a texture leaves its shelf, so the next caller
    // starts a new load instead of joining one that has ended.
    AtExit unlistFailed([&] {
      if (const auto entry = wanted.lock(); entry && !entry->texture) entry->Unlist();
    });
    Owned<Texture> texture = co_await load(std::move(boost), std::move(token));
    if (!texture) throw InvalidOperationError("Shared texture upload returned no texture");
    // The entry owns this task, so a strong pointer held during the load would keep both alive. If
    // all callers have gone, the texture ends with this coroutine.
    const std::shared_ptr<Entry> entry = wanted.lock();
    if (!entry) co_return;
    texture->SetSampling({Filter::Trilinear, Wrap::Repeat, Wrap::Repeat, texture->Options().sampling.anisotropy});
    ProcessWide<Shelves>().textures.insert(texture.Id());
    entry->texture = std::move(texture);
    ++ShelfOf(entry->store).uploads;
  }

  Entry(Store store, std::string key, int priority)
      : store(store), key(std::move(key)), boost(std::make_shared<WorldLoadBoost>(priority)) {}

  ~Entry() {
    Unlist();
    ProcessWide<Shelves>().textures.erase(texture.Id());
    Publish(store);
  }

  // Removes the entry once only. After a failed load the key may already belong to a newer entry,
  // which the destructor of the failed one must not erase.
  void Unlist() {
    if (std::exchange(listed, false)) ShelfOf(store).entries.erase(key);
  }

  const Store store;
  const std::string key;
  const SharedBoost boost;
  bool listed = true;
  Task<> pending;
  Owned<Texture> texture;
};

Ref<Texture> WorldTextureCache::Lease::Texture() const {
  return entry ? Ref<engine::Texture>(entry->texture) : nullptr;
}

Task<WorldTextureCache::Lease> WorldTextureCache::Acquire(std::string key, int priority, Load load, CancelToken token,
                                                          std::function<void(double)> waited, Store store) {
  RequireMainThread("Sharing a texture");
  if (key.empty() || !load) throw NullArgumentError(key.empty() ? "key" : "load");
  Entry::Shelf& shelf = Entry::ShelfOf(store);
  for (;;) {
    token.ThrowIfCancelled();
    // A new key gets an empty weak pointer here, which looks the same as an expired one; both make
    // this caller the first.
    std::shared_ptr<Entry> entry = shelf.entries[key].lock();
    const bool first = !entry;
    if (first) {
      shelf.entries[key] = entry = std::make_shared<Entry>(store, key, priority);
      entry->pending = Entry::Fill(entry, load, entry->boost, token);
      entry->pending.Ignore();
    } else if (entry->texture) {
      ++shelf.hits;
      if (store == Store::Actors) GamePerformance::Increment("Actors.SharedTextureHits");
      co_return Lease(std::move(entry));
    }

    entry->boost->Promote(priority);
    // Reports however the wait ends, also by an error. A caller that goes round again and waits
    // once more reports each wait separately.
    AtExit report([&, since = Clock::System().Now()] {
      if (!first && waited) waited(Clock::System().Now() - since);
    });
    try {
      co_await entry->pending.Until(token);
    } catch (const CancelledError&) {
      // The first caller's token also drives the load, so its cancellation ends its own call. A
      // waiting caller goes round again: the test at the top throws if its own token was
      // cancelled, otherwise it joins or starts another load.
      if (first) throw;
      continue;
    }
    Entry::Publish(store);
    co_return Lease(std::move(entry));
  }
}

// Four linear levels that are not flipped give HASH/4/LN.
std::string WorldTextureCache::Key(std::string_view firstMipSha256, int levels, bool linear, bool yFlipped) {
  return Concat(firstMipSha256, "/", levels, linear ? "/L" : "/S", yFlipped ? "F" : "N");
}

bool WorldTextureCache::IsShared(Ref<Texture> texture) {
  return ProcessWide<Entry::Shelves>().textures.contains(texture.Id());
}

// Includes entries that are still loading.
int WorldTextureCache::Count(Store store) { return static_cast<int>(Entry::ShelfOf(store).entries.size()); }

std::int64_t WorldTextureCache::Hits(Store store) { return Entry::ShelfOf(store).hits; }

std::int64_t WorldTextureCache::Uploads(Store store) { return Entry::ShelfOf(store).uploads; }

}  // namespace orvessa
