#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/render/texture.h"
#include "import/pacing/world_load_priority.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// GPU textures shared by everybody who needs the same mip chain. The first request loads the texture; it is destroyed
// with its last lease. Shared textures repeat and filter trilinearly. Process-wide, main thread.
class WorldTextureCache {
  struct Entry;

 public:
  enum class Store { World, Actors };

  // Keeps a texture loaded until it is destroyed.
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

  // Called with the boost that all waiting callers promote, and the token of the first one.
  using Load = std::function<Task<Owned<Texture>>(SharedBoost, CancelToken)>;

  // If the first caller cancels, one of the waiting callers starts the load again. `waited` receives the seconds that
  // this caller spent waiting for another one's load.
  static Task<Lease> Acquire(std::string key, int priority, Load load, CancelToken token,
                             std::function<void(double)> waited = {}, Store store = Store::World);
  static std::string Key(std::string_view firstMipSha256, int levels, bool linear, bool yFlipped);
  static bool IsShared(Ref<Texture> texture);

  static int Count(Store store = Store::World);
  static std::int64_t Hits(Store store = Store::World);
  static std::int64_t Uploads(Store store = Store::World);
};

}  // namespace orvessa
