// Paints the pictures of the immediate-mode skin, in the colours of the style sheets.
#include <string>
#include <vector>

#include "modelling/base.h"
#include "modelling/output.h"

namespace modelling {
namespace {

// A colour as the screen shows it, with straight alpha.
constexpr Vec4 Shown(uint32_t rgb, float alpha) {
  return {(rgb >> 16 & 255) / 255.0f, (rgb >> 8 & 255) / 255.0f, (rgb & 255) / 255.0f, alpha};
}
constexpr Vec4 Linen(float alpha) { return Shown(0xf1ebdf, alpha); }
constexpr Vec4 Light(float alpha) { return Shown(0xfff4e2, alpha); }
// An edge with alpha 0 has no weight in PaintBox, so a box without one needs no case of its own.
constexpr Vec4 Lamp = Shown(0xf2b867, 1), Well = Shown(0, 0.3f), NoEdge{0};

struct Shape {
  int side;
  float radius;
};
// Round's radius is half its side, which makes the box a circle 128 pixels wide.
constexpr Shape Surface{48, 12}, Control{24, 6}, Round{128, 64};

struct Box {
  std::string name;
  Shape shape;
  Vec4 ground, edge = NoEdge;
  float edgeWidth = 1;
};

std::vector<Box> Boxes() {
  std::vector<Box> boxes{{"panel", Surface, Shown(0x0f181c, 0.9f)},
                         {"window", Surface, Shown(0x0f181c, 0.96f)},
                         {"inset", Control, Well, Linen(0.16f)},
                         {"inset-hover", Control, Well, Linen(0.34f)},
                         {"inset-selected", Control, Well, Linen(1)},
                         {"slot", Control, Well, Linen(0.12f)},
                         {"slot-hover", Control, Light(0.09f), Linen(0.12f)},
                         {"slot-pressed", Control, Light(0.04f), Linen(0.12f)},
                         {"slot-equipped", Control, Well, Linen(0.6f)},
                         {"slot-selected", Control, Well, Lamp, 2}};
  // Both buttons get the same four states, and the names are built from the base name: "button"
  // also yields button-hover, button-pressed and button-selected. The selected one keeps the
  // ground and gets the lamp's edge, 1 pixel wide on the button and 3 on the round one.
  for (const Box& button : {Box{"button", Control, Light(0.09f)}, Box{"round", Round, Light(0.09f), NoEdge, 3}}) {
    boxes.push_back(button);
    boxes.push_back({button.name + "-hover", button.shape, Light(0.15f)});
    boxes.push_back({button.name + "-pressed", button.shape, Light(0.05f)});
    boxes.push_back({button.name + "-selected", button.shape, button.ground, Lamp, button.edgeWidth});
  }
  return boxes;
}

// The distance from the edge in pixels; below 0 outside.
float DepthInside(const Shape& shape, Vec2 point) {
  // Folds the box into one quarter and measures from the centre of that corner's circle. In a
  // Control, 24 wide with radius 6, the point (0.5, 12) gives the corner (5.5, -6) and so 6 - 5.5
  // = 0.5. The last term counts only where both parts are negative: at the middle it adds 6, for a
  // depth of 12.
  const float half = shape.side / 2.0f;
  const Vec2 corner = glm::abs(point - half) - (half - shape.radius);
  return shape.radius - glm::length(glm::max(corner, 0.0f)) - std::min(std::max(corner.x, corner.y), 0.0f);
}

// Asks for the colour at the centre of each pixel, row by row, and stores it as red, green, blue
// and alpha. Channels must lie between 0 and 1, or they would not fit into a byte.
template <class F>
std::string Paint(int side, F colorAt) {
  std::vector<uint8_t> pixels;
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      const Vec4 color = colorAt(Vec2(x, y) + 0.5f);
      for (int channel = 0; channel < 4; ++channel) pixels.push_back(uint8_t(std::lround(color[channel] * 255)));
    }
  }
  return EncodePng(side, side, pixels);
}

std::string PaintBox(const Box& box) {
  return Paint(box.shape.side, [&](Vec2 point) {
    const float depth = DepthInside(box.shape, point);
    // Lays the edge over the ground. For "inset", ground 0.3 and edge 0.16 give alpha 0.3 + 0.7 *
    // 0.16 = 0.412, and the edge's share of the colour is 0.16 / 0.412 = 0.39. The ground's alpha
    // must be above 0, or the division would be 0 by 0 where there is no edge. The half pixels
    // smooth both borders.
    const float edge = box.edge.a * Saturate(box.edgeWidth + 0.5f - depth), alpha = Mix(box.ground.a, 1, edge);
    return Vec4(glm::mix(Vec3(box.ground), Vec3(box.edge), edge / alpha), alpha * Saturate(depth + 0.5f));
  });
}

// The mark of the program: an O with the lamp in it.
std::string PaintCrest() {
  constexpr int Side = 64;
  constexpr float Ring = 29, HalfLine = 2, Dot = 6;
  return Paint(Side, [](Vec2 point) {
    const float out = glm::length(point - Side / 2.0f);
    // The dot is gone at 6.5 and the ring starts at 26.5, so the switch at 14.5 falls where both
    // are transparent.
    if (out < Ring / 2) return Vec4(Vec3(Lamp), Saturate(Dot + 0.5f - out));
    return Linen(Saturate(HalfLine + 0.5f - std::abs(out - Ring)));
  });
}

// A sign of a few strokes, on a grid of 16.
struct Sign {
  std::string name;
  std::vector<std::vector<Vec2>> strokes;
};

std::vector<Sign> Signs() {
  return {{"arrow", {{{8, 1}, {13, 14}, {8, 11}, {3, 14}, {8, 1}, {8, 11}}}},
          {"plus", {{{8, 3}, {8, 13}}, {{3, 8}, {13, 8}}}},
          {"stop", {{{4, 4}, {12, 4}, {12, 12}, {4, 12}, {4, 4}}}},
          {"chat", {{{2, 3}, {14, 3}, {14, 11}, {7, 11}, {4, 14}, {4, 11}, {2, 11}, {2, 3}}}},
          {"attack", {{{3, 2}, {13, 14}}, {{13, 2}, {3, 14}}, {{9, 13}, {13, 10}}, {{7, 13}, {3, 10}}}},
          {"fire", {{{8, 1}, {13, 9}, {11, 14}, {5, 14}, {3, 9}, {5, 5}, {7, 8}, {8, 1}}}},
          {"run", {{{3, 3}, {8, 8}, {3, 13}}, {{8, 3}, {13, 8}, {8, 13}}}},
          {"potion", {{{6, 2}, {10, 2}, {10, 6}, {13, 14}, {3, 14}, {6, 6}, {6, 2}}, {{5, 10}, {11, 10}}}},
          {"target", {{{8, 1}, {8, 6}}, {{8, 10}, {8, 15}}, {{1, 8}, {6, 8}}, {{10, 8}, {15, 8}}}}};
}

std::string PaintSign(const Sign& sign) {
  constexpr int Side = 64;
  constexpr float Cell = Side / 16.0f, HalfLine = 2.2f;
  return Paint(Side, [&](Vec2 point) {
    float nearest = Side;
    for (const std::vector<Vec2>& stroke : sign.strokes) {
      for (size_t i = 1; i < stroke.size(); ++i) {
        const Vec2 from = stroke[i - 1] * Cell, way = stroke[i] * Cell - from;
        // Measures to the nearest point of the line, held between its two ends by Saturate. Two
        // equal points in a row would divide 0 by 0.
        nearest = std::min(
            nearest, glm::distance(point, from + way * Saturate(glm::dot(point - from, way) / glm::dot(way, way))));
      }
    }
    return Linen(Saturate(HalfLine + 0.5f - nearest));
  });
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) {
  using namespace modelling;
  return RunMaker(argc, argv, [](const std::filesystem::path& resources) {
    const std::filesystem::path folder = resources / "MobileSkin";
    for (const Box& box : Boxes()) SaveFile(folder / (box.name + ".png"), PaintBox(box));
    for (const Sign& sign : Signs()) SaveFile(folder / (sign.name + ".png"), PaintSign(sign));
    SaveFile(folder / "crest.png", PaintCrest());
  });
}
