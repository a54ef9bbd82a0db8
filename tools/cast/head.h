// Faces, hair and what is worn on them; all on the plain figure.
#pragma once

#include <cstdint>

#include "cast/figure.h"

namespace modelling::cast {

constexpr int HairColors = 4, Faces = 3;
inline int HairStyles(const sample::Body& body) { return body.sex == sample::Sex::Female ? 7 : 5; }

uint32_t SkinOf(const sample::Body& body);
/// The head, including the neck.
Shape Face(const sample::Body& body, int face);

struct Hair {
  /// The part that a hood or a helmet covers, including the ears.
  Shape covered;
  /// The part that then remains visible: the fringe and a beard.
  Shape showing;
};
Hair HairOf(const sample::Body& body, int style, int color);

Shape Hood(uint32_t cloth);
/// Fits under the hood.
Shape HelmetCap();
Shape HelmetNeckGuard();
Shape Mask();
Shape BrimmedHat(uint32_t felt, uint32_t band);

}  // namespace modelling::cast
