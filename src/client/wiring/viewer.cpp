#include "client/wiring/viewer.h"

#include "client/client_features.h"
#include "diagnostics/viewer/resource_viewer.h"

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
  f.uiPass.updaters.push_back({"viewer", [&viewer] { viewer.Update(); }});
  f.uiPass.frameRateCap = [before = std::move(f.uiPass.frameRateCap), &viewer] {
    return viewer.IsOpen() ? viewer.performance.RequestedFrameRate().value_or(INT32_MAX) : before();
  };
}

}  // namespace orvessa
