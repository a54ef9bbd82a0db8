#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "modelling/json.h"
#include "modelling/raster.h"
#include "modelling/shape.h"
#include "modelling/skeleton.h"

namespace modelling {

/// Converts the metres used for modelling to those of the game, whose figures are 0.46 high.
constexpr float GameScale = 1 / 3.9f;

/// The material of some facets. Metallic 0, roughness 1.
struct Finish {
  enum class Color {
    Palette,   // each facet's colour chooses a cell of the palette
    Picture,   // `picture`, at the corners' uv
    Vertices,  // the corners' colours, times `picture` if there is one
    Plain,     // only `tint`
  };
  enum class Alpha { Opaque, CutOut, Blended };

  std::string name = "matt";
  Color color = Color::Palette;
  std::shared_ptr<const Raster> picture;
  Vec4 tint{1};
  Alpha alpha = Alpha::Opaque;
  bool doubleSided = false, unlit = false;
  Json extras;
};

struct ScenePrimitive {
  Shape shape;
  Finish finish;
};

struct SceneMesh {
  std::string name;
  std::vector<ScenePrimitive> primitives;
  Json extras;
};

/// A mesh in the palette's colours, with the materials "matt" and, for glowing facets, the unlit "glowing".
SceneMesh PaintedMesh(std::string name, const Shape& shape);

struct SceneNode {
  static constexpr int None = -1;

  std::string name;
  int mesh = None;  // several nodes may show one mesh
  Pose pose;
  /// The bone, or the earlier node, to which it is attached. With neither it is a root.
  int bone = None, parent = None;
  /// The bones move the mesh, as its corners are bound. Its skin lists every bone.
  bool skinned = false;
  Json extras;
};

/// All that one file holds. Any of its lists may be empty: bones and clips alone are a file, too.
struct Scene {
  std::string name;
  /// Multiplies vertices, joints, clips and the places of nodes as they are written.
  float scale = 1;
  /// Every bone without a parent is a root.
  Skeleton skeleton;
  std::vector<Clip> clips;
  /// Clips of another file that are played on the same bones in turn with these. So these have to set all bones that
  /// the other ones move.
  std::span<const Clip> otherClips;
  std::vector<SceneMesh> meshes;
  std::vector<SceneNode> nodes;
  /// The file says that the texture bank has its palette, too.
  bool paletteInBank = false;

  int AddMesh(SceneMesh mesh);
  /// A node with a painted mesh of its own name; skinned, if the scene has bones by now.
  SceneNode& Add(const std::string& name, const Shape& shape);
};

}  // namespace modelling
