#pragma once

#include <functional>

#include "modelling/shape.h"
#include "pictures/picture.h"

namespace modelling {

/// Looks along +z, so upright things stay upright. Pixels count from the top left.
struct Camera {
  Vec3 eye;
  float focalLength;  // in pixels
  Vec2 vanishingPoint;
  int width, height;

  Vec3 Through(Vec2 pixel) const {
    return {(pixel.x - vanishingPoint.x) / focalLength, (vanishingPoint.y - pixel.y) / focalLength, 1};
  }
  Vec2 PixelOf(Vec3 point) const {
    return vanishingPoint + Vec2(point.x - eye.x, eye.y - point.y) * (focalLength / (point.z - eye.z));
  }
  /// Shows only the area at `corner`, with `density` pixels for each one of this camera.
  Camera Cropped(Vec2 corner, Vec2 size, float density) const {
    return {eye, focalLength * density, (vanishingPoint - corner) * density, int(std::lround(size.x * density)),
            int(std::lround(size.y * density))};
  }
};

/// A point of a facet, as the camera sees it.
struct Spot {
  Vec3 position, normal, color;
  Surface surface;
};

/// Draws `shape` with smooth edges; facets that reach behind the camera are left out. `light` gives the colour of a
/// spot, `behind` that of a pixel without a facet, which is clear otherwise. Both are called on several threads.
Picture Photograph(const Shape& shape, const Camera& camera, const std::function<Vec4(const Spot&)>& light,
                   const std::function<Vec4(Vec2)>& behind = {});

}  // namespace modelling
