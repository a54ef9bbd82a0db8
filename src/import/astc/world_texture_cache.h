#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/render/texture.h"
#include "import/pacing/world_load_priority.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// One texture on the GPU for all who need the same chain. The first to ask loads it; it goes with its last lease.
// Shared textures repeat and filter trilinearly. Process-wide, main thread.
class WorldTextureCache {
  struct Entry;

 public:
  enum class Store { World, Actors };

  // Returns itself.
  class Lease {
   public:
    Lease() = default;
    Lease(Lease&&) noexcept = default;
    Lease& operator=(Lease&&) noexcept = default;

    Ref<engine::Texture> Texture() const;
    explicit operator bool() const { return entry != nullptr; }
    void Release() { entry.reset(); }

   private:
    friend WorldTextureCache;
    explicit Lease(std::shared_ptr<Entry> entry) : entry(std::move(entry)) {}

    std::shared_ptr<Entry> entry;
  };

  // Gets the boost that all its waiters promote, and the token of the one who asked first.
  using Load = std::function<Task<Owned<Texture>>(SharedBoost, CancelToken)>;

  // When the first is cancelled, one of those who wait loads again. `waited` hears the seconds that this caller spent
  // on another's load.
  static Task<Lease> Acquire(std::string key, int priority, Load load, CancelToken token,
                             std::function<void(double)> waited = {}, Store store = Store::World);
  static std::string Key(std::string_view firstMipSha256, int levels, bool linear, bool yFlipped);
  static bool IsShared(Ref<Texture> texture);

  static int Count(Store store = Store::World);
  static std::int64_t Hits(Store store = Store::World);
  static std::int64_t Uploads(Store store = Store::World);
};

}  // namespace orvessa
