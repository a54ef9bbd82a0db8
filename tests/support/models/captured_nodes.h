// Nodes of captured materials, and the pictures of their textures.
#pragma once

#include <algorithm>

#include "models/materials/captured_image.h"
#include "support/content/content_site.h"
#include "support/engine/drawing_fixture.h"
#include "support/models/captured_bank.h"

namespace support::captured {

using namespace orvessa;

// Surfaces puts this package and hash on the graphs and Paint puts the same on the images, so both
// name one source.
inline constexpr const char *Package = "packages/mail.pack", *TextureClass = "Engine.Texture";
inline const std::string PackageHash(64, 'f');

// The hash comes from the object's name, not from any content, so equal names give equal hashes
// whatever the index. `object` is copied, not moved, because the last initializer still reads it.
inline MaterialNode Node(int index, std::string object, std::string className) {
  return {index, object, std::move(className), support::HashOf(AsBytes(object))};
}
inline MaterialProperty Flag(std::string name) { return {std::move(name), "", MaterialProperty::BooleanType, 0, true}; }
inline MaterialProperty ByteOf(std::string name, Byte value) {
  return CapturedBank::Property(std::move(name), 1, Bytes{value});
}
// A link from the property `field` to `node`.
inline MaterialLink To(std::string field, const MaterialNode& node) {
  return {std::move(field), node.object, node.className, node.exportIndex};
}

// Two surfaces of one old model, which share the texture of their reflection.
inline std::vector<MaterialGraph> Surfaces() {
  std::vector<MaterialGraph> graphs;
  const MaterialNode hall = Node(30, "Hall", TextureClass), coat = Node(31, "Coat", TextureClass);
  // `first` is the export index of the blend, with the shader and the map right after it: 1, 2, 3
  // and 11, 12, 13. The names take it as a suffix, as in Blend1 and Blend11.
  for (const int first : {1, 11}) {
    const auto name = [&](const char* what) { return Concat(what, first); };
    MaterialNode blend = Node(first, name("Blend"), "Engine.FinalBlend"),
                 shader = Node(first + 1, name("Shader"), "Engine.Shader"),
                 map = Node(first + 2, name("Map"), "Engine.TexEnvMap");
    // The first surface takes its opacity from Coat (31), the node that is also its specular mask.
    // The second has a texture of its own for it, Cut (33).
    const MaterialNode opacity = Node(first == 1 ? 31 : 33, first == 1 ? "Coat" : "Cut", TextureClass);
    const MaterialNode skin = Node(first == 1 ? 32 : 34, first == 1 ? "Skin" : "Face", TextureClass);
    blend.properties = {ByteOf("FrameBufferBlending", 2), Flag("AlphaTest"), Flag("TwoSided"), ByteOf("AlphaRef", 10)};
    blend.references = {To("Material", shader)};
    shader.properties = {Flag("TwoSided")};
    shader.references = {To("Diffuse", skin), To("Opacity", opacity), To("SpecularityMask", coat), To("Specular", map)};
    map.properties = {ByteOf("EnvMapType", 2), ByteOf("TexCoordSource", 10)};
    map.references = {To("Material", hall)};
    // The list copies the nodes, so their properties and links must be complete by now.
    MaterialGraph& graph = graphs.emplace_back(
        MaterialGraph{Package, blend.object, PackageHash, "", first, {blend, shader, map, hall, coat, skin}});
    // In the first graph the opacity is Coat, which is listed already, and adding it would repeat
    // index 31.
    if (first != 1) graph.nodes.push_back(opacity);
  }
  return graphs;
}

// Adds an image of one colour for each texture of the graphs. `colors` has the colours by the textures' names.
inline void Paint(const std::vector<MaterialGraph>& graphs, const std::map<std::string, Pixel>& colors,
                  CapturedImageSet& set, Files& files) {
  for (const MaterialGraph& graph : graphs) {
    for (const MaterialNode& node : graph.nodes) {
      // Hall and Coat are in both graphs but get one image each, so Surfaces yields five images.
      // Comparing the index alone is enough while all nodes are of one package.
      if (node.className != TextureClass ||
          std::ranges::count(set.textures, node.exportIndex, &CapturedImage::exportIndex))
        continue;
      // A texture without a colour in the map throws here.
      const Pixel color = colors.at(node.object);
      const Bytes png = EncodePng({1, 1, {Byte(color.r), Byte(color.g), Byte(color.b), Byte(color.a)}});
      // The path follows from the content, so textures of equal colour share one file.
      const std::string hash = support::HashOf(png), path = "images/" + hash + ".png";
      set.textures.push_back({Package, PackageHash, node.object, node.serializedSha256, path, hash, node.exportIndex, 1,
                              1, 0, std::ssize(png)});
      files[path] = png;
    }
  }
}

}  // namespace support::captured
