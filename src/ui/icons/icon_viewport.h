#pragma once

#include <string>
#include <unordered_map>

#include "engine/ui/controls/image.h"
#include "ui/base.h"
#include "ui/icons/delivered_icons.h"

namespace orvessa {

class MobileIconAtlas;

// Serves the images of one grid or list together, and drops an icon as soon as none of them wants it. The owner calls
// Refresh a few times a second. Created by MobileIconAtlas; main thread.
class ToolkitViewport {
 public:
  ToolkitViewport(MobileIconAtlas& atlas, int maximumImages);
  ToolkitViewport(const ToolkitViewport&) = delete;

  // For an owner that rebuilds its list: also unbinds images that have left their panel. Destroyed images are always
  // unbound.
  bool unbindOnDetach = false;

  // Throws when more images are bound than the viewport may serve.
  void Bind(const Ref<ui::Image>& image, const IconKey& key);
  void Unbind(const Ref<ui::Image>& image);
  void FlushDetached();
  void Refresh();
  void Dispose();

  int BoundImages() const { return static_cast<int>(cells.size()); }
  int WantedReferences() const { return static_cast<int>(wanted.size()); }
  const DeliveredIcons& Icons() const { return icons; }
  const std::string& DeliveryError() const { return icons.Error(); }
  bool IsDisposed() const { return atlas == nullptr; }

 private:
  struct Cell {
    Ref<ui::Image> image;
    IconKey key;
    DeliveredIcons::Reference reference;
    bool wasDetached = false;
    Subscription detached;
  };

  void FollowProvider();
  void Resolve(Cell& cell);
  void Empty(Cell& cell);
  bool IsGone(const Cell& cell) const;

  MobileIconAtlas* atlas;
  const int maximumImages;
  DeliveredIcons icons;
  int generation = 0;
  bool delivered = false;  // true while there is a provider
  std::unordered_map<Ref<ui::Image>, Cell> cells;
  std::unordered_map<std::string, int, HashNoCase, EqualNoCase> wanted;  // number of cells by reference
};

}  // namespace orvessa
