#pragma once

#include <optional>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// The marker on the ground: a symbol, a halo with a wave, and a beam. Never shown if its shader is missing.
class MovementClickMarker {
 public:
  explicit MovementClickMarker(Engine& engine);

  void Show(Vec3 point, Vec3 surfaceNormal, double now);
  // Hides the marker on arrival, when the character has stood still for a while, and after two minutes.
  void Observe(Vec3 playerPosition, bool playerMoving, double now);
  void Hide() { root->SetActive(false); }
  std::optional<Vec3> Destination() const { return root->IsActive() ? std::optional(destination) : std::nullopt; }

 private:
  struct Piece {
    Owned<Material> material;
    Ref<MeshRenderer> renderer;
  };

  static Piece MakePiece(SceneObject& object, Mesh& mesh, Shader& shader, std::string name);
  void Animate(double now);

  Engine& engine;
  Owned<Mesh> mesh, beamMesh;
  Piece symbol, halo, beam;
  Owned<SceneObject> root;
  Vec3 destination{}, normal{};
  double started = 0, lastMoving = 0;
};

}  // namespace orvessa
