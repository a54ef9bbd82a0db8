/*
 * Checks the way from shader text to drawn colour: parsing, compiling variants, getting them ready
 * early, and finding the value of a property. FromCode builds small shaders around a snippet.
 * Several snippets use the undeclared name nothing, so that the error in the log proves that a
 * certain program was asked for, even where the picture shows no trace of it. Such errors are
 * compared first and then cleared from the log.
 */
#include "engine/render/shader_source.h"
#include "engine/render/shader_warmup.h"
#include "runtime/resources.h"
#include "support/engine/drawing_fixture.h"

namespace engine {
namespace {

using ShaderTest = DrawingFixture;
using testing::HasSubstr;

const PropertyId Tint("_Tint");

TEST_F(ShaderTest, EveryShippedShaderCompilesWithEveryKeyword) {
  int passes = 0;
  for (const ResourceName& resource : ListResources("", true)) {
    if (resource.kind != "shader") continue;
    Shader& shader = *engine.resources.ShaderAt(resource.path);
    for (int pass = 0; pass < std::ssize(shader.Source().passes); ++pass, ++passes) {
      // The three geometries are tried without keywords, and the keywords one at a time with plain
      // geometry.
      for (const Geometry geometry : {Geometry::Plain, Geometry::Skinned, Geometry::Instanced})
        EXPECT_TRUE(shader.ProgramFor(pass, 0, geometry)) << resource.path;
      for (const std::string& keyword : shader.Source().keywords)
        EXPECT_TRUE(shader.ProgramFor(pass, shader.KeywordBits({&keyword, 1}), Geometry::Plain)) << keyword;
    }
  }
  // An empty list of resources would otherwise pass.
  EXPECT_GT(passes, 2);
}

TEST_F(ShaderTest, TheWarmUpDrawsEachVariantOnceAndOutOfSight) {
  Shader& lit = *engine.resources.ShaderAt("Engine/Lit");
  ShaderWarmup warmup;
  warmup.Add(Unlit(RedLight), quad);
  warmup.Add(Unlit(GreenLight), quad);  // the same variant to a driver
  warmup.Add(Blended(RedLight), quad);
  warmup.Add(lit, ShadowCasterPass, {}, Geometry::Skinned);
  ASSERT_EQ(warmup.Count(), 3);
  // The result tells whether all is done: two of the three variants leave one over.
  EXPECT_FALSE(warmup.Warm(2));
  EXPECT_TRUE(warmup.Warm(1));
  Shoot();
  // The draws of the warm-up are counted with this picture, though it stays black.
  EXPECT_EQ(drawing.statistics.counts.draws, 3);
  EXPECT_EQ(At(0, 0), Black);

  EXPECT_THROW(warmup.Add(lit, "Outline", {}), ArgumentError);
  EXPECT_THROW(warmup.Add(lit, DepthOnlyPass, {"_NONE"}), ArgumentError);
}

// The program for that state does not compile, and so shows that it has been requested.
TEST_F(ShaderTest, TheOtherStateOfAGlobalKeywordIsTriedOutUnseen) {
  drawing.SwitchGlobal("DUSK", false);
  Show(quad, FromCode("keywords DUSK", "", "\n#ifdef DUSK\ncolor = nothing;\n#endif\ncolor = vec4(0, 1, 0, 1)"));
  Square(RedLight, {2, 0, 0});
  for (int i = 0; i < 2; ++i) {
    Shoot();
    EXPECT_EQ(At(0, 0), Green);
    EXPECT_EQ(At(2, 0), Red);
    // Trying out the other state adds no draw, and the second round adds no second error.
    EXPECT_EQ(drawing.statistics.counts.draws, 2);
  }
  EXPECT_THAT(log.All(LogLevel::Error), testing::ElementsAre(HasSubstr("does not compile")));
  log.Clear();
}

TEST_F(ShaderTest, ACoveredPictureGetsReadyForAllThatATurnOfTheCameraWouldShow) {
  constexpr float BehindTheCamera = -20;
  Square(GreenLight);
  Show(quad, FromCode("", "", "color = nothing"), {{0, 0, BehindTheCamera}});
  drawing.isCovered = true;
  // Getting ready takes pictures, so at least one Shoot comes before the question.
  do {
    Shoot();
    EXPECT_EQ(At(0, 0), Black);
    EXPECT_EQ(drawing.statistics.counts.draws, 0);
  } while (!drawing.IsReady());
  // The object behind the camera causes this error, so its shader was compiled without being in
  // view.
  EXPECT_THAT(log.All(LogLevel::Error), testing::ElementsAre(HasSubstr("does not compile")));
  log.Clear();

  drawing.isCovered = false;
  Shoot();
  EXPECT_EQ(At(0, 0), Green);
  EXPECT_EQ(drawing.statistics.counts.draws, 1);
}

TEST_F(ShaderTest, ACompilerErrorNamesFileAndLineOnce) {
  Material& broken = FromCode("property _A float", "", "color = nothing");
  Show(quad, broken);
  Square(GreenLight, {2, 0, 1});
  Shoot();
  EXPECT_FALSE(broken.Uses().IsSupported());
  EXPECT_THAT(log.All(LogLevel::Error), testing::ElementsAre(HasSubstr("test.shader:8")));
  EXPECT_EQ(At(2, 0), Green);
  log.Clear();
}

TEST(ShaderSourceTest, ABadDeclarationNamesFileAndLine) {
  for (const std::string line :
       {"queue high", "property _A vec3", "property _A[0] float", "property _A[4 float", "property _A float x",
        "property _A texture pink", "instance _A mat4", "pass Main cull 2", "pass Main blend one",
        "pass Main test _Unknown", "pass Main front", "property _A cull off", "property _A cull", "--- geometry",
        "uniform _A float"}) {
    EXPECT_THAT([&] { ShaderSource::Parse("shader A # name\n\n" + line + "\n\n", "a.shader"); },
                testing::ThrowsMessage<FormatError>(HasSubstr("a.shader:3: ")))
        << line;
  }
}

TEST_F(ShaderTest, AValueComesFromBlockMaterialGlobalsOrDefault) {
  Material& material = FromCode("global _Tint vec4 1 1 1 1\nproperty _Own vec4 0 0 0 0", "", "color = _Tint + _Own");
  MeshRenderer& renderer = Show(quad, material);
  // All sources are filled at once and then emptied from the strongest down, so each answer shows
  // the next in line.
  Values block;
  block.Set(Tint, RedLight);
  renderer.SetBlock(block);
  material.values.Set(Tint, GreenLight);
  drawing.globals.Set(Tint, BlueLight);
  drawing.globals.Set(PropertyId("_Own"), WhiteLight);  // this property is not declared global
  const auto drawn = [&] { return Shoot(), At(0, 0); };

  EXPECT_EQ(drawn(), Red);
  renderer.SetBlock({});
  EXPECT_EQ(drawn(), Green);
  material.values.Clear();
  EXPECT_EQ(drawn(), Blue);
  drawing.globals.Remove(Tint);
  EXPECT_EQ(drawn(), White);
}

TEST_F(ShaderTest, ADeadTextureCountsAsNotSet) {
  Material& material = FromCode("global _BaseMap texture grey", "", "color = texture(_BaseMap, v.xy)");
  Show(quad, material);
  Owned<Texture> texture = Texture::Create({.width = 1, .height = 1}, Bytes{255, 0, 0, 255});
  material.values.Set(BaseMap, texture);
  Shoot();
  EXPECT_EQ(At(0, 0), Red);
  // The material still refers to the texture when it dies, and falls back to the declared default,
  // grey.
  texture.Reset();
  Shoot();
  EXPECT_THAT(At(0, 0), IsAbout({128, 128, 128}));
  EXPECT_EQ(material.TextureOf(BaseMap), &Texture::Grey());
}

TEST_F(ShaderTest, ValuesAndKeywordsSurviveAChangeOfShaderAndBack) {
  // Green needs everything at once: the turn by 90 degrees about z carries red (1, 0, 0) to (0, 1,
  // 0), element 2 of the list keeps it at full strength, and both keywords must be on, or the
  // result is white.
  Material& material = FromCode(
      "keywords OTHER MINE EVERYBODY\nproperty _Tint vec4\nproperty _List[3] float\nproperty _Turn mat4", "",
      "color = _Turn * _Tint * _List[2];\n#if !defined(MINE) || !defined(EVERYBODY)\ncolor = vec4(1.0);\n#endif\n");
  Shader& own = material.Uses();
  Show(quad, material);
  material.values.Set(Tint, RedLight);
  material.values.Set(PropertyId("_List"), 0.0f);  // an array that grows must not run into its neighbour
  material.values.Set(PropertyId("_Turn"), glm::mat4_cast(TurnAbout({0, 0, 1}, 90)));
  material.values.Set(PropertyId("_List"), std::span<const Vec4>(std::vector{Vec4(0), Vec4(0), Vec4(1)}));
  material.values.Set(BaseColor, Color{0, 0, 0.5f});
  material.Switch("MINE", true);
  drawing.SwitchGlobal("EVERYBODY", true);

  material.Use(*engine.resources.ShaderAt("Engine/Unlit"));
  Shoot();
  // Unlit shows the base colour, while the material keeps the values meant for its own shader.
  EXPECT_THAT(At(0, 0), IsAbout({0, 0, 128}));
  EXPECT_EQ(material.Float(PropertyId("_Cull")), 2);
  material.Use(own);
  Shoot();
  EXPECT_EQ(At(0, 0), Green);
  // MINE is still on, so losing the global keyword alone is enough for the white branch.
  drawing.SwitchGlobal("EVERYBODY", false);
  Shoot();
  EXPECT_EQ(At(0, 0), White);
}

}  // namespace
}  // namespace engine
