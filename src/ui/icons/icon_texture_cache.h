#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/render/texture_section.h"
#include "runtime/collections.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

class MobileDisplayDataProvider;
struct UIAtlasSelection;

// Process-wide: the pages of the delivered atlases that are on the GPU, for the current provider alone. A page is read
// once, on a worker, and shared through leases; one is uploaded in a frame. Idle pages stay until the budget or a lack
// of memory drives them out, the longest unused first. Where the driver would unpack a page to ten times its size, it
// stays in the program's own memory as it is, and only what is cut out of it goes to the GPU. Main thread.
class MobileIconTextureCache {
 public:
  static constexpr int MaximumPages = 32;
  static constexpr std::int64_t MaximumBytes = 64 << 20;

  // There is no room just now; ask again later.
  struct BusyException : InvalidOperationError {
    BusyException();
  };

  struct Page {
    std::string key;  // the hash of its picture
    int width = 0, height = 0;
    TextureFormat format = TextureFormat::Astc6x6;
    std::int64_t bytes = 0;
    bool operator==(const Page&) const = default;
  };
  using PayloadReader = std::function<Task<Bytes>(CancelToken)>;

  // While it lives the page is not evicted. Its texture is gone all the same after Clear.
  struct Lease {
    // As CopySection does.
    Owned<engine::Texture> Cut(Rect& pixels) const;

    Ref<engine::Texture> texture;  // or else:
    Snapshot<PictureInMemory> inMemory;
    Subscription claim;
  };

  // The token ends this wait; the load goes on while somebody else wants the page.
  static Task<Lease> Acquire(const std::shared_ptr<MobileDisplayDataProvider>& provider,
                             Snapshot<UIAtlasSelection> atlas, int pageIndex, CancelToken token);
  static Task<Lease> AcquirePrepared(std::shared_ptr<MobileDisplayDataProvider> provider, Page page, PayloadReader read,
                                     CancelToken token);

  static int PageCount();
  static std::int64_t ResidentBytes();
  static void TrimIdle();
  // Drops every page, leased or not, and raises Cleared.
  static void Clear();
  static Event<>& Cleared();
};

}  // namespace orvessa
