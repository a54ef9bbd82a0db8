#pragma once

#include <optional>

namespace orvessa {

// A colour whose channels all lie within 0 to 1.
struct MaterialSample {
  // Throws RangeError for channels outside that range.
  MaterialSample(float r, float g, float b, float a);
  static bool Valid(float value) { return value >= 0 && value <= 1; }

  float r, g, b, a;
};

// Mixes the two inputs of a captured combiner node. NotSupportedError for an operation whose arithmetic is unknown,
// ArgumentError for a missing mask.
struct LegacyCombiner {
  enum Color { First, Second, Multiply, Add, Subtract, BlendByMask, AddWithMask, MaskColor };
  enum Alpha { MaskAlpha, MultiplyAlpha, AddAlpha, FirstAlpha, SecondAlpha };

  MaterialSample Evaluate(MaterialSample first, MaterialSample second, std::optional<MaterialSample> mask) const;

  int colorOperation = First, alphaOperation = MaskAlpha;
  bool invertMask = false, modulate2X = false, modulate4X = false;
};

}  // namespace orvessa
