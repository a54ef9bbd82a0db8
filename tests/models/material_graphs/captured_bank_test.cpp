/*
 * Builds a small captured bank of material documents and checks that its catalogs accept it whole
 * and refuse it once a single fact is changed. The graph and texture catalogs come first, because
 * the render catalog, the special inputs and the model binding are built on them. Most tests read
 * a few values from the good bank, then pass ExpectRefusals a list of edits, each paired with the
 * message it must cause. The last test damages the serialized documents and binary bodies instead
 * of editing fields.
 */
#include <gtest/gtest.h>

#include "models/material_graphs/material_graph_reader.h"
#include "models/material_graphs/native_mesh_materials.h"
#include "models/material_graphs/native_model_material.h"
#include "models/material_graphs/native_program_text.h"
#include "models/material_graphs/native_special_inputs.h"
#include "runtime/base64.h"
#include "runtime/json.h"
#include "support/content/refusals.h"
#include "support/hex.h"
#include "support/import/mutations.h"
#include "support/models/captured_bank.h"

namespace orvessa {
namespace {

using support::CapturedBank;
using support::ExpectRefusals;
using support::FromHex;
using support::Refusal;

// Has the 64 characters of a SHA-256 digest in hex, so the cases that use it are refused for
// disagreeing with the bank and not for a malformed hash.
const std::string OtherHash(64, 'd');

TEST(MaterialGraphCatalog, JoinsPackagesByTheirImports) {
  CapturedBank bank;
  const MaterialGraphCatalog catalog = bank.Catalog();
  const MaterialNodeLocation& robe = *catalog.Node(CapturedBank::Robe, CapturedBank::RobeHash, 1);
  EXPECT_EQ(catalog.Resolve(robe, robe.node.references[0])->node.object, "Weave");
  EXPECT_EQ(catalog.Resolve(robe, robe.node.references[1])->node.object, "Drift");
  // The link looks plausible but is built by hand. Resolve follows references that belong to the
  // given node, so a caller must pass one taken from robe.node.references.
  EXPECT_EQ(Refusal([&] { catalog.Resolve(robe, {"Material", "cloth.Weave", "Engine.Texture", -1}); }),
            "Link does not belong to captured source node");
  const MaterialNode& weave = bank.WeaveGraph().nodes[0];
  // SourceNode is given no package name. It finds the package from the file hash, export, object,
  // class and serialized hash, which is why the answer can become ambiguous further down.
  EXPECT_EQ(catalog.SourceNode(CapturedBank::ClothHash, 3, "Weave", "Engine.Texture", weave.serializedSha256)->package,
            CapturedBank::Cloth);

  // Appends a copy of the Weave graph and returns the copy, so a case can change one field and
  // leave the original as the thing it contradicts. The returned reference ends with the next
  // growth of the graphs vector.
  const auto second = [](CapturedBank& b) -> MaterialGraph& { return b.graphs.graphs.emplace_back(b.WeaveGraph()); };
  // The edits fall into two groups. Those made through second() set two graphs of one package
  // against each other in properties, hash or root. The others break the import binding that joins
  // Robe to Weave: a wrong source, a target export that was not captured, a repeat, a binding for
  // an import that is not used, or none at all.
  ExpectRefusals<CapturedBank>(
      bank, [](const CapturedBank& b) { b.Catalog(); },
      {{[&](auto& b) { second(b); }, ""},
       {[&](auto& b) { second(b).nodes[0].properties.push_back({"UClamp", "AA=="}); },
        "Conflicting captured native node"},
       {[&](auto& b) { second(b).sourceSha256 = OtherHash; }, "Mixed native package versions"},
       {[&](auto& b) { second(b).rootExportIndex = 0; }, "Invalid captured material package/root"},
       {[](auto& b) { b.imports.bindings[0].sourcePackage = "packages/hat.pack"; },
        "Invalid native source import identity"},
       {[](auto& b) { b.imports.bindings[0].targetExportIndex = 4; }, "Exact native material node is not captured"},
       {[](auto& b) { b.imports.bindings.push_back(b.imports.bindings[0]); }, "Repeated native import binding"},
       {[](auto& b) {
          b.imports.bindings.push_back(b.imports.bindings[0]), b.imports.bindings[1].sourceImportIndex = -2;
        },
        "Unrelated import binding supplied"},
       {[](auto& b) { b.imports.bindings.clear(); }, "Native imported material target is not captured"},
       {[](auto& b) { b.RobeGraph().nodes[0].references[0].className = "engine.Texture"; },
        "Native target class/qualified path differs"},
       {[](auto& b) { b.graphs.graphs.resize(4097); }, "Invalid material dependency inventory"}});
  // The copy keeps its file hash and node but gets another package name. Two packages now answer
  // the same lookup, and SourceNode has to refuse instead of taking the first.
  second(bank).package = "packages/copy.pack";
  EXPECT_EQ(Refusal([&] {
              bank.Catalog().SourceNode(CapturedBank::ClothHash, 3, "Weave", "Engine.Texture", weave.serializedSha256);
            }),
            "Serialized source package is ambiguous");
}

TEST(NativeProgramText, FindsSamplersAndMatricesBetweenAnyBlanks) {
  using Stages = std::map<int, std::string>;
  // Line breaks and blanks inside the call are skipped, so s[3] is found as 2d and s[0] as cube.
  // Stage 7 is left out of the result, and mytex2D does not count because the function name must
  // be a whole word.
  EXPECT_EQ(NativeProgramText::SampledStages("a=tex2D\n( s [ 3 ] , t);texCUBE(s[0],n);tex2D(s[7],t);mytex2D(s[1],t)"),
            (Stages{{0, "cube"}, {3, "2d"}}));
  // m2 occurs twice but the set holds it once, and m1 is found with float3 as well as float4. A
  // blank inside the name, as in m 4, breaks the match, and xmul is a different function.
  EXPECT_EQ(NativeProgramText::UsedMatrices(
                "mul(m2,float4(a)) mul ( m2 , float4 ( b ) ) mul(m1,float3(c)) mul(m 4,float4(d)) xmul(m5,float3(e))"),
            (std::set{1, 2}));
  // One stage can hold either a 2d or a cube texture, so two calls that disagree about s[1] have
  // no valid answer.
  EXPECT_EQ(Refusal([] { NativeProgramText::SampledStages("tex2D(s[1]) texCUBE(s[1])"); }),
            "Mixed native sampler dimensionality");
}

TEST(NativeRenderCatalog, BindsAMaterialToItsProgramAndStages) {
  const CapturedBank bank;
  const MaterialGraphCatalog graphs = bank.Catalog();
  const MaterialTextureCatalog textures = bank.Textures();
  const NativeRenderCatalog catalog(bank.render, graphs, textures);
  const MaterialNodeLocation& robe = *graphs.Node(CapturedBank::Robe, CapturedBank::RobeHash, 1);
  const NativeMaterialBinding& binding = *catalog.Material(robe);
  EXPECT_EQ(catalog.UnavailableStages(), 2);
  EXPECT_EQ(binding.program->source, bank.render.programs[0].source);
  EXPECT_EQ(binding.stages[0].texture->node.object, "Weave");
  EXPECT_EQ(binding.stages[0].modifiers.at(0)->node.object, "Drift");
  // Stage 2 holds export 20, the same object that the special inputs test reads as a fire texture.
  EXPECT_EQ(binding.stages[2].texture->node.exportIndex, 20);
  // A captured node without a render material, such as the Weave texture, is an ordinary answer
  // here and not an error.
  EXPECT_FALSE(catalog.TryMaterial(*binding.stages[0].texture));
  MaterialNodeLocation other = robe;
  // The copy still points at the package and export of Robe but carries another object name. That
  // is a contradiction, so even TryMaterial throws for it.
  other.node.object = "Hood";
  EXPECT_EQ(Refusal([&] { catalog.TryMaterial(other); }), "Exact native render material absent");

  const auto stage = [](NativeRenderManifest& m, int k) -> NativeRenderStage& { return m.materials[0].stages[k]; };
  // Both edits to the program source leave its stored hash stale, yet the one with a non-ASCII
  // letter is reported as an encoding error, so the encoding is checked before the hash. The stage
  // edits each contradict one literal or flag against the native layout or program. In the last
  // case the manifest claims 1 unresolved stage while the catalog counts 2.
  ExpectRefusals<NativeRenderManifest>(
      bank.render, [&](const NativeRenderManifest& manifest) { NativeRenderCatalog(manifest, graphs, textures); },
      {{[](auto& m) { m.programs.clear(); }, "Incomplete native renderer description"},
       {[](auto& m) { m.programs[0].source += " "; }, "Native program source/hash differs"},
       {[](auto& m) { m.programs[0].source += "é"; }, "Unsupported native source encoding"},
       {[](auto& m) { m.programs[0].samplers[0].dimension = "cube"; }, "Native sampler dimension differs"},
       {[](auto& m) { m.programs[0].samplers.push_back({1, "2d"}); }, "Native sampler inventory differs"},
       {[](auto& m) { m.programs[0].samplers.push_back({7, "2d"}); }, "Invalid/duplicate native sampler"},
       {[](auto& m) { m.programs.push_back(m.programs[0]); }, "Duplicate native source program"},
       {[](auto& m) { m.materials[0].package = "packages/hat.pack"; }, "Native package is not captured"},
       {[](auto& m) { m.materials[0].object = "robe"; }, "Native render source identity differs"},
       {[](auto& m) { m.materials[0].nativeLayout.packageVersion = 134; }, "Native material stage layout differs"},
       {[](auto& m) { m.materials[0].nativeLayout.stages.resize(8); }, "Native material stage layout differs"},
       {[](auto& m) { m.materials[0].nativeLayout.shaderCode = {0, "empty"}; },
        "Empty material source has executable binding"},
       {[](auto& m) { m.materials[0].nativeLayout.shaderCode.text[0] = 'R'; }, "Native string bytes/text differ"},
       {[](auto& m) { ++m.materials[0].nativeLayout.shaderCode.count; }, "Native string serialization differs"},
       {[&](auto& m) { stage(m, 1).ownerExportIndex = 2; }, "Native stage owner/modifier count differs"},
       {[&](auto& m) { stage(m, 1).sampledByProgram = true; }, "Native stage sample binding differs"},
       {[&](auto& m) { stage(m, 0).texture.reference = "Cloth.Weave"; }, "Native stage texture literal differs"},
       {[&](auto& m) { stage(m, 0).texture.issue = "lost"; }, "Available stage carries unresolved issue"},
       {[&](auto& m) { stage(m, 1).texture.issue.clear(); }, "Unsupported unavailable native stage"},
       {[&](auto& m) { stage(m, 0).modifiers[0].reference = "drift"; }, "Native modifier literal differs"},
       {[](auto& m) { m.proceduralSource.reset(); }, "Missing native procedural source identities"},
       {[](auto& m) { m.proceduralSource->serializedObjects.erase(m.proceduralSource->serializedObjects.begin()); },
        "Native procedural stage is not captured"},
       {[](auto& m) { m.materials.push_back(m.materials[0]); }, "Duplicate native render owner"},
       {[](auto& m) { m.unresolvedStageOccurrences = 1; }, "Native program/unavailable coverage differs"}});
}

TEST(NativeModelMaterial, IsExactlyThatOfTheBank) {
  CapturedBank bank;
  const MaterialGraphCatalog graphs = bank.Catalog();
  const MaterialTextureCatalog textures = bank.Textures();
  const NativeRenderCatalog render(bank.render, graphs, textures);
  const NativeModelMaterialBinding robe(bank.RobeGraph(), graphs, render, textures);
  EXPECT_FALSE(robe.IsStandaloneTexture());
  // Robe is drawn by a program, so there is no single texture to return. Callers have to ask
  // IsStandaloneTexture first.
  EXPECT_THROW(robe.Texture(), DataError);
  EXPECT_EQ(NativeModelMaterialBinding(bank.WeaveGraph(), graphs, render, textures).Texture().width,
            CapturedBank::WeaveSide);

  // The graph embedded in a model must match the bank's copy, so one changed property is enough to
  // refuse it. Drift, export 2, passes that comparison but is neither a texture nor bound to a
  // program, and so cannot be drawn as a material.
  ExpectRefusals<MaterialGraph>(
      bank.RobeGraph(),
      [&](const MaterialGraph& graph) { NativeModelMaterialBinding(graph, graphs, render, textures); },
      {{[](auto& g) { g.rootExportIndex = 0; }, "Native model material root is not captured"},
       {[](auto& g) { g.nodes[0].properties[0].data = "AA=="; },
        "Embedded model material graph differs from captured bank"},
       {[](auto& g) { g.object = "Drift", g.rootExportIndex = 2; },
        "Native material has neither a captured program nor an exact Texture"}});

  // The second number of each material is an index into the texture table that follows. Slot 0
  // therefore leads to entry 1, the local export Robe; slot 1 leads to entry 0, the imported Weave
  // with its negative index; slot 2 leads to entry 2, None.
  const NativeMeshMaterialMetadata mesh{
      "Body",
      7,
      {{1, 1}, {2, 0}, {0x80000000, 2}},
      {{"cloth.Weave", "Engine.Texture", -1}, {"Robe", "Engine.FinalBlend", 1}, {"None", "None", 0}}};
  const NativeMeshMaterialTable table(mesh);
  // Points into the bank's own vector, so the bindings must not be changed or grown while verify
  // still uses it.
  const MaterialImportBinding* imported = &bank.imports.bindings[0];
  const MaterialNodeLocation weave = *graphs.Node(CapturedBank::Cloth, CapturedBank::ClothHash, 3);
  const auto verify = [&](int slot, const MaterialNodeLocation& source, const MaterialImportBinding* import) {
    return Refusal([&] { table.VerifySource(slot, CapturedBank::Robe, CapturedBank::RobeHash, source, import); });
  };
  EXPECT_EQ(verify(0, *robe.Source(), nullptr), "");
  // A positive index names an export of the mesh's own package. Supplying an import for it is an
  // error, even with the right source node.
  EXPECT_EQ(verify(0, *robe.Source(), imported), "Local material export differs from native mesh slot");
  EXPECT_EQ(verify(1, weave, imported), "");
  // A negative index needs the import binding as proof of which package it leads to; the matching
  // node alone is not enough.
  EXPECT_EQ(verify(1, weave, nullptr), "Exact material import differs from native mesh slot");
  EXPECT_EQ(verify(1, *robe.Source(), imported), "Material class differs from native mesh slot");
  // None is a real entry of the table and means that the slot has no material, so a captured graph
  // cannot be put in its place.
  EXPECT_EQ(verify(2, weave, imported), "Native None cannot be replaced by a captured graph");
  // The table has three materials, slots 0 to 2, so slot 3 is the first one absent.
  EXPECT_EQ(verify(3, weave, imported), "Material ordinal is absent from native mesh table");
  const auto bind = [&](int slot) {
    return Refusal([&] {
      NativeModelMaterialBinding(table, slot, CapturedBank::Robe, CapturedBank::RobeHash, nullptr, bank.RobeGraph(),
                                 graphs, render, textures);
    });
  };
  EXPECT_EQ(bind(0), "");
  // No import is passed here either, which is an error of its own for slot 1. The class is what
  // gets reported, so it is compared before the import.
  EXPECT_EQ(bind(1), "Material class differs from native mesh slot");
  // The texture table has three entries, so index 3 is just past its end. None must be None in
  // both object and class, and a class of one blank counts as missing.
  ExpectRefusals<NativeMeshMaterialMetadata>(
      mesh, [](const NativeMeshMaterialMetadata& m) { NativeMeshMaterialTable{m}; },
      {{[](auto& m) { m.materials.clear(); }, "Captured native mesh material tables/identity required"},
       {[](auto& m) { m.materials[0].textureIndex = 3; }, "Native mesh material has no captured texture-table entry"},
       {[](auto& m) { m.textures[2].object = "Robe"; }, "Native None reference differs from its object/class"},
       {[](auto& m) { m.textures[0].className = " "; }, "Native mesh texture identity is incomplete"}});
}

TEST(NativeSpecialInputs, HaveTheCubeAndWhatBurns) {
  const CapturedBank bank;
  const MaterialGraphCatalog graphs = bank.Catalog();
  const MaterialTextureCatalog textures = bank.Textures();
  const NativeSpecialInputCatalog inputs(bank.special, graphs, textures);
  EXPECT_EQ(inputs.CubeFace(5)->node.object, "Wall5");
  // The four expected values run on from 255 and wrap within a byte: 255, then 256 becomes 0, 257
  // becomes 1 and 258 becomes 2.
  EXPECT_EQ(inputs.Palette(21).Color(255), (NativePaletteColor{255, 0, 1, 2}));
  // A spark has eight values, so spark 1 starts at the ninth; the expected 8 to 15 would show a
  // reader that is off by even one byte.
  EXPECT_EQ(inputs.FireSeeds(20).Spark(1), (NativeFireSpark{8, 9, 10, 11, 12, 13, 14, 15}));
  // Export 21 exists but is the palette, while 22 below is not there at all. The two mistakes have
  // separate messages.
  EXPECT_EQ(Refusal([&] { inputs.FireSeeds(21); }), "Native object is not Fire.FireTexture");
  EXPECT_EQ(Refusal([&] { inputs.Palette(22); }), "Native procedural object is unavailable");

  // The payload cases separate size from content. Four more base64 characters add three bytes and
  // contradict the declared length, while replacing one character keeps the length and changes the
  // bytes. Copying payload 0 over payload 1 keeps the number of payloads right but repeats one.
  // For the cube, slot 3 on face 2 repeats a slot, and the name Wall3 on face 2 contradicts its
  // own slot.
  ExpectRefusals<NativeSpecialInputManifest>(
      bank.special,
      [&](const NativeSpecialInputManifest& manifest) { NativeSpecialInputCatalog(manifest, graphs, textures); },
      {{[](auto& m) { m.cubemapSource.cubemap.faces.pop_back(); }, "Incomplete native cube description"},
       {[](auto& m) { m.cubemapSource.sourcePackage = "robe.pack"; }, "Native cube package identity differs"},
       {[](auto& m) { m.cubemapSource.cubemap.faces[2].sourceSlot = 3; }, "Invalid/repeated native cube face"},
       {[](auto& m) { m.cubemapSource.cubemap.faces[2].object = "Wall3"; }, "Native cube face identity differs"},
       {[](auto& m) { m.proceduralPayloads.pop_back(); }, "Incomplete native procedural source"},
       {[](auto& m) { m.proceduralSource.graphs[0].sourceSha256 = OtherHash; }, "Mixed procedural package versions"},
       {[](auto& m) { m.proceduralSource.graphs[0].package = "robe.pack"; }, "Procedural package identity differs"},
       {[](auto& m) { m.proceduralSource.graphs[0].nodes[0].properties[0].data = "AwAAAA=="; },
        "Procedural tagged properties/links differ from captured graph"},
       {[](auto& m) { ++m.proceduralSource.serializedObjects[0].bytes; },
        "Invalid native procedural object boundary/identity"},
       {[](auto& m) { m.proceduralPayloads[0].dataBase64 += "AAAA"; }, "Procedural payload declaration differs"},
       {[](auto& m) { m.proceduralPayloads[0].dataBase64[3] = 'E'; }, "Native procedural bytes differ or repeat"},
       {[](auto& m) { m.proceduralPayloads[1] = m.proceduralPayloads[0]; },
        "Native procedural bytes differ or repeat"}});
}

TEST(NativeSpecialInputs, ReadCompactReferences) {
  constexpr const char *Boundary = "Invalid cube reference boundary",
                       *Local = "Cube face requires a positive local reference",
                       *Cut = "Truncated/overflowing cube reference";
  // PositiveCompact takes base64, as the manifests store it. The cases are written in hex so that
  // the bits of each byte can be followed.
  const auto read = [](std::string_view hex) {
    return NativeSpecialInputCatalog::PositiveCompact(ToBase64(FromHex(hex)));
  };
  EXPECT_EQ(read("05"), 5);
  // In the first byte, 0x40 says that more follows and the low six bits carry the value. 0x45
  // gives 5, and the next byte adds 1 shifted by 6, which is 64, for a total of 69.
  EXPECT_EQ(read("4501"), 69);
  // The largest value allowed: six bits from the first byte, seven from each of the next three,
  // and 0x0F shifted by 27 fill exactly 31 bits.
  EXPECT_EQ(read("7FFFFFFF0F"), 0x7FFFFFFF);
  // 85 has the sign bit set and so is not positive. 45 announces a second byte that is missing,
  // while 0500 has one left over. In 4080808010 the last byte gives 0x10 shifted by 27, which is
  // 0x80000000, one more than the largest positive value; ending in 11 it is larger still and is
  // reported as overflowing.
  for (const auto& [hex, refusal] : {std::pair("00", Boundary),
                                     {"85", Local},
                                     {"45", Cut},
                                     {"0500", Boundary},
                                     {"", Local},
                                     {"414141414141", Local},
                                     {"4080808010", Boundary},
                                     {"4080808011", Cut}})
    EXPECT_EQ(Refusal([&] { read(hex); }), refusal) << hex;
}

TEST(NativeFireTexture, EndsExactlyWithItsSparks) {
  const Bytes body = CapturedBank::FireBody(3);
  EXPECT_EQ(NativeFireSeedReader(body, 3).Count(), 3);
  EXPECT_EQ(NativeFireSeedReader(CapturedBank::FireBody(0), 0).Count(), 0);
  // The body itself is intact. The count stored in it must also agree with the one the caller read
  // from the object's properties.
  EXPECT_EQ(Refusal([&] { NativeFireSeedReader(body, 2); }), "Native Fire count differs from tagged NumSparks");
  // The edits use fixed offsets into the body that FireBody builds, so a change to its layout
  // means finding these offsets again. The first case shows that one byte after the last spark is
  // already too many.
  ExpectRefusals<Bytes>(body, [](const Bytes& b) { NativeFireSeedReader(b, 3); },
                        {{[](auto& b) { b.push_back(0); }, "Truncated native sparks or unexpected trailer"},
                         {[](auto& b) { b[93] = 0x83; }, "Unterminated native Fire string"},
                         {[](auto& b) { b.resize(95); }, "Truncated native Fire field"},
                         {[](auto& b) { b[98] = 0x81; }, "Invalid native Fire array count"},
                         {[](auto& b) { b[107] = 0x41; }, "Unsupported native Fire mip dimensions"}});
  // 1024 bytes are exactly 256 entries of 4 bytes, yet the entries alone are not a palette body.
  // The full body below is accepted elsewhere and fails here because of one extra byte.
  EXPECT_EQ(Refusal([] { NativePaletteReader(Bytes(1024)); }), "Invalid UE1/UE2 palette native boundary");
  Bytes palette = CapturedBank::PaletteBody();
  palette.push_back(0);
  EXPECT_EQ(Refusal([&] { NativePaletteReader{palette}; }), "Palette requires exactly 256 RGBA entries and no trailer");
}

TEST(NativeFireTexture, ItsRandomNumbersFeedEachOther) {
  Bytes sine(256);
  sine[1] = 250;
  std::vector<std::int32_t> results(512);
  // The other results stay zero, so a 5 drawn later can be traced back to this word. Of 0x105 the
  // low byte is what counts, which leaves 5.
  results[4 * 31] = 0x105;  // the first byte of word 31
  const NativeFireTables tables(sine, results);
  // The angle wraps at 256, so 257 reads sine[1], which is 250. Boosting it would pass the top of
  // a byte, and the result stops at 255.
  EXPECT_EQ(tables.BoostedSine(257), 255);
  // -255 also wraps to entry 1, and 250 - 128 is 122.
  EXPECT_EQ(tables.ShiftedSineByte(-255), 122);
  NativeFireRandom random(tables.InitialRandomWords(), 252);
  EXPECT_EQ(random.NextWord(), 5u);
  // A drawn word is also written back into the state. Later numbers depend on earlier ones, so the
  // order and number of draws must stay the same to repeat a sequence.
  EXPECT_EQ(random.State()[0], 5u);
  for (int i = 0; i < 32; ++i) random.NextWord();
  EXPECT_EQ(random.NextByte(), 5) << "word 0, from 32 places away";
}

// Each document is read as a reader of the whole bank does it.
TEST(CapturedBank, DamagedDocumentsAreRefused) {
  const CapturedBank bank;
  const MaterialGraphCatalog graphs = bank.Catalog();
  const MaterialTextureCatalog textures = bank.Textures();
  // Turns a text document into bytes for the damage helper and back into text for the reader. The
  // view passed to read belongs to the helper, so a reader must not keep it.
  const auto survive = [](const std::string& document, const std::function<void(std::string_view)>& read) {
    support::ExpectToSurviveDamage(AsBytes(document), [&](ByteSpan damaged) { read(AsText(damaged)); }, {}, 1000);
  };
  survive(std::string(AsText(bank.Pack().at("material-manifest.json"))),
          [](auto text) { MaterialTextureCatalog{FromJson<MaterialDeliveryManifest>(text)}; });
  survive(ToJson(NativeMeshMaterialMetadata{"Body", 7, {{1, 0}}, {{"Robe", "Engine.FinalBlend", 1}}}),
          [](auto text) { NativeMeshMaterialTable{FromJson<NativeMeshMaterialMetadata>(text)}; });
  // The graph catalog needs two documents. Here the graphs are damaged while the imports stay
  // intact, and the next call does the reverse, so a failure points to one of them.
  survive(ToJson(bank.graphs),
          [&](auto text) { MaterialGraphCatalog(FromJson<MaterialGraphSet>(text), bank.imports); });
  survive(ToJson(bank.imports),
          [&](auto text) { MaterialGraphCatalog(bank.graphs, FromJson<MaterialImportSet>(text)); });
  survive(ToJson(bank.render),
          [&](auto text) { NativeRenderCatalog(FromJson<NativeRenderManifest>(text), graphs, textures); });
  survive(ToJson(bank.special),
          [&](auto text) { NativeSpecialInputCatalog(FromJson<NativeSpecialInputManifest>(text), graphs, textures); });
  // Building the reader is not enough, since a plane with nonfinite bits is refused when its
  // floats are asked for. XPlane is therefore read as well.
  survive(ToJson(MaterialMatrixBits{{{"XPlane", 0x3f800000}, {"YPlane"}, {"ZPlane"}, {"WPlane"}}}),
          [](auto text) { MaterialMatrixReader(FromJson<MaterialMatrixBits>(text)).PlaneFloats("XPlane"); });
  // The fire and palette bodies are already binary and go to the helper without the text
  // conversion. The expected count stays 3 even when the damage changes the stored one.
  support::ExpectToSurviveDamage(CapturedBank::FireBody(3), [](ByteSpan body) { NativeFireSeedReader(body, 3); });
  support::ExpectToSurviveDamage(CapturedBank::PaletteBody(), [](ByteSpan body) { NativePaletteReader{body}; });
}

}  // namespace
}  // namespace orvessa
