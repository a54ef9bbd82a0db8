/*
 * Turns a scene into one binary glTF string. Writer builds the JSON document first, and on the way
 * the meshes, pictures, skin and clips append their bytes to one shared buffer and their
 * descriptions to shared lists, which refer to each other by index. So a list may enter the
 * document only after everything that fills it has run, and the length of the buffer is known
 * last. The x axis is mirrored throughout: positions, normals, winding, rotations and inverse bind
 * matrices have to agree on that. The overload for a Model sorts its facets by surface into a
 * scene of one mesh and goes the same way.
 */
#include "modelling/glb_writer.h"

#include <algorithm>
#include <bit>
#include <map>
#include <optional>
#include <stdexcept>
#include <unordered_map>

#include "modelling/bank_names.h"
#include "modelling/output.h"
#include "modelling/palette.h"

namespace modelling {
namespace {

static_assert(std::endian::native == std::endian::little, "Numbers are copied into the file as they lie in memory");

constexpr int UnsignedByte = 5121, UnsignedShort = 5123, UnsignedInt = 5125, Float = 5126;
constexpr int VertexBuffer = 34962, IndexBuffer = 34963;

using Items = std::vector<Json>;
using Members = Json::Members;

// The view points into the vector, so it has to be used before the vector changes or goes.
template <class T>
std::string_view BytesOf(const std::vector<T>& values) {
  return {reinterpret_cast<const char*>(values.data()), values.size() * sizeof(T)};
}

void Append(std::vector<float>& values, std::initializer_list<float> more) { values.insert(values.end(), more); }
// Rounds up to a multiple of four: 13 bytes become 16, and 16 stay 16.
void PadToWords(std::string& bytes, char filler) { bytes.resize((bytes.size() + 3) / 4 * 4, filler); }
void AppendWord(std::string& bytes, size_t word) { bytes += BytesOf(std::vector{uint32_t(word)}); }

// The returned index is how other parts of the document refer to the item.
size_t Push(Items& list, Json item) {
  list.push_back(std::move(item));
  return list.size() - 1;
}

Json WithExtras(Members members, const Json& extras) {
  if (!extras.IsNull()) members.emplace_back("extras", extras);
  return Json::Object(members);
}

/// The vertices of one primitive, in glTF's space. Corners that agree in everything become one.
struct Vertices {
  using Key = std::array<float, 14>;
  // Hashes the raw bytes, while keys are compared as numbers. Equal keys must therefore have equal
  // bytes, which Add ensures for zeros.
  struct KeyHash {
    size_t operator()(const Key& key) const {
      return std::hash<std::string_view>()({reinterpret_cast<const char*>(key.data()), sizeof key});
    }
  };

  // These run in parallel: a vertex has three numbers each in positions, normals and colors, two
  // in uvs and four each in weights and joints. Only indices has an entry for each corner, shared
  // or not.
  std::vector<float> positions, normals, colors, uvs, weights;
  std::vector<uint8_t> joints;
  std::vector<uint32_t> indices;
  std::unordered_map<Key, uint32_t, KeyHash> known;

  Vertices(const ScenePrimitive& primitive, float scale) {
    const Finish::Color source = primitive.finish.color;
    for (const Facet& facet : primitive.shape) {
      const auto shown = [&](Vec3 c) { return facet.surface == Surface::Glowing ? Tamed(c) : glm::min(c, 1.0f); };
      std::optional<Vec2> cell;
      // The facet gets one point of the palette for all three corners, found from their mean
      // colour. With a point for each corner, the texture would be read across unrelated colours
      // in between.
      if (source == Finish::Color::Palette)
        cell = PaletteUv(shown((facet.corners[0].color + facet.corners[1].color + facet.corners[2].color) / 3.0f));
      // Mirroring x turns a facet inside out, so two corners change places to keep its front
      // outside.
      for (const int i : {0, 2, 1}) {
        const Corner& corner = facet.corners[i];
        // Where the vertex colours are not used they become white, so that corners which differ
        // only in colour can still be merged.
        Add(corner.position * scale, facet.normal, source == Finish::Color::Vertices ? shown(corner.color) : Vec3(1),
            cell.value_or(corner.uv), corner.binding);
      }
    }
  }

  void Add(Vec3 p, Vec3 n, Vec3 c, Vec2 uv, Binding binding) {
    auto [bone, other, share] = binding;
    // Puts the bone with the larger weight first: bones 2 and 5 with a share of 0.7 become 5 and 2
    // with 0.3. The same blend given the other way round then usually has the same key.
    if (share > 0.5f) std::swap(bone, other), share = 1 - share;
    if (share == 0 || other == bone) other = 0, share = 0;  // a joint without weight has to be joint 0
    Key key{p.x, p.y, p.z, n.x, n.y, n.z, c.r, c.g, c.b, uv.x, uv.y, float(bone), float(other), share};
    for (float& number : key) number += 0.0f;  // -0 becomes 0, which has other bytes
    // The number of vertices so far becomes the index of a new one. A known corner keeps its old
    // index and adds nothing but that index.
    const auto [entry, isNew] = known.try_emplace(key, uint32_t(known.size()));
    indices.push_back(entry->second);
    if (!isNew) return;
    Append(positions, {-p.x, p.y, p.z});
    Append(normals, {-n.x, n.y, n.z});
    Append(colors, {c.r, c.g, c.b});
    // glTF counts the second texture coordinate from the top of the picture, so 0.25 becomes 0.75.
    Append(uvs, {uv.x, 1 - uv.y});
    Append(weights, {1 - share, share, 0, 0});
    joints.insert(joints.end(), {uint8_t(bone), uint8_t(other), 0, 0});
  }
};

/// A position, rotation or scale curve of a bone.
struct Channel {
  const char* path;
  std::vector<float> (*valueOf)(const Pose&, float scale);
};

// Subtracting from 0 instead of negating keeps an x of 0 from becoming -0.
std::vector<float> TranslationOf(const Pose& p, float scale) {
  return {0 - p.position.x * scale, p.position.y * scale, p.position.z * scale};
}
// In the mirror a turn about x keeps its sense, while turns about y and z are reversed.
std::vector<float> RotationOf(const Pose& p, float) {
  return {p.rotation.x, -p.rotation.y, -p.rotation.z, p.rotation.w};
}
std::vector<float> ScaleOf(const Pose& p, float) { return {p.scale.x, p.scale.y, p.scale.z}; }
constexpr Channel Channels[] = {{"translation", TranslationOf}, {"rotation", RotationOf}, {"scale", ScaleOf}};

// Tells whether any frame of the clip differs from the stance in this bone and channel. The
// comparison is exact, and the scale is 1 on both sides because it does not matter here.
bool Leaves(const Clip& clip, int bone, const Channel& channel, const Stance& stance) {
  const std::vector<float> value = channel.valueOf(stance[bone], 1);
  return std::ranges::any_of(clip.frames, [&](const Stance& at) { return channel.valueOf(at[bone], 1) != value; });
}

/// Built-in models all embed the palette, which takes a while to encode.
const std::string& PngOf(const std::shared_ptr<const Raster>& picture) {
  // The key shares ownership of the picture, so its address cannot pass to another picture while
  // the entry exists. Each thread has its own map and needs no lock.
  thread_local std::map<std::shared_ptr<const Raster>, std::string> files;
  std::string& file = files[picture];
  // An empty string marks a picture that is not encoded yet.
  if (file.empty()) file = EncodePng(picture->width, picture->height, picture->rgba);
  return file;
}

// Good for one call of File, since the lists and the buffer are only ever added to. The scene and
// the namer are held by reference and have to outlive it.
class Writer {
 public:
  Writer(const Scene& scene, const ImageNamer& nameImage)
      : scene(scene), nameImage(nameImage), bones(int(scene.skeleton.size())), rest(scene.skeleton) {}

  std::string File() {
    // This has to come first, because building the document is what fills the binary buffer.
    std::string json = Document().Text();
    // Chunks have to end on a multiple of four bytes. Spaces leave the JSON valid, and the lengths
    // below include them.
    PadToWords(json, ' ');
    constexpr size_t HeaderSize = 12, ChunkHeaderSize = 8, Version = 2;
    std::string file = "glTF";
    AppendWord(file, Version);
    // The length covers the whole file: 104 bytes of JSON and 40 of binary data give 12 + 16 + 104
    // + 40 = 172.
    AppendWord(file, HeaderSize + 2 * ChunkHeaderSize + json.size() + binary.size());
    AppendWord(file, json.size());
    file += "JSON" + json;
    AppendWord(file, binary.size());
    // The length of 4 is given because the chunk type ends in a zero byte, at which a plain
    // literal would stop.
    return file + std::string("BIN\0", 4) + binary;
  }

 private:
  Json Document() {
    Members members{{"asset", Json::Object({{"version", "2.0"}, {"generator", "Orvessa"}})}, {"scene", 0}};
    // glTF does not allow empty lists at the top level, so they are left out.
    const auto addList = [&](const char* name, const Items& items) {
      if (!items.empty()) members.emplace_back(name, Json::List(items));
    };
    // One skinned node is enough for its mesh to be written with joints and weights. A skinned
    // node whose mesh index is out of range throws.
    std::vector<bool> skinned(scene.meshes.size());
    for (const SceneNode& node : scene.nodes) {
      if (node.skinned) skinned.at(node.mesh) = true;
    }
    Items meshes, roots;
    // The size of the list is the index of the mesh in work. This step also fills the materials,
    // images and textures and sets hasUnlit, so it precedes them all.
    for (const SceneMesh& mesh : scene.meshes) meshes.push_back(Mesh(mesh, skinned[meshes.size()]));
    addList("meshes", meshes);
    addList("materials", materials);
    if (hasUnlit) addList("extensionsUsed", {"KHR_materials_unlit"});
    // Nodes also fills the roots, which the scene below needs.
    addList("nodes", Nodes(roots));
    if (std::ranges::count(skinned, true) > 0) addList("skins", {Skin()});
    addList("scenes", {Json::Object({{"name", scene.name}, {"nodes", Json::List(roots)}})});
    addList("animations", Animations());
    addList("images", images);
    addList("textures", textures);
    // Skin and animations add accessors and views too, so these lists and the buffer's length come
    // after them.
    addList("accessors", accessors);
    addList("bufferViews", views);
    addList("buffers", {Json::Object({{"byteLength", binary.size()}})});
    return Json::Object(members);
  }

  // The offset is taken before the bytes are appended, and the padding afterwards lets the next
  // view start on a multiple of four. Three 16-bit indices state a length of 6 but take up 8
  // bytes. A target of 0 is left out, as for pictures and animation curves.
  size_t View(std::string_view bytes, int target = 0) {
    Members members{{"buffer", 0}, {"byteOffset", binary.size()}, {"byteLength", bytes.size()}};
    if (target) members.emplace_back("target", target);
    binary += bytes;
    PadToWords(binary, '\0');
    return Push(views, Json::Object(members));
  }

  template <class T>
  size_t Accessor(const std::vector<T>& values, size_t width, int target = 0, Members members = {}) {
    // Counts only for whole numbers; floats are told apart by their type below.
    const int whole = sizeof(T) == 1 ? UnsignedByte : sizeof(T) == 2 ? UnsignedShort : UnsignedInt;
    const std::string type = width == 1 ? "SCALAR" : width == 16 ? "MAT4" : "VEC" + std::to_string(width);
    // The width is the count of numbers in an element, so 12 floats of width 3 are four VEC3.
    members.insert(members.end(), {{"bufferView", View(BytesOf(values), target)},
                                   {"type", type},
                                   {"componentType", std::is_same_v<T, float> ? Float : whole},
                                   {"count", values.size() / width}});
    return Push(accessors, Json::Object(members));
  }

  /// Positions and times have to state their range.
  size_t RangedAccessor(const std::vector<float>& values, size_t width, int target = 0) {
    // The first element is the starting range, so there has to be at least one. The remainder
    // below picks the component: with a width of 3, value 4 is the y of the second element.
    std::vector<float> least(values.begin(), values.begin() + width), most = least;
    for (size_t i = 0; i < values.size(); ++i) {
      least[i % width] = std::min(least[i % width], values[i]);
      most[i % width] = std::max(most[i % width], values[i]);
    }
    return Accessor(values, width, target, {{"min", Json::List(least)}, {"max", Json::List(most)}});
  }

  Json Mesh(const SceneMesh& mesh, bool skinned) {
    const auto isEmpty = [](const ScenePrimitive& primitive) { return primitive.shape.empty(); };
    // A primitive without facets would have no first position from which to take a range.
    if (mesh.primitives.empty() || std::ranges::any_of(mesh.primitives, isEmpty))
      throw std::invalid_argument(mesh.name + " has no facets");
    Items primitives;
    for (const ScenePrimitive& primitive : mesh.primitives) primitives.push_back(Primitive(primitive, skinned));
    return WithExtras({{"name", mesh.name}, {"primitives", Json::List(primitives)}}, mesh.extras);
  }

  Json Primitive(const ScenePrimitive& primitive, bool skinned) {
    const Vertices vertices(primitive, scene.scale);
    const bool colored = primitive.finish.color == Finish::Color::Vertices;
    Members attributes{{"POSITION", RangedAccessor(vertices.positions, 3, VertexBuffer)},
                       {"NORMAL", Accessor(vertices.normals, 3, VertexBuffer)}};
    if (colored) attributes.emplace_back("COLOR_0", Accessor(vertices.colors, 3, VertexBuffer));
    // Vertex colours alone need no texture coordinates, but together with a picture they do.
    if (!colored || primitive.finish.picture)
      attributes.emplace_back("TEXCOORD_0", Accessor(vertices.uvs, 2, VertexBuffer));
    if (skinned) {
      attributes.emplace_back("JOINTS_0", Accessor(vertices.joints, 4, VertexBuffer));
      attributes.emplace_back("WEIGHTS_0", Accessor(vertices.weights, 4, VertexBuffer));
    }
    // Short indices serve up to 65534 vertices. The highest value, 65535, is reserved in glTF and
    // must not occur as an index.
    const size_t indices =
        vertices.known.size() < std::numeric_limits<uint16_t>::max()
            ? Accessor(std::vector<uint16_t>(vertices.indices.begin(), vertices.indices.end()), 1, IndexBuffer)
            : Accessor(vertices.indices, 1, IndexBuffer);
    return Json::Object(
        {{"attributes", Json::Object(attributes)}, {"material", Material(primitive.finish)}, {"indices", indices}});
  }

  size_t Material(const Finish& finish) {
    Members physical{{"metallicFactor", 0}, {"roughnessFactor", 1}};
    // White is glTF's default and is left out.
    if (const Vec4 t = finish.tint; t != Vec4(1))
      physical.emplace_back("baseColorFactor", Json::List({t.r, t.g, t.b, t.a}));
    // The palette takes precedence over the finish's own picture. A picture is also allowed beside
    // vertex colours, but it is required only where the colour comes from the picture.
    if (const auto& picture = finish.color == Finish::Color::Palette ? Palette() : finish.picture) {
      physical.emplace_back("baseColorTexture", Json::Object({{"index", Texture(picture)}}));
    } else if (finish.color == Finish::Color::Picture) {
      throw std::invalid_argument(scene.name + " has textured facets, but no texture");
    }
    Members members{{"name", finish.name}, {"pbrMetallicRoughness", Json::Object(physical)}};
    if (finish.alpha != Finish::Alpha::Opaque)
      members.emplace_back("alphaMode", finish.alpha == Finish::Alpha::CutOut ? "MASK" : "BLEND");
    if (finish.doubleSided) members.emplace_back("doubleSided", true);
    if (finish.unlit) members.emplace_back("extensions", Json::Raw(R"({"KHR_materials_unlit":{}})"));
    hasUnlit |= finish.unlit;
    const Json material = WithExtras(members, finish.extras);
    // Equal materials are recognised by their text and written once. This works because Texture
    // returns the same index for the same picture; a different name alone makes another material.
    const auto same = std::ranges::find(materials, material.Text(), &Json::Text);
    return same != materials.end() ? same - materials.begin() : Push(materials, material);
  }

  size_t Texture(const std::shared_ptr<const Raster>& picture) {
    // Pictures are compared by pointer, not by pixels. The lists of pictures, images and textures
    // grow together, so one index serves for all three.
    const size_t index = std::ranges::find(pictures, picture) - pictures.begin();
    if (index < pictures.size()) return index;
    pictures.push_back(picture);
    // The picture is either named by its address or embedded as PNG in a view of the buffer.
    Members image = nameImage ? Members{{"uri", nameImage(picture)}} : Members{{"bufferView", View(PngOf(picture))}};
    image.emplace_back("mimeType", "image/png");
    if (scene.paletteInBank && picture == Palette()) image.emplace_back("extras", bank::PaletteExtras());
    images.push_back(Json::Object(image));
    return Push(textures, Json::Object({{"source", index}}));
  }

  /// The bones are the first nodes.
  Items Nodes(Items& roots) const {
    // Indexed like the finished nodes: with 20 bones, scene node 3 is node 23.
    std::vector<Items> children(bones + scene.nodes.size());
    for (int i = 0; i < std::ssize(scene.nodes); ++i) {
      const SceneNode& node = scene.nodes[i];
      // A parent node goes before a bone. A node with neither becomes a root.
      const int parent = node.parent != SceneNode::None ? bones + node.parent : node.bone;
      (parent == SceneNode::None ? roots : children.at(parent)).push_back(bones + i);
    }
    for (int i = 0; i < bones; ++i) {
      const int parent = scene.skeleton[i].parent;
      (parent < 0 ? roots : children[parent]).push_back(i);
    }
    Items nodes;
    // Takes the children by the number of nodes added so far, so nodes have to be added in the
    // order of their indices.
    const auto add = [&](Members members, const Pose& pose, const Json& extras) {
      for (const Channel& channel : Channels) {
        const std::vector<float> value = channel.valueOf(pose, scene.scale);
        // Values equal to those of a default pose are left out.
        if (value != channel.valueOf({}, 1)) members.emplace_back(channel.path, Json::List(value));
      }
      if (!children[nodes.size()].empty()) members.emplace_back("children", Json::List(children[nodes.size()]));
      nodes.push_back(WithExtras(members, extras));
    };
    for (int i = 0; i < bones; ++i) add({{"name", scene.skeleton[i].name}}, rest[i], {});
    for (const SceneNode& node : scene.nodes) {
      Members members{{"name", node.name}};
      if (node.mesh != SceneNode::None) members.emplace_back("mesh", node.mesh);
      if (node.skinned) members.emplace_back("skin", 0);
      add(members, node.pose, node.extras);
    }
    return nodes;
  }

  Json Skin() {
    Items joints;
    std::vector<float> inverses;
    // Bone i is node i, so the bone numbers in the vertices serve directly as joint numbers.
    for (const Bone& bone : scene.skeleton) {
      const Vec3 joint = bone.joint * scene.scale;
      joints.push_back(joints.size());
      // The matrix is written column by column and moves the joint to the origin. A joint at (2,
      // 3, 4) lies at (-2, 3, 4) after mirroring, so the shift is (2, -3, -4).
      Append(inverses, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, joint.x, -joint.y, -joint.z, 1});
    }
    Members members{{"joints", Json::List(joints)}, {"inverseBindMatrices", Accessor(inverses, 16)}};
    // With several root bones, none of them is above all the others, so no skeleton root is named.
    if (std::ranges::count(scene.skeleton, -1, &Bone::parent) == 1) members.emplace_back("skeleton", 0);
    return Json::Object(members);
  }

  size_t Times(float seconds, size_t count) {
    std::vector<float> times;
    // Spreads the keys evenly from 0 to the end: 5 keys over 2 seconds lie at 0, 0.5, 1, 1.5 and
    // 2. The count has to be at least 2. The fraction is formed first, so the last key is exactly
    // at the end.
    for (size_t i = 0; i < count; ++i) times.push_back(seconds * (float(i) / float(count - 1)));
    return RangedAccessor(times, 1);
  }

  Items Animations() {
    // Every clip sets all bones that any clip moves, which would otherwise keep the pose of the previous clip.
    std::vector<std::pair<int, const Channel*>> moved;
    for (int bone = 0; bone < bones; ++bone) {
      for (const Channel& channel : Channels) {
        // Here the clips are compared with the rest pose. The other clips count too, although they
        // are not written.
        const auto movesIt = [&](const Clip& any) { return Leaves(any, bone, channel, rest); };
        if (std::ranges::any_of(scene.clips, movesIt) || std::ranges::any_of(scene.otherClips, movesIt))
          moved.emplace_back(bone, &channel);
      }
    }
    Items animations;
    for (const Clip& clip : scene.clips) {
      const size_t everyFrame = Times(clip.seconds, clip.frames.size()), bothEnds = Times(clip.seconds, 2);
      Items samplers, channels;
      for (const auto& [bone, channel] : moved) {
        // Here the clip is compared with its own first frame. A bone that is held in another pose
        // than at rest needs just two equal keys, at the start and the end.
        const bool moves = Leaves(clip, bone, *channel, clip.frames[0]);
        std::vector<float> values;
        const size_t keys = moves ? clip.frames.size() : 2;
        for (size_t i = 0; i < keys; ++i)
          std::ranges::copy(channel->valueOf(clip.frames[i][bone], scene.scale), std::back_inserter(values));
        // The values for each key give the width: 5 rotation keys have 20 numbers, so 4 each.
        const size_t sampler = Push(samplers, Json::Object({{"input", moves ? everyFrame : bothEnds},
                                                            {"output", Accessor(values, values.size() / keys)}}));
        const Json target = Json::Object({{"node", bone}, {"path", channel->path}});
        channels.push_back(Json::Object({{"sampler", sampler}, {"target", target}}));
      }
      animations.push_back(
          Json::Object({{"name", clip.name}, {"samplers", Json::List(samplers)}, {"channels", Json::List(channels)}}));
    }
    return animations;
  }

  const Scene& scene;
  const ImageNamer& nameImage;
  const int bones;
  // The bone nodes are written in this stance, and Animations measures movement against it.
  const Stance rest;
  std::string binary;
  Items views, accessors, materials, images, textures;
  std::vector<std::shared_ptr<const Raster>> pictures;
  bool hasUnlit = false;
};

}  // namespace

std::string WriteGlb(const Scene& scene, const ImageNamer& nameImage) {
  constexpr size_t MostBones = 256;  // joints are written as bytes
  // A scene with clips alone is allowed, so animations can have a file of their own.
  if (scene.meshes.empty() && scene.clips.empty()) throw std::invalid_argument(scene.name + " has no facets or clips");
  if (scene.skeleton.size() > MostBones) throw std::invalid_argument(scene.name + " has too many bones");
  return Writer(scene, nameImage).File();
}

std::string WriteGlb(const Model& model) {
  // With a texture, textured facets keep their vertex colours as well. Without one, their finish
  // asks for a picture it does not have, and Material throws if there are such facets.
  constexpr auto Vertices = Finish::Color::Vertices;
  // In the order of Surface.
  SceneMesh mesh{model.name,
                 {{.finish = {"matt", Vertices}},
                  {.finish = {.name = "glowing", .color = Vertices, .unlit = true}},
                  {.finish = {"textured", model.texture ? Vertices : Finish::Color::Picture, model.texture}}}};
  for (const Facet& facet : model.shape) mesh.primitives[size_t(facet.surface)].shape.push_back(facet);
  // Mesh refuses empty primitives. They may go only after the sorting, which uses the surface as
  // an index. A model without facets keeps none and is refused as well.
  std::erase_if(mesh.primitives, [](const ScenePrimitive& primitive) { return primitive.shape.empty(); });
  return WriteGlb(Scene{.name = model.name,
                        .skeleton = model.skeleton,
                        .clips = model.clips,
                        .meshes = {mesh},
                        .nodes = {{.name = model.name, .mesh = 0, .skinned = !model.skeleton.empty()}}});
}

}  // namespace modelling
