#pragma once

#include <optional>

#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "settings/base.h"

namespace orvessa {

// Properties of an actor's material that are kept when a simpler shader replaces it: while fading, and in a crowd.
struct MaterialLook {
  // Plain white for null. With `blends` false, for a shader that does not blend, blended materials are cut out.
  static MaterialLook Of(const Material* material, bool blends);
  // Writes the texture, if there is one, its scale and offset, the colour with an alpha of 1, and the cutoff, which is
  // 0 without a value. `cull` is left to the caller.
  void WriteTo(Values& values) const;
  bool operator==(const MaterialLook&) const = default;

  Ref<Texture> texture;
  Vec4 scaleAndOffset{1, 1, 0, 0}, color{1};
  std::optional<float> cutoff;  // none: nothing is cut out
  int cull = 2;                 // as in RenderState: 2 is CullBack
};

}  // namespace orvessa
