#pragma once

#include <string>
#include <vector>

#include "engine/math.h"
#include "engine/render/texture.h"

namespace engine::gltf {

/// The index that stands for "none".
constexpr int None = -1;

/// The contents of a file, converted to engine space. Add-ons may change it in OnDocument, but must keep the numbers of
/// meshes and nodes, and every index valid. Colours are linear; `extras` is JSON text, or empty.
struct Document {
  /// A texture is sampled at Turned(uv * scale) + offset, with v growing upwards.
  struct Use {
    int texture = None, uvSet = 0;
    Vec2 scale{1}, offset{0};
    float rotation = 0;  // degrees, from u towards v
  };
  struct Image {
    std::string name, uri, mimeType;
    int bufferView = None;  // None: it has an address
  };
  struct Material {
    enum AlphaMode : int { Opaque, CutOut, Blended };

    std::string name, extras;
    Vec4 baseColor{1};
    Vec3 emission{0};
    float metallic = 1, roughness = 1, cutoff = 0.5f;
    int alphaMode = Opaque;
    bool doubleSided = false, unlit = false;
    Use base, metallicRoughness, normal, occlusion, emissive;
    float normalScale = 1, occlusionStrength = 1;
    /// The older way to describe a surface: `baseColor` and `base` are then the diffuse colour, and `specular` (with
    /// the glossiness as its fourth number) and `specularGlossiness` take the place of metallic and roughness.
    bool isSpecularGlossiness = false;
    Vec4 specular{1};
    Use specularGlossiness;
    float clearcoat = 0, clearcoatRoughness = 0;
  };
  struct Mesh {
    std::string name;
    std::vector<int> materials;  // per primitive; None: the standard one
  };
  struct Node {
    std::string name, extras;
    int parent = None, mesh = None, skin = None;
    Pose rest;
    bool isMatrix = false;  // the file gave the pose as a matrix
  };

  std::vector<Image> images;
  std::vector<int> textureImages;          // per texture; None: it has no image
  std::vector<Sampling> textureSamplings;  // per texture; textures beyond the end repeat and are smooth
  std::vector<Material> materials;
  std::vector<Mesh> meshes;
  std::vector<Node> nodes;
};

}  // namespace engine::gltf
