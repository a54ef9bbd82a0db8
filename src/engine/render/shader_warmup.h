#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/render/render_texture.h"

namespace engine {

// Compiles shader variants before they are needed, a few in each frame. A driver finishes a program only when it knows
// the vertices, textures and blending used with it, so each is also drawn once, out of sight. Variants that were added
// before are skipped. Must not be used inside a pass.
class ShaderWarmup {
 public:
  // Adds a variant with the shader's defaults. ArgumentError for a pass or keyword that the shader does not have.
  void Add(Shader& shader, std::string_view pass, const std::vector<std::string>& keywords,
           Geometry geometry = Geometry::Plain);
  // Adds the variants needed to draw the material under the current global keywords. Without a mesh they use the
  // vertices of a cube.
  void Add(Material& material, Ref<Mesh> mesh = {}, Geometry geometry = Geometry::Plain);
  int Count() const { return static_cast<int>(wanted.size()); }
  bool Warm(int atMost);  // true when none is left

 private:
  // The properties that make two draws the same work for a driver.
  struct Variant {
    Ref<Shader> shader;
    std::string pass;
    std::uint64_t keywordBits;
    Geometry geometry;
    int queue = 0;
    std::vector<VertexField> fields{};
    bool operator==(const Variant&) const = default;
  };
  struct Wanted {
    Variant variant;
    std::vector<std::string> keywords{};
    Ref<Material> material{};
    Ref<Mesh> mesh{};
  };

  void Want(Wanted entry);
  void Draw(const Wanted& entry);

  std::vector<Wanted> wanted;
  std::size_t done = 0;
  Owned<RenderTexture> target;
};

}  // namespace engine
