/*
 * Computes the output colour of one combiner node from two input samples and an optional mask.
 * Alpha is worked out once by its own operation, while the colour operation runs separately on
 * red, green and blue, so the two can be combined freely. The sample constructor checks the result
 * as it checks the inputs, which is why sums and products are clamped before they reach it.
 */
#include "models/material_graphs/legacy_combiner.h"

#include <algorithm>

#include "measure/base.h"
#include "runtime/errors.h"

namespace orvessa {
namespace {

float AlphaOf(int operation, float first, float second, const std::optional<MaterialSample>& mask) {
  switch (operation) {
    case LegacyCombiner::MaskAlpha:
      if (!mask) throw ArgumentError("Mask-alpha operation requires a mask sample");
      return mask->a;
    case LegacyCombiner::MultiplyAlpha: return first * second;
    case LegacyCombiner::AddAlpha: return std::min(1.0f, first + second);
    case LegacyCombiner::FirstAlpha: return first;
    case LegacyCombiner::SecondAlpha: return second;
    default: throw NotSupportedError("Unknown Combiner alpha operation");
  }
}

}  // namespace

MaterialSample::MaterialSample(float r, float g, float b, float a) : r(r), g(g), b(b), a(a) {
  // NaN fails both comparisons in Valid, so it is refused along with infinities.
  if (!Valid(r) || !Valid(g) || !Valid(b) || !Valid(a))
    throw RangeError("Material samples must be finite normalized values", "r");
}

MaterialSample LegacyCombiner::Evaluate(MaterialSample first, MaterialSample second,
                                        std::optional<MaterialSample> mask) const {
  if (!mask && colorOperation == MaskColor) throw ArgumentError("Mask-color operation requires a mask sample");
  if (!mask && colorOperation == BlendByMask)
    throw ArgumentError("This combiner operation requires an explicit mask sample");
  const float alpha = AlphaOf(alphaOperation, first.a, second.a, mask);
  const auto mix = [&](float MaterialSample::* channel) {
    const float a = first.*channel, b = second.*channel;
    switch (colorOperation) {
      case First: return a;
      case Second: return b;
      // The factor 4 wins when both flags are set. Inputs 0.5 and 0.4 then give 0.8; 0.5 and 0.75
      // would give 1.5 and are cut to 1.
      case Multiply: return std::min(1.0f, a * b * (modulate4X ? 4 : modulate2X ? 2 : 1));
      case Add: return std::min(1.0f, a + b);
      case Subtract: return std::max(0.0f, a - b);
      case BlendByMask: {
        // With mask alpha 0.25, first 0.8 and second 0.4, the result is 0.1 + 0.6 = 0.7; inverted,
        // it is 0.3 + 0.2 = 0.5.
        const float share = invertMask ? 1 - mask->a : mask->a;
        return std::min(1.0f, share * b + (1 - share) * a);
      }
      case MaskColor: return (*mask).*channel;
      default: throw NotSupportedError("Combiner color operation has no verified arithmetic implementation");
    }
  };
  return {mix(&MaterialSample::r), mix(&MaterialSample::g), mix(&MaterialSample::b), alpha};
}

}  // namespace orvessa
