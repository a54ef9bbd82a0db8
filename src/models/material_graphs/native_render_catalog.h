#pragma once

#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "models/material_graphs/material_graph_catalog.h"
#include "models/material_graphs/material_texture_catalog.h"
#include "models/material_graphs/native_render_inputs.h"

namespace orvessa {

struct NativeProgram {
  std::string sha256, source;
  std::map<int, std::string> samplers;  // dimension by sampled stage
};

struct NativeStageBinding {
  int stage = 0;
  std::string dimension;  // "2d", "cube", or empty when the program does not sample it
  bool sampled = false, inTextureBank = false;
  std::string issue;  // why the texture is not delivered
  Snapshot<MaterialNodeLocation> texture;
  std::vector<Snapshot<MaterialNodeLocation>> modifiers;
};

// The program and the textures with which the source draws a material.
struct NativeMaterialBinding {
  Snapshot<MaterialNodeLocation> source;
  Snapshot<NativeProgram> program;  // null when the material has no code
  std::vector<NativeStageBinding> stages;
};

// A render manifest that has passed every rule against the captured graphs. Immutable, for any thread. Every refusal is
// a DataError.
class NativeRenderCatalog {
 public:
  using Binding = Snapshot<NativeMaterialBinding>;
  // Throws when a texture is declared as delivered but is missing.
  using VerifyImage = std::function<void(const MaterialNodeLocation&)>;

  NativeRenderCatalog(const NativeRenderManifest& manifest, const MaterialGraphCatalog& graphs,
                      const MaterialTextureCatalog& textures);
  static NativeRenderCatalog FromImages(const NativeRenderManifest& manifest, const MaterialGraphCatalog& graphs,
                                        const VerifyImage& verifyImage);

  int MaterialCount() const { return static_cast<int>(materials.size()); }
  int ProgramCount() const { return programCount; }
  int UnavailableStages() const { return unavailableStages; }
  // In the manifest's order.
  const std::vector<Binding>& Materials() const { return materials; }
  const Binding& Material(const MaterialNodeLocation& source) const;
  // Returns null when there is no material at the node's place. DataError when there is a different one.
  Binding TryMaterial(const MaterialNodeLocation& source) const;

 private:
  class Reader;
  NativeRenderCatalog(const NativeRenderManifest& manifest, const MaterialGraphCatalog& graphs,
                      const VerifyImage& verifyImage);

  std::vector<Binding> materials;
  std::unordered_map<std::string, std::size_t> places;  // by package and export index
  int programCount = 0, unavailableStages = 0;
};

}  // namespace orvessa
