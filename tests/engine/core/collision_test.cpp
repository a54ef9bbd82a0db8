/*
 * Checks rays, moving balls and overlap tests against meshes and boxes in a CollisionWorld. Most
 * tests place CollisionBody objects in a world of their own and compare the hits with distances
 * worked out by hand; one compares them with a search through every triangle. The last test goes
 * through Collider components and the engine's own world instead, without a step in between, so
 * changes to the scene have to reach the collision bodies at once.
 */
#include <array>
#include <cmath>
#include <list>
#include <random>

#include "engine/collision/collider.h"
#include "engine/collision/collision_world.h"
#include "engine/scene/scene.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/near.h"

namespace engine {
namespace {

constexpr Vec3 Ahead{0, 0, 1};

/// A square in the plane z = 0, from -1 to 1 in x and y.
std::shared_ptr<const CollisionMesh> Wall() {
  constexpr Vec3 Corners[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
  constexpr std::uint32_t Triangles[] = {0, 1, 2, 0, 2, 3};
  return CollisionMesh::Build(Corners, Triangles);
}

Mat4 At(float z) { return Place({.position = {0, 0, z}}); }

class Collisions : public EngineFixture {
 protected:
  CollisionWorld world;
};

TEST_F(Collisions, RaysAndBallsStopAtAWallFromEitherSide) {
  const CollisionBody wall(world, Wall(), At(5), 0);
  for (const float side : {-1.f, 1.f}) {
    for (const float radius : {0.f, 0.025f, 0.22f}) {
      for (const float gap : {3.f, 0.001f}) {
        // The start is a radius plus the gap from the wall, so the ball's surface meets it after
        // exactly the gap, whatever the radius.
        const Ray path{{0, 0, 5 + side * (radius + gap)}, Ahead * -side};
        const std::optional<Hit> hit = world.Sweep(path, radius, 10);
        ASSERT_TRUE(hit);
        EXPECT_NEAR(hit->distance, gap, 1e-5);
        EXPECT_TRUE(Near(hit->point, {0, 0, 5}));
        EXPECT_TRUE(Near(hit->normal, Ahead * side));
        EXPECT_FALSE(world.Sweep(path, radius, gap * 0.9f));
        EXPECT_FALSE(world.Sweep({path.origin, -path.direction}, radius, 10));
        // A sphere gets no further from where it has stopped.
        EXPECT_TRUE(radius == 0 || world.Sweep({path.At(hit->distance), path.direction}, radius, 1));
      }
    }
  }
}

TEST_F(Collisions, ABallGrazesEdgesAndCorners) {
  const CollisionBody wall(world, Wall(), At(5), 0);
  const Hit edge = world.Sweep({{1.3, 0, 0}, Ahead}, 0.5f, 10).value();
  // The ball's centre passes 0.3 beside the edge at x = 1. It touches when it is sqrt(0.25 - 0.09)
  // = 0.4 in front of the wall, at 5 - 0.4 = 4.6.
  EXPECT_NEAR(edge.distance, 4.6, 1e-4);
  EXPECT_TRUE(Near(edge.normal, {0.6, 0, -0.8}));
  EXPECT_TRUE(Near(world.Sweep({{1.3, 1.3, 0}, Ahead}, 0.5f, 10).value().point, {1, 1, 5}));
  EXPECT_NEAR(world.Sweep({{4, 0, 5}, {-1, 0, 0}}, 0.5f, 10).value().distance, 2.5, 1e-4);
  EXPECT_TRUE(world.Sweep({{1.499, 0, 0}, Ahead}, 0.5f, 10));
  EXPECT_FALSE(world.Sweep({{1.501, 0, 0}, Ahead}, 0.5f, 10));
  // On each axis the corner is within reach, but 0.4 and 0.4 make about 0.566 diagonally, more
  // than the radius.
  EXPECT_FALSE(world.Sweep({{1.4, 1.4, 0}, Ahead}, 0.5f, 10));
}

TEST_F(Collisions, WhatABallOverlapsAtItsStartIsForTouching) {
  const CollisionBody wall(world, Wall(), At(5), 0);
  const CollisionBody box(world, Bounds{{}, Vec3(2)}, At(20), 1);
  // The ball starts 0.2 from the wall and so already overlaps it. A sweep passes over such a body
  // and reports the next one; Touching() is what finds it.
  EXPECT_EQ(world.Sweep({{0, 0, 4.8}, Ahead}, 0.5f, 30).value().body, &box);
  EXPECT_EQ(world.Touching({0, 0, 4.8}, 0.5f), &wall);
  EXPECT_EQ(world.Touching({0, 0, 4.4}, 0.5f), nullptr);
  EXPECT_EQ(world.Touching({0, 0, 20}, 0.5f), &box);
  // The last argument is a mask of layers: 1 stands for layer 0, and the box is in layer 1.
  EXPECT_EQ(world.Touching({0, 0, 20}, 0.5f, 1), nullptr);
  // A length or radius that is negative, infinite or no number gives no hit.
  for (const float bad : {-1.f, NAN, INFINITY}) {
    EXPECT_FALSE(world.Cast({{}, Ahead}, bad) || world.Sweep({{}, Ahead}, bad, 10) || world.Touching({0, 0, 20}, bad));
  }
}

TEST_F(Collisions, ABallStaysRoundAtScaledMirroredAndFlattenedBodies) {
  // Turned by 90 degrees, the wall reaches 10 along z, and the ball passes 0.3 beside that edge.
  // The result is that of the plain edge, as the scale must not deform the ball. The wall has no
  // depth, so its third scale should change nothing, even at 0.
  for (const Vec3& scale : {Vec3(10, 1, 0.1), Vec3(-10, 1, 7), Vec3(10, 1, 0)}) {
    const CollisionBody wall(world, Wall(), Place({{5, 0, 0}, Turn({0, 90, 0}), scale}), 0);
    const Hit hit = world.Sweep({{0, 0, 10.3}, {1, 0, 0}}, 0.5f, 1e30f).value();
    EXPECT_NEAR(hit.distance, 4.6, 1e-3);
    EXPECT_TRUE(Near(hit.normal, {-0.8, 0, 0.6}));
  }
}

TEST_F(Collisions, SweepAllGivesTheNearestBodiesOfItsLayersInOrder) {
  std::list<CollisionBody> walls;
  // 37 and 100 share no factor, so the walls take every place from 1 to 100 once, in mixed order.
  // Odd places are in layer 0 and even ones in layer 1.
  for (int i = 0; i < 100; ++i) walls.emplace_back(world, Wall(), At(float(1 + i * 37 % 100)), i * 37 % 2);
  walls.front().enabled = false;
  walls.back().Move(At(2.5));
  walls.back().SetLayer(0);
  std::array<Hit, 3> hits;
  ASSERT_EQ(world.SweepAll({{}, Ahead}, 0.5f, 1000, 1, hits), 3);
  // The wall at 1 is disabled and the last one now stands at 2.5. The nearest in layer 0 are thus
  // at 2.5, 3 and 5, less the radius of 0.5.
  EXPECT_TRUE(Near({hits[0].distance, hits[1].distance, hits[2].distance}, {2, 2.5, 4.5}));
  EXPECT_EQ(world.SweepAll({{}, Ahead}, 0.5f, 2, 2, hits), 1);
}

TEST_F(Collisions, TheTreeFindsWhatTestingEveryTriangleFinds) {
  // A fixed seed makes every run test the same triangles and paths.
  std::mt19937 random(7);
  const auto point = [&](float size) {
    std::uniform_real_distribution<float> any(-size, size);
    return Vec3{any(random), any(random), any(random)};
  };
  std::vector<Vec3> points;
  std::vector<std::uint32_t> corners;
  // Every third corner picks a new centre, so the 100 triangles stay small and scattered.
  for (Vec3 center; corners.size() < 300; corners.push_back(std::uint32_t(corners.size()))) {
    if (corners.size() % 3 == 0) center = point(5);
    points.push_back(center + point(2));
  }
  const auto mesh = CollisionMesh::Build(points, corners);
  const Vec3 far{3000, 100, -2000};
  // A place far from the origin, with a turn and a mirroring scale, also puts the precision and
  // the transforms to the test.
  const CollisionBody body(world, mesh, Place({far, Turn({20, 50, 0}), {2, -0.5, 1}}), 0);

  int hits = 0;
  for (int i = 0; i < 200; ++i) {
    const Ray path{far + point(6), Unit(point(1))};
    const float radius = i % 2 ? 0.4f : 0;
    std::optional<float> nearest;
    for (std::size_t index = 0; index < mesh->TriangleCount(); ++index) {
      // The best distance so far limits the next search, so the loop ends with the nearest
      // contact.
      const auto contact = mesh->TriangleAt(index, body.Placement()).Sweep(path, radius, nearest.value_or(8));
      if (contact) nearest = contact->distance;
    }
    const std::optional<Hit> hit = world.Sweep(path, radius, 8);
    ASSERT_EQ(hit.has_value(), nearest.has_value()) << i;
    if (!hit) continue;
    ++hits;
    // The distances must be exactly equal: the tree may skip triangles but not change the result.
    EXPECT_EQ(hit->distance, nearest);
    EXPECT_NEAR(glm::distance(path.At(hit->distance), hit->point), radius, 1e-3);
  }
  // Without enough hits the comparison would prove little.
  EXPECT_GT(hits, 40);
}

TEST_F(Collisions, BadMeshesAreRefusedAndABodyMayOutliveItsWorld) {
  const std::vector<Vec3> points{{}, {1, 0, 0}, {0, 1, 0}, {NAN, 0, 0}};
  // These fail in turn by an incomplete triangle, an index past the four points and a corner that
  // is no number.
  for (const std::vector<std::uint32_t>& corners : {std::vector{0u, 1u}, {0, 1, 4}, {0, 1, 3}}) {
    EXPECT_THROW(CollisionMesh::Build(points, corners), DataError);
  }
  auto brief = std::make_unique<CollisionWorld>();
  CollisionBody empty(*brief, CollisionMesh::Build({}, {}), At(1), 0);
  EXPECT_FALSE(brief->Cast({{}, Ahead}, 5));
  brief.reset();
  // The world is gone by now, so moving the body, and later destroying it, must not reach into it.
  empty.Move(At(2));
}

TEST_F(Collisions, ACollidersBodyFollowsItsObjectAtOnce) {
  const auto distance = [&](std::uint32_t layers = ~0u) {
    // No hit gives -1, which no real distance can be.
    return engine.collision.Cast({{}, Ahead}, 100, layers).value_or(Hit{.distance = -1}).distance;
  };
  SceneObject& parent = SceneObject::Create("parent");
  parent.SetPosition({0, 0, 5});
  auto& collider = SceneObject::Create("door", &parent).Add<Collider>();
  collider.SetBox(Bounds{{}, Vec3(1)});
  EXPECT_EQ(distance(), 4);
  parent.SetPosition({0, 0, 8});
  EXPECT_EQ(distance(), 7);
  collider.SetMesh(Wall());
  parent.SetLayer(3, true);
  // The mesh has replaced the box, whose front was 1 nearer. The layer was set on the parent and
  // has reached the door below it.
  EXPECT_EQ(distance(1 << 3), 8);
  EXPECT_EQ(distance(1), -1);
  EXPECT_EQ(engine.collision.Cast({{}, Ahead}, 100)->body->owner.Get(), &collider);

  SceneObject& clone = parent.Clone();
  clone.SetPosition({0, 0, 20});
  parent.SetActive(false);
  // The inactive parent's body is out of the way, so the ray reaches the clone, which has a body
  // of its own.
  EXPECT_EQ(distance(), 20);
  parent.SetActive(true);
  EXPECT_EQ(distance(), 8);
  Destroy(clone);
  Destroy(parent);
  EXPECT_EQ(distance(), -1);
}

}  // namespace
}  // namespace engine
