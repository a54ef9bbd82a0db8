/*
 * Copies two PerfFlags into the drawing's oldScreen at construction and again on each change, so
 * the drawing must outlive the subscription.
 */
#include "world/picture/backbuffer_load_discard.h"

#include "engine/render/drawing.h"
#include "measure/perf_flags.h"

namespace orvessa {

BackbufferLoadDiscard::BackbufferLoadDiscard(Drawing& drawing) {
  const auto apply = [&drawing](std::string_view) {
    drawing.oldScreen = {PerfFlags::backbufferColorDiscard, OldScreen::Depth(int(PerfFlags::backbufferDepthDiscard))};
  };
  apply({});
  flagsChanged = PerfFlags::Changed().Subscribe(apply);
}

}  // namespace orvessa
