/*
 * Strokes a pulsing frame and, over it, a tail of short lines that follow the phase round the same
 * edge. Positions are shares of a lap, so a lap takes equally long on a cell of any size.
 */
#include "ui/toolkit/overlays/toolkit_auto_use_effect.h"

#include <algorithm>
#include <cmath>

namespace orvessa {
namespace {

constexpr double StepSeconds = 0.066, LapSeconds = 1.6;
constexpr float FrameInset = 2;
constexpr int CometPieces = 10, HeadPieces = 2;
constexpr float PieceOfLap = 0.024f;

// Returns the point that is reached after `laps` rounds along a frame of this size, clockwise from its top left corner.
Vec2 AlongFrame(Vec2 size, float laps) {
  // Subtracting the floor also wraps negative laps: -0.024 becomes 0.976, so the tail can reach
  // back across the start.
  const float way = (laps - std::floor(laps)) * 2 * (size.x + size.y);
  const auto walked = [&](float before, float side) { return std::clamp(way - before, 0.0f, side); };
  // Adds the way along the top and right sides and takes off that along the bottom and left. For
  // 100 by 40 and 0.75 laps the way is 210: x is 100 - 70, y is 40 - 0, before the inset.
  return FrameInset + Vec2(walked(0, size.x) - walked(size.x + size.y, size.x),
                           walked(size.x, size.y) - walked(2 * size.x + size.y, size.y));
}

}  // namespace

ToolkitAutoUseEffect::ToolkitAutoUseEffect(std::function<bool()> active)
    : LoopingOverlay("auto-use-animation", {StepSeconds, LapSeconds}, std::move(active)) {}

void ToolkitAutoUseEffect::DrawPhase(Painter& painter, float phase) const {
  const Vec2 size = ContentRect().Size() - 2 * FrameInset;
  if (size.x <= 0 || size.y <= 0) return;
  TraceFrame(painter, ContentRect(), FrameInset);
  painter.lineWidth = 1.5f;
  painter.stroke = {0.25f, 0.9f, 0.42f, 0.5f + 0.2f * std::sin(glm::radians(360 * phase))};
  painter.Stroke();

  for (int piece = 0; piece < CometPieces; ++piece) {
    const float behind = static_cast<float>(piece);
    painter.Begin();
    painter.MoveTo(AlongFrame(size, phase - PieceOfLap * behind));
    painter.LineTo(AlongFrame(size, phase - PieceOfLap * (behind + 1)));
    painter.lineWidth = piece < HeadPieces ? 2.8f : 1.8f;
    // Fades from 1 at the head to 0.1 at the last piece.
    painter.stroke = {0.6f, 1, 0.7f, 1 - behind / CometPieces};
    painter.Stroke();
  }
}

}  // namespace orvessa
