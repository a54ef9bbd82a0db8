#pragma once

#include <any>
#include <optional>

#include "engine/input/input.h"
#include "engine/ui/core/name_index.h"
#include "engine/ui/panel.h"

namespace engine::ui {

// The one focus of all panels, and the keys and texts that go to it.
class FocusKeeper {
 public:
  explicit FocusKeeper(Panels& panels) : panels(panels) {}

  Ref<Element> Focused() const { return focused; }
  bool IsComposing() const { return composing; }
  // To none: drops it.
  void MoveTo(const Ref<Element>& next);
  // To the nearest element from `pressed` upwards that can take it.
  void MoveToPressed(Ref<Element> pressed);
  static bool CanTake(const Element& element);

  void HandleKey(const InputEvent& input);
  void HandleText(const InputEvent& input);

  // Before `top` and all below it leave their panel.
  void Leaving(const Element& top);
  bool IsWaiting() const { return waiting.has_value(); }
  void DropIfUnfit(bool visibilityIsKnown);
  // Without a successor the focus ends at the last call, and else goes on waiting.
  void HandOver(bool lastCall);

 private:
  struct Waiting {
    Ref<Element> element;
    Ref<Panel> panel;
    Identity identity;
    std::any state;
  };

  static bool LeavesKeys(const Element& element);
  Ref<Element> Take(const Ref<Element>& next);
  void GoBack();
  static void CollectBackHearers(Element& element, std::vector<Ref<Element>>& hearers);
  void MoveByTab(Element& root, bool backwards);
  static void CollectStops(Element& element, const Element* also, std::vector<Element*>& stops);

  Panels& panels;
  Ref<Element> focused;
  std::optional<Waiting> waiting;
  bool composing = false;
};

}  // namespace engine::ui
