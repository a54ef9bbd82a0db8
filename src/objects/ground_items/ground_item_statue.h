#pragma once

#include <memory>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// A model that will never move, in as few plain meshes as can be. It draws with its template's materials.
class GroundItemStatue {
 public:
  // Null when the template has nothing to draw.
  static std::shared_ptr<GroundItemStatue> Bake(SceneObject& original);

  SceneObject& Spawn(SceneObject& parent, int layer) const;
  bool Alive() const;
  const Bounds& Extent() const { return extent; }

 private:
  struct Piece {
    Ref<Mesh> mesh;
    std::vector<Ref<Material>> materials;
    Pose pose;
  };

  Owned<Mesh> merged;
  std::vector<Piece> pieces;  // the merged mesh, and those that could not be read
  Bounds extent;
};

// One statue for each template. It is in use while somebody else holds it, and some idle ones are kept.
class GroundItemStatues {
 public:
  static constexpr int IdleLimit = 16;

  std::shared_ptr<const GroundItemStatue> Acquire(SceneObject& original);
  void Trim();
  int Count() const { return int(statues.size()); }

 private:
  struct Entry {
    Ref<SceneObject> original;
    std::shared_ptr<const GroundItemStatue> statue;
  };

  std::vector<Entry> statues;  // the oldest first
};

}  // namespace orvessa
