#include "ui/toolkit/back_key.h"

#include "engine/device/device.h"
#include "engine/device/soft_keyboard.h"
#include "engine/engine.h"
#include "engine/ui/panel.h"

namespace orvessa {
namespace {

bool KeyboardIsVisible() {
  const auto& keyboard = Engine::Current().device.keyboard;
  return keyboard && keyboard->State() == KeyboardState::Open;
}

}  // namespace

bool CloseCard(ToolkitUI& toolkit, const Panel& panel) {
  if (!panel.Root()->Find(".tooltip")) return false;
  toolkit.HideTooltip();
  return true;
}

void CloseOnBack(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close) {
  layer->On<KeyDown>([&toolkit, layer = layer.Get(), close = std::move(close)](KeyDown& event) {
    if (event.key != Key::Escape || KeyboardIsVisible()) return;
    event.Stop();
    if (!CloseCard(toolkit, *layer->GetPanel())) close();
    toolkit.Invalidate();
  });
}

void CloseBeforeWindow(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close) {
  TakeFocus(layer);
  CloseOnBack(toolkit, layer, std::move(close));
}

void TakeFocus(const Ref<Element>& element) {
  element->SetFocusable(true, false);
  const auto take = [element] {
    if (!element->Contains(element->GetPanel()->Focused())) element->Focus();
  };
  const auto schedule = [element, take] { element->Next(take); };
  if (element->GetPanel()) schedule();
  element->On<Attached>(schedule);
}

}  // namespace orvessa
