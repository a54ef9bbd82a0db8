/*
 * Builds material documents that refer to each other: a robe in one package, and in another its
 * weave, a cube of six walls and a burning torch with its palette. The constructor fills the
 * graphs and imports first; the special inputs are derived from the graphs, and the robe's render
 * inputs from both. Pack then turns the documents and textures into files named by BlobOf and
 * lists them in a manifest. The describing methods find graphs and nodes by their place in the
 * lists, so a change of order there must be followed in them.
 */
#include "support/models/captured_bank.h"

#include <algorithm>

#include "runtime/base64.h"
#include "runtime/json.h"
#include "runtime/text.h"
#include "support/content/content_site.h"
#include "support/hex.h"

namespace support {

using namespace orvessa;

const std::string CapturedBank::RobeHash(64, 'b'), CapturedBank::ClothHash(64, 'c');

namespace {

constexpr const char *TextureClass = "Engine.Texture", *CubeClass = "Engine.Cubemap", *FireClass = "Fire.FireTexture",
                     *PaletteClass = "Engine.Palette";
// The walls take the export indices 11 to 16, right after the hall at 10.
constexpr int Faces = 6, FirstFace = 11;

Bytes Joined(Bytes first, const Bytes& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

// Stands for the properties of an object, which are read elsewhere.
const Bytes ObjectHead = {1, 2, 3};
// Gives the same bytes at each call, so the hash in the node fits the payload that is encoded
// later.
Bytes Fire() { return Joined(ObjectHead, CapturedBank::FireBody(2)); }
Bytes Palette() { return Joined(ObjectHead, CapturedBank::PaletteBody()); }

MaterialNode Node(int index, std::string object, std::string className) {
  // The name is copied, not moved, because the hash after it in the braces still reads it.
  return {index, object, std::move(className), HashOf(AsBytes(object))};
}
MaterialNode Node(int index, std::string object, std::string className, const Bytes& serialized) {
  return {index, std::move(object), std::move(className), HashOf(serialized)};
}

// The reference is the package in lower case and the object's name, such as "cloth.Weave".
NativeRenderNode Described(const MaterialNode& node, const char* package) {
  return {.exportIndex = node.exportIndex,
          .package = package,
          .object = node.object,
          .className = node.className,
          .serializedSha256 = node.serializedSha256,
          .reference = (package == CapturedBank::Robe ? "robe." : "cloth.") + node.object};
}

MaterialTextureRecord Delivered(const MaterialNode& node, int side, const DeliveredFile& source, Files& files) {
  MaterialTextureRecord record{CapturedBank::Cloth,
                               CapturedBank::ClothHash,
                               node.object,
                               TextureClass,
                               node.serializedSha256,
                               "",
                               node.exportIndex,
                               side,
                               side};
  record.sourceDescriptor = source;
  // The record already holds the full side, so the parameter is free to be halved down to 1.
  for (int level = 0; side > 0; ++level, side /= 2) {
    Bytes file = FromHex("13ABA15C 060601 000000 000000 010000");
    // Sets only the low bytes of width and height, so a side must stay below 256.
    file[7] = file[10] = Byte(side);
    file = Joined(file, AstcLevel(side));
    record.astcMips.push_back({level, BlobOf(file)});
    // Equal contents share an entry: the walls have a side of 1 and the same bytes as the last
    // level of the weave.
    files[record.astcMips.back().blob.path] = file;
  }
  return record;
}

}  // namespace

CapturedBank::CapturedBank(const std::string& program) {
  MaterialNode robe = Node(1, "Robe", "Engine.FinalBlend"), drift = Node(2, "Drift", "Engine.TexPanner");
  robe.properties = {Property("FrameBufferBlending", 1, Bytes{6}), Property("AlphaRef", 1, Bytes{51}),
                     Property("AlphaTest", 3, {})};
  // The truth value is kept in a field of its own, so this property has no data.
  robe.properties[2].boolean = true;
  // Index -1 points to an import, which the binding below resolves to export 3 of the other
  // package. The reference writes "weave" where the node is called "Weave".
  robe.references = {{"Material", "Cloth.weave", TextureClass, -1}, {"Drift", "Drift", drift.className, 2}};
  const MaterialNode weave = Node(3, "Weave", TextureClass);
  imports.bindings = {{Robe, RobeHash, Cloth, ClothHash, -1, 3}};

  std::vector<MaterialNode> hall = {Node(10, "Hall", CubeClass)};
  for (int slot = 0; slot < Faces; ++slot) {
    hall.push_back(Node(FirstFace + slot, "Wall" + std::to_string(slot), TextureClass));
    // The hall is reached as hall[0] each time, since push_back may move the nodes and invalidate
    // a kept reference.
    hall[0].references.push_back({"Faces", hall.back().object, TextureClass, FirstFace + slot});
    hall[0].properties.push_back(Property("Faces", 5, Bytes{Byte(FirstFace + slot)}));
    hall[0].properties.back().index = slot;
  }
  MaterialNode torch = Node(20, "Torch", FireClass, Fire()), embers = Node(21, "Embers", PaletteClass, Palette());
  // The number 2 in four bytes, lowest first, equal to the count of sparks that Fire stores.
  torch.properties = {Property("NumSparks", 2, Bytes{2, 0, 0, 0})};
  torch.references = {{"Palette", "Embers", PaletteClass, 21}};

  graphs.graphs = {{Robe, "Robe", RobeHash, "", 1, {robe, drift}},
                   {Cloth, "Weave", ClothHash, "", 3, {weave}},
                   {Cloth, "Hall", ClothHash, "", 10, hall},
                   {Cloth, "Torch", ClothHash, "", 20, {torch, embers}}};
  // Must run before DescribeRobe, which copies the procedural source into the render inputs.
  DescribeSpecialInputs();
  DescribeRobe(program);
}

void CapturedBank::DescribeRobe(const std::string& program) {
  const MaterialNode &robe = graphs.graphs[0].nodes[0], &drift = graphs.graphs[0].nodes[1];
  const std::string hash = HashOf(AsBytes(program));
  NativeRenderMaterial material{1, Robe, robe.object, robe.className, robe.serializedSha256, hash, {{0, "2d"}}};
  material.nativeLayout = {133, 40, Stored(program)};
  // Adds one stage to both lists at once, so that equal places mean the same stage. Only stage 0
  // gets the sampler type and the flag.
  const auto add = [&](NativeRenderNode texture, std::vector<NativeRenderNode> modifiers = {}) {
    NativeRenderSourceStage& stored = material.nativeLayout.stages.emplace_back(Stored(texture.reference));
    for (const NativeRenderNode& modifier : modifiers) stored.modifiers.push_back(Stored(modifier.reference));
    const int stage = static_cast<int>(material.stages.size());
    material.stages.push_back({stage, 1, Robe, hash, stage == 0 ? "2d" : "", stage == 0, texture, modifiers});
  };
  NativeRenderNode weave = Described(graphs.graphs[1].nodes[0], Cloth);
  weave.inTextureBank = true;
  add(weave, {Described(drift, Robe)});
  NativeRenderNode hall = Described(graphs.graphs[2].nodes[0], Cloth),
                   torch = Described(graphs.graphs[3].nodes[0], Cloth);
  hall.issue = "a cube", torch.issue = "it burns";
  // Replaces export index 20, so this stage identifies the torch by name, class and hash.
  torch.exportIndex = 0;
  add(hall);
  add(torch);
  // Copies the material, so all stages must have been added.
  render = {1, 2, {{hash, program, material.samplers}}, {material}, special.proceduralSource};
}

void CapturedBank::DescribeSpecialInputs() {
  const MaterialNode& hall = graphs.graphs[2].nodes[0];
  special = {1, {"cloth.pack", ClothHash, {hall.exportIndex, hall.object, hall.serializedSha256}}, {ClothHash}};
  for (int slot = 0; slot < Faces; ++slot) {
    // Node 0 is the hall itself, so slot 2 is node 3 with export index 13.
    const MaterialNode& face = graphs.graphs[2].nodes[slot + 1];
    special.cubemapSource.cubemap.faces.push_back(
        {slot, face.exportIndex, face.exportIndex, face.object, face.className, face.serializedSha256});
  }
  // A copy, so that the other package name does not reach the graphs that Pack writes.
  MaterialGraph burning = graphs.graphs[3];
  burning.package = "cloth.pack";
  special.proceduralSource.graphs = {burning};
  for (const auto& [index, bytes] : {std::pair(0, Fire()), {1, Palette()}}) {
    const MaterialNode& node = burning.nodes[index];
    // The body follows the head of 3 bytes: the torch has 136 bytes in all, so its body has 133.
    const int size = static_cast<int>(bytes.size()), head = static_cast<int>(ObjectHead.size());
    special.proceduralSource.serializedObjects.push_back(
        {node.exportIndex, head, size - head, size, node.object, node.className, node.serializedSha256});
    special.proceduralPayloads.push_back(
        {node.exportIndex, node.object, node.className, node.serializedSha256, ToBase64(bytes)});
  }
}

MaterialProperty CapturedBank::Property(std::string name, int type, ByteSpan data) {
  return {std::move(name), ToBase64(data), type};
}

NativeRenderString CapturedBank::Stored(const std::string& text) {
  // Counts the closing zero, which is stored too: "Robe" gives 5.
  const int count = static_cast<int>(text.size()) + 1;
  return {count, "ansi-bytes", ToBase64(ByteSpan(reinterpret_cast<const Byte*>(text.c_str()), count)), text};
}

Bytes CapturedBank::FireBody(int sparks) {
  // No names, a picture of 4 by 8 with two bytes, and the sparks.
  Bytes body = Joined(Bytes(92), FromHex("00 00 00000000 01 00000000 02 AAAA 04000000 08000000 02 03"));
  // The count takes one byte, so it must not exceed 255. Eight bytes follow for each spark,
  // numbered from 0 to make them distinguishable.
  body.push_back(Byte(sparks));
  for (int i = 0; i < sparks * 8; ++i) body.push_back(Byte(i));
  return body;
}

Bytes CapturedBank::PaletteBody() {
  Bytes body = {0x40, 4};
  // Colour 10 becomes 10, 11, 12, 13. From colour 253 on, values above 255 wrap to 0.
  for (int i = 0; i < 1024; ++i) body.push_back(Byte(i / 4 + i % 4));
  return body;
}

// Joins two objects into one by dropping the inner braces: {"a":1} and {"b":2} become
// {"a":1,"b":2}. Neither may be empty, or a stray comma remains.
std::string CapturedBank::RenderInputs() const {
  const std::string first = ToJson(render), second = ToJson(special);
  return first.substr(0, first.size() - 1) + "," + second.substr(1);
}

Files CapturedBank::Pack() const {
  Files files;
  const auto add = [&files](const std::string& document) {
    const DeliveredFile blob = BlobOf(AsBytes(document));
    files[blob.path] = ToBytes(document);
    return blob;
  };
  MaterialDeliveryManifest manifest{.schemaVersion = 3,
                                    .version = RobeHash,
                                    .sourceManifestSha256 = RobeHash,
                                    .textureEncoding = "ASTC-6x6-sRGB",
                                    .coordinateOrigin = "top-left"};
  manifest.graphs = add(ToJson(graphs));
  // The coverage is the same file as the graphs, hence the shared hash below.
  manifest.coverage = manifest.graphs;
  manifest.graphsSha256 = manifest.coverageSha256 = manifest.graphs.sha256;
  manifest.nativeImports = add(ToJson(imports));
  manifest.nativeRenderInputs = add(RenderInputs());
  manifest.textures = {Delivered(graphs.graphs[1].nodes[0], WeaveSide, manifest.graphs, files)};
  for (int slot = 0; slot < Faces; ++slot)
    manifest.textures.push_back(Delivered(graphs.graphs[2].nodes[slot + 1], 1, manifest.graphs, files));
  // Runs once all documents and textures are stored, and before the manifest joins them, so the
  // manifest does not list itself. Shared contents count once.
  for (const auto& [path, content] : files) {
    manifest.blobs.push_back(BlobOf(content));
    manifest.bytes += std::ssize(content);
  }
  files["material-manifest.json"] = ToBytes(ToJson(manifest));
  return files;
}

// Packs anew and reads the manifest back from its JSON, so the catalog sees what a reader of the
// files would.
MaterialTextureCatalog CapturedBank::Textures() const {
  return MaterialTextureCatalog(FromJson<MaterialDeliveryManifest>(AsText(Pack().at("material-manifest.json"))));
}

}  // namespace support
