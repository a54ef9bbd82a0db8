/*
 * Turns a chosen picture and a crop into the pixels of a finished emblem. The constructor checks
 * the buffer and gathers facts about the picture, Fill and Fit propose a crop, and Clamp keeps an
 * edited one within limits. Render walks the output pixels, maps each back onto the picture,
 * averages several calls of Sample and lays the result over the background. Colours run from 0 to
 * 255 and opacity from 0 to 1 until the final bytes are written.
 */
#include "community/emblems/emblem_source.h"

#include <algorithm>
#include <cmath>

namespace orvessa {
namespace {

constexpr int OpaqueFrom = 250, EdgeFrom = 128;
constexpr int MostSamples = 4, MostCrestSamples = 16;
constexpr float Invisible = 1e-4f;

Byte ToByte(float value) {
  // The negated comparison also sends NaN to 0, which a plain test for values below zero would let
  // through to the cast.
  if (!(value > 0)) return 0;
  return value >= 255 ? 255 : Byte(value + 0.5f);
}

// Returns the colour and opacity of the background.
Vec4 ColorOf(EmblemBackground background, const std::array<Byte, 3>& edge) {
  switch (background) {
    case EmblemBackground::Edge: return {edge[0], edge[1], edge[2], 1};
    case EmblemBackground::Dark: return {18, 20, 26, 1};
    case EmblemBackground::Light: return {240, 238, 230, 1};
    default: return {0, 0, 0, 0};
  }
}

}  // namespace

Vec2 EmblemCrop::Rotate(int turns, Vec2 v) {
  // With y pointing down, one turn takes (1, 0) to (0, 1), from right to down. The mask lets
  // Unrotate pass 4 - turns: for no turns that is 4, which becomes 0 again.
  switch (turns & 3) {
    case 1: return {-v.y, v.x};
    case 2: return -v;
    case 3: return {v.y, -v.x};
    default: return v;
  }
}

EmblemSource::EmblemSource(Bytes rgbaBottomFirst, int width, int height)
    : pixels(std::move(rgbaBottomFirst)), width(width), height(height) {
  // Pixel indexes the buffer without a check, so the size has to be exact before FindEdge runs.
  if (width < 1 || height < 1 || pixels.size() != std::size_t(width) * std::size_t(height) * 4)
    throw ArgumentError("RGBA32 pixels expected", "pixels");
  for (std::size_t i = 3; i < pixels.size() && !hasTransparency; i += 4) hasTransparency = pixels[i] < OpaqueFrom;
  FindEdge();
}

void EmblemSource::FindEdge() {
  std::array<std::int64_t, 3> sums{};
  std::int64_t count = 0;
  const auto visit = [&](int x, int y) {
    const Byte* pixel = Pixel(x, y);
    if (pixel[3] < EdgeFrom) return;
    for (std::size_t i = 0; i < 3; ++i) sums[i] += pixel[i];
    ++count;
  };
  for (int x = 0; x < width; ++x) visit(x, 0), visit(x, height - 1);
  // The columns leave out the first and last rows, so in a picture of at least 2 x 2 no corner
  // counts twice.
  for (int y = 1; y < height - 1; ++y) visit(0, y), visit(width - 1, y);
  // When the border has no pixel with an alpha of 128 or more, `edge` stays black and the division
  // by zero is avoided.
  if (count == 0) return;
  for (std::size_t i = 0; i < 3; ++i) edge[i] = Byte(sums[i] / count);
}

EmblemCrop EmblemSource::Centered(int turns, const EmblemFrame& frame, bool covering) const {
  const Vec2 size = turns & 1 ? Vec2(height, width) : Vec2(width, height);
  // A 1024 x 512 picture on a 256 x 256 frame gives the scales 4 and 2. At 2 the frame lies inside
  // the picture and is covered; at 4 the whole picture is visible with empty bands.
  const Vec2 scales = size / frame.Units();
  return {.center = {float(width) / 2, float(height) / 2},
          .scale = covering ? std::min(scales.x, scales.y) : std::max(scales.x, scales.y),
          .turns = turns & 3};
}

// Fill is not clamped: an 8 x 8 picture needs a scale of 0.03125 to cover a square frame, and the
// minimum of 0.05 would leave its rim empty.
EmblemCrop EmblemSource::Fill(int turns, const EmblemFrame& frame) const { return Centered(turns, frame, true); }
EmblemCrop EmblemSource::Fit(int turns, const EmblemFrame& frame) const { return Clamp(Centered(turns, frame, false)); }

EmblemCrop EmblemSource::Clamp(const EmblemCrop& crop) const {
  return {.center = glm::clamp(crop.center, Vec2(0), Vec2(width, height)),
          .scale = std::max(std::min(crop.scale, MaximumScale()), MinimumScale()),
          .turns = crop.turns & 3};
}

Vec4 EmblemSource::Sample(Vec2 at) const {
  // Pixel centres lie at half coordinates; after the shift, whole numbers stand for centres.
  at -= 0.5f;
  const Vec2 corner = glm::floor(at), part = at - corner;
  Vec4 sum(0);
  // The outermost half pixel belongs to the border; beyond it there is nothing.
  if (corner.x < -2 || corner.y < -2 || corner.x > float(width) || corner.y > float(height)) return sum;
  for (int tap = 0; tap < 4; ++tap) {
    const bool right = tap & 1, below = tap & 2;
    const float weight = (right ? part.x : 1 - part.x) * (below ? part.y : 1 - part.y);
    const int x = int(corner.x) + right, y = int(corner.y) + below;
    // Columns -1 and `width` repeat the border pixel, and so do the rows. At x = 0 the taps -1 and
    // 0 weigh half each and both read column 0, so the edge keeps its full opacity.
    if (weight <= 0 || x < -1 || y < -1 || x > width || y > height) continue;
    const Byte* pixel = Pixel(std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1));
    // Weighting the colour by alpha keeps the hidden colour of transparent pixels from bleeding
    // into their neighbours.
    const float alpha = float(pixel[3]) / 255 * weight;
    sum += Vec4(Vec3(pixel[0], pixel[1], pixel[2]) * alpha, alpha);
  }
  return sum;
}

Bytes EmblemSource::Render(const EmblemCrop& crop, EmblemBackground background, const EmblemFrame& frame) const {
  const Vec4 behind = ColorOf(background, edge);
  const float unit = frame.UnitsPerPixel();
  // The product is the number of picture pixels under one output pixel along an axis. A residence
  // frame has unit 1, so a scale of 2.5 gives 3 x 3 samples, and anything above 4 is held at 4 x
  // 4.
  const int samples =
      int(std::clamp(std::ceil(unit * crop.scale), 1.0f, float(unit > 1 ? MostCrestSamples : MostSamples)));
  Bytes result;
  result.reserve(std::size_t(frame.width * frame.height) * 4);
  for (int row = 0; row < frame.height; ++row) {
    for (int column = 0; column < frame.width; ++column) {
      Vec4 sum(0);
      for (int k = 0; k < samples; ++k) {
        for (int l = 0; l < samples; ++l) {
          const Vec2 inside = (Vec2(l, k) + 0.5f) / float(samples);
          const Vec2 offset = unit * (inside + Vec2(column, row) - Vec2(frame.width, frame.height) / 2.0f);
          sum += Sample(crop.center + EmblemCrop::Unrotate(crop.turns, offset) * crop.scale);
        }
      }
      sum /= float(samples * samples);
      const float opacity = sum.w + (1 - sum.w) * behind.w;
      // Stopping here also keeps the division by `opacity` below away from zero.
      if (opacity <= Invisible) {
        result.insert(result.end(), 4, Byte(0));
        continue;
      }
      // The picture's part is already multiplied by alpha, so only the background is weighted.
      // With a quarter of opacity over a solid background, the background adds three quarters and
      // the result is opaque.
      const Vec3 color = (Vec3(sum) + Vec3(behind) * (1 - sum.w) * behind.w) / opacity;
      for (int i = 0; i < 3; ++i) result.push_back(ToByte(color[i]));
      result.push_back(ToByte(opacity * 255));
    }
  }
  return result;
}

}  // namespace orvessa
