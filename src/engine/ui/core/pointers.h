#pragma once

#include <array>
#include <optional>

#include "engine/input/input.h"
#include "engine/ui/core/dispatch.h"
#include "engine/ui/core/name_index.h"
#include "engine/ui/panel.h"

namespace engine::ui {

// The mouse and the fingers on all panels: the elements that hold their presses, those below them, and the clicks.
class Pointers {
 public:
  explicit Pointers(Panels& panels) : panels(panels) {}

  void Handle(const InputEvent& input);
  Ref<Element> Holder(int pointer) const;
  void Capture(Element& element, int pointer);
  // Ends a press on this panel.
  void Release(const Panel& panel, int pointer);

  // Called before `top` and everything below it leave their panel.
  void Leaving(const Element& top);
  bool IsWaiting() const;
  void CancelUnfit(bool visibilityIsKnown);
  // Gives the presses of removed elements to their successors. A press without one is cancelled on the last call, and
  // otherwise kept waiting.
  void HandOver(bool lastCall);
  // Updates the hovered and active elements, because they may have moved under a resting pointer.
  void Refresh();

 private:
  struct Vacancy {
    Identity holder;
    std::optional<Identity> clickArea;  // if that has left too
  };
  struct Press {
    int button = 0;
    Ref<Panel> panel;
    Road road;               // to the holder
    Ref<Element> pressed;    // the target of the click
    Ref<Element> clickArea;  // none: it will not click
    Dispatch::Progress reached = Dispatch::WholeRoad;
    int hearers = 0;  // elements on the road that were enabled at the press; the others never hear of it
    std::optional<Vacancy> vacancy;
  };
  struct Farewell {
    Road road;
    int hearers;
    PointerCancel event;
  };
  struct Pointer {
    std::optional<Press> press;
    bool beginning = false;           // its PointerDown is being dispatched
    std::vector<Farewell> farewells;  // cancellations that wait for the end of the PointerDown
    bool known = false;               // its position is known
    bool muted = false;               // its press was cancelled, but it has not been lifted yet
    Vec2 pixels{0, 0};
    Road over;
  };

  template <class E>
  E EventOf(int pointer, const Ref<Panel>& panel, int button) const;
  Ref<Element> HitAt(Vec2 pixels) const;
  bool IsInside(const Ref<Element>& element, Vec2 pixels) const;
  void Down(int pointer, int button);
  void Move(int pointer);
  void Up(int pointer, int button);
  void Scroll(const InputEvent& input);
  void Cancel(int pointer);
  void Reroute(int pointer, Element& holder);
  void SayFarewell(Farewell farewell);
  void SetOver(int pointer, const Ref<Element>& hit);
  void UpdateActive();
  bool FindSuccessor(int pointer);

  Panels& panels;
  std::array<Pointer, PointerCount> pointers;
  std::vector<Ref<Element>> active, nextActive;
};

}  // namespace engine::ui
