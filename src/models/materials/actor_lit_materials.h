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

// Gives actors a cheaper shader wherever it draws the same as the importer's. Process-wide; main thread.
class ActorLitMaterials {
 public:
  static constexpr std::string_view ShaderResource = "Mobile/ActorLit";

  struct Counts {
    int changed = 0, kept = 0;
    std::map<std::string, int, std::less<>> rejected;  // by reason
  };

  // For the materials of one finished import.
  static void Apply(Resources& resources, std::span<const Ref<Material>> materials);
  // Switches a live material to the cheap shader or back. False: it stays as it was.
  static bool Switch(Resources& resources, Material& material, bool on);
  // Counts why not.
  static bool Plain(const Material& material);
  static const Counts& Counted();
  // Both have the cheap shader and agree in all that it reads, so one can draw for the other.
  static bool Alike(const Material& a, const Material& b);
};

}  // namespace orvessa
