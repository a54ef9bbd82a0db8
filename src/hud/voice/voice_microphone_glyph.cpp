/*
 * Draws a microphone from stroked lines, with all coordinates as shares of the shorter side so
 * that the shape stays the same at any size. SetActive asks for a repaint only on a real change,
 * and Draw then picks the colour and the strike.
 */
#include "hud/voice/voice_microphone_glyph.h"

#include "engine/draw/painter.h"

namespace orvessa {
namespace {

constexpr Color Speaking{0.35f, 1, 0.55f, 1}, Silent{0.8f, 0.83f, 0.87f, 1};
constexpr float SmallestSide = 20, ThinnestLine = 1.5f, LineShare = 0.07f;

}  // namespace

VoiceMicrophoneGlyph::VoiceMicrophoneGlyph() {
  SetPickable(false);
  Set(style::FlexGrow, 1).Set(style::MinWidth, SmallestSide).Set(style::MinHeight, SmallestSide);
  SetPainter([this](Painter& painter) { Draw(painter); });
}

void VoiceMicrophoneGlyph::SetActive(bool value) {
  if (std::exchange(active, value) != value) Repaint();
}

void VoiceMicrophoneGlyph::Draw(Painter& painter) const {
  const Rect box = ContentRect();
  const float size = std::min(box.width, box.height);
  // Shares count from the top left corner, so in a wider box the spare room stays on the right.
  const auto at = [&](float x, float y) { return Vec2(box.x + size * x, box.y + size * y); };
  const auto line = [&](Vec2 from, Vec2 to) {
    painter.MoveTo(from);
    painter.LineTo(to);
  };
  painter.stroke = active ? Speaking : Silent;
  // A side of 20 would give 1.4, so the line is 1.5 wide; a side of 40 gives 2.8.
  painter.lineWidth = std::max(size * LineShare, ThinnestLine);
  painter.roundCaps = true;
  painter.Begin();
  painter.MoveTo(at(0.34f, 0.25f));
  painter.CurveTo(at(0.34f, 0.02f), at(0.66f, 0.02f), at(0.66f, 0.25f));
  painter.LineTo(at(0.66f, 0.5f));
  painter.CurveTo(at(0.66f, 0.72f), at(0.34f, 0.72f), at(0.34f, 0.5f));
  // Closing the path draws the left side of the capsule.
  painter.Close();
  painter.MoveTo(at(0.2f, 0.45f));
  painter.CurveTo(at(0.2f, 0.9f), at(0.8f, 0.9f), at(0.8f, 0.45f));
  line(at(0.5f, 0.79f), at(0.5f, 0.95f));
  line(at(0.32f, 0.95f), at(0.68f, 0.95f));
  if (!active) line(at(0.14f, 0.15f), at(0.86f, 0.85f));
  painter.Stroke();
}

}  // namespace orvessa
