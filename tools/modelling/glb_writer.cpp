#include "modelling/glb_writer.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <map>
#include <span>
#include <stdexcept>

namespace modelling {
namespace {

static_assert(std::endian::native == std::endian::little, "Numbers are copied into the file as they lie in memory");

constexpr int UnsignedByte = 5121, UnsignedInt = 5125, Float = 5126;
constexpr int VertexBuffer = 34962, IndexBuffer = 34963;

using Texts = std::vector<std::string>;

std::string Number(auto value) {
  char text[32];
  return {text, std::to_chars(text, std::end(text), value).ptr};
}

std::string Joined(const Texts& items) {
  std::string text;
  for (const std::string& item : items) text += (text.empty() ? "" : ",") + item;
  return text;
}

std::string Quoted(const std::string& word) { return '"' + word + '"'; }
std::string List(const Texts& items) { return '[' + Joined(items) + ']'; }
std::string Object(const Texts& members) { return '{' + Joined(members) + '}'; }
std::string Member(const std::string& name, const std::string& value) { return Quoted(name) + ':' + value; }
std::string Member(const std::string& name, size_t value) { return Member(name, Number(value)); }

std::string Numbers(std::span<const float> values) {
  Texts items;
  for (const float value : values) items.push_back(Number(value));
  return List(items);
}

template <class T>
std::string_view BytesOf(const std::vector<T>& values) {
  return {reinterpret_cast<const char*>(values.data()), values.size() * sizeof(T)};
}

void Append(std::vector<float>& values, std::initializer_list<float> more) { values.insert(values.end(), more); }
void PadToWords(std::string& bytes, char filler) { bytes.resize((bytes.size() + 3) / 4 * 4, filler); }
void AppendWord(std::string& bytes, size_t word) { bytes += BytesOf(std::vector{uint32_t(word)}); }

size_t Push(Texts& list, std::string item) {
  list.push_back(std::move(item));
  return list.size() - 1;
}

/// The vertices of one primitive, in glTF's space. Corners that agree in everything become one.
struct Vertices {
  std::vector<float> positions, normals, colors, uvs, weights;
  std::vector<uint8_t> joints;
  std::vector<uint32_t> indices;
  std::map<std::array<float, 14>, uint32_t> known;

  void Add(const Facet& facet, const Corner& corner) {
    const Vec3 p = corner.position, n = facet.normal;
    const Vec3 c = facet.surface == Surface::Glowing ? Tamed(corner.color) : glm::min(corner.color, 1.0f);
    auto [bone, other, share] = corner.binding;
    if (share > 0.5f) std::swap(bone, other), share = 1 - share;
    if (share == 0 || other == bone) other = 0, share = 0;  // a joint without weight has to be joint 0
    const auto [entry, isNew] = known.try_emplace(
        {p.x, p.y, p.z, n.x, n.y, n.z, c.r, c.g, c.b, corner.uv.x, corner.uv.y, float(bone), float(other), share},
        uint32_t(known.size()));
    indices.push_back(entry->second);
    if (!isNew) return;
    Append(positions, {-p.x, p.y, p.z});
    Append(normals, {-n.x, n.y, n.z});
    Append(colors, {c.r, c.g, c.b});
    Append(uvs, {corner.uv.x, 1 - corner.uv.y});
    Append(weights, {1 - share, share, 0, 0});
    joints.insert(joints.end(), {uint8_t(bone), uint8_t(other), 0, 0});
  }
};

/// One of the three things that a clip can do to a bone.
struct Channel {
  const char* path;
  std::vector<float> (*valueOf)(const Pose&);
};

std::vector<float> TranslationOf(const Pose& p) { return {-p.position.x, p.position.y, p.position.z}; }
std::vector<float> RotationOf(const Pose& p) { return {p.rotation.x, -p.rotation.y, -p.rotation.z, p.rotation.w}; }
std::vector<float> ScaleOf(const Pose& p) { return {p.scale.x, p.scale.y, p.scale.z}; }
constexpr Channel Channels[] = {{"translation", TranslationOf}, {"rotation", RotationOf}, {"scale", ScaleOf}};

bool Leaves(const Clip& clip, int bone, const Channel& channel, const Stance& stance) {
  return std::ranges::any_of(
      clip.frames, [&](const Stance& frame) { return channel.valueOf(frame[bone]) != channel.valueOf(stance[bone]); });
}

class Writer {
 public:
  explicit Writer(const Model& model) : model(model), rest(model.skeleton) {}

  std::string File() {
    std::string json = Document();
    PadToWords(json, ' ');
    constexpr size_t HeaderSize = 12, ChunkHeaderSize = 8, Version = 2;
    std::string file = "glTF";
    AppendWord(file, Version);
    AppendWord(file, HeaderSize + 2 * ChunkHeaderSize + json.size() + binary.size());
    AppendWord(file, json.size());
    file += "JSON" + json;
    AppendWord(file, binary.size());
    return file + std::string("BIN\0", 4) + binary;
  }

 private:
  std::string Document() {
    Texts members{Member("asset", R"({"version":"2.0","generator":"Orvessa"})"), Member("scene", size_t(0))};
    const auto addList = [&](const char* name, const Texts& items) {
      if (!items.empty()) members.push_back(Member(name, List(items)));
    };
    addList("meshes", {Mesh()});
    addList("materials", materials);
    addList("extensionsUsed", extensions);
    addList("nodes", Nodes());
    // The bones are the first nodes, the mesh is the last.
    Texts roots{Number(model.skeleton.size())};
    if (!model.skeleton.empty()) {
      roots.push_back("0");
      addList("skins", {Skin()});
    }
    addList("scenes", {Object({Member("name", Quoted(model.name)), Member("nodes", List(roots))})});
    Texts animations;
    for (const Clip& clip : model.clips) animations.push_back(Animation(clip));
    addList("animations", animations);
    if (!model.texture.empty()) {
      addList("images", {Object({Member("bufferView", View(model.texture)), Member("mimeType", Quoted("image/png"))})});
      addList("textures", {R"({"source":0})"});
    }
    addList("accessors", accessors);
    addList("bufferViews", views);
    addList("buffers", {Object({Member("byteLength", binary.size())})});
    return Object(members);
  }

  size_t View(std::string_view bytes, int target = 0) {
    Texts members{Member("buffer", size_t(0)), Member("byteOffset", binary.size()), Member("byteLength", bytes.size())};
    if (target) members.push_back(Member("target", target));
    binary += bytes;
    PadToWords(binary, '\0');
    return Push(views, Object(members));
  }

  template <class T>
  size_t Accessor(const std::vector<T>& values, size_t width, int target = 0, Texts members = {}) {
    const int component = std::is_same_v<T, float> ? Float : sizeof(T) == 1 ? UnsignedByte : UnsignedInt;
    const std::string type = width == 1 ? "SCALAR" : width == 16 ? "MAT4" : "VEC" + Number(width);
    members.insert(members.end(), {Member("bufferView", View(BytesOf(values), target)), Member("type", Quoted(type)),
                                   Member("componentType", component), Member("count", values.size() / width)});
    return Push(accessors, Object(members));
  }

  /// Positions and times have to state their range.
  size_t RangedAccessor(const std::vector<float>& values, size_t width, int target = 0) {
    std::vector<float> least(values.begin(), values.begin() + width), most = least;
    for (size_t i = 0; i < values.size(); ++i) {
      least[i % width] = std::min(least[i % width], values[i]);
      most[i % width] = std::max(most[i % width], values[i]);
    }
    return Accessor(values, width, target, {Member("min", Numbers(least)), Member("max", Numbers(most))});
  }

  std::string Mesh() {
    Texts primitives;
    for (const Surface surface : {Surface::Matt, Surface::Glowing, Surface::Textured}) {
      Vertices vertices;
      for (const Facet& facet : model.shape) {
        if (facet.surface != surface) continue;
        for (const int corner : {0, 2, 1}) vertices.Add(facet, facet.corners[corner]);
      }
      if (!vertices.indices.empty()) primitives.push_back(Primitive(vertices, surface));
    }
    return Object({Member("name", Quoted(model.name)), Member("primitives", List(primitives))});
  }

  std::string Primitive(const Vertices& vertices, Surface surface) {
    Texts attributes{Member("POSITION", RangedAccessor(vertices.positions, 3, VertexBuffer)),
                     Member("NORMAL", Accessor(vertices.normals, 3, VertexBuffer)),
                     Member("COLOR_0", Accessor(vertices.colors, 3, VertexBuffer))};
    if (!model.texture.empty()) attributes.push_back(Member("TEXCOORD_0", Accessor(vertices.uvs, 2, VertexBuffer)));
    if (!model.skeleton.empty()) {
      attributes.push_back(Member("JOINTS_0", Accessor(vertices.joints, 4, VertexBuffer)));
      attributes.push_back(Member("WEIGHTS_0", Accessor(vertices.weights, 4, VertexBuffer)));
    }
    return Object({Member("attributes", Object(attributes)), Member("material", Material(surface)),
                   Member("indices", Accessor(vertices.indices, 1, IndexBuffer))});
  }

  size_t Material(Surface surface) {
    Texts members, physical{R"("metallicFactor":0,"roughnessFactor":1)"};
    std::string name = "matt";
    if (surface == Surface::Glowing) {
      name = "glowing";
      extensions.push_back(Quoted("KHR_materials_unlit"));
      members.push_back(Member("extensions", R"({"KHR_materials_unlit":{}})"));
    } else if (surface == Surface::Textured) {
      if (model.texture.empty()) throw std::invalid_argument(model.name + " has textured facets, but no texture");
      name = "textured";
      physical.push_back(Member("baseColorTexture", R"({"index":0})"));
    }
    members.insert(members.end(), {Member("name", Quoted(name)), Member("pbrMetallicRoughness", Object(physical))});
    return Push(materials, Object(members));
  }

  Texts Nodes() const {
    const Skeleton& bones = model.skeleton;
    Texts nodes;
    for (int i = 0; i < std::ssize(bones); ++i) {
      Texts members{Member("name", Quoted(bones[i].name)), Member("translation", Numbers(TranslationOf(rest[i])))};
      Texts children;
      for (int child = i + 1; child < std::ssize(bones); ++child) {
        if (bones[child].parent == i) children.push_back(Number(child));
      }
      if (!children.empty()) members.push_back(Member("children", List(children)));
      nodes.push_back(Object(members));
    }
    Texts body{Member("name", Quoted(model.name)), Member("mesh", size_t(0))};
    if (!bones.empty()) body.push_back(Member("skin", size_t(0)));
    nodes.push_back(Object(body));
    return nodes;
  }

  std::string Skin() {
    Texts joints;
    std::vector<float> inverses;
    for (const Bone& bone : model.skeleton) {
      joints.push_back(Number(joints.size()));
      Append(inverses, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, bone.joint.x, -bone.joint.y, -bone.joint.z, 1});
    }
    return Object({Member("joints", List(joints)), Member("skeleton", size_t(0)),
                   Member("inverseBindMatrices", Accessor(inverses, 16))});
  }

  size_t Times(float seconds, size_t count) {
    std::vector<float> times;
    for (size_t i = 0; i < count; ++i) times.push_back(seconds * (float(i) / float(count - 1)));
    return RangedAccessor(times, 1);
  }

  std::string Animation(const Clip& clip) {
    const size_t everyFrame = Times(clip.seconds, clip.frames.size()), bothEnds = Times(clip.seconds, 2);
    Texts samplers, channels;
    for (int bone = 0; bone < std::ssize(model.skeleton); ++bone) {
      for (const Channel& channel : Channels) {
        // What any clip moves, every clip sets: else it would stay where the last one left it.
        if (std::ranges::none_of(model.clips, [&](const Clip& any) { return Leaves(any, bone, channel, rest); }))
          continue;
        const bool moves = Leaves(clip, bone, channel, clip.frames[0]);
        std::vector<float> values;
        const size_t keys = moves ? clip.frames.size() : 2;
        for (size_t i = 0; i < keys; ++i) {
          std::ranges::copy(channel.valueOf(clip.frames[i][bone]), std::back_inserter(values));
        }
        const size_t sampler = Push(samplers, Object({Member("input", moves ? everyFrame : bothEnds),
                                                      Member("output", Accessor(values, values.size() / keys))}));
        const std::string target = Object({Member("node", bone), Member("path", Quoted(channel.path))});
        channels.push_back(Object({Member("sampler", sampler), Member("target", target)}));
      }
    }
    return Object(
        {Member("name", Quoted(clip.name)), Member("samplers", List(samplers)), Member("channels", List(channels))});
  }

  const Model& model;
  const Stance rest;
  std::string binary;
  Texts views, accessors, materials, extensions;
};

}  // namespace

std::string WriteGlb(const Model& model) {
  constexpr size_t MostBones = 256;  // joints are written as bytes
  if (model.shape.empty()) throw std::invalid_argument(model.name + " has no facets");
  if (model.skeleton.size() > MostBones) throw std::invalid_argument(model.name + " has too many bones");
  return Writer(model).File();
}

}  // namespace modelling
