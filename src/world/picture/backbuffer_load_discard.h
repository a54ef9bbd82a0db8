#pragma once

#include "runtime/subscription.h"
#include "settings/base.h"

namespace engine {
class Drawing;
}

namespace orvessa {

// Hands the flags "bbcolor" and "bbdepth" to the renderer: what of the screen's last picture a GPU need not load.
class BackbufferLoadDiscard {
 public:
  explicit BackbufferLoadDiscard(Drawing& drawing);

 private:
  Subscription flagsChanged;
};

}  // namespace orvessa
