#pragma once

#include <optional>

namespace orvessa {

// A colour whose channels all lie within 0 to 1.
struct MaterialSample {
  // RangeError for any other.
  MaterialSample(float r, float g, float b, float a);
  static bool Valid(float value) { return value >= 0 && value <= 1; }

  float r, g, b, a;
};

// How a captured combiner node mixes its two inputs. An operation whose arithmetic is not established is a
// NotSupportedError, one that lacks its mask an ArgumentError.
struct LegacyCombiner {
  enum Color { First, Second, Multiply, Add, Subtract, BlendByMask, AddWithMask, MaskColor };
  enum Alpha { MaskAlpha, MultiplyAlpha, AddAlpha, FirstAlpha, SecondAlpha };

  MaterialSample Evaluate(MaterialSample first, MaterialSample second, std::optional<MaterialSample> mask) const;

  int colorOperation = First, alphaOperation = MaskAlpha;
  bool invertMask = false, modulate2X = false, modulate4X = false;
};

}  // namespace orvessa
