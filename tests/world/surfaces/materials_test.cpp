/*
 * Checks which shader and settings an imported glTF file ends up with, how long shared materials
 * live, and that the world shaders compile. The import tests replace a piece of a small file's
 * JSON text and send it through Imported, which runs the material passes in order and leaves the
 * resulting renderer in a field. The cache tests lease materials through Cache::Owner, directly or
 * as an add-on of an import.
 */
#include "chunk_fixture.h"
#include "engine/gltf/import.h"
#include "engine/render/shader_source.h"
#include "support/engine/drawing_fixture.h"
#include "support/engine/glb_file.h"
#include "world/ground/world_ground_exclusion.h"
#include "world/materials/world_fx_materials.h"
#include "world/materials/world_lit_materials.h"
#include "world/materials/world_material_diagnostics.h"
#include "world/materials/world_material_fixes.h"
#include "world/materials/world_terrain_detail.h"
#include "world/materials/world_water_materials.h"

namespace orvessa {
namespace {

using Cache = WorldMaterialCache;
using gltf::GlbFile;

class WorldMaterials : public ChunkFixture {
 protected:
  static GlbFile Rigid() { return GlbFile::Flag().With(R"("skin":0,)", ""); }

  // Imports a file, and returns the material of its only renderer after all passes.
  Material& Imported(const GlbFile& file) {
    const SharedBytes glb = file.Pack();
    const std::vector<std::shared_ptr<gltf::AddOn>> addOns{std::make_shared<Cache::Owner>()};
    gltf::Import& import = *imports.emplace_back(std::make_unique<gltf::Import>(nullptr, nullptr, addOns));
    EXPECT_TRUE(Await(import.Load(glb, "chunk")));
    WorldMaterialDiagnostics::AfterImport("maps/one/chunk.glb", import);
    WorldTerrainDetail::Apply(import, WorldTerrainDetail::TerrainMaterials(*glb));
    WorldWaterMaterials::Apply(import);
    WorldFxMaterials::Apply(import);
    // The results of these two passes are kept until the objects exist, because Assign and Apply
    // need the instantiated root.
    const auto lit = WorldLitMaterials::Apply(import);
    const auto fixes = WorldMaterialFixes::Targets(import);
    SceneObject& root = *Await(import.Instantiate(anchor));
    if (lit) WorldLitMaterials::Assign(root, *lit);
    if (fixes) WorldMaterialFixes::Apply(root, *fixes);
    WorldGroundExclusion::Apply(import, root, WorldGroundExclusion::NonCollidingNodes(*glb));
    renderer = root.FindBelow<Renderer>(Include::Everything);
    return *renderer->materials.at(0);
  }

  // Keeps the imports until the test ends, since the tests go on using their materials after
  // Imported has returned.
  std::vector<std::unique_ptr<gltf::Import>> imports;
  Ref<Renderer> renderer;
};

TEST_F(WorldMaterials, EachKindGetsItsShader) {
  const GlbFile bare = Rigid().With(R"("baseColorTexture":{"index":0},)", "");
  // The first three cases bracket the lit shader: metallic 0.05 with roughness 0.7 gets it, while
  // metallic 0.06 or roughness 0.69 keeps the glTF shader.
  const auto with = [](const char* surface) { return Rigid().With(R"("metallicFactor":0)", surface); };
  // A bare file has no base texture: under its own name it is hidden, and with a known name such
  // as Sea or Flame it gets that kind's shader. Terrain_1 counts as source_mesh, but not in place
  // of dyed.
  const std::pair<GlbFile, const char*> cases[] = {
      {with(R"("metallicFactor":0.05,"roughnessFactor":0.7)"), "Mobile/WorldLit"},
      {with(R"("metallicFactor":0.06)"), "gltf/MetallicRoughness"},
      {with(R"("metallicFactor":0,"roughnessFactor":0.69)"), "gltf/MetallicRoughness"},
      {Rigid().With(R"("dyed")", R"("dyed","emissiveFactor":[0.002,0,0])"), "gltf/MetallicRoughness"},
      {Rigid().With(R"("dyed")", R"("dyed","extensions":{"KHR_materials_unlit":{}})"), "gltf/Unlit"},
      {Rigid().With(R"("wind")", R"("source_mesh":"Terrain_1","wind")"), "Mobile/TerrainDetail"},
      {Rigid().With("dyed", "Terrain_1"), "Mobile/WorldLit"},
      {bare.With("dyed", "Sea"), "Mobile/Water"},
      {Rigid().With("dyed", "sea"), "Mobile/WorldLit"},
      {bare.With("dyed", "Flame"), "Mobile/WorldFx"},
      {bare, "Mobile/WorldHidden"},
      {Rigid().With("dyed", "invisiblewall_3"), "Mobile/WorldHidden"},
      {bare.With("cloth", "Warden_light"), "Mobile/WorldShaderLit"},
  };
  for (const auto& [file, shader] : cases) EXPECT_EQ(Imported(file).Uses().name, shader) << &file - &cases[0].first;
  EXPECT_THAT(log.All(LogLevel::Warning), testing::IsEmpty());
}

TEST_F(WorldMaterials, ACutOutKeepsItsThresholdAndAMarkedNodeIsNoGround) {
  const Material& leaves =
      Imported(Rigid()
                   .With(R"("dyed")", R"("dyed","alphaMode":"MASK","alphaCutoff":0.25,"doubleSided":true)")
                   .With(R"("wind")", R"("collision":{"collideActors" : false},"wind")"));
  // 0.25 differs from glTF's default of 0.5, so a pass that lost the file's value would show.
  // Double-sided leaves have Cull at 0.
  EXPECT_EQ(std::tuple(leaves.Queue(), leaves.Float(shading::Cutoff), leaves.Float(shading::Cull)),
            std::tuple(2450, 0.25f, 0.0f));
  EXPECT_TRUE(WorldGroundExclusion::Excluded(*renderer));
  // Only the JSON value false marks a node; the same word as a string does not.
  Imported(Rigid().With(R"("wind")", R"("collision":{"collideActors":"false"},"wind")"));
  EXPECT_FALSE(WorldGroundExclusion::Excluded(*renderer));
}

TEST_F(WorldMaterials, AFileIsDescribedOnceAndOnlyToDevelopers) {
  engine.device.facts.isDevelopmentBuild = false;
  Imported(Rigid());
  engine.device.facts.isDevelopmentBuild = true;
  // If the run without a development build had used up the path, this file with its emission would
  // not be described and the second count would be 0.
  Imported(Rigid().With(R"("dyed")", R"("dyed","emissiveFactor":[1,0,0])"));
  Imported(Rigid());
  EXPECT_EQ(log.Count("OVWorldMaterial end"), 1);
  EXPECT_EQ(log.Count("sourceConstantEmissions=1"), 1);
}

TEST_F(WorldMaterials, ASharedOneFollowsItsTextureAndOutlivesItsImportsUpToALimit) {
  const Ref<Material> first = Imported(Rigid());
  const Owned<Texture> sharper = Texture::Create({.width = 1, .height = 1});
  // This takes the renderer off the first material, which becomes idle and is the oldest of the
  // idle ones below.
  EXPECT_TRUE(Cache::Retexture(*imports[0], std::array{renderer}, first->TextureOf(shading::BaseMap), sharper));
  EXPECT_EQ(renderer->materials[0]->TextureOf(shading::BaseMap), sharper.Get());
  EXPECT_EQ(renderer->materials[0]->Vector(shading::BaseMapPlace), first->Vector(shading::BaseMapPlace));

  const auto key = [&](int number) { return Cache::Key{stone.Uses(), Concat(number), {sharper}}; };
  std::optional<Cache::Owner> one(std::in_place), other(std::in_place);
  const Ref<Material> shared = one->Acquire(key(0));
  EXPECT_EQ(&other->Acquire(key(0)), shared.Get());
  one.reset();
  // Each temporary owner gives its lease back at the end of the statement. These 64 and the first
  // material make 65 idle ones, one more than are kept.
  for (int number = 1; number <= 64; ++number) Cache::Owner().Acquire(key(number));
  EXPECT_TRUE(shared) << "one lease is left";
  EXPECT_FALSE(first) << "the oldest of 65 idle ones";
  other.reset();
  EXPECT_EQ(&Cache::Owner().Acquire(key(0)), shared.Get());
}

TEST_F(WorldMaterials, AnIdleOneGoesWithItsTexture) {
  Owned<Texture> texture = Texture::Create({.width = 1, .height = 1});
  const Ref<Material> idle = Cache::Owner().Acquire({stone.Uses(), "wall", {texture}});
  // Being idle is not enough to be dropped here; the texture must be gone as well.
  Cache::DropOrphans();
  EXPECT_TRUE(idle);
  texture.Reset();
  Cache::DropOrphans();
  EXPECT_FALSE(idle);
}

using WorldShaders = DrawingFixture;

TEST_F(WorldShaders, CompileWithEachOfTheirKeywords) {
  for (const char* name :
       {"WorldLit", "PackObject", "PackImpostor", "TerrainLayers", "TerrainDetail", "Water", "WorldFx",
        "WorldShaderLit", "WorldHidden", "FogSky", "Rain", "Snow", "Motes", "Glow", "SnowFootprint", "WaterRipple"}) {
    Shader& shader = *engine.resources.ShaderAt(Concat("Mobile/", name));
    for (int pass = 0; pass < std::ssize(shader.Source().passes); ++pass) {
      // Zero turns on no keyword and each other mask just one, so combinations are not tried.
      for (const std::uint64_t keywords : {0, 1, 2, 4, 8, 16}) {
        // A mask must lie within the shader's keywords: with two of them the bound is 4, and 0, 1
        // and 2 are compiled.
        if (keywords < 1u << shader.Source().keywords.size())
          EXPECT_TRUE(shader.ProgramFor(pass, keywords, Geometry::Plain)) << name << " " << keywords;
      }
    }
  }
}

}  // namespace
}  // namespace orvessa
