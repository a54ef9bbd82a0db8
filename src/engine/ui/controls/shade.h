#pragma once

#include <functional>
#include <utility>

#include "engine/ui/element.h"

namespace engine::ui {

// Covers its parent while a list or a card is open. A press beside the list or card closes it, and reaches nothing
// below the shade. What lies there stays visible.
class Shade final : public Element {
 public:
  explicit Shade(std::function<void()> close) {
    Set(style::Position, Position::Absolute).Set(style::Inset, 0);
    On<PointerDown>([this, close = std::move(close)](PointerDown& event) {
      if (event.target.Get() != this) return;  // a press on a child of the shade
      event.Stop();
      close();
    });
  }
};

}  // namespace engine::ui
