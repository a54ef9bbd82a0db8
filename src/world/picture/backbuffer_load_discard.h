#pragma once

#include "runtime/subscription.h"
#include "settings/base.h"

namespace engine {
class Drawing;
}

namespace orvessa {

// Passes the flags "bbcolor" and "bbdepth" to the renderer, which tell what a GPU need not load of the screen's last
// picture.
class BackbufferLoadDiscard {
 public:
  explicit BackbufferLoadDiscard(Drawing& drawing);

 private:
  Subscription flagsChanged;
};

}  // namespace orvessa
