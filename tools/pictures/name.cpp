/*
 * Draws a name as a picture in two steps. WriteName moves a Pen along the strokes of the letters,
 * which leaves a list of short straight pieces, and PaintName then asks for each pixel how far it
 * is from the nearest piece. The pen is finished before painting starts, because the painting
 * threads share it and only read it.
 */
#include "pictures/name.h"

#include <algorithm>

namespace modelling {
namespace {

/// Collects straight pieces, measured in heights of a letter; y runs down.
class Pen {
 public:
  struct Piece {
    Vec2 from, to;
  };

  Pen& Move(Vec2 point) {
    at = point;
    return *this;
  }
  Pen& Line(Vec2 point) {
    // `at` stays relative to the letter and `left` is added only here, so each letter has to begin
    // with a Move after NextLetter.
    pieces.push_back({at + Vec2(left, 0), point + Vec2(left, 0)});
    return Move(point);
  }
  Pen& Curve(Vec2 first, Vec2 second, Vec2 end) {
    const Vec2 start = at;
    for (int i = 1; i <= Steps / 2; ++i) {
      const float t = 2.0f * i / Steps, u = 1 - t;
      Line(start * u * u * u + 3 * u * t * (first * u + second * t) + end * t * t * t);
    }
    return *this;
  }
  Pen& Arc(Vec2 center, float radius, float from, float to) {
    // Starts at 1 because the pen should already stand at the angle `from`; otherwise a straight
    // piece joins the two places.
    for (int i = 1; i <= Steps; ++i) {
      const float angle = glm::radians(Mix(from, to, float(i) / Steps));
      Line(center + radius * Vec2(std::cos(angle), std::sin(angle)));
    }
    return *this;
  }
  void NextLetter(float width, float gap) { left += width + gap; }

  float DistanceTo(Vec2 point) const {
    float least = INFINITY;
    for (const auto& [from, to] : pieces) {
      // Finds the nearest place on the piece, from 0 at its start to 1 at its end. The piece needs
      // some length, or this divides zero by zero.
      const float along = Saturate(glm::dot(point - from, to - from) / glm::dot(to - from, to - from));
      const Vec2 way = point - glm::mix(from, to, along);
      least = std::min(least, glm::dot(way, way));
    }
    return std::sqrt(least);
  }

  float left = 0;

 private:
  static constexpr int Steps = 48;
  Vec2 at;
  std::vector<Piece> pieces;
};

Pen WriteName() {
  Pen pen;
  pen.Move({1, 0.5f}).Arc({0.5f, 0.5f}, 0.5f, 0, 360).NextLetter(1, 0.36f);
  pen.Move({0, 1}).Line({0, 0}).Line({0.3f, 0}).Arc({0.3f, 0.27f}, 0.27f, -90, 90).Line({0, 0.54f});
  pen.Move({0.28f, 0.54f}).Line({0.58f, 1}).NextLetter(0.58f, 0.2f);
  pen.Move({0, 0}).Line({0.42f, 1}).Line({0.84f, 0}).NextLetter(0.84f, 0.28f);
  pen.Move({0.5f, 0}).Line({0, 0}).Line({0, 1}).Line({0.5f, 1});
  pen.Move({0, 0.49f}).Line({0.42f, 0.49f}).NextLetter(0.5f, 0.34f);
  for (const float gap : {0.34f, 0.24f}) {
    pen.Move({0.5f, 0.13f}).Curve({0.44f, 0.04f}, {0.35f, 0}, {0.26f, 0});
    pen.Curve({0.11f, 0}, {0.02f, 0.1f}, {0.02f, 0.24f}).Curve({0.02f, 0.56f}, {0.53f, 0.42f}, {0.53f, 0.75f});
    pen.Curve({0.53f, 0.9f}, {0.43f, 1}, {0.27f, 1}).Curve({0.15f, 1}, {0.05f, 0.94f}, {0, 0.84f});
    pen.NextLetter(0.53f, gap);
  }
  pen.Move({0, 1}).Line({0.42f, 0}).Line({0.84f, 1}).Move({0.15f, 0.66f}).Line({0.69f, 0.66f}).NextLetter(0.84f, 0);
  return pen;
}

}  // namespace

Picture PaintName() {
  constexpr float LetterPixels = 128, HalfLine = 0.03f, LampRadius = 0.1f, Margin = 0.05f;
  const Vec3 linen = Rgb(0xf1ebdf), lamp = Rgb(0xf2b867);
  const Pen pen = WriteName();
  // The letters and gaps add up to 6.58, so with both margins the width is 6.68 * 128 = 855.04,
  // rounded up to 856 pixels. The height is 1.1 * 128 = 140.8, so 141.
  const glm::ivec2 size = glm::ceil((Vec2(pen.left, 1) + 2 * Margin) * LetterPixels);
  return Painted(size.x, size.y, [&](Vec2 pixel) {
    const Vec2 point = pixel / LetterPixels - Margin;
    // Exactly on an edge this gives 0.5, and half a pixel to either side it gives 0 or 1, which
    // makes the edge smooth.
    const auto covered = [](float inside) { return Saturate(inside * LetterPixels + 0.5f); };
    return Vec4(linen, 1) * covered(HalfLine - pen.DistanceTo(point)) +
           Vec4(lamp, 1) * covered(LampRadius - glm::distance(point, Vec2(0.5f)));
  });
}

}  // namespace modelling
