#pragma once

#include <functional>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// A drawing that covers its parent and takes no pointer.
class Overlay : public Element {
 protected:
  explicit Overlay(std::string_view elementName);

  virtual void Draw(Painter& painter) const = 0;
};

// An overlay whose animation repeats while `active` returns true and it is shown; otherwise it draws nothing and is not
// repainted.
class LoopingOverlay : public Overlay {
 protected:
  struct Pace {
    double stepSeconds, loopSeconds;
  };

  LoopingOverlay(std::string_view elementName, Pace pace, std::function<bool()> active);

  // `phase` runs from 0 to 1, in step with all overlays of the kind.
  virtual void DrawPhase(Painter& painter, float phase) const = 0;

 private:
  void Draw(Painter& painter) const final;

  double loopSeconds;
  bool playing = false;
};

// A path along the edge of `area`, `inset` inside it.
void TraceFrame(Painter& painter, const Rect& area, float inset);

}  // namespace orvessa
