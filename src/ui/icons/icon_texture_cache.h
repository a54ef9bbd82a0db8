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

// Process-wide cache of the delivered atlases' pages on the GPU, for the current provider only. A page is read once, on
// a worker, and shared through leases; one page is uploaded per frame. Idle pages stay until the budget or a lack of
// memory forces them out, the longest unused first. If the driver would unpack a page to ten times its size, the page
// stays packed in the program's own memory, and only the parts cut out of it go to the GPU. Main thread.
class MobileIconTextureCache {
 public:
  static constexpr int MaximumPages = 32;
  static constexpr std::int64_t MaximumBytes = 64 << 20;

  // Thrown when there is no room at the moment; try again later.
  struct BusyException : InvalidOperationError {
    BusyException();
  };

  struct Page {
    std::string key;  // hash of the page's picture
    int width = 0, height = 0;
    TextureFormat format = TextureFormat::Astc6x6;
    std::int64_t bytes = 0;
    bool operator==(const Page&) const = default;
  };
  using PayloadReader = std::function<Task<Bytes>(CancelToken)>;

  // Protects its page from eviction. Clear removes the texture nevertheless.
  struct Lease {
    // Works like CopySection.
    Owned<engine::Texture> Cut(Rect& pixels) const;

    Ref<engine::Texture> texture;  // null when the page is `inMemory`
    Snapshot<PictureInMemory> inMemory;
    Subscription claim;
  };

  // The token ends only this wait; the load continues while somebody else wants the page.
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
