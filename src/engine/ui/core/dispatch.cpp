/*
 * Delivers an event to the handlers along a road, first from the root down to the target and then
 * back up. Run lists the matching handlers before it calls any, and numbers each step with a
 * Progress that rises along the way. The number it returns tells how far the event got, and may
 * serve as the limit of another run.
 */
#include "engine/ui/core/dispatch.h"

#include <algorithm>

#include "engine/ui/core/element_extras.h"

namespace engine::ui {

Road RoadTo(Ref<Element> target) {
  Road road;
  for (; target; target = target->Parent()) road.push_back(target);
  std::ranges::reverse(road);
  return road;
}

Dispatch::Progress Dispatch::Along(const Road& road, EventType type, ElementEvent& event, const Options& options) {
  if (road.empty()) return WholeRoad;
  event.target = road.back();
  return Run(road, type, event, options);
}

Dispatch::Progress Dispatch::Run(std::span<const Ref<Element>> road, EventType type, ElementEvent& event,
                                 const Options& options) {
  struct Call {
    Ref<Element> element;
    std::shared_ptr<Handler> handler;
    Progress progress;
  };
  // Listed before the first one runs: handlers may change the road and each other.
  std::vector<Call> calls;
  const auto list = [&](int depth, Phase phase, Progress progress) {
    const Element* element = road[depth].Get();
    if (!element || progress > options.limit || depth >= options.hearers) return;
    if (!element->IsEnabledInTree() && !options.disabledToo) return;
    for (const auto& handler : element->handlers) {
      if (handler->type == type && handler->phase == phase) calls.push_back({road[depth], handler, progress});
    }
  };
  const int last = static_cast<int>(road.size()) - 1;
  for (int depth = 0; depth <= last; ++depth) list(depth, Phase::TrickleDown, depth);
  // On a road of three, the way down counts 0, 1, 2 and the way up WholeRoad - 2, WholeRoad - 1,
  // WholeRoad, so a single comparison tells which step comes later.
  for (int depth = last; depth >= 0; --depth) list(depth, Phase::BubbleUp, WholeRoad - depth);

  Progress reached = WholeRoad;
  for (const Call& call : calls) {
    // A stopped event still reaches the remaining handlers of the same step; only later steps are
    // cut off.
    if (call.progress > reached) break;
    const Element* element = call.element.Get();
    // An earlier handler may have destroyed the element or removed this handler.
    if (!element || call.handler->removed) continue;
    event.current = call.element;
    element->Guard([&] { call.handler->function(event); });
    if (event.IsStoppedNow()) return call.progress;
    // Going down and up again at the target is one visit.
    if (event.IsStopped()) reached = call.progress == last ? WholeRoad - last : call.progress;
  }
  return reached;
}

}  // namespace engine::ui
