/*
 * Turns a shape into a picture by finding the nearest facet at nine samples in each pixel. Project
 * first places the facets on the film and drops those behind the camera, turned away or off the
 * film. Bands of eight pixel rows then run in parallel: each draws the projections into its own
 * samples, lights what is left, averages it and blends in the background. The list of projections
 * must not change until the last band is done, because the samples point into it.
 */
#include "pictures/photograph.h"

#include <algorithm>
#include <array>

namespace modelling {
namespace {

constexpr int Grain = 3;  // samples along each side of a pixel
constexpr int BandRows = 8;
constexpr float NearestDepth = 0.05f;

float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }

/// A facet on the film, measured in samples.
struct Projection {
  const Facet* facet;
  std::array<Vec2, 3> points;
  Vec3 nearness;  // 1 / depth of each corner
  float area;
  Vec2 least, most;

  /// The share of each corner in `point`, on the film. One is negative outside.
  Vec3 SharesAt(Vec2 point) const {
    const Vec2 a = points[0] - point, b = points[1] - point, c = points[2] - point;
    // Each cross product is twice the signed area between `point` and two of the corners. Together
    // they make up `area`, so the shares add up to 1.
    return Vec3(Cross(b, c), Cross(c, a), Cross(a, b)) / area;
  }

  Spot SpotAt(Vec2 point) const {
    // Shares on the film are not shares in space, so nearness weights them and the next line
    // brings the sum back to 1. Halfway on the film between corners at depths 1 and 3, the weights
    // 0.5 and 0.167 become 0.75 and 0.25, which is depth 1.5.
    Vec3 shares = SharesAt(point) * nearness;
    shares /= shares.x + shares.y + shares.z;
    Spot spot{.normal = facet->normal, .surface = facet->surface};
    for (int i = 0; i < 3; ++i) {
      spot.position += facet->corners[i].position * shares[i];
      spot.color += facet->corners[i].color * shares[i];
    }
    return spot;
  }
};

std::vector<Projection> Project(const Shape& shape, const Camera& camera) {
  std::vector<Projection> projections;
  for (const Facet& facet : shape) {
    const auto isBehind = [&](const Corner& corner) { return corner.position.z - camera.eye.z < NearestDepth; };
    if (std::ranges::any_of(facet.corners, isBehind)) continue;
    Projection p{&facet};
    for (int i = 0; i < 3; ++i) {
      p.points[i] = camera.PixelOf(facet.corners[i].position) * float(Grain);
      p.nearness[i] = 1 / (facet.corners[i].position.z - camera.eye.z);
    }
    p.area = Cross(p.points[1] - p.points[0], p.points[2] - p.points[0]);
    p.least = glm::max(glm::min(p.points[0], glm::min(p.points[1], p.points[2])), 0.0f);
    p.most = glm::min(glm::max(p.points[0], glm::max(p.points[1], p.points[2])),
                      Vec2(camera.width, camera.height) * float(Grain) - 1.0f);
    // A positive area means that the corners run clockwise on the film. Dropping the others also
    // keeps SharesAt from dividing by zero. `least` and `most` are cut to the film, so a facet
    // beside it ends up with `least` above `most`.
    if (p.area > 0 && p.least.x <= p.most.x && p.least.y <= p.most.y) projections.push_back(p);
  }
  return projections;
}

/// The nearest facet at each sample of a few rows of pixels.
class Band {
 public:
  Band(int firstRow, int pixelsWide)
      : top(firstRow * Grain), width(pixelsWide * Grain), samples(size_t(width) * BandRows * Grain) {}

  void Draw(const Projection& p) {
    for (int y = std::max(top, int(p.least.y)); y <= std::min(top + BandRows * Grain - 1, int(p.most.y)); ++y) {
      bool entered = false;
      for (int x = int(p.least.x); x <= int(p.most.x); ++x) {
        const Vec3 shares = p.SharesAt(Vec2(x, y) + 0.5f);
        if (shares.x < 0 || shares.y < 0 || shares.z < 0) {
          // A triangle is convex, so a row that has left it does not meet it again.
          if (entered) break;
          continue;
        }
        entered = true;
        Sample& sample = samples[size_t(y - top) * width + x];
        // Nearness, unlike depth, changes evenly across the film, so the shares can be used as
        // they are. An empty sample holds 0 and loses to any facet; at equal nearness the facet
        // drawn first stays.
        const float nearness = glm::dot(shares, p.nearness);
        if (nearness > sample.nearness) sample = {&p, nearness};
      }
    }
  }

  /// The mean of a pixel's samples. Each facet in it is lit once.
  Vec4 Resolve(int x, int y, const std::function<Vec4(const Spot&)>& light) const {
    std::array<const Projection*, Grain * Grain> seen;
    std::array<Vec4, Grain * Grain> colors;
    Vec4 sum;
    for (int i = 0; i < Grain * Grain; ++i) {
      const int column = x * Grain + i % Grain, row = y * Grain + i / Grain;
      seen[i] = samples[size_t(row - top) * width + column].projection;
      if (!seen[i]) continue;
      // The search stops at `i` at the latest, so it does not reach entries that are not set yet.
      // Later samples of a facet reuse the colour found at its first one.
      const auto first = std::ranges::find(seen, seen[i]) - seen.begin();
      if (first == i) colors[i] = light(seen[i]->SpotAt(Vec2(column, row) + 0.5f));
      sum += colors[first];
    }
    // Samples without a facet add nothing but still count, so six opaque samples of nine give an
    // alpha of 0.667.
    return sum / float(Grain * Grain);
  }

 private:
  struct Sample {
    const Projection* projection = nullptr;
    float nearness = 0;
  };

  // The constructor sizes `samples` from `width`, so `samples` has to stay declared after it.
  int top, width;
  std::vector<Sample> samples;
};

}  // namespace

Picture Photograph(const Shape& shape, const Camera& camera, const std::function<Vec4(const Spot&)>& light,
                   const std::function<Vec4(Vec2)>& behind) {
  const std::vector<Projection> projections = Project(shape, camera);
  Picture picture(camera.width, camera.height);
  // Rounds up: 20 rows make (20 + 7) / 8 = 3 bands, the last with four rows. Each band writes only
  // its own rows of the picture, so no lock is needed.
  InParallel((camera.height + BandRows - 1) / BandRows, [&](int index) {
    const int firstRow = index * BandRows;
    Band band(firstRow, camera.width);
    for (const Projection& projection : projections) band.Draw(projection);
    for (int y = firstRow; y < std::min(firstRow + BandRows, camera.height); ++y) {
      for (int x = 0; x < camera.width; ++x) {
        Vec4& pixel = picture.At(x, y) = band.Resolve(x, y, light);
        if (behind && pixel.a < 1) pixel += behind(Vec2(x, y) + 0.5f) * (1 - pixel.a);
      }
    }
  });
  return picture;
}

}  // namespace modelling
