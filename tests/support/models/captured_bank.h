#pragma once

#include "models/material_graphs/material_graph_catalog.h"
#include "models/material_graphs/material_texture_catalog.h"
#include "models/material_graphs/native_render_catalog.h"
#include "models/material_graphs/native_render_inputs.h"
#include "support/import/textured_files.h"

namespace support {

// A small release of captured materials, for a test to change. The package "robe" has the material Robe (1), which a
// program draws with the texture Weave (3) of the package "cloth". There also lie the cube Hall (10) with its faces
// (11 to 16), the burning Torch (20) and its palette Embers (21).
struct CapturedBank {
  static constexpr const char *Robe = "packages/robe.pack", *Cloth = "packages/cloth.pack";
  static const std::string RobeHash, ClothHash;
  static constexpr int WeaveSide = 12;

  explicit CapturedBank(const std::string& program = "result = tex2D ( s [0], mul(m2,float4(uv, 0, 1)));");

  static orvessa::MaterialProperty Property(std::string name, int type, runtime::ByteSpan data);
  static orvessa::NativeRenderString Stored(const std::string& text);
  // The part of an object that its class writes itself.
  static runtime::Bytes FireBody(int sparks);
  static runtime::Bytes PaletteBody();

  orvessa::MaterialGraph& RobeGraph() { return graphs.graphs[0]; }
  orvessa::MaterialGraph& WeaveGraph() { return graphs.graphs[1]; }
  orvessa::MaterialGraphCatalog Catalog() const { return {graphs, imports}; }
  // Both manifests, `render` and `special`, in one document.
  std::string RenderInputs() const;
  orvessa::MaterialTextureCatalog Textures() const;
  // The release's files by their path below the root of a bank, with "material-manifest.json".
  Files Pack() const;

  orvessa::MaterialGraphSet graphs;
  orvessa::MaterialImportSet imports;
  orvessa::NativeRenderManifest render;
  orvessa::NativeSpecialInputManifest special;

 private:
  void DescribeRobe(const std::string& program);
  void DescribeSpecialInputs();
};

}  // namespace support
