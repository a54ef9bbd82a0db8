#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/collision/collision_body.h"

struct btDbvt;

namespace engine {

class Collider;

/// Queries only: nothing moves, falls or reports contacts, and bodies count at once.
/// `layers` has one bit for each layer. Lengths that are negative or not finite find nothing.
class CollisionWorld {
 public:
  CollisionWorld();
  CollisionWorld(const CollisionWorld&) = delete;
  CollisionWorld& operator=(const CollisionWorld&) = delete;
  ~CollisionWorld();

  std::optional<Hit> Cast(const Ray& ray, float distance, std::uint32_t layers = ~0u) const {
    return Sweep(ray, 0, distance, layers);
  }
  /// Moves a ball; `distance` is the travel of its centre. Call Touching first for bodies that it overlaps at its
  /// start.
  std::optional<Hit> Sweep(const Ray& path, float radius, float distance, std::uint32_t layers = ~0u) const;
  /// Fills `hits` with the nearest bodies, each once and nearest first, and returns their number.
  int SweepAll(const Ray& path, float radius, float distance, std::uint32_t layers, std::span<Hit> hits) const;
  const CollisionBody* Touching(Vec3 center, float radius, std::uint32_t layers = ~0u) const;

 private:
  friend class Collider;
  friend class CollisionBody;

  void Put(CollisionBody& body);
  void Remove(CollisionBody& body);
  void FollowColliders() const;

  std::unique_ptr<btDbvt> tree;
  int bodiesWhenBalanced = 0;
  mutable std::vector<Collider*> staleColliders;
};

}  // namespace engine
