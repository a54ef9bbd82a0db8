#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/render/renderer.h"
#include "models/material_graphs/material_graph.h"
#include "models/material_graphs/native_model_material.h"
#include "models/materials/native_final_blend.h"
#include "models/materials/native_material_attachment.h"
#include "models/materials/native_shader_inputs.h"
#include "runtime/files.h"

namespace orvessa {

// A slot of a captured model with its source material.
struct RecoveredMaterialSlot {
  int slot = 0, triangles = 0;
  bool sourceNone = false;          // the source has no material here, and the slot is not drawn
  bool overrodeSourceNone = false;  // the source has no material here, but the slot is drawn
  MaterialGraph graph;
};
void Fields(auto& json, RecoveredMaterialSlot& slot) {
  json("slot", slot.slot);
  json("triangles", slot.triangles);
  json("source_none", slot.sourceNone);
  json("overrode_source_none", slot.overrodeSourceNone);
  json("graph", slot.graph);
}

// The PNG file of a captured texture.
struct RecoveredMaterialImage {
  std::string package, sourceSha256, path, sha256;
  int exportIndex = 0, width = 0, height = 0, bytes = 0;
};
void Fields(auto& json, RecoveredMaterialImage& image) {
  json("package", image.package);
  json("source_sha256", image.sourceSha256);
  json("path", image.path);
  json("sha256", image.sha256);
  json("export_index", image.exportIndex);
  json("width", image.width);
  json("height", image.height);
  json("bytes", image.bytes);
}

struct RecoveredBlendSlot {
  int slot = 0, mode = 0;
  NativeFinalBlend::BlendFactors factors{};
};

// Reproduces the source's materials of a captured model on the renderer of an instance. Main thread. Throws for
// anything that cannot be reproduced exactly, and then leaves the renderer unchanged.
class RecoveredNativeModelMaterials {
 public:
  using Read = std::function<Bytes(const std::string& path)>;
  struct Options {
    bool sourceAlpha, sourceBlend;  // apply the source's alpha test, and its blending
  };
  struct Counts {
    int boundSlots = 0, noneSlots = 0, excludedTriangles = 0, overrodeNone = 0, alphaSlots = 0, standaloneSlots = 0;
  };

  // `root` has one skinned renderer, whose mesh keeps its data. `read` gives the files of the material bank, whose
  // manifest has the hash `bankHash`.
  RecoveredNativeModelMaterials(const SceneObject& root, const std::string& bankHash,
                                const std::vector<RecoveredMaterialSlot>& slots,
                                const std::vector<RecoveredMaterialImage>& pixels, int vertices, const Read& read,
                                Options options);
  ~RecoveredNativeModelMaterials() { Dispose(); }
  RecoveredNativeModelMaterials(const RecoveredNativeModelMaterials&) = delete;

  const Counts& Counted() const { return counts; }
  const std::vector<RecoveredBlendSlot>& BlendStates() const { return blendStates; }
  int TextureCount() const { return static_cast<int>(images.size()); }
  // Bounds of the current pose, in world space.
  Bounds PosedBounds() const;
  void SetInspectionPass(int pass);  // 1 or 2
  // Restores the renderer's original state.
  void Dispose();

  // Reads a file of a bank in a folder. Throws for paths outside it.
  static Bytes ReadLocal(const FilePath& bank, const std::string& relative);

 private:
  class Rebuild;

  Ref<SkinnedRenderer> renderer;
  Ref<Mesh> original;
  Owned<Mesh> candidate;
  std::vector<Owned<Material>> materials;
  std::map<std::string, Owned<Texture>> images;  // by package and export index
  std::vector<NativeMaterialAttachment> attachments;
  std::vector<RecoveredBlendSlot> blendStates;
  Counts counts;
};

}  // namespace orvessa
