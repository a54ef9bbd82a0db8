#pragma once

#include <memory>
#include <string>

#include "engine/ui/controls/image.h"
#include "ui/base.h"
#include "ui/icons/icon_key.h"

namespace orvessa {

class MobileIconAtlas;

// Keeps one image up to date. It is stored in the image, and asks the atlas only while the image is on a panel and has
// no icon. The claim on the icon ends with the image.
class ToolkitImageBinding {
 public:
  struct Wish {
    std::weak_ptr<MobileIconAtlas*> atlas;
    IconKey key{};
    std::string reference{};  // if set, `key` is ignored
    bool collapse = false;
  };

  static void Bind(const Ref<ui::Image>& image, Wish wish);
  // Does nothing to an image without a binding.
  static void Cancel(const Ref<ui::Image>& image);

 private:
  static std::shared_ptr<ToolkitImageBinding> Create(const Ref<ui::Image>& image);
  void Refresh();

  Wish wish;
  std::shared_ptr<const void> claim;
  Ref<ui::Image> image;
  Ref<Element> placeholder;
  Timer poll;
  Subscription attached, cacheCleared;
};

}  // namespace orvessa
