#include "app/viewer_commands.h"

#include "client/client_features.h"
#include "diagnostics/viewer/resource_viewer.h"
#include "engine/input/input.h"
#include "host/host_world.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr int TriesInOneDirection = 20;
constexpr double RestSeconds = 0.5;

// Returns a place over the menu, where the wheel scrolls it.
Vec2 MenuPlace(const ClientFeatures& f) {
  const Rect menu = f.ui.interfaceAreas.all[InterfaceAreas::Main];
  return {menu.Center().x, float(f.engine.device.facts.height) - menu.Center().y};
}

// A caption may end with a number. Its source text then has a placeholder or a space there.
std::optional<Vec2> PlaceInMenu(const ClientFeatures& f, const std::string& source) {
  std::string shown = L::T(source);
  if (shown == source) shown = L::T(source + ' ');
  return f.engine.gui.PlaceOf(Trim(shown.substr(0, shown.find('{'))));
}

}  // namespace

void AddViewerCommands(InputScript& script, ClientFeatures& f) {
  script.AddCommand("menu", [&](std::string_view text) {
    // After the press and the release one more frame is drawn, since the menu may have changed.
    script.WaitUntil(
        std::string(text), [&f, text = std::string(text), tries = 0, frames = 0, place = Vec2(0)]() mutable {
          Input& input = f.engine.input;
          if (frames > 0) {
            if (++frames == 2) input.Inject({.kind = InputEvent::Kind::Release, .position = place});
            return frames == 4;
          }
          if (const std::optional<Vec2> found = PlaceInMenu(f, text)) {
            place = *found;
            frames = 1;
            input.Inject({.kind = InputEvent::Kind::Press, .position = place});
          } else {
            const bool down = tries++ / TriesInOneDirection % 2 == 0;
            input.Inject({.kind = InputEvent::Kind::Wheel, .position = MenuPlace(f), .wheel = {0, down ? -1.f : 1.f}});
          }
          return false;
        });
  });
  for (const bool region : {false, true}) {
    script.AddCommand(region ? "region" : "model", [&, region](std::string_view) {
      // A region selects its parts a moment after it has opened, so this waits until the loading has been at rest for a
      // while.
      script.WaitUntil("the content", [&f, region, since = std::optional<double>()]() mutable {
        const ContentViewer& viewer = f.viewer->viewer;
        const bool shown = region ? viewer.ShowsRegion() : viewer.HasModel();
        if (!shown || !f.host.Streaming().pump.IsAtRest()) since.reset();
        if (shown && !since) since = f.engine.frame.now;
        return since && f.engine.frame.now - *since > RestSeconds;
      });
    });
  }
}

}  // namespace orvessa
