/*
 * Checks how the material source kept in a glTF file's extras leads to an alpha cutoff, an opaque
 * surface or a brightening one, and what that decision does to real materials. The first test
 * packs JSON into a GLB, runs Compute and reduces the resulting policy to one word through
 * Verdict. The fixture test bypasses Compute and hands Apply a policy written by hand, so the two
 * steps are tested apart.
 */
#include "models/materials/legacy_actor_alpha.h"

#include <gmock/gmock.h>

#include "engine/gltf/names.h"
#include "import/geometry/runtime_shader_resources.h"
#include "runtime/text_numbers.h"
#include "support/await.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/glb_file.h"

namespace orvessa {
namespace {

namespace names = gltf::names;

const std::string Alpha = R"({"name":"bAlphaTexture","type":3,"bool":true})", Opacity = R"({"name":"Opacity"})",
                  Tested = R"({"name":"AlphaTest","type":3,"bool":true})",
                  Brighten = R"({"name":"OutputBlending","type":1,"data":"BQ=="})";

std::string Node(const char* kind, const std::string& properties) {
  return Concat(R"({"class":"Engine.)", kind, R"(","object":"skin","export_index":4,"properties":[)", properties, "]}");
}

std::string Graph(const std::string& nodes) { return R"("graph":{"root_export_index":4,"nodes":[)" + nodes + "]}"; }

// Returns what becomes of the only material in a file with this source.
std::string Verdict(const std::string& source, const char* mode = "BLEND", const char* skins = "[{}]") {
  const gltf::GlbFile file{Concat(R"({"skins":)", skins, R"(,"materials":[{"alphaMode":")", mode,
                                  R"(","extras":{"source_material":{)", source, "}}}]}")};
  const auto policy = LegacyActorAlpha::Compute(*file.Pack());
  // The order counts if a policy lists the material twice: brightening wins over opaque, and
  // opaque over a cutoff. A negative first cutoff is treated like an empty list, so -1 does not
  // show up as a number.
  if (!policy->brightenShaders.empty()) return "brighten";
  if (!policy->opaqueShaders.empty()) return "opaque";
  return policy->cutoffs.empty() || policy->cutoffs[0] < 0 ? "" : Concat(policy->cutoffs[0]);
}

TEST(ActorAlpha, FollowsTheCapturedSource) {
  const std::pair<std::string, const char*> cases[] = {
      {Graph(Node("Texture", Alpha)), "0.1"},
      {Graph(Node("Texture", Alpha + R"(,{"name":"Format","type":1,"data":"Aw=="})")), "0.55"},
      {Graph(Node("Texture", Alpha + R"(,{"name":"bMasked","type":3,"bool":true,"index":1})")), "0.1"},
      {Graph(Node("Texture", Alpha) + "," + Node("Texture", Alpha)), ""},
      {Graph(Node("Shader", "")), "opaque"},
      {Graph(Node("Shader", Tested)), ""},
      {Graph(Node("Shader", Brighten)), "brighten"},
      {Graph(Node("Shader", Brighten + "," + Opacity)), ""},
      {R"("layers":[)" + Node("GlowModifier", "") + "," + Node("Shader", Opacity) + "]", "brighten"}};
  for (const auto& [source, verdict] : cases) {
    EXPECT_EQ(Verdict(source), verdict) << source;
    // Runs the same source with an empty skins array, against one shared expectation instead of
    // the row's own verdict.
    EXPECT_EQ(Verdict(source, "BLEND", "[]"), "") << source;
  }
  const std::string constant =
      R"(,"serialized_objects":[{"class":"Engine.Shader","object":"skin","orvessa_native":{"shader_code":
      {"text":"x;a1=temp;a1=1.f-a1;result.xyz=c1.xyz;result.w=a1.w;\n\u0000"}}}])";
  // The constant starts with a comma because it continues the source_material object after the
  // graph member. This opaque verdict is reached in MASK mode and without a skin.
  EXPECT_EQ(Verdict(Graph(Node("Shader", Tested)) + constant, "MASK", "[]"), "opaque");

  Bytes hostile = *gltf::GlbFile{"{}"}.Pack();
  // A GLB has a 12-byte header and then an 8-byte chunk header that begins with the chunk length,
  // so offset 12 holds the JSON length. 0xFFFFFFF0 + 20 is 0x100000004, which 32-bit arithmetic
  // would cut down to 4.
  WriteLittle<std::uint32_t>(hostile, 12, 0xFFFFFFF0);  // with the header it would be 4 in 32 bits
  EXPECT_EQ(support::Thrown([&] { LegacyActorAlpha::Compute(hostile); }),
            "DataError: Actor material JSON exceeds bounds");
}

using ActorMaterials = EngineFixture;

TEST_F(ActorMaterials, AreCutOutOpaqueOrBrightening) {
  gltf::Document document;
  document.materials.push_back({.alphaMode = gltf::Document::Material::Blended});
  std::vector<Owned<Material>> made(3);
  // The three materials come from the same blended document material, so a difference in their
  // states below comes from Apply.
  for (auto& material : made) material = RuntimeShaderResources::CreateMaterialGenerator()->Make(document, 0);
  const std::vector<Ref<Material>> all(made.begin(), made.end());
  // Material 0 gets the cutoff, 1 is listed as opaque and 2 as brightening; -1 marks the two
  // without a cutoff. The result counts the three changed materials.
  EXPECT_EQ(LegacyActorAlpha::Apply(all, {{0.55f, -1, -1}, {1}, {2}}), 3);
  const auto state = [](const Material& m) {
    return std::tuple(m.Float(names::SrcBlend), m.Float(names::DstBlend), m.Float(names::ZWrite),
                      m.Has(names::AlphaTest), m.Queue());
  };
  EXPECT_EQ(state(*all[0]), std::tuple(5, 10, 1, true, 3000));
  EXPECT_EQ(state(*all[1]), std::tuple(1, 0, 1, false, 2000));
  EXPECT_EQ(state(*all[2]), std::tuple(1, 6, 0, false, 3000));
  // Three materials allow the indices 0 to 2, so 3 is the first one out of range.
  EXPECT_THROW(LegacyActorAlpha::Apply(all, {{}, {3}, {}}), DataError);

  document.materials[0].unlit = true;
  const Owned<Material> unlit = RuntimeShaderResources::CreateMaterialGenerator()->Make(document, 0);
  EXPECT_EQ(support::Thrown([&] { RuntimeShaderResources::ValidateBank(std::array{unlit.Get()}); }),
            "InvalidOperationError: Retained bank is missing gltf/MetallicRoughness");
}

}  // namespace
}  // namespace orvessa
