#include "client/wiring/viewer.h"

#include "client/client_features.h"
#include "diagnostics/viewer/resource_viewer.h"
#include "engine/gui/gui.h"
#include "world/camera/game_camera.h"

namespace orvessa {

void WireViewer(ClientFeatures& f) {
  f.viewer = std::make_unique<ResourceViewer>(f.engine, f.host, f.view, f.ui);
  ResourceViewer& viewer = *f.viewer;
  f.sandbox.openViewer = [&f, &viewer] {
    f.signIn.SignOut();
    viewer.Open();
  };
  viewer.menu.openLogin = [&f, &viewer] {
    viewer.Close();
    f.signIn.SignOut();
    f.ui.toolkitDirty = true;
  };
  f.uiPass.updaters.push_back({"viewer", [&f, &viewer] {
                                 viewer.Update();
                                 // The viewer's own frame rate overrides the player's setting for the game.
                                 const std::optional<int> rate = viewer.performance.RequestedFrameRate();
                                 if (viewer.IsOpen() && rate) f.engine.targetFrameRate = *rate;
                               }});
  f.uiPass.frameRateCap = [before = std::move(f.uiPass.frameRateCap), &viewer] {
    return viewer.IsOpen() ? INT32_MAX : before();
  };
  // While the viewer is open, the interface is hidden and must not block the pointer.
  f.view.Orbit().worldActionBlocks = [before = std::move(f.view.Orbit().worldActionBlocks), &f](Vec2 point) {
    return f.viewer->IsOpen() ? f.engine.gui.Covers(point) : before(point);
  };
}

}  // namespace orvessa
