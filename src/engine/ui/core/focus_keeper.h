#pragma once

#include <any>
#include <optional>

#include "engine/input/input.h"
#include "engine/ui/core/name_index.h"
#include "engine/ui/panel.h"

namespace engine::ui {

// Manages the focus, which all panels share, and sends it keys and text.
class FocusKeeper {
 public:
  explicit FocusKeeper(Panels& panels) : panels(panels) {}

  Ref<Element> Focused() const { return focused; }
  bool IsComposing() const { return composing; }
  // Moves the focus to `next`, or drops it if `next` is empty.
  void MoveTo(const Ref<Element>& next);
  // Moves the focus to the nearest element from `pressed` upwards that can take it.
  void MoveToPressed(Ref<Element> pressed);
  static bool CanTake(const Element& element);

  void HandleKey(const InputEvent& input);
  void HandleText(const InputEvent& input);

  // Called before `top` and everything below it leave their panel.
  void Leaving(const Element& top);
  bool IsWaiting() const { return waiting.has_value(); }
  void DropIfUnfit(bool visibilityIsKnown);
  // Gives the focus of a removed element to its successor. If there is none, the focus is dropped on the last call, and
  // otherwise kept waiting.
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
