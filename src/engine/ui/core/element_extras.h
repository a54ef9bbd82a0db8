#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/ui/element.h"

namespace engine::ui {

struct Handler {
  EventType type;
  Phase phase;
  std::function<void(ElementEvent&)> function;
  bool removed = false;  // an event that is under way may still hold it
};

struct RunningTransition {
  std::uint8_t property;
  StyleValue from, to;
  double start;
  float seconds;
};

// Members that only few elements need. The functions are shared, so that one may replace itself while it runs.
struct ElementExtras {
  std::shared_ptr<std::function<void(Painter&)>> painter;
  std::shared_ptr<std::function<Vec2(Vec2)>> measure;
  std::vector<std::shared_ptr<const StyleSheet>> sheets;
  std::vector<std::shared_ptr<TimerState>> timers;
  std::vector<RunningTransition> transitions;
  std::string subject;
};

// The triangles of an element that has been in view, and what they were made for.
struct ElementPicture {
  DrawList box, content;
  Vec2 pixels{0, 0};
  Edges padding;
  float scale = 0;
  bool hasGlyphs = false;
  std::uint32_t fontRevision = 0;
};

}  // namespace engine::ui
