/*
 * Keeps bodies in Bullet's dynamic box tree and answers ball sweeps and overlap queries by walking
 * it. The tree only sorts out candidates: a body whose box passes still runs its own exact test.
 * Both kinds of query first call FollowColliders, so that stale colliders catch up before the tree
 * is read.
 */
#include "engine/collision/collision_world.h"

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include <algorithm>

#include "engine/collision/collider.h"

namespace engine {
namespace {

constexpr int FewBodies = 16;

// Growing the box by the ball's radius lets callers test the ball's centre alone. At the corners
// this accepts slightly too much, which the exact test of the body sorts out.
Bounds BoundsOf(const btDbvtNode& node, float margin) {
  const btVector3 &low = node.volume.Mins(), &high = node.volume.Maxs();
  return Bounds::Between(Vec3(low.x(), low.y(), low.z()) - margin, Vec3(high.x(), high.y(), high.z()) + margin);
}

// Visits the bodies on `layers`, skipping every branch whose box `reaches` rejects.
template <class Reaches, class Visit>
void Walk(const btDbvtNode* node, std::uint32_t layers, const Reaches& reaches, const Visit& visit) {
  if (!node || !reaches(*node)) return;
  if (node->isinternal()) {
    for (const btDbvtNode* child : node->childs) Walk(child, layers, reaches, visit);
  } else if (auto& body = *static_cast<CollisionBody*>(node->data); layers >> body.Layer() & 1) {
    // Shifts before masking: with `layers` 0b100, a body on layer 2 gives 1 and is visited.
    visit(body);
  }
}

}  // namespace

CollisionWorld::CollisionWorld() : tree(std::make_unique<btDbvt>()) {}

CollisionWorld::~CollisionWorld() {
  // Bodies may outlive the world, so none may keep a pointer to it.
  Walk(tree->m_root, ~0u, [](const btDbvtNode&) { return true; }, [](CollisionBody& body) { body.world = nullptr; });
}

void CollisionWorld::Put(CollisionBody& body) {
  const Vec3 low = body.bounds.Min(), high = body.bounds.Max();
  btDbvtVolume volume = btDbvtVolume::FromMM({low.x, low.y, low.z}, {high.x, high.y, high.z});
  if (body.leaf) return tree->update(body.leaf, volume);
  body.leaf = tree->insert(volume, &body);
  // Rebalances the tree, which tiles added row by row would turn into a list.
  if (tree->m_leaves >= FewBodies + 2 * bodiesWhenBalanced) {
    // Without removals this runs at 16 leaves, then at 48 (16 + 2 * 16), then at 112, so its cost
    // is spread over many insertions.
    tree->optimizeTopDown(FewBodies);
    bodiesWhenBalanced = tree->m_leaves;
  }
}

void CollisionWorld::Remove(CollisionBody& body) {
  tree->remove(body.leaf);
  // Measures growth from the smallest size since the last rebalancing: after a fall from 100
  // bodies to 10, the next one comes at 36 leaves.
  bodiesWhenBalanced = std::min(bodiesWhenBalanced, tree->m_leaves);
}

void CollisionWorld::FollowColliders() const {
  for (Collider* collider : staleColliders) {
    collider->indexAmongStale.reset();
    collider->Follow();
  }
  staleColliders.clear();
}

std::optional<Hit> CollisionWorld::Sweep(const Ray& path, float radius, float distance, std::uint32_t layers) const {
  Hit nearest;
  return SweepAll(path, radius, distance, layers, {&nearest, 1}) ? std::optional(nearest) : std::nullopt;
}

int CollisionWorld::SweepAll(const Ray& path, float radius, float distance, std::uint32_t layers,
                             std::span<Hit> hits) const {
  // An empty span must stop here, because the visitor writes `hits[at]` and reads `hits.back()`.
  if (hits.empty() || !IsSoundQuery(path, radius, distance)) return 0;
  FollowColliders();
  std::size_t count = 0;
  // Captures `distance` by reference, so each narrowing in the visitor also prunes the branches
  // still to come.
  const auto reaches = [&](const btDbvtNode& node) {
    const std::optional<float> enters = Meets(path, BoundsOf(node, radius));
    return enters && *enters <= distance;
  };
  Walk(tree->m_root, layers, reaches, [&](const CollisionBody& body) {
    const std::optional<Hit> hit = body.Sweep(path, radius, distance);
    if (!hit) return;
    // Insertion into a sorted list that drops its last entry when full. With two slots holding 3
    // and 7, a hit at 5 overwrites the 7, and `distance` falls to 5.
    count = std::min(count + 1, hits.size());
    std::size_t at = count - 1;
    for (; at > 0 && hits[at - 1].distance > hit->distance; --at) hits[at] = hits[at - 1];
    hits[at] = *hit;
    if (count == hits.size()) distance = hits.back().distance;  // only nearer ones count from now on
  });
  return int(count);
}

const CollisionBody* CollisionWorld::Touching(Vec3 center, float radius, std::uint32_t layers) const {
  FollowColliders();
  const CollisionBody* found = nullptr;
  // Once a body is found, every remaining node is rejected. The result is the first match in tree
  // order, not the nearest.
  const auto reaches = [&](const btDbvtNode& node) { return !found && BoundsOf(node, radius).Contains(center); };
  Walk(tree->m_root, layers, reaches, [&](const CollisionBody& body) {
    if (body.Touches(center, radius)) found = &body;
  });
  return found;
}

}  // namespace engine
