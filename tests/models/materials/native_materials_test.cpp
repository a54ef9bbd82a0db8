/*
 * Checks that a model's materials can be rebuilt from captured native programs, textures and
 * render states, and that bad input is refused without changing the model. The fixture puts a
 * hand-written shader where the program's hash leads to it and offers a flag picture as the
 * captured texture. That shader changes the flag's colours, so the pixels tell whether it ran or
 * the bare texture was shown. The same robe program is then reached in three ways: by recovering a
 * whole model, by a lease that downloads its textures, and by a bank of pictures. The rest covers
 * input checks, blend modes, attachment and texture loading.
 */
#include "engine/device/device.h"
#include "import/astc/etc2_texture_data.h"
#include "inspected_model.h"
#include "models/materials/armor_combiner_image_bank.h"
#include "models/materials/material_texture_loader.h"
#include "models/materials/native_material_lease.h"
#include "models/materials/recovered_native_model_materials.h"
#include "runtime/json.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using support::CapturedBank;
using support::ExpectRefusals;
using support::Refusal;

// The shader for the program of the captured robe, written by hand: it turns red into green and blue into red.
constexpr const char* RobeShader = R"(
property nativeTexture0 texture white
property nativeTexture0_ST vec4
property initialResult vec4 1 1 1 1
property mFactor float 0
property m2 mat4
property _NativeSrcBlend blend one
property _NativeDstBlend blend zero
property _NativeZWrite write on
property _NativeZTest test lessOrEqual
property _NativeCull cull back
property _NativeAlphaTest float 0
property _NativeAlphaRef float 0
property _NativeConfigured float 0
pass Main blend _NativeSrcBlend _NativeDstBlend test _NativeZTest write _NativeZWrite cull _NativeCull
--- vertex
out vec2 uv;
out vec4 tint;
void main() {
  uv = (m2 * vec4(Uv0.xy, 0.0, 1.0)).xy * nativeTexture0_ST.xy + nativeTexture0_ST.zw;
  tint = VertexColor * Uv3;
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
in vec4 tint;
out vec4 color;
void main() {
  vec4 texel = texture(nativeTexture0, uv);
  color = initialResult + vec4(texel.b, texel.r, 0.0, texel.a) * mFactor * tint * _NativeConfigured;
  if (_NativeAlphaTest > 0.5 && color.a < _NativeAlphaRef) discard;
}
)";

// Holds a captured bank, its packed files, and the slots and image records that describe a
// three-part model. Tests spoil these members and call Recover again, which reads their current
// state each time.
class NativeMaterials : public InspectedModel {
 protected:
  NativeMaterials() {
    // The shader is found by the program's hash and the output variant, so the same text is added
    // under two names. Other variants have no shader, which a test below relies on.
    for (const std::string variant : {"Color", "ColorAlpha"})
      Add(Concat(program, "-", variant, ".shader"),
          Concat("shader Hidden/OrvessaNative/", program, "/", variant, RobeShader));
    const Bytes flag = Flag();
    files["flag.png"] = flag;
    const MaterialNode& weave = bank.WeaveGraph().nodes[0];
    // The record repeats the picture's source, hash, side and byte count. A test that changes the
    // picture has to change the record too if it wants to get past the identity checks.
    images = {{CapturedBank::Cloth, CapturedBank::ClothHash, "flag.png", support::HashOf(flag), weave.exportIndex,
               CapturedBank::WeaveSide, CapturedBank::WeaveSide, static_cast<int>(flag.size())}};
  }

  // Slots for the robe, for nothing and for the bare texture.
  std::unique_ptr<RecoveredNativeModelMaterials> Recover(const SkinnedRenderer& model) {
    // The manifest's hash is taken at the time of the call, and files are read from the member
    // map, so changes made to the map beforehand are seen.
    return std::make_unique<RecoveredNativeModelMaterials>(
        model.Owner(), support::HashOf(files.at("material-manifest.json")), slots, images, 12,
        [this](const std::string& path) { return files.at(path); },
        RecoveredNativeModelMaterials::Options{.sourceAlpha = true, .sourceBlend = true});
  }

  // This member must stay first: the program's hash, the files and the slots below are initialised
  // from it.
  CapturedBank bank;
  const std::string program = bank.render.programs[0].sha256;
  support::Files files = bank.Pack();
  // The second number is the triangle count, which has to match the two triangles of each square
  // in the model.
  std::vector<RecoveredMaterialSlot> slots{
      {0, 2, false, false, bank.RobeGraph()}, {1, 2, true}, {2, 2, false, true, bank.WeaveGraph()}};
  std::vector<RecoveredMaterialImage> images;
};

TEST_F(NativeMaterials, ACapturedModelIsDrawnByItsPrograms) {
  SkinnedRenderer& model = Model(3);
  const std::vector<Ref<Material>> before = model.materials;
  const Ref<Mesh> mesh = model.mesh;
  auto recovered = Recover(model);
  Shoot();
  // The shader writes the texel's blue as red and its red as green. The flag's red upper half
  // therefore turns green and its blue lower half turns red.
  EXPECT_EQ(Shown(0), std::pair(Green, Red)) << "by the shader of its program's hash";
  EXPECT_EQ(Shown(2), std::pair(Black, Black)) << "the source draws nothing here";
  EXPECT_EQ(Shown(4), std::pair(Red, Blue)) << "the bare texture";
  const RecoveredNativeModelMaterials::Counts& counts = recovered->Counted();
  // Slots 0 and 2 are bound. Slot 1 has no material, so its two triangles are left out.
  EXPECT_EQ(counts.boundSlots, 2);
  EXPECT_EQ(counts.excludedTriangles, 2);
  EXPECT_EQ(counts.alphaSlots, 1);
  // The robe and the bare slot use the same picture, which is uploaded once.
  EXPECT_EQ(recovered->TextureCount(), 1);
  // These are the factors that blend mode 6 stands for in the table of NativeFinalBlend further
  // down.
  EXPECT_EQ(recovered->BlendStates().at(0).factors, (NativeFinalBlend::BlendFactors{5, 1}));
  EXPECT_FLOAT_EQ(model.materials[0]->Float(PropertyId("_NativeAlphaRef")), 0.2f);
  // The squares are 1 m wide and centred at 0, 2 and 4, so they reach from -0.5 to 4.5, and half
  // of that width is 2.5.
  EXPECT_NEAR(recovered->PosedBounds().extents.x, 2.5f, 1e-4f);
  recovered->SetInspectionPass(2);
  EXPECT_EQ(model.materials[2]->Float(PropertyId("currentpass")), 2);
  EXPECT_THROW(recovered->SetInspectionPass(3), RangeError);

  // Destroying the object is what gives the model its own materials and mesh back.
  recovered.reset();
  EXPECT_EQ(model.materials, before);
  EXPECT_EQ(model.mesh, mesh);
}

TEST_F(NativeMaterials, ARefusedModelStaysAsItWas) {
  SkinnedRenderer& model = Model(3);
  const std::vector<Ref<Material>> before = model.materials;
  const Ref<Mesh> mesh = model.mesh;
  const struct {
    std::function<void()> spoil;
    const char* refusal;
  } cases[] = {{[&] { slots[2].triangles = 3; }, "Exact source submesh triangle count differs"},
               {[&] { slots[2].slot = 3; }, "Exact source submesh triangle count differs"},
               {[&] { slots[1].graph.nodes.emplace_back(); }, "Native None carries an invented graph"},
               {[&] { images[0].width = 13; }, "Recovered PNG/native texture identity differs"},
               {[&] { files["flag.png"].pop_back(); }, "Recovered source PNG changed"},
               {[&] {
                  // The hash and byte count are brought up to date, so the file passes as the
                  // recorded one. Only after decoding does it show that it is 11 pixels a side
                  // while the record still says WeaveSide.
                  files["flag.png"] = Flag(11), images[0].bytes = std::ssize(files["flag.png"]),
                  images[0].sha256 = support::HashOf(files["flag.png"]);
                },
                "Recovered source PNG upload failed"},
               {[&] { slots.pop_back(); }, "Recovered mesh/slot layout differs"}};
  // A case may touch the slots, the images and the files, so all three are put back after each
  // one. Otherwise the next case would meet the damage of the last.
  const auto goodSlots = slots;
  const auto goodImages = images;
  const auto goodFiles = files;
  for (const auto& [spoil, refusal] : cases) {
    spoil();
    EXPECT_EQ(Refusal([&] { Recover(model); }), refusal);
    EXPECT_EQ(model.materials, before);
    EXPECT_EQ(model.mesh, mesh);
    slots = goodSlots, images = goodImages, files = goodFiles;
  }
  // With two skinned renderers on one object it is no longer clear which one is meant.
  model.Owner().Add<SkinnedRenderer>();
  EXPECT_EQ(Refusal([&] { Recover(model); }), "Expected one exact recovered skin renderer");
}

TEST(RecoveredNativeModelMaterials, ReadsOnlyInsideItsBank) {
  const support::TempFolder folder;
  folder.Write("bank/a.bin", "in");
  // The neighbours' names differ from the bank's only in case or by one added letter, so a
  // comparison that ignores case or looks only at the start of the text would let them in. The
  // file system has to tell upper from lower case for this test.
  folder.Write("BANK/a.bin", "out");
  folder.Write("banks/a.bin", "out");
  const auto read = [&](const std::string& path) {
    return RecoveredNativeModelMaterials::ReadLocal(folder / "bank", path);
  };
  EXPECT_EQ(AsText(read("./a.bin")), "in");
  // Besides the two neighbours, an absolute path is refused, and so is the bank folder itself,
  // which is not a file inside it.
  for (const std::string path : {"../BANK/a.bin", "../banks/a.bin", "/etc/hostname", ".", ""})
    EXPECT_EQ(Refusal([&] { read(path); }), "Material blob escapes local bank") << path;
}

TEST_F(NativeMaterials, AProgramIsGivenExactlyItsInputs) {
  const MaterialGraphCatalog graphs = bank.Catalog();
  const NativeRenderCatalog render(bank.render, graphs, bank.Textures());
  const NativeMaterialBinding& robe = *render.Materials()[0];
  SkinnedRenderer& model = Model(3);
  // Nothing below calls this object, yet it has to live to the end. While it does, the model
  // carries the mesh with the program's streams and the material whose texture is borrowed; when
  // it goes, both are replaced by the earlier ones.
  const auto recovered = Recover(model);
  const Mesh* streams = model.mesh.Get();
  const NativeShaderState state{1, 0, true, 4, 0, 5000};
  const NativeShaderInputs good = NativeShaderInputs::Initial(NativeShaderOutput::Color, 1, 0, {{2, Mat4(1)}}, state);
  // The inputs must match the program exactly, with none missing and none extra. The bare index
  // expressions are changes too: looking up a key that a map lacks adds an entry for it.
  ExpectRefusals<NativeShaderInputs>(
      good, [&](const NativeShaderInputs& inputs) { inputs.Validate(robe, streams); },
      {{[](auto& i) { i.registers.erase("initialC2"); }, "Missing explicit initialC2"},
       {[](auto& i) { i.registers["initialC3"]; }, "Unknown initial register supplied"},
       {[](auto& i) { i.registers["initialA1"].w = INFINITY; }, "Nonfinite native shader input"},
       {[](auto& i) { i.matrices.clear(); }, "Missing explicit native matrix"},
       {[](auto& i) { i.matrices[3]; }, "Unknown native matrix supplied"}});
  // A plain quad lacks the extra streams that the recovered mesh has.
  EXPECT_EQ(Refusal([&] { good.Validate(robe, &quad); }), "Native input vertex stream shape missing: TexCoord1");
  // Each state is {1, 0, true, 4, 0, 2000} with one value out of range, or with an alpha reference
  // of 1.5 or NaN added. The good state above has 5000 in sixth place, so 5001 lies just past what
  // is accepted.
  for (const NativeShaderState bad : {NativeShaderState{11, 0, true, 4, 0, 2000},
                                      {1, 0, true, 0, 0, 2000},
                                      {1, 0, true, 4, 3, 2000},
                                      {1, 0, true, 4, 0, 999},
                                      {1, 0, true, 4, 0, 5001},
                                      {1, 0, true, 4, 0, 2000, true, 1.5f},
                                      {1, 0, true, 4, 0, 2000, true, NAN}})
    EXPECT_THROW(bad.Validate(), ArgumentError);
  // With the first two flags the same, the third one doubles the factor.
  EXPECT_EQ(NativeShaderInitialization::MaterialFactor(true, false, true), 2);
  EXPECT_EQ(NativeShaderInitialization::MaterialFactor(true, false, false), 1);

  const Ref<Texture> image = model.materials[0]->TextureOf(PropertyId("nativeTexture0"));
  const std::map<int, NativeShaderTexture> textures{{0, {robe.stages[0].texture, image}}};
  // An empty answer means the material was made. The image is the same in all the calls, so the
  // refusals depend on which stages are given and on the source identity named with the image.
  const auto refusalOf = [&](std::map<int, NativeShaderTexture> given) {
    return Refusal([&] { NativeEngineMaterial::Create(robe, streams, good, given); });
  };
  EXPECT_EQ(refusalOf(textures), "");
  EXPECT_EQ(refusalOf({}), "Missing native texture stage");
  EXPECT_EQ(refusalOf({{0, textures.at(0)}, {1, textures.at(0)}}), "Unrelated texture stage supplied");
  EXPECT_EQ(refusalOf({{0, {robe.stages[1].texture, image}}}), "Native image source identity differs");
  NativeShaderInputs mask = good;
  // The inputs are otherwise good, but the fixture adds shaders for Color and ColorAlpha alone.
  mask.output = NativeShaderOutput::SpecularMask;
  EXPECT_THROW(NativeEngineMaterial::Create(robe, streams, mask, textures), NotSupportedError)
      << "nobody wrote that one";
}

TEST(NativeFinalBlend, KnowsTheModesWhoseMeaningIsEstablished) {
  MaterialNode node{1, "Blend", "Engine.FinalBlend"};
  // A blend without the property is no error and gives no value. The same property on another
  // class is refused.
  EXPECT_FALSE(NativeFinalBlend::TryRead(node));
  node.properties = {CapturedBank::Property("FrameBufferBlending", 1, Bytes{2})};
  EXPECT_EQ(NativeFinalBlend::TryRead(node), 2);
  node.className = "Engine.Shader";
  EXPECT_EQ(Refusal([&] { NativeFinalBlend::TryRead(node); }), "Invalid captured FinalBlend blending property");
  using Factors = NativeFinalBlend::BlendFactors;
  // The first number is the source factor and the second the destination factor, in the order the
  // shader's blend line takes them.
  for (const auto& [mode, factors] :
       {std::pair(0, Factors{1, 0}), {1, {2, 3}}, {2, {5, 10}}, {4, {1, 6}}, {5, {0, 6}}, {6, {5, 1}}, {7, {0, 1}}})
    EXPECT_EQ(NativeFinalBlend::Factors(mode), factors) << mode;
  for (const int unknown : {3, 8, 255}) EXPECT_THROW(NativeFinalBlend::Factors(unknown), NotSupportedError);
}

TEST_F(NativeMaterials, ALeaseFetchesWhatItDraws) {
  support::ContentSite site;
  // The manifest is moved to its new name, not copied. Recover looks it up under the old name, so
  // it can't be used after this.
  files["manifest.json"] = files.extract("material-manifest.json").mapped();
  for (const auto& [path, content] : files) site.WriteSource("material/" + path, content);
  site.maker.PublishStandalone("material", {site.source / "material"});
  const auto store = std::make_shared<AssetReleaseStore>(site.storage / "releases", site.signer.PublicKey());
  const auto session = Await(
      MaterialContentSession::Open(std::make_shared<ReleaseFetcher>(site.NewClient().downloader), store, false, {}));
  const Snapshot<NativeRenderCatalog> render = Await(session->ReadNativeRenderCatalog({}));

  MeshData data = MeshData::Quad();
  // The shader multiplies the texel by the vertex colour and by Uv3. Filling these with ones
  // leaves the picture's colours as they are.
  for (const Attribute attribute : {Attribute::Color, Attribute::Uv2, Attribute::Uv3})
    data.Write(attribute, std::vector<Vec4>(data.vertexCount, Vec4(1)));
  data.Write(Attribute::Uv1, std::vector<Vec3>(data.vertexCount));
  Mesh& streams = Hold(Mesh::Create(data, false));
  MeshRenderer& renderer = Show(streams, Unlit(WhiteLight));
  const Ref<Material> before = renderer.materials[0];
  const NativeShaderInputs inputs =
      NativeShaderInputs::Initial(NativeShaderOutput::Color, 1, 0, {{2, Mat4(1)}}, {1, 0, true, 4, 0, 2000});
  const NativeTextureSampling sampling{false, Wrap::Repeat, Wrap::Clamp, Filter::Point, 0};
  const auto create = [&](std::map<int, NativeTextureSampling> stages) {
    return Await(NativeMaterialLease::Create(session, render->Materials()[0], streams, inputs, stages, {}, {}));
  };
  // The count starts again after the catalog was read, so a count of 0 below proves that a wrong
  // stage is refused before anything is fetched.
  site.server.ForgetRequests();
  EXPECT_EQ(Refusal([&] { create({{0, sampling}, {1, sampling}}); }), "Unrelated native sampling stage");
  EXPECT_EQ(site.server.Count(), 0);

  const auto lease = create({{0, sampling}});
  lease->Attach(renderer, 0);
  Shoot();
  EXPECT_EQ(Shown(0), std::pair(Green, Red)) << "upright, though its top row comes first";
  // A lease holds one slot at a time, so a second attachment is refused until the first is over.
  EXPECT_THROW(lease->Attach(renderer, 0), InvalidOperationError);
  lease->Dispose();
  EXPECT_EQ(renderer.materials[0], before);
  EXPECT_THROW(lease->Material(), DisposedError);
}

TEST_F(NativeMaterials, AnImageBankServesAProgramToo) {
  const MaterialNode& weave = bank.WeaveGraph().nodes[0];
  const Bytes flag = Flag();
  const std::string hash = support::HashOf(flag), path = "images/" + hash + ".png";
  const CapturedImageSet set{1,
                             false,
                             {{CapturedBank::Cloth, CapturedBank::ClothHash, weave.object, weave.serializedSha256, path,
                               hash, weave.exportIndex, 12, 12, 0, std::ssize(flag)}}};
  const support::TempFolder folder;
  folder.Write(path, flag);
  const auto pictures = std::make_shared<const ArmorCombinerImageBank>(folder.Path(), set);
  const NativeRenderCatalog render(bank.render, bank.Catalog(), bank.Textures());
  SkinnedRenderer& model = Model(3);
  const auto recovered = Recover(model);
  const NativeShaderInputs inputs =
      NativeShaderInputs::Initial(NativeShaderOutput::Color, 1, 0, {{2, Mat4(1)}}, {1, 0, true, 4, 0, 2000});
  // The recovered model's mesh is passed because it has the streams this program reads, and the
  // lease is attached to the same renderer.
  const auto lease = Await(ArmorCombinerImageBank::CreateNative(pictures, render.Materials()[0], model.mesh, inputs,
                                                                ArmorLayerPixelSpace::Linear, {}));
  lease->Attach(model, 2);
  Shoot();
  // The first test saw red above blue on this square, so the new colours show that the robe's
  // program has taken the place of the bare texture.
  EXPECT_EQ(Shown(4), std::pair(Green, Red));
}

TEST_F(NativeMaterials, AnAttachmentLeavesAloneWhatOthersPutInItsPlace) {
  SkinnedRenderer& model = Model(3);
  const auto recovered = Recover(model);
  Material& own = Unlit(RedLight);
  NativeMaterialAttachment attachment(own, model.mesh);
  // This square has a mesh of its own, and the attachment accepts only the mesh it was made with.
  EXPECT_EQ(Refusal([&] { attachment.Attach(Square(RedLight), 0); }),
            "Renderer does not use the validated explicit native streams");
  attachment.Attach(model, 1);
  // Someone else fills the slot while the attachment holds it. Detaching must notice that its own
  // material is no longer there and leave the slot alone.
  const Ref<Material> others = model.materials[1] = Unlit(BlueLight);
  attachment.Detach();
  EXPECT_EQ(model.materials[1], others);
  // Attached once more, it has to remember the material found now and not the one from the first
  // time.
  attachment.Attach(model, 1);
  attachment.Detach();
  EXPECT_EQ(model.materials[1], others);
}

TEST_F(NativeMaterials, ATextureIsLoadedOnlyAsItsRecordSays) {
  const support::TempFolder folder;
  support::WriteAll(folder.Path(), files);
  const MaterialTextureRecord good = bank.Textures().Texture(0);
  const auto load = [&](const MaterialTextureRecord& record) {
    return Await(MaterialTextureLoader::Load(folder.Path(), record, false, Wrap::Clamp, {}));
  };
  EXPECT_EQ(load(good)->Options().levels, 4);
  // Dropping a level leaves three where the size calls for four. In the last case the blob is
  // intact but belongs to another level, so its data gives it away and not its hash.
  ExpectRefusals<MaterialTextureRecord>(
      good, load,
      {{[](auto& r) { r.textureEncoding = "PNG"; }, "Authenticated material texture format required"},
       {[](auto& r) { r.astcMips.pop_back(); }, "Invalid material texture dimensions or mip count"},
       {[](auto& r) { r.astcMips[1].level = 2; }, "Noncontiguous material mip chain"},
       {[](auto& r) { ++r.astcMips[1].blob.bytes; }, "Material mip byte size differs"},
       {[](auto& r) { r.astcMips[1].blob = r.astcMips[2].blob; }, "Invalid ASTC 6x6 dimensions, profile or payload"}});
  // One ETC2 block of 16 bytes covers 4 by 4 pixels, so a single one is enough for this 1 by 1
  // picture.
  const Bytes ktx = ETC2TextureData::Container(Bytes(16), 1, 1);
  MaterialTextureRecord dot{
      .textureEncoding = "ETC2-RGBA8-sRGB", .width = 1, .height = 1, .etc2Mips = {{0, support::BlobOf(ktx)}}};
  folder.Write(dot.etc2Mips[0].blob.path, ktx);
  EXPECT_EQ(load(dot)->Options().format, TextureFormat::Etc2Rgba8);
  // The record that loaded above fails once the device no longer knows its format, so this comes
  // after the other loads.
  engine.device.facts.textures = {TextureFormat::Rgba8};
  EXPECT_THROW(load(good), NotSupportedError);

  using Compatibility = MaterialTextureCompatibility;
  // The first flag stands for ASTC and the second for ETC2, and ASTC wins when both are there. A
  // known encoding that the device lacks is not supported, while an unknown one is a wrong
  // argument whatever the device can do.
  EXPECT_EQ(Compatibility::Preferred(true, true), "ASTC-6x6-sRGB");
  EXPECT_EQ(Compatibility::Preferred(false, true), "ETC2-RGBA8-sRGB");
  EXPECT_THROW(Compatibility::Preferred(false, false), NotSupportedError);
  EXPECT_THROW(Compatibility::Require("ETC2-RGBA8-sRGB", true, false), NotSupportedError);
  EXPECT_THROW(Compatibility::Require("PNG", true, true), ArgumentError);
}

}  // namespace
}  // namespace orvessa
