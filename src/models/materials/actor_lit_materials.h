#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>

#include "engine/render/material.h"
#include "settings/base.h"

namespace engine {
class Resources;
}

namespace orvessa {

// Switches materials of actors to a cheaper shader wherever the result looks the same. Process-wide; main thread.
class ActorLitMaterials {
 public:
  static constexpr std::string_view ShaderResource = "Mobile/ActorLit";

  struct Counts {
    int changed = 0, kept = 0;
    std::map<std::string, int, std::less<>> rejected;  // by reason
  };

  // Called for the materials of a finished import.
  static void Apply(Resources& resources, std::span<const Ref<Material>> materials);
  // Switches a live material to the cheap shader or back. False: it stays as it was.
  static bool Switch(Resources& resources, Material& material, bool on);
  // True when the cheap shader is sufficient. Otherwise counts the reason.
  static bool Plain(const Material& material);
  static const Counts& Counted();
  // True when both materials have the cheap shader and the same values for it, so that either can replace the other.
  static bool Alike(const Material& a, const Material& b);
};

}  // namespace orvessa
