#pragma once

#include "engine/math.h"
#include "state/emblems/pledge_crest.h"
#include "ui/base.h"

namespace orvessa {

// The size of the finished picture. Its longer side counts as 256 units, whatever it has in pixels.
struct EmblemFrame {
  EmblemFrame(int width, int height) : width(width), height(height) {
    RequireArgument(width >= 1 && height >= 1, "width");
  }
  static EmblemFrame Residence() { return {256, 256}; }
  static EmblemFrame Crest(PledgeCrestKind kind) { return {PledgeCrest::Width(kind), PledgeCrest::Height}; }

  float UnitsPerPixel() const { return 256 / float(std::max(width, height)); }
  Vec2 Units() const { return UnitsPerPixel() * Vec2(width, height); }
  bool operator==(const EmblemFrame&) const = default;

  int width, height;
};

// The position of the frame on the picture.
struct EmblemCrop {
  Vec2 center{0, 0};  // in picture pixels from the upper left corner, under the middle of the frame
  float scale = 1;    // picture pixels for each unit of the frame
  int turns = 0;      // quarters, clockwise

  // Convert from the picture to the screen, and back.
  static Vec2 Rotate(int turns, Vec2 vector);
  static Vec2 Unrotate(int turns, Vec2 vector) { return Rotate(4 - turns, vector); }
  bool operator==(const EmblemCrop&) const = default;
};

// The background of a picture that is transparent or too small.
enum class EmblemBackground { Transparent, Edge, Dark, Light };

// A picture that the player has chosen.
class EmblemSource {
 public:
  EmblemSource(Bytes rgbaBottomFirst, int width, int height);

  float FillScale() const { return float(std::min(width, height)) / 256; }
  float FitScale() const { return float(std::max(width, height)) / 256; }
  float MinimumScale() const { return std::max(0.05f, FillScale() * 0.125f); }
  float MaximumScale() const { return FitScale() * 1.5f; }
  // Fill: the picture covers the whole frame. Fit: it lies completely inside.
  EmblemCrop Fill(int turns, const EmblemFrame& frame) const;
  EmblemCrop Fit(int turns, const EmblemFrame& frame) const;
  EmblemCrop Clamp(const EmblemCrop& crop) const;
  // Returns RGBA pixels, top row first. Any thread.
  Bytes Render(const EmblemCrop& crop, EmblemBackground background, const EmblemFrame& frame) const;

  const Bytes pixels;
  const int width, height;
  bool hasTransparency = false;
  std::array<Byte, 3> edge{};  // the mean colour along the border

 private:
  EmblemCrop Centered(int turns, const EmblemFrame& frame, bool covering) const;
  const Byte* Pixel(int x, int y) const {
    return &pixels[(std::size_t(height - 1 - y) * std::size_t(width) + std::size_t(x)) * 4];
  }
  void FindEdge();
  // Returns the colour multiplied by alpha, and alpha from 0 to 1.
  Vec4 Sample(Vec2 at) const;
};

}  // namespace orvessa
