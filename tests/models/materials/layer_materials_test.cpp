/*
 * Checks two readers of captured material graphs, one for armor and one for legacy surfaces, and
 * the classes that show their layers on a renderer. The table tests start from a good graph,
 * change one thing and expect one exact error. The drawing tests paint plain pictures into a
 * shared image set, pin its manifest by hash, open the materials with that hash and compare pixels
 * layer by layer. They also check that the renderer gets its earlier materials back. The last test
 * feeds damaged graphs to both readers.
 */
#include "inspected_model.h"
#include "models/materials/armor_combiner_image_bank.h"
#include "models/materials/legacy_surface_binding.h"
#include "models/materials/legacy_surface_materials.h"
#include "runtime/json.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/refusals.h"
#include "support/import/mutations.h"
#include "support/models/captured_nodes.h"

namespace orvessa {
namespace {

using namespace support::captured;
using support::CapturedBank;
using support::Refusal;
using support::Thrown;

MaterialProperty Rate(float value) {
  Bytes bytes(4);
  WriteLittle(bytes, 0, value);
  return CapturedBank::Property("PanRate", MaterialProperty::FloatType, bytes);
}

// The one accepted shape: the shader's diffuse is a combiner of iron and a panned gleam under a
// mask, its specular is the same panner, and its opacity is empty. The tests change nodes,
// properties and references by position, so their order here matters.
MaterialGraph Armor() {
  MaterialNode shader = Node(1, "Mail", "Engine.Shader"), combiner = Node(2, "Blend", "Engine.Combiner"),
               panner = Node(3, "Drift", "Engine.TexPanner");
  const MaterialNode iron = Node(4, "Iron", TextureClass), gleam = Node(5, "Gleam", TextureClass),
                     mask = Node(6, "Mask", TextureClass);
  shader.properties = {Flag("TwoSided"), Flag("AlphaTest"), ByteOf("AlphaRef", 128)};
  shader.references = {
      To("Diffuse", combiner), To("Specular", panner), To("SpecularityMask", iron), {"Opacity", "None", "None", 0}};
  combiner.properties = {ByteOf("CombineOperation", 5)};
  combiner.references = {To("Material1", iron), To("Material2", panner), To("Mask", mask)};
  panner.properties = {
      CapturedBank::Property("PanDirection", 10, Bytes{0, 0, 0, 0, 0, 64, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF}), Rate(1000)};
  panner.references = {To("Material", gleam)};
  return {Package, "Mail", PackageHash, "", 1, {shader, combiner, panner, iron, gleam, mask}};
}

ArmorCombinerBinding Bind(const MaterialGraph& graph) {
  // The catalog ends with this function while the binding is still read afterwards, so the binding
  // must keep hold of the nodes it needs.
  const MaterialGraphCatalog catalog({{graph}}, {});
  return ArmorCombinerBinding(catalog, *catalog.Node(Package, PackageHash, 1));
}

TEST(ArmorCombinerBinding, TakesOneShapeOnly) {
  const ArmorCombinerBinding mail = Bind(Armor());
  EXPECT_EQ(mail.second->node.object, "Gleam");
  EXPECT_TRUE(mail.specularUsesPanner);
  EXPECT_FALSE(mail.opacity || mail.reflection);
  // The twelve direction bytes are read as three signed little-endian integers: 0, then 64 * 256 =
  // 16384, then all ones, which is -1.
  EXPECT_EQ(std::tuple(mail.pitch, mail.yaw, mail.roll), std::tuple(0, 16384, -1));

  // Property 2 of the shader is AlphaRef, so pushing it again makes a duplicate and popping it
  // leaves it missing. Reference 3 is the empty Opacity, which may not name an object while it has
  // no class. The last cases mark limits: a rate of 1000 passes but 1000.5 does not, and a matrix
  // of 1024 bytes passes but 1025 does not. An empty error means that nothing is thrown.
  const struct {
    std::function<void(MaterialNode& shader, MaterialNode& combiner, MaterialNode& panner)> change;
    const char* error;
  } cases[] = {
      {[](auto& s, auto&, auto&) { s.properties[1].boolean = false; },
       "NotSupportedError: Armor profile requires captured two-sided alpha test"},
      {[](auto& s, auto&, auto&) { s.properties.push_back(s.properties[2]); },
       "NotSupportedError: Armor material contains duplicate or unsupported source state"},
      {[](auto& s, auto&, auto&) { s.properties.pop_back(); }, "DataError: Exact armor property required: AlphaRef"},
      {[](auto& s, auto&, auto&) { s.references[3].object = "Iron"; },
       "DataError: Unexpected empty armor link: Opacity"},
      {[](auto& s, auto& c, auto&) { s.references[2] = To("SpecularityMask", c); },
       "NotSupportedError: Armor input is not an exact texture: SpecularityMask"},
      {[](auto& s, auto& c, auto&) { s.references[1] = To("Specular", c); },
       "NotSupportedError: Unknown armor specular source"},
      {[](auto&, auto& c, auto&) { c.properties.push_back(ByteOf("AlphaOperation", 0)); },
       "NotSupportedError: Armor material contains duplicate or unsupported source state"},
      {[](auto&, auto& c, auto&) { c.properties[0] = ByteOf("CombineOperation", 4); },
       "NotSupportedError: Armor profile requires captured mask blend"},
      {[](auto&, auto& c, auto&) { c.references.pop_back(); }, "DataError: Exact armor link required: Mask"},
      {[](auto&, auto&, auto& p) { p.properties[1] = Rate(1000.5f); },
       "DataError: Armor pan rate is not finite/bounded"},
      {[](auto&, auto&, auto& p) { p.properties[1] = Rate(NAN); }, "DataError: Armor pan rate is not finite/bounded"},
      {[](auto&, auto&, auto& p) { p.properties.push_back(CapturedBank::Property("M", 10, Bytes(1025))); },
       "DataError: Armor source matrix exceeds limit"},
      {[](auto&, auto&, auto& p) { p.properties.push_back(CapturedBank::Property("M", 10, Bytes(1024))); }, ""}};
  for (const auto& [change, error] : cases) {
    // A fresh graph for each case keeps one change from causing the next refusal.
    MaterialGraph graph = Armor();
    change(graph.nodes[0], graph.nodes[1], graph.nodes[2]);
    EXPECT_EQ(Thrown([&] { Bind(graph); }), error);
  }
}

TEST(LegacySurfaceBinding, TakesOneShapeOnly) {
  // The second surface takes its opacity from a texture of its own. The cases below all start from
  // the first one.
  EXPECT_EQ(LegacySurfaceBinding(Surfaces()[1]).opacity.object, "Cut");
  const struct {
    std::function<void(MaterialGraph& graph)> change;
    const char* error;
  } cases[] = {
      {[](auto& g) { g.externalReferences.emplace_back(); },
       "NotSupportedError: Legacy surface requires package-local captured inputs"},
      {[](auto& g) { g.nodes[0].properties[0] = ByteOf("FrameBufferBlending", 6); },
       "NotSupportedError: Legacy profile requires captured alpha blending"},
      {[](auto& g) { g.nodes[0].properties[1].boolean = false; },
       "NotSupportedError: Legacy profile requires explicit source alpha test"},
      {[](auto& g) { g.nodes[0].properties.pop_back(); }, "DataError: Explicit legacy property required: AlphaRef"},
      {[](auto& g) { g.nodes[1].references.push_back(g.nodes[1].references[0]); },
       "NotSupportedError: Legacy Shader has extra source links"},
      {[](auto& g) { g.nodes[2].properties[1] = ByteOf("TexCoordSource", 9); },
       "NotSupportedError: Legacy profile requires a captured spherical environment map with a world environment "
       "source"},
      {[](auto& g) { g.nodes[1].references[0].index = 99; }, "DataError: Material graph target is not captured"}};
  for (const auto& [change, error] : cases) {
    MaterialGraph graph = Surfaces()[0];
    change(graph);
    EXPECT_EQ(Thrown([&] { LegacySurfaceBinding{graph}; }), error);
  }
}

class LayerMaterials : public InspectedModel {
 protected:
  void Paint(const std::vector<MaterialGraph>& graphs, const std::map<std::string, Pixel>& colors) {
    support::captured::Paint(graphs, colors, set, files);
  }
  // Writes the set as it is now into the files and returns the hash of that text. After a change
  // to the set it has to be called again, or the hash stands for the old manifest.
  std::string Pin() { return support::HashOf(files["manifest.json"] = ToBytes(ToJson(set))); }

  CapturedImageSet set{1, false};
  support::Files files;
};

TEST_F(LayerMaterials, TheLayersOfAnArmorAreShownOneByOne) {
  Paint({Armor()}, {{"Iron", {255, 0, 0}}, {"Gleam", {0, 255, 0}}, {"Mask", {0, 0, 0, 255}}});
  const support::TempFolder folder;
  // Pinning comes before writing, because it is what puts the manifest among the files.
  const std::string hash = Pin();
  support::WriteAll(folder.Path(), files);
  const auto bank = Await(ArmorCombinerImageBank::Open(folder.Path(), hash, {}));
  const auto binding = std::make_shared<const ArmorCombinerBinding>(Bind(Armor()));
  const auto armor = Await(ArmorCombinerImageBank::Create(bank, binding, ArmorLayerPixelSpace::Linear, {}));
  // Five links end at a texture, but iron serves the first layer and the specular mask, and gleam
  // serves the moving layer and the specular, so three textures are enough.
  EXPECT_EQ(armor->TextureCount(), 3) << "one serves two layers";
  MeshRenderer& renderer = Square(BlueLight);
  const Ref<Material> before = renderer.materials[0];
  armor->Attach(renderer);
  // Choosing a channel only takes effect in the next frame, so each look shoots again before it
  // reads the middle pixel.
  const auto shown = [&](ArmorLayerChannel channel) {
    armor->Inspect(channel, {4096, 0}, {});
    Shoot();
    return At(0, 0);
  };
  EXPECT_EQ(shown(ArmorLayerChannel::First), Red);
  EXPECT_EQ(shown(ArmorLayerChannel::MovingLayer), Green);
  EXPECT_EQ(shown(ArmorLayerChannel::Diffuse), Green) << "the mask is full";
  EXPECT_EQ(shown(ArmorLayerChannel::Opacity), White) << "it has none";
  // An offset of 4096 was accepted by every look above; half a unit more is refused.
  EXPECT_THROW(armor->Inspect(ArmorLayerChannel::First, {4096.5f, 0}, {}), ArgumentError);
  EXPECT_THROW(armor->Inspect(ArmorLayerChannel(8), {}, {}), ArgumentError);
  EXPECT_EQ(Refusal([&] { armor->Attach(renderer); }), "One exact armor renderer/slot required");
  // A second slot is added while the armor is attached. Disposing must still find the first slot
  // and put the old material back there.
  renderer.materials.push_back(before);
  armor->Dispose();
  EXPECT_EQ(renderer.materials[0], before);

  // Each change is made to a good set: claiming to be ready for rendering, repeating a texture,
  // stepping upward in a path, and a width of 257.
  support::ExpectRefusals<CapturedImageSet>(
      set, [&](const CapturedImageSet& images) { ArmorCombinerImageBank("", images); },
      {{[](auto& s) { s.renderReady = true; }, "Inspection armor image bank identity/readiness"},
       {[](auto& s) { s.textures.push_back(s.textures[0]); }, "Armor layer identity/dimensions/repetition"},
       {[](auto& s) { s.textures[0].path = "images/../a.png"; }, "Armor layer identity/dimensions/repetition"},
       {[](auto& s) { s.textures[0].width = 257; }, "Armor layer identity/dimensions/repetition"}});
  // The damage is done to the manifest's text, so it tests the JSON reader and the bank's own
  // checks together.
  support::ExpectToSurviveDamage(
      files["manifest.json"],
      [](ByteSpan text) { ArmorCombinerImageBank("", FromJson<CapturedImageSet>(AsText(text))); }, {}, 500);
}

TEST_F(LayerMaterials, AnOldModelIsSeenInFiveViews) {
  const std::vector<MaterialGraph> graphs = Surfaces();
  Paint(graphs, {{"Skin", {255, 0, 0}},
                 {"Face", {0, 255, 0}},
                 {"Coat", {0, 0, 0, 255}},
                 {"Cut", {0, 0, 0, 5}},
                 {"Hall", {0, 0, 255}}});
  SkinnedRenderer& model = Model(2);
  const std::vector<Ref<Material>> before = model.materials;
  // Pins the set anew on each call. The refusals further down therefore come from what the set
  // says and not from a hash that no longer fits.
  const auto bind = [&] {
    return std::make_unique<LegacySurfaceMaterials>(model.Owner(), graphs, Pin(),
                                                    [this](const std::string& path) { return files.at(path); });
  };
  auto surfaces = bind();
  EXPECT_EQ(surfaces->ImageCount(), 5);
  const auto shown = [&](int view, float x) {
    surfaces->SetView(view);
    Shoot();
    return At(x, 0);
  };
  // Red skin and blue hall add up to 255, 0, 255. View 1 then shows the skin alone and view 3 the
  // hall alone.
  EXPECT_EQ(shown(0, 0), (Pixel{255, 0, 255})) << "the skin with the hall in it";
  EXPECT_EQ(shown(1, 0), Red);
  EXPECT_EQ(shown(2, 0), (Pixel{255, 255, 0})) << "opaque and shining";
  EXPECT_EQ(shown(3, 0), Blue);
  EXPECT_EQ(shown(1, 2), Black) << "the face is cut out: 5 is below 10";
  // The views count from 0 to 4, so 5 is the first one outside.
  EXPECT_THROW(surfaces->SetView(5), RangeError);
  surfaces->Dispose();
  EXPECT_EQ(model.materials, before);
  EXPECT_THROW(surfaces->SetView(0), DisposedError);

  // This path enters one folder and climbs two, which ends above the bank.
  set.textures[1].path = "a/../../b.png";
  EXPECT_EQ(Refusal([&] { bind(); }), "Legacy image escapes bank");
  // The bad path is still in the set, so this refusal also shows that a missing image is noticed
  // before the paths are judged.
  set.textures.pop_back();
  EXPECT_EQ(Refusal([&] { bind(); }), "Exact legacy image set required");
  // Both failed attempts must leave the renderer's materials untouched.
  EXPECT_EQ(model.materials, before);
}

TEST(LayerMaterialGraphs, DamagedOnesAreRefused) {
  const auto survive = [](const MaterialGraph& graph, const std::function<void(const MaterialGraph&)>& bind) {
    support::ExpectToSurviveDamage(AsBytes(ToJson(graph)), [&](ByteSpan text) {
      try {
        bind(FromJson<MaterialGraph>(AsText(text)));
      } catch (const NotSupportedError& error) {
        // A damaged graph may still be well formed and merely describe a shape that is not
        // supported. Turning that into a data error lets both refusals count the same; any other
        // exception passes through as it is.
        throw DataError(error.Message());
      }
    });
  };
  survive(Armor(), [](const MaterialGraph& graph) { Bind(graph); });
  survive(Surfaces()[0], [](const MaterialGraph& graph) { LegacySurfaceBinding{graph}; });
}

}  // namespace
}  // namespace orvessa
