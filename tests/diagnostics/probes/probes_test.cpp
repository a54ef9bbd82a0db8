/*
 * Checks, on small scenes built on the spot, the probes that name the material under a place and
 * those that count, hide or cheapen what is drawn. The first tests drive parts of the ground probe
 * without an engine: when it looks, which hit wins and where a ray meets a triangle. The others
 * put cubes or skinned bodies into the fixture's scene, call a probe and compare its status or
 * counts. Steps within a test build on each other, since what a probe has changed stays changed
 * until the probe puts it back.
 */
#include <gmock/gmock.h>

#include "diagnostics/probes/actor_render_probe.h"
#include "diagnostics/probes/world_ground_material_probe.h"
#include "diagnostics/probes/world_render_probe.h"
#include "engine/render/detail_group.h"
#include "engine/resources.h"
#include "engine/scene/scene.h"
#include "runtime/json_document.h"
#include "support/engine/engine_fixture.h"
#include "world/ground/world_ground_probe_triangle.h"
#include "world/ground/world_ground_source.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

class Probes : public EngineFixture {
 protected:
  Material& Paint(std::string_view shader = "Mobile/WorldLit") {
    return *materials.emplace_back(Material::Create(*engine.resources.ShaderAt(shader), "paint"));
  }
  template <class R = MeshRenderer>
  R& Put(std::string name, std::vector<Ref<Material>> slots, SceneObject* parent = nullptr) {
    MeshData cube = MeshData::Cube();
    // The name is copied here because the next statement moves it into the scene object.
    cube.name = name;
    auto& renderer = SceneObject::Create(std::move(name), parent).Add<R>();
    renderer.mesh = meshes.emplace_back(Mesh::Create(std::move(cube), true));
    renderer.materials = std::move(slots);
    return renderer;
  }
  // Returns the ground under this place, as a recording describes it. Repeats the look when a busy machine has
  // interrupted it for longer than it may last.
  WorldGroundProbeRecord::Sample Below(Vec3 place) {
    WorldGroundProbeRecord::Sample sample;
    StepUntil([&] {
      // The ray starts 1.25 above the place and points straight down, so a place at height 0.5 is
      // looked at from 1.75.
      sample = WorldGroundMaterialProbe::Capture("player_feet", {place + Vec3(0, 1.25f, 0), Vec3(0, -1, 0)}, 3);
      return sample.workMs < WorldGroundMaterialProbe::WorkMilliseconds;
    });
    return sample;
  }

  // Renderers are given what these vectors own, so both must last as long as the scene is stepped.
  // As members of the derived class they are destroyed before the base fixture.
  std::vector<Owned<Mesh>> meshes;
  std::vector<Owned<Material>> materials;
};

TEST(GroundProbe, LooksTwiceInARecording) {
  WorldGroundProbeSchedule schedule;
  std::vector<double> taken;
  // The call at 10.0 only starts the count, and 10.9 is too early. 11.02 is the first look; 16.0
  // comes 4.98 after it and is refused, 16.02 comes 5 after it and is taken, and at 30.0 both
  // looks are used up.
  for (const double now : {10.0, 10.9, 11.02, 16.0, 16.02, 30.0})
    if (schedule.Take(1, now)) taken.push_back(now);
  EXPECT_THAT(taken, testing::ElementsAre(11.02, 16.02));
  EXPECT_FALSE(schedule.Take(2, 40));
  // A new recording counts from its own first call, and exactly one second is enough.
  EXPECT_TRUE(schedule.Take(2, 41));
}

TEST(GroundProbe, OnlyAClearlyNearestHitCounts) {
  WorldGroundProbeNearest nearest(2);
  EXPECT_FALSE(nearest.TryUnique(0.0001));
  nearest.Observe(3, 2);
  // The two keys lie 0.00005 apart, closer than the margin of 0.0001, so neither wins. The next
  // hit brings key 7 down to 1.5, which leads by 0.5.
  nearest.Observe(7, 2.00005);
  EXPECT_FALSE(nearest.TryUnique(0.0001));
  nearest.Observe(7, 1.5);
  ASSERT_TRUE(nearest.TryUnique(0.0001));
  EXPECT_EQ(nearest.TryUnique(0.0001)->key, 7);
  // A third key exceeds the capacity of two. From then on there is no answer, even though 9 is far
  // behind 1.5.
  nearest.Observe(8, 9);
  EXPECT_TRUE(nearest.Overflows());
  EXPECT_FALSE(nearest.TryUnique(0.0001));
}

TEST(GroundProbe, MeetsTriangles) {
  const glm::dvec3 a(0), b(1, 0, 0), c(0, 0, 1), down(0, -2, 0);
  const auto from = [&](glm::dvec3 origin, double maximum = 9) {
    return WorldGroundProbeTriangle::Intersect(origin, down, a, b, c, maximum);
  };
  EXPECT_EQ(from({0.2, 4, 0.2}), 2);  // in multiples of the direction's length
  EXPECT_EQ(from({0.5, 4, 0.5}), 2);  // on the edge
  // The slanted edge is x + z = 1, and 0.51 + 0.5 lies just beyond it.
  EXPECT_FALSE(from({0.51, 4, 0.5}));
  EXPECT_FALSE(from({0.2, 4, 0.2}, 1.9));
  // From below, the plane would be met at -0.5, behind the origin.
  EXPECT_FALSE(from({0.2, -1, 0.2}));
  EXPECT_FALSE(WorldGroundProbeTriangle::Intersect({0, 4, 0}, down, a, b, b, 9));
}

TEST_F(Probes, TellWhichTextureLiesUnderThePlayer) {
  const Owned<Texture> cobbles = Texture::Create({.name = "images/cobbles", .width = 8, .height = 4});
  Material& paint = Paint();
  paint.values.Set(PropertyId("_BaseMap"), Ref<Texture>(cobbles));
  paint.values.Set(PropertyId("_BaseMap_ST"), Vec4(2, 3, 0, 0));
  const Owned<SceneObject> chunk(SceneObject::Create("chunk"));
  MeshRenderer& floor = Put("floor", {paint}, chunk.Get());
  Await(WorldSurfaceChunk::Build(chunk, {}));
  const Vec3 top(0.1f, 0.5f, 0.2f);

  EXPECT_EQ(Below({9, 0, 9}).status, "no_ground_hit");
  EXPECT_EQ(Below(top).status, "source_binding_unavailable");
  WorldGroundSource::Bind(chunk, "maps/harbour.glb", "abc", "def");
  const WorldGroundProbeRecord::Sample sample = Below(top);
  EXPECT_EQ(sample.status, "matched_resident_renderer");
  EXPECT_EQ(sample.textureName, "images/cobbles");
  EXPECT_LT(sample.raycastError, 0.001);

  WorldGroundProbeRecord record;
  record.samples = {sample, Below({9, 0, 9})};
  std::string text;
  record.Write(text);
  EXPECT_EQ(JsonDocument(text).Root().Find("samples")->ItemCount(), 2u);
  EXPECT_THAT(text,
              HasSubstr(R"("texture_property":"_BaseMap","texture_name":"images/cobbles","texture_format":"Rgba8",)"
                        R"("texture_width":8,"texture_height":4,"mipmap_count":1,"active_mipmap_limit":0)"));
  EXPECT_THAT(text, HasSubstr(R"("texture_scale_x":2,"texture_scale_y":3)"));

  Values own;
  own.Set(PropertyId("_Cutoff"), 0.5f);
  floor.SetBlock(own);
  EXPECT_EQ(Below(top).status, "property_block_unresolved");
  // The override has to go first, or its status could hide the one expected for the second
  // surface.
  floor.SetBlock({});
  // There is a second surface in the same place.
  Put("decal", {Paint()}, chunk.Get());
  EXPECT_EQ(Below(top).status, "coplanar_material_ambiguous");
}

TEST_F(Probes, GroupWhatIsDrawnByItsShader) {
  Material& stone = Paint();
  Put("Barrel", {stone, stone});
  Put("keg", {stone});
  Put("chest", {Paint("Mobile/ActorLit")});
  Put("bare", {});
  WorldRenderProbe probe(engine.scene);
  // Draws are counted by slot: 2 + 1 + 1 + 0 = 4. Triangles are counted once for each renderer
  // that has a material, so three cubes of 12 give 36, not 48.
  EXPECT_EQ(probe.Describe(0), "renderers=4 draws=4 tris=36 hidden=0");
  EXPECT_EQ(probe.Describe(1), Concat("renderers=4 draws=4 tris=36 hidden=0 | ", stone.Uses().name, " r=2 d=3 t=24"));
  EXPECT_EQ(probe.Hide("clear"), 0);
  // The filter ignores case and matches part of an object's name or, as with the chest below, of
  // its shader's name.
  EXPECT_EQ(probe.Hide("BARR"), 1);
  EXPECT_EQ(probe.Hide("actorlit"), 1);
  EXPECT_EQ(probe.Hide("lod"), 0);
  EXPECT_EQ(probe.Describe(0), "renderers=2 draws=1 tris=12 hidden=2");
  EXPECT_EQ(probe.Hide("clear"), 2);
  EXPECT_THAT(probe.Describe(0), StartsWith("renderers=4"));
}

TEST_F(Probes, MakeBodiesCheaperAndBack) {
  auto& first = Put<SkinnedRenderer>("first", {Paint("Mobile/ActorLit")});
  auto& second = Put<SkinnedRenderer>("second", {});
  second.castsShadows = false;
  second.weightsPerVertex = 2;
  ActorRenderProbe probe(engine);
  EXPECT_THAT(probe.Describe(), StartsWith("skins=2 visible=2 castShadows=1 vertices="));
  EXPECT_EQ(probe.Shadows(false), 1);
  EXPECT_EQ(probe.Shadows(false), 0);
  // Only the body whose shadow the probe switched off gets it back, so the second one, which had
  // none, is not counted.
  EXPECT_EQ(probe.Shadows(true), 1);
  EXPECT_TRUE(first.castsShadows && !second.castsShadows);
  EXPECT_EQ(probe.Quality(1), 2);
  EXPECT_EQ(probe.Quality(3), 2);
  EXPECT_EQ(second.weightsPerVertex, 4);
  // Zero restores the value each body had before the first change, here 2 for the second body, not
  // a common default.
  EXPECT_EQ(probe.Quality(0), 2);
  EXPECT_EQ(second.weightsPerVertex, 2);
  EXPECT_EQ(probe.Hide(true), 2);
  EXPECT_EQ(probe.Hide(true), 0);
  EXPECT_EQ(probe.Hide(false), 2);
}

}  // namespace
}  // namespace orvessa
