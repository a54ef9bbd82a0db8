#pragma once

#include <memory>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// A model that never moves, merged into as few plain meshes as possible. Uses the materials of its template.
class GroundItemStatue {
 public:
  // Returns null if the template has nothing to draw.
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

// Holds one statue for each template. A statue is idle while nobody else holds it; some idle ones are kept.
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
