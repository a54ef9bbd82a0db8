/*
 * Checks a manifest's cube map and fire texture data against the captured graphs, then keeps what
 * passed for lookup. The constructor does all the reading: the cube first, then the procedural
 * graphs, their serialized layouts and finally their payloads. The three procedural steps share
 * the map of objects, each filling in a part that the next one relies on. After that the accessors
 * look up an export index in the map and cut palette or fire readers out of the stored bytes.
 */
#include "models/material_graphs/native_special_inputs.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "content/trust/sha256_digest.h"
#include "models/material_graphs/material_graph_reader.h"
#include "models/material_graphs/native_compact.h"
#include "runtime/base64.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

constexpr std::size_t MaxObjects = 4096;
// The first limit is for one object, the second for all of them together: eight objects of a full
// mebibyte just fit, and one more byte is refused.
constexpr std::int64_t MaxPayload = Mebibyte, MaxPayloads = 8 * Mebibyte;
constexpr const char* FacesField = "Faces";

// Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole string is returned.
std::string_view FileNameOf(std::string_view package) { return package.substr(package.rfind('/') + 1); }

// Replaces the decoder's message with one that names the damaged field, and keeps the original
// error as the cause.
Bytes Decode(std::string_view text, const char* refusal) {
  try {
    return FromBase64(text);
  } catch (const DataError&) {
    throw DataError(refusal, std::current_exception());
  }
}

// Padded Base64 has four characters for every three bytes begun: 10 bytes give 12 / 3 * 4 = 16. As
// 11 and 12 bytes also give 16, the exact count still has to be checked after decoding.
bool IsOfLength(std::string_view base64, int bytes) { return std::ssize(base64) == (std::int64_t{bytes} + 2) / 3 * 4; }

}  // namespace

NativeSpecialInputCatalog::NativeSpecialInputCatalog(const NativeSpecialInputManifest& manifest,
                                                     const MaterialGraphCatalog& dependencies,
                                                     const MaterialTextureCatalog& textures) {
  // Exactly six faces here, together with the refusal of repeated slots in ReadCube, means that no
  // slot stays empty.
  Demand(manifest.schemaVersion == 1 && manifest.cubemapSource.cubemap.faces.size() == Faces,
         "Incomplete native cube description");
  ReadCube(manifest.cubemapSource, dependencies, textures);

  const NativeProceduralSource& source = manifest.proceduralSource;
  const std::size_t count = source.serializedObjects.size();
  Demand(!source.graphs.empty() && source.graphs.size() <= MaxObjects && count >= 1 && count <= MaxObjects &&
             manifest.proceduralPayloads.size() == count,
         "Incomplete native procedural source");
  // The order matters: graphs create the entries, layouts need an entry to fill, and payloads are
  // measured against the layout.
  for (const MaterialGraph& graph : source.graphs) ReadGraph(graph, source.sourcePackageSha256, dependencies);
  ReadLayouts(source.serializedObjects);
  for (const NativeProceduralPayload& payload : manifest.proceduralPayloads) ReadPayload(payload);
}

void NativeSpecialInputCatalog::ReadCube(const NativeCubeSource& source, const MaterialGraphCatalog& dependencies,
                                         const MaterialTextureCatalog& textures) {
  const NativeCubeObject& described = source.cubemap;
  cube = dependencies.SourceNode(source.sourcePackageSha256, described.exportIndex, described.object,
                                 std::string(MaterialClass::Cubemap), described.serializedSha256);
  // The catalog knows a package by its path, the manifest only by its file name.
  Demand(FileNameOf(cube->package) == source.sourcePackage, "Native cube package identity differs");

  // Zero means that no property was seen for the slot. That is unambiguous because PositiveCompact
  // refuses zero.
  std::array<int, Faces> references{};
  for (const MaterialProperty& property : cube->node.properties) {
    if (property.name != FacesField) continue;
    Demand(property.type == MaterialProperty::ObjectType && property.index >= 0 && property.index < Faces &&
               references[property.index] == 0,
           "Invalid/repeated captured cube face property");
    references[property.index] = PositiveCompact(property.data);
  }
  for (const NativeCubeFace& face : described.faces) {
    const int slot = face.sourceSlot;
    // A slot without a captured property still holds 0 and fails here, since the face's reference
    // must be positive and equal to it.
    Demand(slot >= 0 && slot < Faces && !faces[slot] && face.reference == face.exportIndex && face.reference > 0 &&
               face.reference == references[slot] && face.className == MaterialClass::Texture,
           "Invalid/repeated native cube face");
    const Location& location = dependencies.Node(cube->package, cube->sourceSha256, face.exportIndex);
    const MaterialNode& node = location->node;
    Demand(node.object == face.object && node.className == face.className &&
               node.serializedSha256 == face.serializedSha256,
           "Native cube face identity differs");
    // The results of both calls are dropped; they are made so that a link or texture the catalogs
    // refuse ends the construction here.
    dependencies.Resolve(*cube, {FacesField, face.object, face.className, face.reference});
    textures.Resolve(*location);
    faces[slot] = location;
  }
}

void NativeSpecialInputCatalog::ReadGraph(const MaterialGraph& graph, const std::string& packageSha256,
                                          const MaterialGraphCatalog& dependencies) {
  Demand(graph.sourceSha256 == packageSha256, "Mixed procedural package versions");
  const MaterialGraphReader reader(graph);
  Demand(reader.Node(reader.RootExportIndex()).className == MaterialClass::Fire,
         "Procedural root is not Fire.FireTexture");
  for (const MaterialNode& node : graph.nodes) {
    Demand(node.className == MaterialClass::Fire || node.className == MaterialClass::Palette,
           "Unsupported procedural source class");
    const Location& location = dependencies.SourceNode(graph.sourceSha256, node.exportIndex, node.object,
                                                       node.className, node.serializedSha256);
    Demand(FileNameOf(location->package) == graph.package, "Procedural package identity differs");
    // Compares the whole node, so a changed property or link is noticed even where name, class and
    // hash agree.
    Demand(location->node == node, "Procedural tagged properties/links differ from captured graph");
    // Graphs may share a node, such as two fire textures with one palette. The first one creates
    // the entry, with an empty layout and payload; later ones leave it alone and must agree with
    // it.
    const Object& known = objects.try_emplace(node.exportIndex, location).first->second;
    Demand(known.node->package == location->package && known.node->node.serializedSha256 == node.serializedSha256,
           "Conflicting procedural object");
  }
}

void NativeSpecialInputCatalog::ReadLayouts(const std::vector<NativeSerializedObject>& serialized) {
  for (std::int64_t total = 0; const NativeSerializedObject& object : serialized) {
    const auto found = objects.find(object.exportIndex);
    // A layout of 0 bytes marks an object not yet described, which works because at least 1 byte
    // is demanded. The sum is taken in 64 bits so that it cannot overflow. With 100 bytes and an
    // offset of 40, the native part must be 60.
    Demand(object.bytes >= 1 && object.bytes <= MaxPayload && object.nativeOffset >= 0 && object.nativeBytes >= 0 &&
               std::int64_t{object.nativeOffset} + object.nativeBytes == object.bytes && found != objects.end() &&
               found->second.layout.bytes == 0,
           "Invalid native procedural object boundary/identity");
    const MaterialNode& node = found->second.node->node;
    Demand(object.object == node.object && object.className == node.className && object.sha256 == node.serializedSha256,
           "Native procedural source identity differs");
    // Each size is already limited, so the running total is stopped long before it could overflow.
    Demand((total += object.bytes) <= MaxPayloads, "Procedural payload total exceeds bound");
    found->second.layout = {object.exportIndex, object.bytes, object.nativeOffset, object.nativeBytes};
  }
  // Each accepted description filled a different entry, so equal counts prove that no object was
  // left without a layout.
  Demand(objects.size() == serialized.size(), "Missing serialized procedural object");
}

void NativeSpecialInputCatalog::ReadPayload(const NativeProceduralPayload& payload) {
  const auto found = objects.find(payload.exportIndex);
  const MaterialNode* node = found == objects.end() ? nullptr : &found->second.node->node;
  // The text length is compared before decoding, so an oversized payload costs no decoding work.
  Demand(node && payload.object == node->object && payload.className == node->className &&
             payload.sha256 == node->serializedSha256 && IsOfLength(payload.dataBase64, found->second.layout.bytes),
         "Procedural payload declaration differs");
  Object& object = found->second;
  Bytes bytes = Decode(payload.dataBase64, "Invalid procedural payload encoding");
  // An empty payload means not yet read, as an accepted one has at least one byte. Since there are
  // as many payloads as objects and none may repeat, all objects have their bytes once the
  // constructor ends.
  Demand(std::ssize(bytes) == object.layout.bytes && FastSha256::Hash(bytes).Matches(payload.sha256) &&
             object.payload.empty(),
         "Native procedural bytes differ or repeat");
  object.payload = std::move(bytes);
}

const NativeSpecialInputCatalog::Object& NativeSpecialInputCatalog::Find(int exportIndex,
                                                                         std::string_view refusal) const {
  const auto found = objects.find(exportIndex);
  Demand(found != objects.end(), refusal);
  return found->second;
}

const NativeSpecialInputCatalog::Location& NativeSpecialInputCatalog::CubeFace(int sourceSlot) const {
  // A bad slot is the caller's mistake and not damaged data, hence another kind of error than in
  // Find.
  if (sourceSlot < 0 || sourceSlot >= Faces) throw RangeError("A cube has six faces", "sourceSlot");
  return faces[sourceSlot];
}

const NativeSpecialInputCatalog::Location& NativeSpecialInputCatalog::ProceduralNode(int exportIndex) const {
  return Find(exportIndex, "Native procedural object is unavailable").node;
}

const Bytes& NativeSpecialInputCatalog::SerializedObject(int exportIndex) const {
  return Find(exportIndex, "Native procedural payload is unavailable").payload;
}

const NativeObjectLayout& NativeSpecialInputCatalog::Layout(int exportIndex) const {
  return Find(exportIndex, "Native procedural layout is unavailable").layout;
}

ByteSpan NativeSpecialInputCatalog::NativeBody(int exportIndex) const {
  // The layout check made offset and native size add up to the payload's size, so the last bytes
  // are exactly the native body: 60 of 100 begin at 40.
  return ByteSpan(SerializedObject(exportIndex)).last(Layout(exportIndex).nativeBytes);
}

NativePaletteReader NativeSpecialInputCatalog::Palette(int exportIndex) const {
  Demand(ProceduralNode(exportIndex)->node.className == MaterialClass::Palette, "Native object is not Engine.Palette");
  return NativePaletteReader(NativeBody(exportIndex));
}

// The number of sparks is not taken from the native body but from the node's tagged properties,
// and is handed to the reader along with the body.
NativeFireSeedReader NativeSpecialInputCatalog::FireSeeds(int exportIndex) const {
  const MaterialNode& node = ProceduralNode(exportIndex)->node;
  Demand(node.className == MaterialClass::Fire, "Native object is not Fire.FireTexture");
  constexpr std::string_view Count = "NumSparks";
  Demand(std::ranges::count(node.properties, Count, &MaterialProperty::name) <= 1,
         "Repeated NumSparks source property");
  const auto count = std::ranges::find(node.properties, Count, &MaterialProperty::name);
  // There is no default for a missing count; the source has to state it.
  Demand(count != node.properties.end() && count->type == MaterialProperty::IntegerType && count->index == 0,
         "Explicit source NumSparks required");
  const Bytes data = Decode(count->data, "Invalid NumSparks encoding");
  Demand(data.size() == sizeof(std::int32_t), "Invalid NumSparks source width");
  return NativeFireSeedReader(NativeBody(exportIndex), ReadLittle<std::int32_t>(data, 0));
}

int NativeSpecialInputCatalog::PositiveCompact(std::string_view encoded) {
  constexpr const char* Cut = "Truncated/overflowing cube reference";
  const Bytes bytes = Decode(encoded, "Invalid compact reference encoding");
  // The top bit of the first byte is the sign, so 0x85 is refused as negative before the number is
  // read.
  Demand(!bytes.empty() && bytes.size() <= NativeCompact::MostBytes && (bytes[0] & 0x80) == 0,
         "Cube face requires a positive local reference");
  const NativeCompact reference = NativeCompact::Read(bytes, Cut, Cut);
  // The number must use up all the bytes, which refuses trailing data. The upper limit makes the
  // cast to int below lossless.
  Demand(reference.size == std::ssize(bytes) && reference.magnitude > 0 &&
             reference.magnitude <= std::numeric_limits<std::int32_t>::max(),
         "Invalid cube reference boundary");
  return static_cast<int>(reference.magnitude);
}

}  // namespace orvessa
