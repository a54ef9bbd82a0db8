/*
 * Turns the bytes of a GLB file into two records that share their indices: a Document that
 * describes the contents, and a Layout that says where the data lies. ReadSourceFile at the end
 * drives it: it splits the chunks, parses the JSON, checks the asset and then runs the readers
 * above it. Their order is fixed, because an index is checked against the count of what was read
 * before it: materials and accessors come before meshes, meshes and skins before nodes, and nodes
 * before the scene and the animations.
 */
#include "engine/gltf/read/source_file.h"

#include <algorithm>

#include "engine/gltf/read/space.h"
#include "engine/gltf/read/surfaces.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

// Files that require an extension outside this list are refused. A new name lets such files
// through, so it belongs here only once the importer can read what it adds.
constexpr std::string_view KnownExtensions[] = {
    "KHR_materials_clearcoat", "KHR_materials_emissive_strength", "KHR_materials_pbrSpecularGlossiness",
    "KHR_materials_unlit",     "KHR_mesh_quantization",           "KHR_texture_transform"};
// Stands in the order of Attribute, because ReadPrimitive stores the accessor of name i in slot i.
// A name in the wrong place would make one attribute pass for another.
constexpr std::array<std::string_view, AttributeCount> AttributeNames{
    "POSITION", "NORMAL", "TANGENT", "COLOR_0", "TEXCOORD_0", "TEXCOORD_1", "TEXCOORD_2", "TEXCOORD_3"};
// The search goes from JOINTS_0 to JOINTS_7; higher sets are ignored.
constexpr int MostWeightSets = 8;

void CheckAsset(const JsonObject& root) {
  const JsonObject asset = root.Object("asset");
  if (!asset.Exists()) root.Fail("has no asset");
  // Version 2.1 passes as long as the file does not ask for a higher minimum; with a minVersion of
  // 2.1 it is refused.
  if (!asset.Text("version").starts_with("2.") || asset.Text("minVersion", "2.0") != "2.0")
    throw NotSupportedError("The file is not of version 2.0");
  // Extensions that a file uses but does not require are not looked at, so an unknown optional one
  // is no error.
  for (const std::string& extension : root.Texts("extensionsRequired"))
    if (std::ranges::count(KnownExtensions, extension) == 0)
      throw NotSupportedError(Concat("The file requires the unknown extension ", extension));
}

Layout::Primitive ReadPrimitive(const JsonObject& json, std::size_t accessors) {
  const JsonObject attributes = json.Object("attributes");
  if (!attributes.Exists()) json.Fail("has no attributes");
  Layout::Vertices vertices;
  for (int i = 0; i < AttributeCount; ++i) vertices.attributes[i] = attributes.Index(AttributeNames[i], accessors);
  // Stops at the first gap: with JOINTS_0 and JOINTS_2, only set 0 is taken. Joints need the
  // weights of the same number, while weights without joints go unnoticed.
  for (int set = 0; set < MostWeightSets; ++set) {
    const int joints = attributes.Index(Concat("JOINTS_", set), accessors);
    if (joints == None) break;
    vertices.jointsAndWeights.emplace_back(joints, attributes.RequiredIndex(Concat("WEIGHTS_", set), accessors));
  }
  // The file's numbers follow the order of Layout::Mode, so a cast is enough. The limit is one
  // past the last mode: 6 is a fan, and 7 is out of range. A primitive without a mode consists of
  // triangles.
  const int mode = json.Index("mode", static_cast<int>(Layout::Mode::TriangleFan) + 1);
  return {std::move(vertices), json.Index("indices", accessors),
          mode == None ? Layout::Mode::Triangles : static_cast<Layout::Mode>(mode)};
}

void ReadMeshes(const JsonObject& root, Document& document, Layout& layout) {
  for (const JsonObject& json : root.Objects("meshes")) {
    Document::Mesh mesh{.name = json.Text("name")};
    // The reference holds only while layout.meshes does not grow, so the loop below must not add
    // meshes. Both records grow in step: entry i of mesh.materials belongs to primitive i.
    std::vector<Layout::Primitive>& primitives = layout.meshes.emplace_back();
    for (const JsonObject& primitive : json.Objects("primitives")) {
      mesh.materials.push_back(primitive.Index("material", document.materials.size()));
      primitives.push_back(ReadPrimitive(primitive, layout.accessors.size()));
    }
    document.meshes.push_back(std::move(mesh));
  }
}

void ReadSkins(const JsonObject& root, Layout& layout) {
  // Counted in the JSON, because layout.nodes is still empty: ReadNodes runs later, as it needs
  // the number of skins.
  const std::size_t nodes = root.Count("nodes");
  for (const JsonObject& json : root.Objects("skins")) {
    layout.skins.push_back({json.Indices("joints", nodes), json.Index("inverseBindMatrices", layout.accessors.size()),
                            json.Index("skeleton", nodes)});
    if (layout.skins.back().joints.empty()) json.Fail("has no joints");
  }
}

// Gives the pose in engine space. A matrix wins over the three separate members. A translation of
// (2, 3, 4) becomes (-2, 3, 4), and a turn keeps x and w but negates y and z. The scale stays as
// it is, since mirroring in x does not change a scale along the axes.
Pose ReadPose(const JsonObject& json) {
  if (json.Has("matrix")) {
    std::array<float, 16> numbers;
    json.Floats("matrix", numbers);
    return PoseOf(MirroredPlace(MatrixOf(numbers.data())));
  }
  return {MirroredPoint(ReadVector(json, "translation", Vec3(0))),
          MirroredTurn(TurnOf(ReadVector(json, "rotation", Vec4(0, 0, 0, 1)))), ReadVector(json, "scale", Vec3(1))};
}

void ReadNodes(const JsonObject& root, Document& document, Layout& layout) {
  const std::vector<JsonObject> nodes = root.Objects("nodes");
  // Both lists get their full size first, because a parent writes to its children, which may come
  // later in the file than itself.
  document.nodes.resize(nodes.size());
  layout.nodes.resize(nodes.size());
  for (int index = 0; const JsonObject& json : nodes) {
    Document::Node& node = document.nodes[index];
    node.name = json.Text("name");
    node.extras = json.Json("extras");
    node.mesh = json.Index("mesh", document.meshes.size());
    node.skin = json.Index("skin", layout.skins.size());
    node.rest = ReadPose(json);
    node.isMatrix = json.Has("matrix");
    for (int rank = 0; const int child : json.Indices("children", nodes.size())) {
      // Fails for any earlier parent, so a child that the same node lists twice is refused too.
      if (std::exchange(document.nodes[child].parent, index) != None) nodes[child].Fail("has two parents");
      layout.nodes[child].rank = rank++;
    }
    ++index;
  }
}

// A file without scenes is a collection: all of it is shown.
void ReadScene(const JsonObject& root, const Document& document, Layout& layout) {
  const std::vector<JsonObject> scenes = root.Objects("scenes");
  // A file that names no scene shows its first one: None is negative and becomes 0.
  const int shown = std::max(root.Index("scene", scenes.size()), 0);
  if (scenes.empty()) return;
  // Nodes with a parent start as in the scene, and roots only join when the scene lists them. With
  // roots 0 and 2, node 1 below node 0 and a scene of [2, 0], the flags go from false, true, false
  // to all true; node 2 gets rank 0 and node 0 gets rank 1. A listed node that has a parent keeps
  // its rank among its siblings.
  for (std::size_t i = 0; i < layout.nodes.size(); ++i) layout.nodes[i].isInScene = document.nodes[i].parent != None;
  for (int rank = 0; const int node : scenes[shown].Indices("nodes", layout.nodes.size()))
    if (document.nodes[node].parent == None) layout.nodes[node] = {rank++, true};
}

AnimationSink::Between ReadBetween(const JsonObject& sampler) {
  const std::string name = sampler.Text("interpolation", "LINEAR");
  if (name == "LINEAR") return AnimationSink::Between::Linear;
  if (name == "STEP") return AnimationSink::Between::Step;
  if (name == "CUBICSPLINE") return AnimationSink::Between::Cubic;
  sampler.Fail("has an unknown interpolation");
}

AnimationSink::Target ReadTarget(const JsonObject& target) {
  const std::string path = target.Text("path");
  if (path == "translation") return AnimationSink::Target::Translation;
  if (path == "rotation") return AnimationSink::Target::Rotation;
  if (path == "scale") return AnimationSink::Target::Scale;
  // The path is valid but has no counterpart here, hence NotSupportedError instead of the failure
  // for an unknown path.
  if (path == "weights") throw NotSupportedError("Morph target animation is not supported");
  target.Fail("has an unknown path");
}

Layout::Animation ReadAnimation(const JsonObject& json, const Layout& layout) {
  Layout::Animation animation{.name = json.Text("name")};
  const std::vector<JsonObject> samplers = json.Objects("samplers");
  for (const JsonObject& channel : json.Objects("channels")) {
    // Looked up before the target, so a wrong sampler index is noticed even in a channel that is
    // skipped below.
    const JsonObject& sampler = samplers[channel.RequiredIndex("sampler", samplers.size())];
    const JsonObject target = channel.Object("target");
    const int node = target.Index("node", layout.nodes.size());
    // Must come before ReadTarget, which would refuse a path that only the extension knows.
    if (node == None) continue;  // it animates the target of an extension
    animation.channels.push_back({node, sampler.RequiredIndex("input", layout.accessors.size()),
                                  sampler.RequiredIndex("output", layout.accessors.size()), ReadTarget(target),
                                  ReadBetween(sampler)});
  }
  return animation;
}

}  // namespace

SourceFile ReadSourceFile(SharedBytes file) {
  // A null file becomes an empty span, which Chunks refuses as too short, so the code below has a
  // file.
  const Chunks chunks(file ? ByteSpan(*file) : ByteSpan());
  const JsonDocument json(chunks.json);
  const JsonObject root(json.Root(), nullptr, "The file's JSON");
  CheckAsset(root);

  auto document = std::make_shared<Document>();
  auto layout = std::make_shared<Layout>();
  // Storage takes over the file here. The spans in chunks stay valid, because they point to the
  // shared bytes and not to the pointer that is moved.
  layout->storage = std::make_shared<Storage>(std::move(file), chunks.binary, root);
  for (int index = 0; const JsonObject& accessor : root.Objects("accessors"))
    layout->accessors.emplace_back(accessor, *layout->storage, index++);
  ReadSurfaces(root, layout->storage->Views().size(), *document);
  ReadMeshes(root, *document, *layout);
  ReadSkins(root, *layout);
  ReadNodes(root, *document, *layout);
  ReadScene(root, *document, *layout);
  for (const JsonObject& animation : root.Objects("animations"))
    layout->animations.push_back(ReadAnimation(animation, *layout));
  return {std::move(document), std::move(layout)};
}

}  // namespace engine::gltf
