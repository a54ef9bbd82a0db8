/*
 * Routes the drawing of overlays through a painter that they share on each thread, and then adds
 * the resulting draw list to the real target. Looping overlays poll their condition on a timer and
 * take their phase from the frame clock, so they keep no animation state but `playing`.
 */
#include "ui/toolkit/overlays/overlay.h"

#include <cmath>
#include <optional>

#include "engine/engine.h"

namespace orvessa {
namespace {

// Reuses one painter: overlays are painted many times a second, and a new painter would allocate its path each time.
class Easel {
 public:
  void Paint(Painter& target, const auto& draw) {
    // The painter is built for one pixel density, so a target with another needs a new one.
    if (!painter || painter->PixelsPerUnit() != target.PixelsPerUnit()) painter.emplace(sheet, target.PixelsPerUnit());
    sheet.Clear();
    painter->Begin();
    // Copied each time, because the reused painter still has the settings of the overlay before.
    painter->fill = target.fill;
    painter->stroke = target.stroke;
    painter->lineWidth = target.lineWidth;
    painter->roundCaps = target.roundCaps;
    draw(*painter);
    target.Target().Add(sheet, {}, 1, NoClip);
  }

 private:
  DrawList sheet;
  std::optional<Painter> painter;
};

}  // namespace

Overlay::Overlay(std::string_view elementName) {
  SetName(elementName);
  SetPickable(false);
  Set(style::Position, Position::Absolute).Set(style::Inset, 0);
  SetPainter([this](Painter& target) {
    thread_local Easel easel;
    easel.Paint(target, [this](Painter& painter) { Draw(painter); });
  });
}

LoopingOverlay::LoopingOverlay(std::string_view elementName, Pace pace, std::function<bool()> active)
    : Overlay(elementName), loopSeconds(pace.loopSeconds) {
  Every(pace.stepSeconds, [this, active = std::move(active)] {
    // The old state is kept so that the step after the end repaints once more and removes the last
    // picture.
    const bool played = std::exchange(playing, active() && IsVisible());
    if (playing || played) Repaint();
  });
}

void LoopingOverlay::Draw(Painter& painter) const {
  // At 4 seconds and a loop of 1.6 the quotient is 2.5 and the phase 0.5.
  if (playing) DrawPhase(painter, static_cast<float>(std::fmod(Engine::Current().frame.now / loopSeconds, 1.0)));
}

void TraceFrame(Painter& painter, const Rect& area, float inset) {
  painter.Begin();
  const Rect frame{area.x + inset, area.y + inset, area.width - 2 * inset, area.height - 2 * inset};
  if (!frame.IsEmpty()) painter.Rectangle(frame);
}

}  // namespace orvessa
