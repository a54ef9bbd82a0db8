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

// Turns items and skills into pictures: those of the delivered atlases, or the built-in ones while no catalog is bound.
// A sprite stands upright as it is. Each family of windows has its own, which lets go of what nobody shows.
// Main thread.
class MobileIconAtlas {
 public:
  static constexpr int MaximumViewports = 4;

  MobileIconAtlas();
  MobileIconAtlas(const MobileIconAtlas&) = delete;
  ~MobileIconAtlas();

  // Once for an image; it shows "…" until its icon is there. The image's `data` is taken for this.
  void ConfigureToolkitImage(const Ref<ui::Image>& image, const IconKey& key);
  // The image is not displayed while it has no icon.
  void ConfigureToolkitImageOrNothing(const Ref<ui::Image>& image, int itemId);
  // By a name from a server's page. True when it shows already; a name that could be a path binds nothing.
  bool ConfigureHtmlImage(const Ref<ui::Image>& image, std::string_view reference);

  // For the many images of a grid or list: at most so many (1 to 512) show an icon at a time.
  std::shared_ptr<ToolkitViewport> CreateToolkitViewport(int maximumImages);

  // Empty while it is not there: ask again.
  Sprite ToolkitSprite(const IconKey& key);
  Sprite ToolkitHtmlSprite(const std::string& reference);
  // In the immediate-mode pass. False when there was nothing to draw.
  bool Draw(const Rect& rect, const IconKey& key);

  // Of the last icon that could not be had; else empty.
  const std::string& DeliveryError() const;
  // Lets go of all icons, stops its images and disposes of its viewports. It can be used on.
  void Dispose();

 private:
  const std::unique_ptr<DeliveredIcons> delivered;
  std::shared_ptr<MobileIconAtlas*> handle;  // images watch it
  std::vector<std::weak_ptr<ToolkitViewport>> viewports;
};

}  // namespace orvessa
