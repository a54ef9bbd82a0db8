/*
 * Reads the blend mode of a captured node and translates it into a pair of source and destination
 * factors. TryRead passes each mode through Factors, so a mode that it returns has a known
 * translation.
 */
#include "models/materials/native_final_blend.h"

#include "measure/base.h"
#include "models/materials/exact_property.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {

std::optional<int> NativeFinalBlend::TryRead(const MaterialNode& node) {
  constexpr const char* Invalid = "Invalid captured FinalBlend blending property";
  const MaterialProperty* blending = ExactProperty(node, "FrameBufferBlending", MaterialProperty::ByteType, Invalid);
  if (!blending) return {};
  Demand(node.className == MaterialClass::FinalBlend, Invalid);
  const int mode = ByteOf(*blending, "FrameBufferBlending must contain one byte");
  // Called only for its exception; the factors are dropped.
  Factors(mode);
  return mode;
}

NativeFinalBlend::BlendFactors NativeFinalBlend::Factors(int mode) {
  constexpr int Zero = 0, One = 1, DstColor = 2, SrcColor = 3, SrcAlpha = 5, RestOfSrcColor = 6, RestOfSrcAlpha = 10;
  // Mode 3 has no entry and throws like any unknown number. With additive blending, mode 1 gives
  // twice source times destination, so a source of 0.5 leaves the picture unchanged.
  switch (mode) {
    case 0: return {One, Zero};
    case 1: return {DstColor, SrcColor};
    case 2: return {SrcAlpha, RestOfSrcAlpha};
    case 4: return {One, RestOfSrcColor};
    case 5: return {Zero, RestOfSrcColor};
    case 6: return {SrcAlpha, One};
    case 7: return {Zero, One};
    default: throw NotSupportedError(Concat("FinalBlend mode has no audited reference mapping: ", mode));
  }
}

}  // namespace orvessa
