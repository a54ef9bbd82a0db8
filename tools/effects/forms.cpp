/*
 * Draws three pictures and builds four meshes in memory and puts their bytes into the caller's map
 * under their file names. For a picture, Png asks a paint function for the brightness and opacity
 * at many points and averages them into pixels. For a mesh, a builder lists numbered points,
 * Facets collects triangles between them, and Geometry turns both into JSON. The two halves are
 * tied together: meshes take their shading from the last cell of the picture "shapes", so moving
 * that cell changes their look.
 */
#include "effects/forms.h"

#include <array>
#include <optional>

#include "modelling/output.h"

namespace modelling::effects {
namespace {

/// The tone of a point from -1 to 1, y upwards. Empty when the shape does not cover it.
using Tone = std::optional<float>;

constexpr float Lit = 1, Shaded = 0.72f;

/// The position of a point relative to a polygon with that many sides: 1 on its edge.
float InPolygon(Vec2 p, int sides) {
  // The angle is measured from straight up, so one corner points upwards at distance 1. The middle
  // of a side lies nearer, at cos(step / 2), which is 0.866 for six sides.
  const float step = 2 * Pi / sides;
  return glm::length(p) * std::cos(glm::mod(std::atan2(p.x, p.y), step) - step / 2) / std::cos(step / 2);
}

Tone SignAt(Sign sign, Vec2 p) {
  const Vec2 far = glm::abs(p);
  // The left half is lit and the right half shaded, which makes a flat outline look folded along
  // its middle.
  const auto halved = [&](bool inside) { return inside ? Tone(p.x < 0 ? Lit : Shaded) : Tone(); };
  switch (sign) {
    case Sign::Shard: return halved(far.x / 0.42f + far.y < 1);
    case Sign::Star:
      // The tips lie on the axes at distance 1. On a diagonal the edge is where 3.6 * x = 1, so
      // the waist is only 0.28 wide.
      if (std::min(far.x, far.y) * 2.6f + std::max(far.x, far.y) > 1) return {};
      return (p.x * p.y > 0) == (far.x > far.y) ? Lit : Shaded;
    case Sign::Leaf: return halved(far.x < std::min({0.5f, (1 - p.y) * 0.6f, (1 + p.y) * 0.95f}));
    // The lit part is a smaller pentagon around (-0.25, -0.25), cut off by the outline.
    case Sign::Puff: return InPolygon(p, 7) > 1 ? Tone() : InPolygon(p + Vec2(0.25f), 5) < 0.85f ? Lit : 0.84f;
    case Sign::Flame:
      if (std::abs(p.x - 0.12f * std::max(p.y, 0.0f)) > std::min((1 - p.y) * 0.4f, (1.1f + p.y) * 1.1f)) return {};
      return far.x < std::min((0.2f - p.y) * 0.36f, 1 + p.y) ? Lit : Shaded;
    case Sign::Circle: {
      const float rim = InPolygon(p, 12), inner = InPolygon(p, 6);
      return rim < 1 && rim > 0.92f ? Lit : inner < 0.86f && inner > 0.81f ? Shaded : Tone();
    }
    case Sign::Shield: return halved(p.y < 0.95f - 0.3f * far.x && far.x < std::min(0.72f, (1 + p.y) * 0.85f));
    // This cell is a ramp from dark to bright and has no outline. Facets picks the tone of a
    // mesh's triangles from it.
    case Sign::Tones: return Mix(0.2f, 1, (p.x + 1) / 2);
  }
  return {};
}

/// `paint` gets a point from 0 to 1, y downwards, and gives brightness and opacity. Edges are smoothed.
std::string Png(int width, int height, const std::function<Vec2(Vec2)>& paint) {
  constexpr int Samples = 4;
  std::vector<uint8_t> rgba;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      float light = 0, cover = 0;
      for (int i = 0; i < Samples * Samples; ++i) {
        const Vec2 painted =
            paint((Vec2(x, y) + (Vec2(i % Samples, i / Samples) + 0.5f) / float(Samples)) / Vec2(width, height));
        // Brightness is weighted by opacity, so empty samples do not darken an edge. With 4 of 16
        // samples covered at 0.72, grey is 255 * 0.72 = 184 and opacity is 255 * 4 / 16 = 64. A
        // pixel without cover becomes transparent white.
        light += painted.x * painted.y;
        cover += painted.y;
      }
      const auto grey = uint8_t(std::lround(255 * (cover > 0 ? light / cover : Lit)));
      rgba.insert(rgba.end(), {grey, grey, grey, uint8_t(std::lround(255 * cover / (Samples * Samples)))});
    }
  }
  return EncodePng(width, height, rgba);
}

Vec2 Shapes(Vec2 at) {
  constexpr float Margin = 1.06f;  // so that no cell bleeds into the next
  // The margin stretches p to 1.06, and points beyond 1 stay empty. A shape that reaches 1 thus
  // ends about 3.6 pixels before the border of a 128 pixel cell. The cell number counts down the
  // columns: column 1, row 0 is 2, the Leaf.
  const Vec2 cell = at * Vec2(SignColumns, SignRows), p = (glm::fract(cell) * 2.0f - 1.0f) * Vec2(Margin, -Margin);
  const Tone tone =
      std::max(std::abs(p.x), std::abs(p.y)) < 1 ? SignAt(Sign(int(cell.x) * SignRows + int(cell.y)), p) : Tone();
  return {tone.value_or(0), tone.has_value()};
}

/// A ray that runs to a point at its far end.
Vec2 Band(Vec2 at) {
  // Half the width of the ray shrinks from 0.95 at the near end to 0.05 at the far end. It never
  // gets to 0, so the division holds.
  const float across = std::abs(2 * at.y - 1) / (0.95f - 0.9f * at.x);
  return {across < 0.45f ? Lit : Shaded, across < 1 ? Ease(0, 0.08f, at.x) * Ease(1, 0.5f, at.x) : 0};
}

// Only the opacity falls off, as a square: 1 in the middle, 0.25 halfway out and 0 from the edge
// on, so the corners stay empty.
Vec2 Spark(Vec2 at) { return {1, Square(Saturate(1 - 2 * glm::distance(at, Vec2(0.5f))))}; }

/// Triangles of one tone each, between numbered points. In a mesh x is forward and y up.
class Facets {
 public:
  void Add(std::array<int, 3> triangle, float tone) {
    for (const int point : triangle) {
      points.push_back(point);
      // The three corners get the same place in the ramp, so the triangle has one flat tone. Tone
      // 0.5 gives 0.875, the middle of the last column, and 0.75 is the middle of the second row.
      // Tones from 0 to 1 stay a tenth of a cell away from its sides.
      uv.insert(uv.end(), {(SignColumns - 0.9f + 0.8f * tone) / SignColumns, 0.75f});
    }
  }

  // Points are repeated for each triangle, because neighbours need different tones at the same
  // point. "vertices" keeps the number of the point behind each corner, which matters for the
  // crown: its frames store places by point, not by corner.
  Json::Members Geometry(const std::vector<Vec3>& places) const {
    std::vector<float> positions;
    std::vector<int> indices;
    for (const int point : points) {
      positions.insert(positions.end(), {places[point].x, places[point].y, places[point].z});
      indices.push_back(int(indices.size()));
    }
    return {{"sections", Json::List({Json::Object({{"texture", "SkillEffects/textures/shapes"},
                                                   {"positions", Json::List(positions)},
                                                   {"uv", Json::List(uv)},
                                                   {"indices", Json::List(indices)},
                                                   {"vertices", Json::List(points)}})})}};
  }

 private:
  std::vector<int> points;
  std::vector<float> uv;
};

Json::Members Gem() {
  constexpr float Tones[] = {1, 0.55f, 0.8f, 0.35f};
  Facets facets;
  for (int side = 0; side < 4; ++side) {
    facets.Add({4, side, (side + 1) % 4}, Tones[side]);
    // A lower face takes the next side's tone, darkened. Below the face of tone 1 lies one of 0.55
    // * 0.6 = 0.33.
    facets.Add({5, side, (side + 1) % 4}, Tones[(side + 1) % 4] * 0.6f);
  }
  return facets.Geometry({{1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {0, -1, 0}});
}

/// An upright sickle, whose width is `breadth` times its radius. It has a ridge, so that it is visible from its edge,
/// too.
Json::Members Arc(float breadth) {
  constexpr int Steps = 8;
  std::vector<Vec3> places;
  Facets facets;
  for (int step = 0; step <= Steps; ++step) {
    // Squaring `along` moves the widest place to about 0.71 of the way, while both ends still run
    // to a point.
    const float along = float(step) / Steps, angle = Mix(1.3f, -1.1f, along),
                width = breadth * std::sin(Pi * along * along);
    const Vec3 out(std::cos(angle), std::sin(angle), 0), side(0, 0, width * 0.3f);
    places.insert(places.end(), {out, out * (1 - width) + side, out * (1 - width) - side});
    // Each step has three points: the outer edge and two inner ones to the left and right. The
    // triangles may name points of the next step before these exist, since places are looked up
    // only in Geometry. The last step has no successor and adds none.
    for (int at = 3 * step, flank = 1; step < Steps && flank <= 2; ++flank) {
      facets.Add({at, at + 3, at + flank}, 1);
      facets.Add({at + 3, at + 3 + flank, at + flank}, 0.7f);
    }
  }
  return facets.Geometry(places);
}

/// A ring of teeth that rise and sink in a wave.
void AddCrown(Files& files) {
  constexpr int Teeth = 12, Frames = 8;
  const auto frame = [](int number) {
    std::vector<Vec3> places;
    for (int tooth = 0; tooth < Teeth; ++tooth) {
      const auto round = [](float teeth) { return Vec3(Wave(teeth / Teeth + 0.25f), 0, Wave(teeth / Teeth)); };
      // Three waves run round the crown, so every fourth tooth has the same height.
      const float height = 0.6f + 0.35f * Wave(float(number) / Frames + 3.0f * tooth / Teeth);
      places.insert(places.end(),
                    {round(tooth) * 0.85f, round(tooth + 0.5f) * 0.85f, round(tooth + 0.5f) + Vec3(0, height, 0)});
    }
    return places;
  };
  Facets facets;
  for (int at = 0; at < 3 * Teeth; at += 3) {
    facets.Add({at, at + 1, at + 2}, 1);
    // The remainder joins the last tooth to the first.
    facets.Add({at + 1, (at + 3) % (3 * Teeth), at + 2}, 0.62f);
  }
  std::string& bytes = files["meshes/crown.bytes"];
  for (int number = 0; number < Frames; ++number) {
    for (const Vec3& place : frame(number)) {
      for (int axis = 0; axis < 3; ++axis) {
        // A coordinate from -1 to 1 becomes 16 bits, low byte first: 0 gives 32768, the bytes 0
        // and 128. Values outside that range would not fit. frameMin and frameSpan below describe
        // the same range and must change with it.
        const long steps = std::lround((place[axis] + 1) / 2 * 65535);
        bytes.append({char(steps & 255), char(steps >> 8)});
      }
    }
  }
  Json::Members geometry = facets.Geometry(frame(0));
  geometry.insert(geometry.end(), {{"vertexCount", 3 * Teeth},
                                   {"frameCount", Frames},
                                   {"rate", 10},
                                   {"frameMin", Vector(Vec3(-1))},
                                   {"frameSpan", Vector(Vec3(2))},
                                   {"frameAsset", "SkillEffects/meshes/crown"}});
  files["meshes/crown.json"] = Json::Object(geometry).Text();
}

}  // namespace

void AddTextures(Files& files) {
  constexpr int Cell = 128;
  files["textures/shapes.png"] = Png(Cell * SignColumns, Cell * SignRows, Shapes);
  files["textures/band.png"] = Png(128, 64, Band);
  files["textures/spark.png"] = Png(64, 64, Spark);
}

void AddMeshes(Files& files) {
  files["meshes/gem.json"] = Json::Object(Gem()).Text();
  files["meshes/arc.json"] = Json::Object(Arc(0.24f)).Text();
  files["meshes/sweep.json"] = Json::Object(Arc(0.13f)).Text();
  AddCrown(files);
}

}  // namespace modelling::effects
