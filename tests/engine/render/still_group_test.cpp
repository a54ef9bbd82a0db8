/*
 * Checks that objects below a StillGroup look as they would without it while they are added, moved
 * or released, and that draws are gathered by material.
 */
#include "engine/render/still_group.h"

#include "engine/render/detail_group.h"
#include "support/engine/drawing_fixture.h"

namespace engine {
namespace {

using StillThings = DrawingFixture;

TEST_F(StillThings, AreDrawnAsOthersAreWhileTheyComeGoAndMoveWithTheirGroup) {
  SceneObject& cell = SceneObject::Create("cell");
  cell.SetPosition({100, 0, 0});
  // The square keeps its local place, so it goes with the cell to x = 100.
  Square(RedLight).Owner().SetParent(&cell);
  auto& group = cell.Add<StillGroup>();
  Shoot();
  EXPECT_EQ(Counted("Draws"), 0);
  cell.SetPosition({2, 0, 0});
  Shoot();
  EXPECT_EQ(At(2, 0), Red);

  cell.SetPosition({100, 0, 0});
  Shoot();
  SceneObject& outlier = SceneObject::Create("outlier", &cell);
  // This place is in world space, so the outlier is in sight although its group's object is not.
  outlier.SetPosition({-2, 0, 0});
  auto &near = outlier.Add<MeshRenderer>(), &far = outlier.Add<MeshRenderer>();
  near.mesh = far.mesh = quad;
  near.materials = {Unlit(GreenLight)};
  far.materials = {Unlit(BlueLight)};
  outlier.Add<DetailGroup>().levels = {{0.5f, {near}}, {0.01f, {far}}};
  Shoot();
  EXPECT_EQ(At(-2, 0), Blue);

  Destroy(group);
  outlier.SetPosition({0, 2, 0});
  Shoot();
  EXPECT_EQ(At(0, 2), Blue);
}

TEST_F(StillThings, ThoseOfOneMaterialAreDrawnInARow) {
  const std::array materials{&Unlit(RedLight), &Unlit(GreenLight)};
  for (int i = 0; i < 10; ++i) Show(quad, *materials[i % 2], {{0, 0, i}});
  Shoot();
  // The materials alternate, so drawing in order of creation or distance would switch between them
  // nine times.
  EXPECT_EQ(Counted("Batches"), 2);
  EXPECT_EQ(At(0, 0), Red);
}

}  // namespace
}  // namespace engine
