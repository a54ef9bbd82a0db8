/*
 * Routes the Back event to the layer or button that should answer it, and moves the focus there.
 * Each handler stops the event first, so that nothing further along its way reacts as well.
 */
#include "ui/toolkit/back_key.h"

#include "engine/ui/back.h"
#include "engine/ui/panel.h"

namespace orvessa {
namespace {

// Returns whether `other` is in the element or lies over it: siblings are drawn in their order.
bool IsInOrOver(const Ref<Element>& element, const Ref<Element>& other) {
  if (element->Contains(other)) return true;
  // Both sides climb until they are children of the same parent, where the higher index is the one
  // drawn later. No rival at that level means that nothing lies over the element.
  Ref<Element> branch = element, rival = other;
  while (branch->Parent() && !branch->Parent()->Contains(other)) branch = branch->Parent();
  while (rival && rival->Parent() != branch->Parent()) rival = rival->Parent();
  return rival && rival->Index() > branch->Index();
}

}  // namespace

void CloseOnBack(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close) {
  layer->On<Back>([&toolkit, close = std::move(close)](Back& event) {
    event.Stop();
    close();
    toolkit.invalidate();
  });
}

void CloseBeforeWindow(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close) {
  TakeFocus(layer);
  CloseOnBack(toolkit, layer, std::move(close));
}

void PressOnBack(const Ref<ui::Button>& cancel) {
  cancel->On<Back>([cancel = cancel.Get()](Back& event) {
    event.Stop();
    cancel->Send<Submit>();
  });
}

void TakeFocus(const Ref<Element>& element) {
  element->SetFocusable(true, false);
  const auto take = [element] {
    // The focus is examined when the callback runs, not when it is scheduled, so a focus set in
    // between is respected.
    if (!IsInOrOver(element, element->GetPanel()->Focused())) element->Focus();
  };
  const auto schedule = [element, take] { element->Next(take); };
  // An element that is already in a panel is scheduled at once; the handler below serves later
  // attachments.
  if (element->GetPanel()) schedule();
  element->On<Attached>(schedule);
}

}  // namespace orvessa
