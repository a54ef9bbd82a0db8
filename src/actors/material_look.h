#pragma once

#include <optional>

#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "settings/base.h"

namespace orvessa {

// What is left of any actor's material when a plainer shader stands in for it: while it fades, and in a crowd.
struct MaterialLook {
  // Plain white for null. Where that shader does not blend, all that the material blends is cut out.
  static MaterialLook Of(const Material* material, bool blends);
  // As _BaseMap, _BaseMap_ST, _BaseColor and _Cutoff.
  void WriteTo(Values& values) const;
  bool operator==(const MaterialLook&) const = default;

  Ref<Texture> texture;
  Vec4 scaleAndOffset{1, 1, 0, 0}, color{1};
  std::optional<float> cutoff;  // none: nothing is cut out
  int cull = 2;
};

}  // namespace orvessa
