#pragma once

#include <climits>
#include <span>
#include <vector>

#include "engine/ui/element.h"

namespace engine::ui {

// The elements that an event passes, from the root to its target.
using Road = std::vector<Ref<Element>>;

Road RoadTo(Ref<Element> target);

// Runs handlers.
class Dispatch {
 public:
  // The position of an event on its way down and up again. It counts from the root, so it also applies to a rebuilt
  // road.
  using Progress = int;
  static constexpr Progress WholeRoad = INT_MAX;

  struct Options {
    Progress limit = WholeRoad;
    bool disabledToo = false;
    int hearers = INT_MAX;  // number of elements, from the root, that get the event
  };

  template <class E>
  static void ToElement(const Ref<Element>& element, E event = {}) {
    event.target = element;
    if (element && element->Handles(TypeOfEvent<E>)) Run({&element, 1}, TypeOfEvent<E>, event, {WholeRoad, true});
  }

  // The last element of the road is the target. Returns how far the event got.
  static Progress Along(const Road& road, EventType type, ElementEvent& event, const Options& options);
  template <class E>
  static Progress Along(const Road& road, E& event, const Options& options = {WholeRoad, false, INT_MAX}) {
    return Along(road, TypeOfEvent<E>, event, options);
  }

 private:
  static Progress Run(std::span<const Ref<Element>> road, EventType type, ElementEvent& event, const Options& options);
};

}  // namespace engine::ui
