/*
 * Draws signs as icons from short path texts. A text becomes runs of points, the distance of a
 * pixel from those runs becomes its coverage, and the coverage mixes the sign with its ground.
 * Distances are measured in grid units and scaled to pixels last, so the soft edge of a sign stays
 * one pixel wide at any size.
 */
#include <iterator>
#include <sstream>

#include "icons/icons.h"
#include "icons/signs.h"

namespace modelling {
namespace {

constexpr float Grid = 24, LineRadius = 1, CarvedRadius = 0.62f;
constexpr uint32_t Linen = 0xf4eee2;

/// A path of a sign, with its curves cut into straight pieces.
class Path {
 public:
  Path(std::string_view text, bool closed) : in{std::string(text)} {
    // Follow takes exactly the numbers that belong to the letter. A text has to open with M or O,
    // since the other commands continue the last run.
    for (char command; in >> command;) Follow(command);
    for (std::vector<Vec2>& run : runs)
      if (closed) run.push_back(run.front());
  }

  /// The distance of a point from the path. Below zero inside a closed path; with `filled` false it is measured to the
  /// line itself.
  float Distance(Vec2 point, bool filled) const {
    // An empty path keeps this distance of 24, which adds nothing to the body and carves nothing
    // from it.
    float nearest = Grid;
    bool inside = false;
    for (const std::vector<Vec2>& run : runs) {
      for (size_t i = 1; i < run.size(); ++i) {
        const Vec2 a = run[i - 1] - point, b = run[i] - point, along = b - a;
        nearest = std::min(nearest,
                           glm::length(a + along * Saturate(-glm::dot(a, along) / (glm::dot(along, along) + 1e-9f))));
        // Counts the edges to the right of the point: an odd number means inside, so an outline
        // within another flips back to outside. Level edges fail the first test, which keeps
        // along.y from being zero in the division.
        if ((a.y > 0) != (b.y > 0) && a.x - a.y * along.x / along.y > 0) inside = !inside;
      }
    }
    return filled && inside ? -nearest : nearest;
  }

 private:
  static constexpr int Pieces = 24;

  float Number() { return *std::istream_iterator<float>(in); }
  // The braces fix the order of the two reads, x before y; plain call arguments would not.
  Vec2 Point() { return {Number(), Number()}; }

  void Follow(char command) {
    if (command == 'M' || command == 'O') runs.emplace_back();
    const Vec2 first = Point();
    if (command == 'M' || command == 'L') return runs.back().push_back(first);
    if (command == 'Q') return Curve({runs.back().back(), first, Point()});
    if (command == 'C') return Curve({runs.back().back(), first, Point(), Point()});
    const float radius = Number();
    const Vec2 angles = glm::radians(command == 'A' ? Point() : Vec2(0, 360));
    for (int i = 0; i <= 2 * Pieces; ++i) {
      const float angle = Mix(angles.x, angles.y, i / (2.0f * Pieces));
      runs.back().push_back(first + radius * Vec2(std::cos(angle), std::sin(angle)));
    }
  }

  void Curve(const std::vector<Vec2>& controls) {
    for (int i = 1; i <= Pieces; ++i) {
      std::vector<Vec2> points = controls;
      // Each pass mixes neighbours and drops the last point, until the one left lies on the curve.
      // This works for three controls as for four.
      for (; points.size() > 1; points.pop_back())
        for (size_t j = 0; j + 1 < points.size(); ++j)
          points[j] = glm::mix(points[j], points[j + 1], float(i) / Pieces);
      runs.back().push_back(points[0]);
    }
  }

  std::istringstream in;
  std::vector<std::vector<Vec2>> runs;
};

/// Computes how much of each pixel is covered by a symbol that is `size` pixels wide, in the middle of a square.
class Cover {
 public:
  Cover(const Sign& sign, int side, float size)
      : filled(sign.filled, true),
        line(sign.line, false),
        carved(sign.carved, false),
        middle(side / 2.0f),
        scale(size / Grid) {}

  float At(Vec2 pixel) const {
    const Vec2 point = (pixel - middle) / scale + Grid / 2;
    const float body = std::min(filled.Distance(point, true), line.Distance(point, false) - LineRadius);
    // A distance of 0 gives one half, and half a pixel to either side gives 1 or 0. The carved
    // line cuts because the larger distance wins.
    return Saturate(0.5f - std::max(body, CarvedRadius - carved.Distance(point, false)) * scale);
  }

 private:
  Path filled, line, carved;
  float middle, scale;
};

}  // namespace

Picture SignIcon(std::string_view sign, uint32_t ground) {
  // Small enough to stay whole where the icon is cut to a disc.
  const Cover cover(SignNamed(sign), IconCell, IconSide * 0.64f);
  return Painted(IconCell, IconCell, [&](Vec2 pixel) {
    const float down = pixel.y / IconCell;
    const float glow = Ease(0.62f, 0, glm::distance(pixel / float(IconCell), Vec2(0.42f, 0.36f)));
    // Reading the sign 1.5 pixels to the left and 2.5 up makes its shadow fall to the lower right.
    const float shade = cover.At(pixel - Vec2(1.5f, 2.5f));
    const Vec3 behind = Rgb(ground) * Mix(1.1f, 0.45f, down) * (1 + 0.35f * glow) * (1 - 0.45f * shade);
    return Vec4(glm::mix(behind, Rgb(Linen) * Mix(1.05f, 0.85f, down), cover.At(pixel)), 1);
  });
}

Picture SkillIcon(const sample::Skill& skill) {
  constexpr uint32_t Grounds[] = {0x8c4636, 0x3f6c82, 0x557f56, 0x5d8385, 0x6e5a8e, 0xa5793f};  // by kind
  return SignIcon(skill.sign, Grounds[int(skill.kind)]);
}

Picture BareSign(std::string_view sign, int side) {
  const Cover cover(SignNamed(sign), side, float(side));
  return Painted(side, side, [&](Vec2 pixel) { return Vec4(Rgb(Linen), 1) * cover.At(pixel); });
}

}  // namespace modelling
