/*
 * Turns the bytes of a container into OVModelData, checking values and cross-references on the
 * way. Parse builds a Decoder, whose OVModelFile proves the outer structure first; Decode then
 * walks the record kinds in a fixed order and appends to one model. Later kinds are checked
 * against the lists that earlier ones filled, so that order is part of the validation. Counts are
 * limited before they are multiplied into block sizes. The first broken rule throws, and the
 * partly filled model is dropped with the Decoder.
 */
#include "models/container/ov_model_format.h"

#include <algorithm>

#include "models/container/ov_model_file.h"

namespace orvessa {
namespace {

using Record = OVModelFile::Record;
using BakedTables = OVModelFormat::BakedTables;
using std::int32_t, std::uint16_t, std::uint32_t, std::uint64_t;

constexpr auto& Demand = DemandOfContainer;

constexpr uint64_t MaxJoints = 1024, MaxVertices = 1 << 22, MaxIndices = 1 << 24, MaxKeys = 1 << 20;
constexpr uint64_t MaxSubmeshesOfMesh = 64, MaxInfluences = 4, MaxBakedFrames = 65'536, BakedJointBytes = 24;
constexpr uint64_t Stream0Stride = 24, Stream1Stride = 4, CurvesPerPoll = 4096;
constexpr double LongestClip = 3600, FastestClip = 1000, BrightestColor = 64;

// Skinned meshes keep position and normal in stream 0, 12 + 12 = 24 bytes, and the half-float UV
// in stream 1, 4 bytes. Static meshes pack everything into stream 0: 12 + 8 + 4 = 24.
// Stream0Stride and Stream1Stride depend on these sums.
const std::vector<VertexField> SkinnedLayout{
    {Attribute::Position, Number::F32, 3}, {Attribute::Normal, Number::F32, 3}, {Attribute::Uv0, Number::F16, 2, 1}};
const std::vector<VertexField> StaticLayout{
    {Attribute::Position, Number::F32, 3}, {Attribute::Normal, Number::F16, 4}, {Attribute::Uv0, Number::F16, 2}};

// Copies the block into properly aligned items. The block's size must be a multiple of sizeof(T),
// or the copy would run past the vector; callers ensure it by asking for count * sizeof(T) or by
// checking the size.
template <class T>
std::vector<T> ItemsOf(ByteSpan block) {
  std::vector<T> items(block.size() / sizeof(T));
  std::ranges::copy(block, reinterpret_cast<Byte*>(items.data()));
  return items;
}

// Serves a single Decode, which moves the model out. The token is held by reference and must
// outlive the decoder.
class Decoder {
 public:
  Decoder(ByteSpan bytes, const CancelToken& token, BakedTables baked) : file(bytes), token(token), baked(baked) {
    // Reading the header needs no check here, because the constructor of file has already proved
    // that its 64 bytes exist.
    model.flags = file.Header().At(8);
    std::ranges::copy(bytes.subspan(24, sizeof(Hash256)), model.sourceSha256.begin());
  }

  OVModelData Decode() {
    token.ThrowIfCancelled();
    Demand(file.Count(OVModelFile::Nodes) > 0, "Model has no nodes");
    // Nodes come first because skins, meshes and sockets point to them. Submeshes need the
    // materials, meshes need skins and submeshes, and clips need the curves as well as the joint
    // count of a mesh.
    Each(OVModelFile::Nodes, &Decoder::AddNode);
    Each(OVModelFile::Skins, &Decoder::AddSkin);
    Each(OVModelFile::Materials, &Decoder::AddMaterial);
    Each(OVModelFile::Submeshes, &Decoder::AddSubmesh);
    Each(OVModelFile::Meshes, &Decoder::AddMesh);
    Demand(file.Count(OVModelFile::Clips) > 0 || file.Count(OVModelFile::Curves) == 0, "Curves without clips");
    Each(OVModelFile::Curves, &Decoder::AddCurve);
    Each(OVModelFile::Clips, &Decoder::AddClip);
    // AddClip makes each range start where the last one ended, so an equal total means that every
    // curve belongs to exactly one clip.
    Demand(coveredCurves == model.curves.curves.size(), "Curves not covered exactly by clips");
    Each(OVModelFile::Sockets, &Decoder::AddSocket);
    Each(OVModelFile::Meta, &Decoder::SetMeta);
    return std::move(model);
  }

 private:
  void Each(OVModelFile::Kind kind, void (Decoder::*add)(const Record&)) {
    for (std::size_t index = 0; index < file.Count(kind); ++index) (this->*add)(file.RecordOf(kind, index));
  }

  // A negative index becomes a huge unsigned one and fails, so callers need no separate test for
  // it.
  bool IsNode(uint32_t index) const { return index < model.nodes.size(); }

  void AddNode(const Record& record) {
    const int parent = record.At<int32_t>(4);
    // The node is not in the list yet, so IsNode accepts only earlier nodes. This rules out cycles
    // and lets a reader create parents before their children in one pass.
    Demand(parent == -1 || IsNode(parent), "Node parent must precede the node");
    const Vec4 turn = record.Vector4(20, 2);
    const float length = glm::length(turn);
    // Rounding errors are tolerated and divided out below: (0, 0, 0, 0.8) has length 0.8 and
    // becomes (0, 0, 0, 1). The lower bound also prevents a division by zero. The file stores w
    // last, while Quat takes it first.
    Demand(length >= 0.5f && length <= 1.5f, "Node rotation is not a unit quaternion");
    model.nodes.push_back({record.String(0),
                           parent,
                           {record.Vector(8), Quat(turn.w, turn.x, turn.y, turn.z) / length, record.Vector(36)}});
  }

  void AddSkin(const Record& record) {
    const uint64_t count = record.At(0);
    Demand(count >= 1 && count <= MaxJoints, "Joint count out of range");
    OVModelSkin& skin = model.skins.emplace_back();
    skin.joints = ItemsOf<int>(record.Block(4, count * sizeof(int32_t), "Joint table"));
    skin.bindposes = ItemsOf<Mat4>(record.Block(8, count * sizeof(Mat4), "Bindposes"));
    for (const int joint : skin.joints) Demand(IsNode(joint), "Joint node out of range");
    // Reads the matrices again at their place in the file, to test every float. Block has already
    // proved that range, and going through Target does not count the bytes a second time.
    for (std::size_t at = 0; at < count * sizeof(Mat4); at += sizeof(float)) record.Target(8).Finite(at);
  }

  void AddMaterial(const Record& record) {
    // DoubleSided is a whole value of the byte `sides`; the other three are bits of `flags`, so 3
    // means top-left origin and textured.
    constexpr Byte DoubleSided = 2, TopLeft = 1, Textured = 2, Unlit = 4;
    const auto mode = record.At<Byte>(4), sides = record.At<Byte>(5), policy = record.At<Byte>(6);
    const auto flags = record.At<Byte>(7), block = record.At<Byte>(45);
    Demand(mode <= Byte(OVModelAlphaMode::Blend) && (sides == 0 || sides == DoubleSided) &&
               policy <= Byte(OVModelAlphaPolicy::Brighten),
           "Material state out of range");
    Demand(block == 0 || (block >= 4 && block <= 12), "ASTC block size out of range");
    model.materials.push_back({.index = static_cast<int>(model.materials.size()),
                               .name = record.String(0),
                               .alphaMode = OVModelAlphaMode(mode),
                               .policy = OVModelAlphaPolicy(policy),
                               .doubleSided = sides == DoubleSided,
                               .topLeftOrigin = bool(flags & TopLeft),
                               .textured = bool(flags & Textured),
                               .unlit = bool(flags & Unlit),
                               .alphaCutoff = record.Finite(8, 1),
                               .baseColor = record.Vector4(12, BrightestColor),
                               .textureId = record.OptionalString(28),
                               .sourcePackageSha256 = record.OptionalString(32),
                               .textureSha256 = record.OptionalString(36),
                               .width = record.At<uint16_t>(40),
                               .height = record.At<uint16_t>(42),
                               .mipCount = record.At<Byte>(44),
                               .blockSize = block});
  }

  void AddSubmesh(const Record& record) {
    const OVModelSubmesh submesh{record.At(0), record.At(4), record.At(8)};
    // Limiting both numbers to 2^24 here keeps their 32-bit sum in ReadBuffers from wrapping.
    Demand(submesh.indexStart <= MaxIndices && submesh.indexCount <= MaxIndices && submesh.indexCount % 3 == 0 &&
               submesh.material < model.materials.size() && record.At(12) == 0,
           "Submesh record invalid");
    model.submeshes.push_back(submesh);
  }

  void AddMesh(const Record& record) {
    token.ThrowIfCancelled();
    OVModelMesh& mesh = model.meshes.emplace_back();
    mesh.node = record.At<int32_t>(4);
    mesh.skin = record.At<int32_t>(8);
    Demand(IsNode(mesh.node) && mesh.skin >= -1 && mesh.skin < std::ssize(model.skins),
           "Mesh node or skin out of range");
    // Widened to 64 bits, so that first + parts and the products below cannot wrap.
    const uint64_t vertices = record.At(12), indices = record.At(16), first = record.At(24), parts = record.At(28);
    Demand(vertices >= 1 && vertices <= MaxVertices && indices >= 3 && indices <= MaxIndices && indices % 3 == 0,
           "Mesh counts out of range");
    const auto layout = record.At<Byte>(20), wide = record.At<Byte>(21), influences = record.At<Byte>(22);
    Demand(layout <= 1 && wide <= 1 && influences <= MaxInfluences && parts >= 1 && parts <= MaxSubmeshesOfMesh &&
               first + parts <= model.submeshes.size(),
           "Mesh layout invalid");
    const bool skinned = mesh.skin >= 0;
    Demand((layout == 0) == skinned, "Layout 0 is required exactly for skinned meshes");
    // The highest 16-bit index is 65535, which reaches 65536 vertices.
    Demand(wide || vertices <= UINT16_MAX + 1, "16-bit indices need at most 65536 vertices");
    // Ties the stored sizes to the counts, so that the readers below can rely on either. A skinned
    // mesh with 1000 vertices and 3000 narrow indices needs 24000, 4000 and 6000 bytes; for a
    // static mesh the second size must be 0.
    Demand(record.At(60) == vertices * Stream0Stride && record.At(68) == (skinned ? vertices * Stream1Stride : 0) &&
               record.At(76) == indices * (wide ? 4 : 2),
           "Mesh buffer sizes differ from counts");
    mesh.maxInfluences = influences;
    mesh.firstSubmesh = static_cast<int>(first);

    MeshData& data = mesh.data;
    data.vertexCount = vertices;
    data.fields = skinned ? SkinnedLayout : StaticLayout;
    ReadBuffers(record, wide, std::span(model.submeshes).subspan(first, parts), data);
    data.name = record.String(0);
    mesh.partTag = record.OptionalString(92);
    data.bounds = record.Box(32);
    // The record has one box for the whole mesh, so each part gets that box.
    for (MeshPart& part : data.parts) part.bounds = data.bounds;
    mesh.skinBounds = record.Box(96);
    // Needs the vertex count set above and the skins decoded earlier.
    if (skinned) ReadWeights(record, mesh);
  }

  static void ReadBuffers(const Record& record, bool wide, std::span<const OVModelSubmesh> submeshes, MeshData& data) {
    data.streams[0] = ToBytes(record.Block(56, record.At(60), "Vertex stream 0"));
    data.streams[1] = ToBytes(record.Block(64, record.At(68), "Vertex stream 1"));
    const ByteSpan indices = record.Block(72, record.At(76), "Index buffer");
    // Narrow indices are widened, so that later code handles one index type.
    if (wide)
      data.indices = ItemsOf<uint32_t>(indices);
    else
      std::ranges::copy(ItemsOf<uint16_t>(indices), std::back_inserter(data.indices));
    for (const OVModelSubmesh& submesh : submeshes) {
      Demand(submesh.indexStart + submesh.indexCount <= data.indices.size(), "Submesh outside the index buffer");
      data.parts.push_back({submesh.indexStart, submesh.indexCount});
    }
    // max needs a non-empty range; AddMesh has demanded at least 3 indices.
    Demand(std::ranges::max(data.indices) < data.vertexCount, "Index outside the vertex range");

    // Only full floats may be tested. A skinned vertex has 24 bytes of them, while in a static one
    // the half-floats begin after the position, so the offsets tested are 0, 4, 8, then 24, 28,
    // 32.
    const std::size_t floatBytes = data.fields == SkinnedLayout ? Stream0Stride : sizeof(Vec3);
    for (std::size_t vertex = 0; vertex < data.streams[0].size(); vertex += Stream0Stride)
      for (std::size_t at = 0; at < floatBytes; at += sizeof(float))
        Demand(std::isfinite(ReadLittle<float>(data.streams[0], vertex + at)), "Non-finite vertex value");
  }

  // Reads one count byte for each vertex and a single list of weights in vertex order, then walks
  // both together to prove that they fit.
  void ReadWeights(const Record& record, OVModelMesh& mesh) const {
    constexpr double OrderTolerance = 0.000001, SumTolerance = 0.001;
    MeshData& data = mesh.data;
    mesh.rootBone = record.At<int32_t>(120);
    Demand(IsNode(mesh.rootBone), "Root bone out of range");
    const uint64_t count = record.At(88);
    // Each vertex has 1 to 4 weights, which bounds the total before the block is read.
    Demand(count >= data.vertexCount && count <= MaxInfluences * data.vertexCount, "Bone weight count out of range");
    data.boneCounts = ToBytes(record.Block(80, data.vertexCount, "Bone counts"));
    data.weights = ItemsOf<BoneWeight>(record.Block(84, count * sizeof(BoneWeight), "Bone weights"));
    // A weight's bone is an index into the joints of the skin, not into the nodes; the bind poses
    // have the same order and count.
    data.bindPoses = model.skins[mesh.skin].bindposes;

    std::span<const BoneWeight> rest = data.weights;
    for (const std::size_t bones : data.boneCounts) {
      // The size of the rest limits the count as well, so a vertex cannot take weights beyond the
      // end of the list.
      Demand(bones >= 1 && bones <= std::min<std::size_t>(MaxInfluences, rest.size()), "Bone count out of range");
      // Starting at 2 leaves the first weight to the sum check. Weights 0.7, 0.3 pass; 0.3, 0.7
      // fail, as they must not rise.
      double previous = 2, sum = 0;
      // Takes the next weights and moves rest past them: with counts 2 and 1, the first vertex
      // gets items 0 and 1, the second gets item 2, and rest ends empty.
      for (const auto [weight, bone] : std::exchange(rest, rest.subspan(bones)).first(bones)) {
        Demand(weight >= 0 && weight <= previous + OrderTolerance && bone >= 0 && bone < std::ssize(data.bindPoses),
               "Bone weight invalid or unsorted");
        sum += previous = weight;
      }
      Demand(std::abs(sum - 1) <= SumTolerance, "Bone weights do not sum to 1");
    }
    Demand(rest.empty(), "Bone weight total differs from the counts");
  }

  void AddCurve(const Record& record) {
    if (model.curves.curves.size() % CurvesPerPoll == 0) token.ThrowIfCancelled();
    const auto clip = record.At<uint16_t>(4);
    const auto property = record.At<Byte>(6);
    const uint64_t count = record.At(8);
    // The clips are not decoded yet, so the clip index is checked against the number of records in
    // the file.
    Demand(clip < file.Count(OVModelFile::Clips) && property < AnimationCurveCache::PropertyCount &&
               record.At<Byte>(7) <= 2 && count >= 1 && count <= MaxKeys,
           "Curve header invalid");
    auto keys = ItemsOf<ClipKey>(record.Block(12, count * sizeof(ClipKey), "Curve keys"));
    // back() is valid because the count is at least 1.
    Demand(AreUsableKeys(keys) && keys.back().time <= LongestClip, "Curve key invalid or out of order");
    model.curves.curves.push_back({clip, record.String(0), ClipProperty(property), std::move(keys)});
  }

  void AddClip(const Record& record) {
    const float length = record.Finite(4, LongestClip);
    const uint32_t first = record.At(16), count = record.At(20);
    // coveredCurves never exceeds the number of curves, so once first equals it the subtraction
    // cannot wrap. With 5 curves, clips of 3 and 2 must start at 0 and 3.
    Demand(length >= 0 && first == coveredCurves && count <= model.curves.curves.size() - first,
           "Clip curve range invalid");
    // This clip is not in the list yet, so the list's size is its index.
    for (const AnimationCurveCache::Curve& curve : std::span(model.curves.curves).subspan(first, count))
      Demand(curve.clip == std::ssize(model.clips), "Clip curves belong to another clip");
    coveredCurves += count;

    const uint64_t frames = record.At(28), joints = BakedJoints();
    Demand(frames == 0 || (joints > 0 && frames <= MaxBakedFrames), "Baked table without skin");
    // The range is checked even when the tables are skipped, so both modes reject the same bad
    // offset. 30 frames of 20 joints take 30 * 20 * 24 = 14400 bytes.
    const ByteSpan table = record.Block(24, frames * joints * BakedJointBytes, "Baked matrices");
    OVModelClip clip{record.String(0), length, record.Finite(8, FastestClip), bool(record.At(12) & 1), first, count};
    if (baked == BakedTables::Include) {
      clip.bakedStart = model.bakedMatrices.size();
      clip.bakedFrames = frames;
      Demand(clip.bakedStart + table.size() <= OVModelFile::MaximumFileBytes, "Baked tables too large");
      model.bakedMatrices.insert(model.bakedMatrices.end(), table.begin(), table.end());
    }
    // The name is copied before the clip is moved from.
    model.curves.clips.push_back(clip.name);
    model.clips.push_back(std::move(clip));
  }

  // Number of joints of the first mesh that has a skin.
  std::size_t BakedJoints() const {
    // ReadWeights has filled bindPoses, which is why meshes are decoded before clips.
    const auto found = std::ranges::find_if(model.meshes, [](const OVModelMesh& mesh) { return mesh.skin >= 0; });
    return found == model.meshes.end() ? 0 : found->data.bindPoses.size();
  }

  void AddSocket(const Record& record) {
    Demand(IsNode(record.At(4)) && record.At(8) <= 1, "Socket invalid");
    model.sockets.push_back({record.String(0), record.At<int32_t>(4), record.At<int32_t>(8)});
  }

  void SetMeta(const Record& record) {
    // The vertex count is capped because the field is a signed int.
    model.meta = {record.Vector(0), record.Vector(12), record.Finite(24), record.Finite(28),
                  static_cast<int>(std::min<uint32_t>(record.At(32), INT32_MAX))};
  }

  // Declared first and therefore built first: the constructor body reads the header through it.
  const OVModelFile file;
  const CancelToken& token;
  const BakedTables baked;
  OVModelData model;
  // Number of curves claimed by the clips so far, and so the required start of the next clip.
  std::size_t coveredCurves = 0;
};

}  // namespace

OVModelData OVModelFormat::Parse(ByteSpan file, const CancelToken& token, BakedTables baked) {
  return Decoder(file, token, baked).Decode();
}

}  // namespace orvessa
