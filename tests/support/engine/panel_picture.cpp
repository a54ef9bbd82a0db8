/*
 * Paints the screen black and the panel's picture over it in an extra pass, runs one frame with
 * it, and saves the resulting screen.
 */
#include "support/engine/panel_picture.h"

#include <limits>

#include "engine/engine.h"
#include "engine/render/drawing.h"
#include "engine/render/pass.h"

namespace engine::ui {

Bitmap PictureOf(const Ref<Panel>& panel, std::string_view name) {
  Engine& engine = Engine::Current();
  // The highest order is meant to put this pass after the others, whose output it covers. The
  // subscription must outlive Step.
  const Subscription onTop =
      engine.drawing.AddPass(PassPoint::Screen, std::numeric_limits<int>::max(), [&](Pass& pass) {
        DrawList black;
        Painter(black, 1).Box({0, 0, float(pass.width), float(pass.height)}, 0, {0, 0, 0, 1});
        pass.Draw(black);
        pass.Draw(panel->Picture());
      });
  engine.Step(0);
  return KeepPicture(name);
}

}  // namespace engine::ui
