#pragma once

#include "windows/frame/game_window.h"

namespace orvessa {

// A window that is drawn in immediate mode when it cannot be built of elements. It does not close, because money may be
// on its way there.
class FallbackWindow : public GameWindow {
 public:
  using GameWindow::GameWindow;

  // To be called from OnGui, in the panel's units.
  void DrawFallback();

 protected:
  virtual void BuildView(const ToolkitWindow& window) = 0;
  virtual void DrawView(const Rect& body) = 0;

 private:
  void Build(const ToolkitWindow& window) final;

  Ref<Element> emptyBody;  // set while the content is drawn in immediate mode
};

}  // namespace orvessa
