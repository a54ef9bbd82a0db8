/*
 * Builds a window of elements and, when that step fails, empties its body and draws the content
 * there in immediate mode.
 */
#include "trade/fallback_window.h"

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "measure/run_step.h"

namespace orvessa {

void FallbackWindow::Build(const ToolkitWindow& window) {
  emptyBody = nullptr;
  const auto build = [&] {
    if (!Engine::Current().panels.LoadSheet(Frame().sheet))
      throw InvalidOperationError("The window's sheet is missing");
    BuildView(window);
  };
  if (RunStep("trade view", build, {"[GameWindows]", "window"})) return;
  // A build that failed halfway can leave elements behind, which would mix with the drawn content.
  window.body->Clear();
  emptyBody = window.body;
}

void FallbackWindow::DrawFallback() {
  if (emptyBody && emptyBody->IsVisible()) DrawView(emptyBody->ToPanel(emptyBody->ContentRect()));
}

}  // namespace orvessa
