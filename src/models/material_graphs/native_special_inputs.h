#pragma once

#include <array>
#include <map>
#include <string>

#include "models/material_graphs/material_graph_catalog.h"
#include "models/material_graphs/material_texture_catalog.h"
#include "models/material_graphs/native_fire_texture.h"
#include "models/material_graphs/native_render_inputs.h"

namespace orvessa {

struct NativeObjectLayout {
  int exportIndex = 0, bytes = 0;
  int nativeOffset = 0, nativeBytes = 0;  // the native body is the last part of the object
};

// Inputs of native programs other than plain textures: the environment as a cube of six textures, and the data for
// computing fire textures. Immutable, for any thread. Invalid data is always a DataError.
class NativeSpecialInputCatalog {
 public:
  using Location = Snapshot<MaterialNodeLocation>;

  NativeSpecialInputCatalog(const NativeSpecialInputManifest& manifest, const MaterialGraphCatalog& dependencies,
                            const MaterialTextureCatalog& textures);

  const Location& CubeNode() const { return cube; }
  const Location& CubeFace(int sourceSlot) const;
  int ProceduralObjectCount() const { return static_cast<int>(objects.size()); }
  const Location& ProceduralNode(int exportIndex) const;
  const Bytes& SerializedObject(int exportIndex) const;
  const NativeObjectLayout& Layout(int exportIndex) const;
  ByteSpan NativeBody(int exportIndex) const;  // lives as long as the catalog
  NativePaletteReader Palette(int exportIndex) const;
  NativeFireSeedReader FireSeeds(int exportIndex) const;

  // Returns the number in the Base64 text of a reference.
  static int PositiveCompact(std::string_view encoded);

 private:
  static constexpr int Faces = 6;
  struct Object {
    Location node;
    NativeObjectLayout layout{};
    Bytes payload{};
  };

  void ReadCube(const NativeCubeSource& source, const MaterialGraphCatalog& dependencies,
                const MaterialTextureCatalog& textures);
  void ReadGraph(const MaterialGraph& graph, const std::string& packageSha256,
                 const MaterialGraphCatalog& dependencies);
  void ReadLayouts(const std::vector<NativeSerializedObject>& serialized);
  void ReadPayload(const NativeProceduralPayload& payload);
  const Object& Find(int exportIndex, std::string_view refusal) const;

  Location cube;
  std::array<Location, Faces> faces;
  std::map<int, Object> objects;  // by export index
};

}  // namespace orvessa
