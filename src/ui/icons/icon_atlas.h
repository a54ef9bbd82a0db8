#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/ui/controls/image.h"
#include "ui/base.h"
#include "ui/icons/icon_key.h"

namespace orvessa {

class DeliveredIcons;
class ToolkitViewport;

// Provides pictures of items and skills: from the delivered atlases, or the built-in ones while no catalog is bound.
// Its sprites are drawn upright as they are. Each family of windows has its own atlas, which drops icons that are no
// longer shown. Main thread.
class MobileIconAtlas {
 public:
  static constexpr int MaximumViewports = 4;

  MobileIconAtlas();
  MobileIconAtlas(const MobileIconAtlas&) = delete;
  ~MobileIconAtlas();

  // Call once for each image; it shows "…" until its icon is loaded. Uses the image's `data`.
  void ConfigureToolkitImage(const Ref<ui::Image>& image, const IconKey& key);
  // Does the same, but hides the image while it has no icon.
  void ConfigureToolkitImageOrNothing(const Ref<ui::Image>& image, int itemId);
  // Shows the picture with this name from a server's page. Returns true if it is shown already; a name that could be a
  // path is ignored.
  bool ConfigureHtmlImage(const Ref<ui::Image>& image, std::string_view reference);

  // For the many images of a grid or list: at most `maximumImages` (1 to 512) show an icon at the same time.
  std::shared_ptr<ToolkitViewport> CreateToolkitViewport(int maximumImages);

  // Returns an empty sprite while the icon is not loaded: call again later.
  Sprite ToolkitSprite(const IconKey& key);
  Sprite ToolkitHtmlSprite(const std::string& reference);
  // Call in the immediate-mode pass. Returns false when there was nothing to draw.
  bool Draw(const Rect& rect, const IconKey& key);

  // Why the last icon that failed could not be loaded; else empty.
  const std::string& DeliveryError() const;
  // Releases all icons, stops the images and disposes of the viewports. The atlas can still be used afterwards.
  void Dispose();

 private:
  const std::unique_ptr<DeliveredIcons> delivered;
  std::shared_ptr<MobileIconAtlas*> handle;  // observed by the images
  std::vector<std::weak_ptr<ToolkitViewport>> viewports;
};

}  // namespace orvessa
