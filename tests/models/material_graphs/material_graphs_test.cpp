/*
 * Tests the reading of a captured material graph, the arithmetic of its combiners and UV matrices,
 * and the catalog that ties a graph node to delivered texture files. Graph and Bank build small
 * valid inputs that agree with each other: the texture in Bank is node 3 of Graph, with the same
 * package, hash and name. The refusal tests start from such an input and change one fact at a
 * time.
 */
#include <gtest/gtest.h>

#include "models/material_graphs/material_graph_reader.h"
#include "models/material_graphs/material_texture_catalog.h"
#include "runtime/json.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using support::ExpectRefusals;
using support::Refusal;

const std::string SomeHash(64, 'a');

MaterialGraph Graph() {
  // The root Mix is a combiner whose one input, Material1, leads to node 3. Its other inputs are
  // left out on purpose of the reading test, which expects second and mask to be absent.
  return FromJson<MaterialGraph>(
      R"({"package":"tex/town","object":"Mix","root_export_index":1,"external_references":[{"a":1}],
      "source_sha256":")" +
      SomeHash + R"(","nodes":[
      {"export_index":1,"object":"Mix","class":"Engine.Combiner","serialized_sha256":")" +
      SomeHash + R"(",
       "properties":[{"name":"CombineOperation","type":1,"data":"Ag=="},{"name":"Modulate2X","type":3,"bool":true}],
       "references":[{"field":"Material1","object":"Wall","class":"Engine.Texture","index":3}]},
      {"export_index":3,"object":"Wall","class":"Engine.Texture","serialized_sha256":")" +
      SomeHash + R"("}]})");
}

TEST(MaterialGraph, ACombinerIsReadFromAGraphThatHoldsTogether) {
  const CombinerBinding mix = MaterialGraphReader(Graph()).Combiner(1);
  EXPECT_EQ(mix.first.value().index, 3);
  EXPECT_FALSE(mix.second || mix.mask);
  // 0.25 times 0.5 is 0.125, and Modulate2X doubles it to 0.25.
  EXPECT_EQ(mix.Evaluate({0.25f, 0, 0, 0}, {0.5f, 0, 0, 0}, MaterialSample(0, 0, 0, 1)).r, 0.25f);

  // Every case builds the reader and then reads node 1, so a refusal may come from either step.
  // The long property has 1,048,580 characters, one base64 group of four more than 1,048,576. Root
  // 3 is a captured node, but its name is Wall while the graph is called Mix.
  ExpectRefusals<MaterialGraph>(
      Graph(), [](const MaterialGraph& graph) { MaterialGraphReader(graph).Combiner(1); },
      {{[](auto& g) { g.error = "cut"; }, "Invalid material graph evidence"},
       {[](auto& g) { g.nodes[1].exportIndex = 1; }, "Invalid or duplicate material graph node"},
       {[](auto& g) { g.nodes[0].properties[0].index = -1; }, "Invalid material property"},
       {[](auto& g) { g.nodes[0].properties[1].data.assign(1'048'580, 'A'); }, "Material property exceeds limit"},
       {[](auto& g) { g.nodes[1].className = "Engine.Shader"; }, "Material reference identity differs"},
       {[](auto& g) { g.nodes.pop_back(); }, ""},
       {[](auto& g) { g.rootExportIndex = 3; }, "Material root identity is not captured"},
       {[](auto& g) { g.rootExportIndex = 0; }, ""},
       {[](auto& g) { g.nodes[0].properties[0].name = "Other"; }, "Source enum is not known"},
       {[](auto& g) { g.nodes[0].properties[0].data = "AgI="; }, "Invalid enum encoding"},
       {[](auto& g) { g.nodes[0].properties[0].data = "CA=="; }, "Invalid Combiner enum"},
       {[](auto& g) { g.nodes[0].properties[1].type = 1; }, "Invalid boolean encoding"},
       {[](auto& g) { g.nodes[0].references.push_back({"Material1"}); }, "Duplicate material input"}});
}

TEST(MaterialGraph, CombinersMixAsTheirCodesSay) {
  const MaterialSample first(0.25f, 0, 0, 0.5f), second(0.5f, 0, 0, 0.75f), mask(0.125f, 0, 0, 0.25f);
  const struct {
    // The first two numbers choose the colour and the alpha operation separately. Results are
    // clamped: colour 4 subtracts, 0.25 - 0.5, and gives 0, while alpha 2 adds 0.5 and 0.75 and
    // gives 1. Colour 5 blends by the mask's alpha of 0.25: 0.25 * 0.75 + 0.5 * 0.25 is 0.3125.
    // With the mask inverted the weights swap, which gives 0.4375.
    LegacyCombiner combiner;
    float red, alpha;
  } cases[] = {{{0, 0}, 0.25f, 0.25f},         {{1, 1}, 0.5f, 0.375f}, {{2, 2, false, true, true}, 0.5f, 1},
               {{3, 3}, 0.75f, 0.5f},          {{4, 4}, 0, 0.75f},     {{5, 0}, 0.3125f, 0.25f},
               {{5, 0, true}, 0.4375f, 0.25f}, {{7, 0}, 0.125f, 0.25f}};
  for (const auto& [combiner, red, alpha] : cases) {
    const MaterialSample mixed = combiner.Evaluate(first, second, mask);
    EXPECT_EQ(std::pair(mixed.r, mixed.a), std::pair(red, alpha)) << combiner.colorOperation;
  }
  // Alpha 0 takes the mask's alpha, and colours 5 and 7 use the mask too. Alpha 3 is the first
  // input's own alpha, so in the last two the colour is what needs the mask.
  for (const LegacyCombiner needsMask : {LegacyCombiner{0, 0}, {5, 3}, {7, 3}})
    EXPECT_THROW(needsMask.Evaluate(first, second, {}), ArgumentError);
  // The first has an unknown colour code and the second an unknown alpha code. A mask is given, so
  // its absence cannot be the cause.
  for (const LegacyCombiner unknown : {LegacyCombiner{6, 3}, {0, 5}})
    EXPECT_THROW(unknown.Evaluate(first, second, mask), NotSupportedError);
  EXPECT_THROW(MaterialSample(0, NAN, 0, 0), RangeError);
}

TEST(MaterialGraph, AMatrixKeepsItsBits) {
  // The values are IEEE 754 bit patterns: 0x3f800000 is 1, 0xc0000000 is -2 and 0x7f800000 is
  // infinity. Infinity can be read back as bits but is refused as a float.
  MaterialMatrixBits bits{{{"XPlane", 0x3f800000, 0xc0000000}, {"YPlane", 0x7f800000}, {"ZPlane"}, {"WPlane"}}};
  const MaterialMatrixReader matrix(bits);
  EXPECT_EQ(matrix.PlaneFloats("XPlane"), (std::array{1.0f, -2.0f, 0.0f, 0.0f}));
  EXPECT_EQ(matrix.PlaneBits("YPlane")[0], 0x7f800000u);
  EXPECT_EQ(Refusal([&] { matrix.PlaneFloats("YPlane"); }), "Nonfinite UV matrix requires source diagnosis");
  // Renaming the fourth plane both repeats XPlane and leaves WPlane out, with the number of planes
  // unchanged.
  bits.planes[3].name = "XPlane";
  EXPECT_EQ(Refusal([&] { MaterialMatrixReader{bits}; }), "Invalid or duplicate source UV plane");
}

// A bank with one texture of 13 x 7, and the sizes of its four levels.
MaterialDeliveryManifest Bank(std::string encoding, std::array<int, 4> sizes) {
  MaterialDeliveryManifest bank{1, SomeHash, SomeHash, SomeHash, SomeHash, encoding, "top-left"};
  // Graphs and coverage share a single file of one byte, so it is listed once in blobs and counted
  // once in bytes.
  bank.blobs = {bank.graphs = bank.coverage = DeliveredFile::Of(SomeHash, bank.bytes = 1)};
  MaterialTextureRecord& wall =
      bank.textures.emplace_back("tex/town", SomeHash, "Wall", "Engine.Texture", SomeHash, "", 3, 13, 7);
  wall.sourceDescriptor = bank.graphs;
  for (int level = 0; level < 4; ++level) {
    // The hash repeats the level's digit 64 times, which keeps the four blobs distinct. The loop
    // adds each size to the total, because the catalog compares that total with the blobs.
    bank.blobs.push_back(DeliveredFile::Of(std::string(64, char('0' + level)), sizes[level]));
    (encoding.starts_with("ETC2") ? wall.etc2Mips : wall.astcMips).push_back({level, bank.blobs.back()});
    bank.bytes += sizes[level];
  }
  return bank;
}

TEST(MaterialTextureCatalog, BindsANodeOnlyToItsExactTexture) {
  // A 6x6 ASTC block takes 16 bytes. Level 0 of 13 x 7 needs 3 x 2 blocks, 96 bytes, and the
  // smaller levels need one block; each size here is 16 bytes more than its blocks.
  const MaterialTextureCatalog catalog(Bank("ASTC-6x6-sRGB", {112, 32, 32, 32}));
  EXPECT_EQ(catalog.Resolve(Graph(), 3).Mips().size(), 4u);
  MaterialNodeLocation wall{"tex/town", SomeHash, Graph().nodes[1]};
  // Only the case of one letter changes, and that is enough: names are compared exactly.
  wall.node.object = "wall";
  EXPECT_EQ(Refusal([&] { catalog.Resolve(wall); }), "Captured source texture has no exact delivery binding");
}

TEST(MaterialTextureCatalog, RefusesABankThatContradictsItself) {
  // ETC2 RGBA8 uses 4x4 blocks of 16 bytes. Level 0 needs 4 x 2 blocks, 128 bytes, and each size
  // here is 96 more than its blocks. With a width of 12 it would be 3 x 2 blocks and 192 bytes,
  // which is why that case fails below.
  MaterialDeliveryManifest good = Bank("ETC2-RGBA8-sRGB", {224, 128, 112, 112});
  good.schemaVersion = 3;
  good.nativeImports = good.nativeRenderInputs = good.graphs;
  good.etc2SourceMaterialManifestSha256 = good.etc2SourcePlanSha256 = SomeHash;
  // The source is 13 x 7 and within the limit of 32, so level 0 is chosen. The refused entry of 26
  // x 14 at level 1 also arrives at 13 x 7, but 26 fits the limit already and no level should have
  // been skipped.
  good.mobileProfile = {"select-source-astc-mip-v1", SomeHash, 32, {{"tex/town", SomeHash, 3, 13, 7, 0}}};
  // Replaces the whole bank, which drops the ETC2 provenance and the native imports. Each case
  // that uses it then puts back one field that such a bank must not have.
  const auto astc = [](MaterialDeliveryManifest& bank) { bank = Bank("ASTC-6x6-sRGB", {112, 32, 32, 32}); };
  ExpectRefusals<MaterialDeliveryManifest>(
      good, [](const MaterialDeliveryManifest& bank) { MaterialTextureCatalog{bank}; },
      {{[](auto& b) { b.mobileProfile.reset(); }, "ETC2 material bank requires authenticated mobile source provenance"},
       {[](auto& b) { ++b.bytes; }, "Material byte total differs"},
       {[](auto& b) { b.blobs.push_back(b.graphs); }, "Duplicate material blob"},
       {[](auto& b) { b.graphs = b.blobs[1]; }, "Material evidence hashes differ"},
       {[](auto& b) { b.textures[0].package = "../town"; }, "Invalid source material texture identity"},
       {[](auto& b) { b.textures[0].astcMips = b.textures[0].etc2Mips; }, "Invalid source material texture identity"},
       {[](auto& b) { b.textures[0].etc2Mips[1].level = 2; }, "Noncontiguous material mips"},
       {[](auto& b) { b.textures[0].width = 12; }, "Material mip size differs"},
       {[](auto& b) { b.textures.push_back(b.textures[0]); }, "Duplicate source material texture"},
       {[](auto& b) { b.mobileProfile->maxDimension = 1000; }, "Invalid authenticated mobile material profile"},
       {[](auto& b) { b.mobileProfile->textures[0].exportIndex = 4; }, "Mobile source texture coverage differs"},
       {[](auto& b) { b.mobileProfile->textures[0] = {"tex/town", SomeHash, 3, 26, 14, 1}; },
        "Mobile texture does not follow its authenticated mip policy"},
       {[&](auto& b) { astc(b), b.nativeImports = b.graphs; }, "Legacy material bank cannot declare native imports"},
       {[&](auto& b) { astc(b), b.etc2SourcePlanSha256 = SomeHash; },
        "ASTC material bank cannot declare ETC2 provenance"}});
}

}  // namespace
}  // namespace orvessa
