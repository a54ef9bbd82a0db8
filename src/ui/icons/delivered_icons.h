#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "data/catalog/retry_delay.h"
#include "engine/render/draw_list.h"
#include "runtime/text.h"
#include "ui/icons/icon_key.h"
#include "ui/icons/icon_texture_cache.h"

namespace orvessa {

// The icons of the current provider that one owner holds, by reference. Each is a small copy, so that its page can be
// released. Main thread.
class DeliveredIcons final : public MainTasks {
 public:
  static constexpr int MaximumPending = 32, MaximumSprites = 512;

  DeliveredIcons();
  ~DeliveredIcons() { StopTasks(); }

  // Called when an icon has arrived. May be empty.
  std::function<void(const std::string& reference, const Sprite&)> arrived;

  // Switches to the current provider, and drops all icons of another one. Returns false while there is none.
  bool Follow();
  // Changes whenever all icons were dropped.
  int Generation() const { return generation; }

  struct Reference {
    std::string name{};  // empty: no icon, or not known yet
    bool settled = false;
  };
  // These two need a provider.
  Reference ReferenceOf(const IconKey& key);
  // Returns an empty sprite while the icon is not loaded, and starts loading it unless `mostPending` loads are running.
  Sprite Get(const std::string& reference, int mostPending = MaximumPending);
  // For a page from the server, which may name any number of pictures and must not displace the other icons.
  Sprite GetForPage(const std::string& reference);
  bool Holds(std::string_view reference) const { return icons.contains(reference); }
  void Drop(const std::string& reference);
  // For an owner that does not know which icons are shown: drops those that nobody has claimed or requested recently.
  void DropUnclaimed();
  void Release();

  int Sprites() const;
  int Pending() const { return pending; }
  // Text of the last failure, else empty.
  const std::string& Error() const { return error; }

 private:
  struct Icon {
    Owned<Texture> texture;
    Sprite sprite;
    CancelSource request;
    RetryDelay retry;
    std::optional<int> idleSince;  // the frame since which nobody has claimed it
    bool loading = false, ofPage = false;
  };
  Task<> Load(std::string reference, std::shared_ptr<Icon> icon);

  std::shared_ptr<MobileDisplayDataProvider> owner;
  std::unordered_map<std::string, std::shared_ptr<Icon>, HashNoCase, EqualNoCase> icons;
  int pending = 0, generation = 0;
  bool stale = false;
  std::string error;
  Subscription cacheCleared;
};

// Keeps an icon loaded for as long as the result exists: for icons that are shown for long. Null for other sprites.
std::shared_ptr<const void> ClaimIcon(const Sprite& icon);

// Returns a sprite of a picture whose rows begin at the top, as those of delivered pages do. `pixels` counts from its
// top left corner.
Sprite SpriteFromTop(const Ref<Texture>& texture, const Rect& pixels);

}  // namespace orvessa
