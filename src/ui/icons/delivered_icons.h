#pragma once

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>

#include "data/catalog/retry_delay.h"
#include "engine/draw/draw_list.h"
#include "runtime/text.h"
#include "ui/icons/icon_key.h"
#include "ui/icons/icon_texture_cache.h"

namespace orvessa {

// The icons of the current provider that one owner holds, by reference. Each keeps a lease on its page. Main thread.
class DeliveredIcons final : public MainTasks {
 public:
  static constexpr int MaximumPending = 32, MaximumSprites = 512;

  DeliveredIcons();
  ~DeliveredIcons() { StopTasks(); }

  // Told when an icon has arrived. May be empty.
  std::function<void(const std::string& reference, const Sprite&)> arrived;

  // Turns to the current provider, and lets go of all that came from another. False while there is none.
  bool Follow();
  // Changes whenever everything was let go.
  int Generation() const { return generation; }

  struct Reference {
    std::string name{};  // empty: no icon, or not known yet
    bool settled = false;
  };
  // These two need a provider.
  Reference ReferenceOf(const IconKey& key);
  // Empty while it is not there. Begins its load, unless `mostPending` are running.
  Sprite Get(const std::string& reference, int mostPending = MaximumPending);
  bool Holds(std::string_view reference) const { return icons.contains(reference); }
  void Drop(const std::string& reference);
  void Release();

  int Sprites() const;
  int Pending() const { return pending; }
  int Failed() const;
  int Pages() const;
  // A load has found the cache of pages full.
  bool Starved() const { return starved; }
  // Of the last failure; else empty.
  const std::string& Error() const { return error; }

 private:
  struct Icon {
    MobileIconTextureCache::Lease lease;
    Sprite sprite;
    CancelSource request;
    RetryDelay retry;
    bool loading = false, failed = false;
  };
  Task<> Load(std::string reference, std::shared_ptr<Icon> icon);

  std::shared_ptr<MobileDisplayDataProvider> owner;
  std::unordered_map<std::string, std::shared_ptr<Icon>, HashNoCase, EqualNoCase> icons;
  int pending = 0, generation = 0;
  bool starved = false, stale = false;
  std::string error;
  Subscription cacheCleared;
};

// Of a picture whose rows lie top first, as those of delivered pages do. `pixels` counts from its top left corner.
Sprite SpriteFromTop(const Ref<Texture>& texture, const Rect& pixels);

}  // namespace orvessa
