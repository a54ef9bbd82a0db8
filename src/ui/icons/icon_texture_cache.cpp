/*
 * Shares atlas pages between all users of the current provider within a fixed budget of pages and
 * bytes. Acquire finds or begins an Entry, claims it, waits for its work and hands the claim on in
 * a Lease. Load reads the payload and then either keeps it in memory or uploads it in a frame of
 * its own. Every way out of the cache goes through Remove, which keeps the map and `reserved` in
 * step. A change of provider clears everything and raises `cleared`, so that holders of cut icons
 * can follow.
 */
#include "ui/icons/icon_texture_cache.h"

#include <algorithm>
#include <unordered_map>

#include "content/trust/sha256_digest.h"
#include "data/catalog/display_data_provider.h"
#include "data/catalog/ui_content_session.h"
#include "engine/engine.h"
#include "engine/render/texture_allocation.h"
#include "measure/memory_pressure.h"
#include "measure/stall_stage_log.h"
#include "protocol/localization.h"
#include "runtime/reset.h"

namespace orvessa {
namespace {

using Cache = MobileIconTextureCache;
using Provider = std::shared_ptr<MobileDisplayDataProvider>;

constexpr int MaxSide = 8192, LoadsAtOnce = 2;
constexpr const char* Context = "The icon GPU cache";

// Can outlive its place in the map, since leases, waiting callers and the load share it; `removed`
// tells them that it has left.
struct Entry {
  Cache::Page page;
  CancelSource cancellation;
  int readers = 0;  // leases, and callers that wait for one
  std::uint64_t age = 0;
  bool removed = false;
  Owned<Texture> texture{};
  Snapshot<PictureInMemory> inMemory{};
  Task<> work{};

  bool IsLoaded() const { return texture || inMemory; }
};

class Pages final : public MainTasks {
 public:
  ~Pages() { StopTasks(); }

  Task<Cache::Lease> Acquire(Provider provider, Cache::Page page, Cache::PayloadReader read, CancelToken token) {
    token.ThrowIfCancelled();
    Demand(IsHash(page.key) && std::min(page.width, page.height) >= 1 && std::max(page.width, page.height) <= MaxSide,
           "Invalid icon cache page identity");
    // Checked before and again after the wait, as the provider can change in between.
    if (!provider || provider != MobileDisplayOverlay::Current()) throw CancelledError(token);
    if (provider != owner.lock()) Serve(provider);

    const std::shared_ptr<Entry> entry = entries.contains(page.key) ? entries[page.key] : Begin(page, std::move(read));
    // Such an entry lost its last reader, or its provider's icon lifetime ended, before it left
    // the map. It cannot be joined, so the caller has to retry.
    if (entry->cancellation.IsCancelled()) throw Cache::BusyException();
    Demand(entry->page == page, "Shared icon page dimensions differ");
    // Claimed before the wait, so that the page cannot be evicted meanwhile and a caller who gives
    // up is counted out.
    Subscription claim = Claim(entry);
    co_await entry->work.Until(token);
    token.ThrowIfCancelled();
    if (entry->removed || provider != MobileDisplayOverlay::Current()) throw CancelledError(token);
    co_return Cache::Lease{entry->texture, entry->inMemory, std::move(claim)};
  }

  void RemoveAll(bool leasedToo) {
    // Iterates over a copy: Remove erases from `entries`, and the copy keeps each entry alive
    // during the call.
    for (const auto all = entries; const auto& [key, entry] : all)
      if (leasedToo || entry->readers == 0) Remove(*entry);
  }

  void Clear() {
    RemoveAll(true);
    owner.reset();
    cleared.Raise();
  }

  void Reset() {
    StopTasks();
    Clear();
    quitting.Reset();
    trimming.Reset();
    quietFrame = -1;
  }

  std::unordered_map<std::string, std::shared_ptr<Entry>> entries;
  // Sum of the bytes of all entries, counted from Begin on, so pages that are still loading take
  // up budget too.
  std::int64_t reserved = 0;
  Event<> cleared;

 private:
  void Serve(const Provider& provider) {
    // Must come before the assignment, because Clear resets the owner.
    Clear();
    owner = provider;
    quitting = Engine::Current().quitting.Subscribe([this] { Clear(); });
    trimming = MemoryPressure::Trim().Subscribe([this] { RemoveAll(false); });
  }

  std::shared_ptr<Entry> Begin(const Cache::Page& page, Cache::PayloadReader read) {
    Reserve(page.bytes);
    const auto entry = std::make_shared<Entry>(Entry{page, CancelSource(owner.lock()->IconLifetime())});
    entries[page.key] = entry;
    reserved += page.bytes;
    entry->work = Load(entry, std::move(read));
    entry->work.Ignore();
    return entry;
  }

  void Reserve(std::int64_t bytes) {
    Demand(bytes >= 1 && bytes <= Cache::MaximumBytes, "Icon page exceeds GPU budget");
    // With 60 MiB reserved, a page of 8 MiB evicts idle pages until at most 56 MiB remain. Pages
    // that are claimed or still loading are passed over; if no other is left, the caller gets
    // BusyException.
    while (std::ssize(entries) >= Cache::MaximumPages || reserved + bytes > Cache::MaximumBytes) {
      std::shared_ptr<Entry> oldest;
      for (const auto& [key, entry] : entries)
        if (entry->readers == 0 && entry->IsLoaded() && (!oldest || entry->age < oldest->age)) oldest = entry;
      if (!oldest) throw Cache::BusyException();
      Remove(*oldest);
    }
  }

  Subscription Claim(const std::shared_ptr<Entry>& entry) {
    ++entry->readers;
    entry->age = ++uses;
    return Subscription([this, entry] {
      // The end of a use renews the age as well, so a page held for long does not count as old
      // once it is released.
      entry->age = ++uses;
      // The last reader to leave stops a load that nobody waits for; a loaded page stays as idle.
      if (--entry->readers == 0 && !entry->IsLoaded()) entry->cancellation.Cancel();
    });
  }

  // The caller must keep the entry alive.
  void Remove(Entry& entry) {
    // Runs once per entry. A cancelled load calls this again while it unwinds, and by then a new
    // entry may have the same key.
    if (std::exchange(entry.removed, true)) return;
    entries.erase(entry.page.key);
    reserved -= entry.page.bytes;
    if (entry.texture) quietFrame = MainThread::Frame();
    entry.texture = {};
    entry.inMemory = {};
    entry.cancellation.Cancel();
  }

  Task<> Load(std::shared_ptr<Entry> entry, Cache::PayloadReader read) {
    const CancelToken token = entry->cancellation.Token();
    try {
      co_await NextFrame(token);
      // Held until the load ends, so at most two loads read or wait for their upload at a time.
      const Permit turn = co_await workers.Acquire(token);
      Bytes payload = co_await read(token);
      token.ThrowIfCancelled();
      // The budget was charged with this size before the read.
      Demand(std::ssize(payload) == entry->page.bytes, "Icon payload length differs");
      const TextureOptions options{.name = entry->page.key,
                                   .format = entry->page.format,
                                   .width = entry->page.width,
                                   .height = entry->page.height};
      if (IsUnpacked(options.format)) {
        entry->inMemory = std::make_shared<const PictureInMemory>(options, std::move(payload));
        co_return;
      }
      Owned<Texture> texture;
      // A slow allocation is awaited before the frame is chosen; a quick one happens in the upload
      // frame itself. The loop below repeats because another load may take the next frame: of two
      // ready in frame 50, one uploads in 50 and the other in 51 at the earliest.
      if (!IsQuickToAllocate(options)) texture = co_await Allocate(options).Until(token);
      while (MainThread::Frame() == quietFrame) co_await NextFrame(token);
      const Provider provider = owner.lock();
      if (token.IsCancelled() || !provider || provider != MobileDisplayOverlay::Current()) throw CancelledError(token);
      // Set before the allocation, which may wait, so that no other load picks this frame.
      quietFrame = MainThread::Frame();
      const auto stage = StallStageLog::Begin("ui.icons.upload", "sync", Concat("bytes=", entry->page.bytes));
      if (!texture) texture = co_await Allocate(options);
      texture->name = Concat(provider->SnapshotId(), "/shared-icons/", entry->page.key);
      texture->Upload(payload);
      // Assigned only after the upload, since IsLoaded would otherwise report an empty page.
      entry->texture = std::move(texture);
    } catch (...) {
      // Frees the budget and the key, so that a later Acquire starts afresh; callers that wait
      // receive the exception.
      Remove(*entry);
      throw;
    }
  }

  static Task<Owned<Texture>> Allocate(const TextureOptions& options) try {
    return AllocateTexture(options);
  } catch (const NotSupportedError&) {
    throw NotSupportedError("UI page texture format unsupported on this device", std::current_exception());
  }

  std::weak_ptr<MobileDisplayDataProvider> owner;
  Semaphore workers{LoadsAtOnce};
  std::uint64_t uses = 0;
  int quietFrame = -1;  // the last frame that created or destroyed a texture, and so uploads no other
  Subscription quitting, trimming;
};

// Never destroyed: a lease may end after everything else has.
Pages& ThePages() {
  MainThread::Require(Context);
  // The comma registers the reset exactly once, together with the creation.
  static Pages* const pages = (AddRuntimeReset([] { ThePages().Reset(); }), new Pages);
  return *pages;
}

}  // namespace

Cache::BusyException::BusyException() : InvalidOperationError(L::T("Ожидается свободное место в кеше иконок")) {}

Task<Cache::Lease> Cache::Acquire(const Provider& provider, Snapshot<UIAtlasSelection> atlas, int pageIndex,
                                  CancelToken token) {
  const UIAtlasPage& page = atlas->Page(pageIndex);
  // Holds the atlas by value, because the load may outlast the caller that began it.
  const auto read = [icons = provider->Icons(), atlas, pageIndex](CancelToken load) {
    return icons->ReadPage(atlas, pageIndex, std::move(load));
  };
  // The key is the hash of the content, so atlases that contain the same page share one entry.
  return AcquirePrepared(provider,
                         {.key = page.astcMips[0].blob.sha256,
                          .width = page.width,
                          .height = page.height,
                          .bytes = UIDeliveryData::PayloadBytes(page.width, page.height)},
                         read, std::move(token));
}

Task<Cache::Lease> Cache::AcquirePrepared(Provider provider, Page page, PayloadReader read, CancelToken token) {
  return ThePages().Acquire(std::move(provider), std::move(page), std::move(read), std::move(token));
}

Owned<Texture> Cache::Lease::Cut(Rect& pixels) const {
  return inMemory ? CopySection(*inMemory, pixels) : CopySection(*texture, pixels);
}

int Cache::PageCount() { return static_cast<int>(ThePages().entries.size()); }
std::int64_t Cache::ResidentBytes() { return ThePages().reserved; }
void Cache::TrimIdle() { ThePages().RemoveAll(false); }
void Cache::Clear() { ThePages().Clear(); }
Event<>& Cache::Cleared() { return ThePages().cleared; }

}  // namespace orvessa
