/*
 * Builds a harbour street at evening, renders one frame of a character walking through it, and
 * checks a few pixels for shadow, fog, lamp glow and sky. Scenery comes from two sources: packaged
 * models that are cloned, and shapes made here that pass through the GLB writer and the importer.
 * Everything placed hangs below one street object, which the fixture owns. The test builds the
 * street first, then poses the character, adds the glow at its lantern, sets the light and the
 * camera, and only then steps and takes the picture.
 */
#include <deque>

#include "cast/traveller.h"
#include "engine/animation/clip_player.h"
#include "engine/gltf/import.h"
#include "engine/render/camera.h"
#include "engine/render/drawing.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "engine/scene/scene_object.h"
#include "modelling/glb_writer.h"
#include "sample_world/houses.h"
#include "sample_world/land.h"
#include "sample_world/props.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/pictures.h"

namespace engine {
namespace {

namespace cast = modelling::cast;

using modelling::Shape;

// BuildStreet centres its three rows of paving at -0.5, 0.5 and 1.5 sides, so the last one ends at
// 2 sides, which is Quay. The bay starts there, and both must change together.
constexpr float PavingSide = 16 * modelling::SlabWidth, Quay = 2 * PavingSide, SeaLevel = -1.4f;

/// The quay's edge, the water, and the hills beyond it.
Shape Bay() {
  modelling::Carver c;
  c.Paint(0x857c6d);
  for (float x = -20; x < 20; x += 2) c.Box({x, -0.9f, Quay}, {0.98f, 1.1f, 0.35f});
  c.surface = modelling::Surface::Glowing;
  c.Paint(0x8fa5a2);
  c.Quad({-900, SeaLevel, Quay}, {-900, SeaLevel, 900}, {900, SeaLevel, 900}, {900, SeaLevel, Quay});
  // Lowers the ridges to the water, so that the hills do not float 1.4 above it.
  const modelling::Pose sunk = modelling::At({0, SeaLevel, 0});
  Put(c.shape, modelling::Ridge(150, -90, -4, {24, 26, 17, 13, 0}, 0x5f6f5c), sunk);
  Put(c.shape, modelling::Ridge(120, 16, 80, {0, 8, 11, 18}, 0x66704c), sunk);
  Put(c.shape, modelling::Ridge(235, -50, 130, {8, 10, 20, 36, 29, 40, 25}, 0x667873), sunk);
  return c.shape;
}

Shape Townsfolk() {
  Shape folk;
  // Takes the clothes by value, so that removing the lantern changes only this figure's copy. The
  // posture is applied before the figure is moved to its place.
  const auto add = [&](cast::TravellerClothes clothes, const cast::Posture& posture, Vec3 position, float yaw) {
    clothes.lantern = false;
    Put(folk, cast::Standing(cast::TravellerFigure(), posture).Applied(cast::Traveller(clothes)),
        modelling::At(position, yaw));
  };
  add({.cloak = 0x8a4236, .coat = 0xa88f68}, cast::Waiting(cast::Grip::Hand, 0), {3.3f, 0, 6.6f}, 70);
  add({.cloak = 0x6d4b55, .coat = 0xb9a27c}, cast::Waiting(cast::Grip::Hand, 0.7f), {5.6f, 0, 8.6f}, 235);
  add({.cloak = 0x59653f}, cast::Walking(cast::Grip::Hand, 0.55f), {2.3f, 0, 14}, 10);
  add({.cloak = 0x47505c}, cast::Waiting(cast::Grip::Hand, 0.3f), {0, 0, 19}, 110);
  add({.cloak = 0x97704b}, cast::Waiting(cast::Grip::Hand, 0.8f), {0.9f, 0, 18.8f}, 260);
  return folk;
}

/// A disc of 1 m radius that faces -z and fades from its middle.
MeshData GlowDisc() {
  constexpr uint32_t Sides = 24, Rings = 8;
  MeshData mesh{.vertexCount = Sides * (Rings + 1)};
  std::vector<Vec3> points;
  std::vector<Vec4> colors;
  // Makes 9 rings of 24 points, the first of them collapsed into the centre. The brightness falls
  // from 1 in the middle through about 0.18 at half the radius to 0 at the rim, so the disc has no
  // visible edge.
  for (uint32_t i = 0; i < mesh.vertexCount; ++i) {
    const float radius = float(i / Sides) / Rings, angle = glm::radians(360.0f * i / Sides);
    points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
    colors.emplace_back(std::pow(1 - radius, 2.5f));
    // The neighbour on the same ring, wrapping at its end: 23 leads back to 0, and 47 to 24.
    const uint32_t next = i - i % Sides + (i + 1) % Sides;
    // The outermost ring has no ring beyond it, so it starts no triangles.
    if (i < Sides * Rings) mesh.indices.insert(mesh.indices.end(), {i, next, i + Sides, next, next + Sides, i + Sides});
  }
  mesh.Write<Vec3>(Attribute::Position, points);
  mesh.Write<Vec4>(Attribute::Color, colors);
  mesh.parts = {{0, uint32_t(mesh.indices.size())}};
  mesh.FitBounds();
  return mesh;
}

class EveningStreet : public EngineFixture {
 protected:
  // The materials are members with initialisers, so glow exists by the time this body runs. It
  // writes no depth, so discs that overlap do not cut each other off, and it takes no fog.
  EveningStreet() : EngineFixture({Graphics::Offscreen, 1280, 720}) {
    for (const auto& [name, value] : {std::pair("_DstBlend", 1.0f), {"_ZWrite", 0.0f}})
      glow->values.Set(PropertyId(name), value);
    glow->Switch("_FOG_OFF", true);
    glow->SetQueue(3000);
  }

  // Clones a packaged model below the street, which owns the copy; the returned reference is valid
  // as long as the street. The copy is activated last, when its pose is already set.
  SceneObject& Place(const std::string& model, Vec3 position, float yaw = 0, float size = 1) {
    SceneObject& copy = Await(engine.resources.Model("SampleWorld/" + model))->Clone(street.Get());
    copy.SetLocal({position, Turn({0, yaw, 0}), Vec3(size)});
    copy.SetActive(true);
    return copy;
  }

  // Sends a shape through the same GLB format that a file would have. The import stays in the
  // deque, where adding further ones does not move it. A failed load ends only this helper, not
  // the test that called it.
  void Place(Shape shape) {
    gltf::Import& import = imports.emplace_back();
    ASSERT_TRUE(Await(import.Load(Share(ToBytes(WriteGlb(modelling::Model{"scenery", std::move(shape)}))), "scenery")))
        << import.Problem();
    Await(import.Instantiate(street));
  }

  /// Shows the light of a lamp as a halo in the air and a pool on the ground: lamps do not light anything.
  void Shine(Vec3 flame, float halo, float pool) {
    // Both discs share one mesh and one material, and the value block gives each its own strength.
    // The halo moves a third of its size towards -z, the camera's side, to stand in front of the
    // lamp. The pool lies 0.01 above the ground to keep clear of the paving, and weakens with the
    // height of the flame, which must not be 0: at 2.2 its strength is 0.1.
    const auto add = [&](const Pose& pose, float strength) {
      auto& renderer = SceneObject::Create("glow", street.Get()).Add<MeshRenderer>();
      renderer.Owner().SetLocal(pose);
      renderer.mesh = disc;
      renderer.materials = {glow};
      renderer.castsShadows = false;
      Values block;
      block.Set(PropertyId("_BaseColor"), Vec4(1, 0.48f, 0.14f, 1) * strength);
      renderer.SetBlock(block);
    };
    add({flame - Vec3(0, 0, halo / 3), {}, Vec3(halo)}, 0.55f);
    add({{flame.x, 0.01f, flame.z}, Turn({90, 0, 0}), Vec3(pool)}, 0.22f / flame.y);
  }

  void BuildStreet() {
    for (int row = -1; row < 2; ++row) {
      for (int column = -1; column < 2; ++column) Place("paving", Vec3(column, 0, row + 0.5f) * PavingSide);
    }
    Place("house", {-11.2f, 0, -0.6f}, 90);
    Place("house", {-11.2f, 0, 17}, 172);
    Place("tall-house", {-12.6f, 0, 25.4f}, 90);
    Place("house", {-13.4f, 0, 32.8f}, 90, 0.85f);
    Place("house", {12.2f, 0, 5}, -90);
    Place("tall-house", {12.6f, 0, 13.6f}, -90);
    Place("house", {13, 0, 22.2f}, -90);
    Place("house", {13.2f, 0, 31.4f}, 180, 0.85f);
    Place("broad-tree", {-5.6f, 0, 19}, 20);
    Place("broad-tree", {7, 0, 20}, 70, 0.8f);
    Place("spruce", {7.8f, 0, 34.2f});
    Place("spruce", {-7.8f, 0, 34.4f}, 30, 1.1f);
    Place("spruce", {-6, 0, 35}, 10, 0.7f);
    Place("stall", {4.9f, 0, 8}, 238);
    for (const Vec3& spot : {Vec3(6.2f, 0, 5.4f), Vec3(6.9f, 0, 5.9f), Vec3(-7, 0, 12.2f), Vec3(3.2f, 0, 35)})
      Place("barrel", spot);
    Place("ship", {4.8f, SeaLevel, 47}, 168);
    Place("ship", {-14, SeaLevel, 90}, 25);
    // The fourth number is the yaw of the post. The flame is given in the post's own space, so it
    // has to go through the placed post's matrix.
    for (const Vec4& post : {Vec4(-3.7f, 0, 6.4f, 0), Vec4(4.6f, 0, 15.5f, 180), Vec4(-3.8f, 0, 27, 0)}) {
      Shine(MovePoint(Place("lamp-post", post, post.w).LocalToWorld(), modelling::LampPostFlame), 0.8f, 3.5f);
    }
    Place(Bay());
    Place(Townsfolk());
  }

  void LightTheEvening() {
    Surroundings& around = engine.drawing.surroundings;
    around.sun = {.castsShadows = true, .color = {1, 0.85f, 0.66f}, .intensity = 1.8f, .rotation = Turn({28, 128, 0})};
    around.probe = {{{0.32f, 0.34f, 0.37f}, {0, 0.08f, 0.15f}, {-0.1f, -0.07f, -0.04f}}};
    around.fog = {true, *ParseColor("#e3c49a"), 16, 340};
    around.sky = sky;
    engine.drawing.quality = {.samples = 4, .shadowDistance = 27, .shadowMap = 4096};
  }

  // Members are destroyed in reverse order: the street with its renderers goes first, then the
  // materials and the mesh they use, and the imports last.
  std::deque<gltf::Import> imports;
  Owned<Mesh> disc = Mesh::Create(GlowDisc(), false);
  Owned<Material> glow = Material::Create(*engine.resources.ShaderAt("Engine/Unlit"), "glow");
  Owned<Material> sky = Material::Create(*engine.resources.ShaderAt("Engine/GradientSky"), "sky");
  Owned<SceneObject> street{&SceneObject::Create("street")};
};

TEST_F(EveningStreet, TheCharacterStridesThroughSunShadowAndFog) {
  constexpr float MidStride = 0.06f;
  BuildStreet();
  SceneObject& character = Place("character", {-0.5f, 0, 0.1f}, 206);
  ClipPlayer& player = *character.Find<ClipPlayer>();
  // Starting must not replace the clip chosen here, and a speed of 0 keeps Step from moving the
  // pose. The flame below is computed for the same MidStride, so the glow meets the lantern only
  // while the pose stands still.
  player.playsOnStart = false;
  ASSERT_TRUE(player.Play("walk"));
  player.State("walk")->time = MidStride;
  player.State("walk")->speed = 0;
  const Vec3 flame =
      MovePoint(character.LocalToWorld(),
                cast::FlameOf(cast::Standing(cast::TravellerFigure(), cast::Walking(cast::Grip::Lamp, MidStride))));
  Shine(flame, 0.34f, 2.2f);
  LightTheEvening();
  Camera& camera = SceneObject::Create("camera", street.Get()).Add<Camera>();
  camera.Owner().SetLocal({{0.35f, 1.75f, -4.7f}, Turn({3, 0, 0})});
  camera.fieldOfView = 44;
  Step();
  const Bitmap picture = KeepPicture("the-character-in-mid-stride-in-an-evening-street");

  const auto at = [&](Vec3 point) {
    const glm::ivec2 pixel = camera.ToScreen(point);
    // Screen points count from the bottom and PixelAt from the top. A point must therefore land
    // inside the picture, above its lowest edge.
    return PixelAt(picture, pixel.x, picture.height - pixel.y);
  };
  const Vec3 awayFromSun = engine.drawing.surroundings.sun.rotation * Vec3(0, 0, 1);
  // Follows the sunlight from the coat down to y = 0. With the sun at 28 degrees, a height of 0.72
  // puts the shadow about 1.35 away along the ground.
  const Vec3 coat = character.Position() + Vec3(0, 0.72f, 0), shadow = coat - awayFromSun * (coat.y / awayFromSun.y);
  EXPECT_GT(at(shadow + Vec3(1.2f, 0, 0.9f)).r, at(shadow).r + 30);
  // The hills are painted with a red of at most 0x66 = 102, while the fog has 0xe3 = 227, so a
  // value above 180 has to come largely from the fog.
  EXPECT_GT(at({0, 6, 225}).r, 180) << "the fog lightens the dark hills";
  EXPECT_GT(std::max(at(flame).r, at(flame + Vec3(0.025f, 0, 0)).r), 240) << "a pane of the lantern, beside its bars";
  const Pixel zenith = PixelAt(picture, picture.width * 6 / 10, 0);
  EXPECT_GT(zenith.b, at({0, 30, 300}).b) << "the sky turns blue above the horizon";
}

}  // namespace
}  // namespace engine
