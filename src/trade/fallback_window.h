#pragma once

#include "windows/frame/game_window.h"

namespace orvessa {

// A window whose content is drawn in immediate mode when it cannot be built of elements. Money may be on its way there:
// it does not close.
class FallbackWindow : public GameWindow {
 public:
  using GameWindow::GameWindow;

  // From OnGui, in the panel's units.
  void DrawFallback();

 protected:
  virtual void BuildView(const ToolkitWindow& window) = 0;
  virtual void DrawView(const Rect& body) = 0;

 private:
  void Build(const ToolkitWindow& window) final;

  Ref<Element> emptyBody;  // of a window that has fallen back
};

}  // namespace orvessa
