#include "trade/fallback_window.h"

#include "measure/run_step.h"

namespace orvessa {

void FallbackWindow::Build(const ToolkitWindow& window) {
  emptyBody = nullptr;
  if (RunStep("trade view", [&] { BuildView(window); }, {"[GameWindows]", "window"})) return;
  window.body->Clear();
  emptyBody = window.body;
}

void FallbackWindow::DrawFallback() {
  if (emptyBody && emptyBody->IsVisible()) DrawView(emptyBody->ToPanel(emptyBody->ContentRect()));
}

}  // namespace orvessa
