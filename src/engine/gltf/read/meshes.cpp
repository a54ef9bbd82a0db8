#include "engine/gltf/read/meshes.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "engine/gltf/read/space.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

using Indices = std::vector<std::uint32_t>;
constexpr int Position = static_cast<int>(Attribute::Position), Normal = static_cast<int>(Attribute::Normal);
constexpr int WeightsPerSet = 4;

bool HasTriangles(const Layout::Primitive& primitive) {
  return primitive.mode >= Layout::Mode::Triangles && primitive.vertices.attributes[Position] != None;
}

int ComponentsOf(Attribute what) { return what <= Attribute::Normal ? 3 : what <= Attribute::Color ? 4 : 2; }
Vec4 AbsentValueOf(Attribute what) { return Vec4(what == Attribute::Color ? 1 : 0); }

Vec4 InEngineSpace(Attribute what, Vec4 value) {
  if (what == Attribute::Color) return value;
  if (what >= Attribute::Uv0) return {value.x, 1 - value.y, 0, 0};
  const Vec3 point = MirroredPoint(value);
  return {what == Attribute::Position ? point : Unit(point), -value.w};
}

// As a list, with the last two corners swapped: the mirror would turn them inside out.
Indices TrianglesOf(const Indices& corners, Layout::Mode mode) {
  const bool isList = mode == Layout::Mode::Triangles;
  Indices triangles;
  triangles.reserve(isList ? corners.size() : corners.size() * 3);
  for (std::size_t i = 0; i + 2 < corners.size(); i += isList ? 3 : 1) {
    const std::size_t odd = mode == Layout::Mode::TriangleStrip ? i % 2 : 0;
    triangles.insert(triangles.end(),
                     {corners[mode == Layout::Mode::TriangleFan ? 0 : i], corners[i + 2 - odd], corners[i + 1 + odd]});
  }
  return triangles;
}

// Gives the vertices that the triangles use, and makes them count within those.
Indices KeepUsed(Indices& triangles) {
  Indices used = triangles;
  std::ranges::sort(used);
  used.erase(std::unique(used.begin(), used.end()), used.end());
  for (std::uint32_t& index : triangles) index = std::ranges::lower_bound(used, index) - used.begin();
  return used;
}

}  // namespace

// Puts the primitives of a mesh into one list of vertices, which has every attribute that one of them has.
class MeshUnpacker::Joiner {
 public:
  Joiner(MeshUnpacker& file, int mesh, int skin, std::string name)
      : file(file), layout(file.layout), primitives(layout.meshes[mesh]), mesh(mesh), allowance(file.allowance) {
    data.name = std::move(name);
    for (const Layout::Primitive& primitive : primitives) {
      if (!HasTriangles(primitive)) continue;
      for (int i = 0; i < AttributeCount; ++i) used[i] |= i == Normal || primitive.vertices.attributes[i] != None;
      const int colors = primitive.vertices.attributes[static_cast<int>(Attribute::Color)];
      if (colors != None && !layout.accessors[colors].HoldsUnitBytes()) colorNumber = Number::F32;
      if (skin != None && data.bindPoses.empty() && !primitive.vertices.jointsAndWeights.empty())
        ReadBindPoses(layout.skins[skin]);
    }
  }

  MeshData Join() {
    for (const Layout::Primitive& primitive : primitives)
      data.AddPart(HasTriangles(primitive) ? Add(primitive) : Indices());
    WriteVertices();
    data.FitBounds();
    data.Check();
    return std::move(data);
  }

 private:
  // The triangles of the primitive, over the joined vertices.
  Indices Add(const Layout::Primitive& primitive) {
    const Layout::Vertices& vertices = primitive.vertices;
    const std::size_t count = layout.accessors[vertices.attributes[Position]].Count();
    Indices triangles = TrianglesOf(ReadCorners(primitive, count), primitive.mode);
    allowance.Spend(triangles.size() * sizeof(std::uint32_t));
    std::uint32_t first = data.vertexCount;
    if (vertices.attributes[Normal] == None) {
      // Without normals the faces are flat, so each needs corners of its own.
      Append(vertices, count, triangles);
      std::iota(triangles.begin(), triangles.end(), 0);
      FlattenFrom(first);
    } else if (file.sharedPositions.contains(vertices.attributes[Position])) {
      Append(vertices, count, KeepUsed(triangles));
    } else if (const auto [known, isNew] = firstOf.try_emplace(vertices, first); isNew) {
      Append(vertices, count, Sequence(count));
    } else {
      first = known->second;
    }
    for (std::uint32_t& index : triangles) index += first;
    return triangles;
  }

  Indices Sequence(std::size_t count) {
    allowance.Spend(count * sizeof(std::uint32_t));
    Indices sequence(count);
    std::iota(sequence.begin(), sequence.end(), 0);
    return sequence;
  }

  Indices ReadCorners(const Layout::Primitive& primitive, std::size_t vertexCount) {
    Indices corners = primitive.indices == None ? Sequence(vertexCount)
                                                : layout.accessors[primitive.indices].Integers(1, "indices", allowance);
    if (std::ranges::max(corners) >= vertexCount) Fail("has an index that names no vertex");
    if (primitive.mode == Layout::Mode::Triangles && corners.size() % 3 != 0) Fail("ends within a triangle");
    return corners;
  }

  const Accessor& PerVertex(int accessor, std::size_t count) const {
    if (layout.accessors[accessor].Count() != count) Fail("has attributes of different lengths");
    return layout.accessors[accessor];
  }

  void Append(const Layout::Vertices& vertices, std::size_t count, const Indices& chosen) {
    if (data.vertexCount + chosen.size() > UINT32_MAX) Fail("has too many vertices");
    for (int i = 0; i < AttributeCount; ++i) {
      if (!used[i]) continue;
      const auto what = static_cast<Attribute>(i);
      allowance.Spend(chosen.size() * sizeof(Vec4));
      values[i].resize(data.vertexCount + chosen.size(), AbsentValueOf(what));
      if (vertices.attributes[i] != None)
        ReadAttribute(what, PerVertex(vertices.attributes[i], count), chosen, values[i].data() + data.vertexCount);
    }
    if (!data.bindPoses.empty()) AppendWeights(vertices, count, chosen);
    data.vertexCount += chosen.size();
    if (file.sharedPositions.empty()) {
      file.floats.clear();
      file.integers.clear();
    }
  }

  const std::vector<float>& Floats(const Accessor& accessor, int components, std::string_view what) {
    std::vector<float>& numbers = file.floats[{&accessor, components}];
    return numbers.empty() ? numbers = accessor.Floats(components, what, allowance) : numbers;
  }

  const Indices& Joints(const Accessor& accessor) {
    Indices& numbers = file.integers[{&accessor, WeightsPerSet}];
    return numbers.empty() ? numbers = accessor.Integers(WeightsPerSet, "joints", allowance) : numbers;
  }

  void ReadAttribute(Attribute what, const Accessor& accessor, const Indices& chosen, Vec4* to) {
    const int components = what == Attribute::Color && accessor.Components() == 3 ? 3 : ComponentsOf(what);
    const std::vector<float>& numbers = Floats(accessor, components, "vertices");
    for (const std::size_t vertex : chosen) {
      Vec4 value(1);
      for (int i = 0; i < components; ++i) value[i] = numbers[vertex * components + i];
      *to++ = InEngineSpace(what, value);
    }
  }

  void FlattenFrom(std::size_t first) {
    const std::vector<Vec4>& points = values[Position];
    for (std::size_t i = first; i < points.size(); i += 3) {
      const Vec3 normal = glm::cross(Unit(points[i + 1] - points[i]), Unit(points[i + 2] - points[i]));
      std::fill_n(&values[Normal][i], 3, Vec4(Unit(normal), 0));
    }
  }

  void AppendWeights(const Layout::Vertices& vertices, std::size_t count, const Indices& chosen) {
    std::vector<std::pair<std::span<const std::uint32_t>, std::span<const float>>> sets;
    for (const auto& [joints, weights] : vertices.jointsAndWeights)
      sets.emplace_back(Joints(PerVertex(joints, count)), Floats(PerVertex(weights, count), WeightsPerSet, "weights"));
    allowance.Spend(chosen.size() *
                    (sets.size() * WeightsPerSet * sizeof(BoneWeight) + sizeof(PreparedMesh::VertexSkin)));
    for (const std::size_t vertex : chosen) {
      const std::size_t first = data.weights.size();
      for (const auto& [joints, weights] : sets) {
        for (std::size_t at = vertex * WeightsPerSet; at < (vertex + 1) * WeightsPerSet; ++at) {
          if (weights[at] <= 0) continue;
          if (joints[at] >= data.bindPoses.size()) Fail("has a weight that names no joint");
          data.weights.push_back({weights[at], static_cast<std::int32_t>(joints[at])});
        }
      }
      const std::span own = std::span(data.weights).subspan(first);
      std::ranges::sort(own, std::greater(), &BoneWeight::weight);
      data.boneCounts.push_back(own.size());
    }
  }

  void ReadBindPoses(const Layout::Skin& skin) {
    allowance.Spend(skin.joints.size() * sizeof(Mat4));
    data.bindPoses.assign(skin.joints.size(), Mat4(1));
    if (skin.bindPoses == None) return;
    const Accessor& accessor = layout.accessors[skin.bindPoses];
    if (accessor.Count() < skin.joints.size()) Fail("has a skin with fewer bind poses than joints");
    const std::vector<float> numbers = accessor.Floats(16, "bind poses", allowance);
    for (std::size_t joint = 0; joint < skin.joints.size(); ++joint)
      data.bindPoses[joint] = MirroredPlace(MatrixOf(&numbers[joint * 16]));
  }

  // Of bodies there are many, and each outfit is a mesh of its own: their directions are kept small.
  Number NumberOf(Attribute what) const {
    if (what == Attribute::Color) return colorNumber;
    const bool isDirection = what == Attribute::Normal || what == Attribute::Tangent;
    return isDirection && !data.bindPoses.empty() ? Number::Signed10 : Number::F32;
  }

  // All fields are named first, so that writing one does not move the others.
  void WriteVertices() {
    for (int i = 0; i < AttributeCount; ++i) {
      const auto what = static_cast<Attribute>(i);
      if (used[i]) data.fields.push_back({what, NumberOf(what), Byte(ComponentsOf(what))});
    }
    data.streams[0].resize(StrideOf(data.fields, 0) * data.vertexCount);
    for (const VertexField field : data.fields) {
      const std::vector<Vec4> all = std::move(values[static_cast<int>(field.what)]);
      if (field.count == 2) data.Write(field.what, std::vector<Vec2>(all.begin(), all.end()), field.number);
      if (field.count == 3) data.Write(field.what, std::vector<Vec3>(all.begin(), all.end()), field.number);
      if (field.count == 4) data.Write(field.what, all, field.number);
    }
  }

  [[noreturn]] void Fail(std::string_view problem) const { throw DataError(Concat("meshes[", mesh, "] ", problem)); }

  MeshUnpacker& file;
  const Layout& layout;
  const std::vector<Layout::Primitive>& primitives;
  int mesh;
  Allowance& allowance;
  std::array<bool, AttributeCount> used{};
  Number colorNumber = Number::Unit8;
  std::array<std::vector<Vec4>, AttributeCount> values;
  std::map<Layout::Vertices, std::uint32_t> firstOf;  // primitives often share their vertices
  MeshData data;
};

MeshUnpacker::MeshUnpacker(const Layout& layout, std::span<const Tree::Geometry> all, Allowance& allowance)
    : layout(layout), allowance(allowance) {
  std::map<int, int> firstUser;
  for (const Tree::Geometry& geometry : all) {
    allowance.Spend(layout.meshes[geometry.mesh].size() * sizeof(MeshPart));
    for (const Layout::Primitive& primitive : layout.meshes[geometry.mesh]) {
      const int positions = primitive.vertices.attributes[Position];
      if (firstUser.try_emplace(positions, geometry.mesh).first->second != geometry.mesh)
        sharedPositions.insert(positions);
    }
  }
}

PreparedMesh MeshUnpacker::Unpack(Tree::Geometry geometry, std::string name) {
  allowance.Spend(name.size());
  return PreparedMesh(Joiner(*this, geometry.mesh, geometry.skin, std::move(name)).Join());
}

}  // namespace engine::gltf
