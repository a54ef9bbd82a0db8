/*
 * Builds engine meshes from the triangles of glTF meshes, with bone weights where there is a skin.
 * A Joiner first settles the vertex format, then Add reads the triangles of each primitive and
 * notes the vertices they need as a Piece. After that WriteVertices allocates the buffer once and
 * fills it piece by piece. The Joiners of one MeshUnpacker share its allowance and its decoded
 * lists, which outlast a mesh when several meshes use the same positions.
 */
#include "engine/gltf/read/meshes.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "engine/gltf/read/space.h"
#include "engine/render/vertex_numbers.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

using Indices = std::vector<std::uint32_t>;
constexpr int Position = static_cast<int>(Attribute::Position), Normal = static_cast<int>(Attribute::Normal);
constexpr int WeightsPerSet = 4;

// Relies on the order of the modes: the three that make triangles come last.
bool HasTriangles(const Layout::Primitive& primitive) {
  return primitive.mode >= Layout::Mode::Triangles && primitive.vertices.attributes[Position] != None;
}

// Also relies on the order of the enum: position and normal have 3 numbers, the others up to the
// colour 4, and texture coordinates 2.
int ComponentsOf(Attribute what) { return what <= Attribute::Normal ? 3 : what <= Attribute::Color ? 4 : 2; }
Vec4 AbsentValueOf(Attribute what) { return Vec4(what == Attribute::Color ? 1 : 0); }

Vec4 InEngineSpace(Attribute what, Vec4 value) {
  if (what == Attribute::Color) return value;
  // The vertical texture axis is turned over: 0.25 becomes 0.75.
  if (what >= Attribute::Uv0) return {value.x, 1 - value.y, 0, 0};
  const Vec3 point = MirroredPoint(value);
  // Mirroring reverses the side on which the bitangent lies, so the sign in a tangent's w changes
  // too. Positions and normals are written with 3 numbers, so their w is dropped.
  return {what == Attribute::Position ? point : Unit(point), -value.w};
}

// Converts strips and fans to a list of triangles. Swaps the last two corners of each, because mirroring would turn it
// inside out.
Indices TrianglesOf(Indices corners, Layout::Mode mode) {
  if (mode == Layout::Mode::Triangles) {
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) std::swap(corners[i + 1], corners[i + 2]);
    return corners;
  }
  Indices triangles;
  triangles.reserve(corners.size() * 3);
  for (std::size_t i = 0; i + 2 < corners.size(); ++i) {
    // Every second triangle of a strip runs the other way round. The strip 0 1 2 3 gives (0, 2, 1)
    // and (1, 2, 3), already with the swap for mirroring; as a fan, the same corners give (0, 2,
    // 1) and (0, 3, 2).
    const std::size_t odd = mode == Layout::Mode::TriangleStrip ? i % 2 : 0;
    triangles.insert(triangles.end(),
                     {corners[mode == Layout::Mode::TriangleFan ? 0 : i], corners[i + 2 - odd], corners[i + 1 + odd]});
  }
  return triangles;
}

// Returns the vertices that the triangles use, and renumbers the triangles to index these.
Indices KeepUsed(Indices& triangles) {
  Indices used = triangles;
  std::ranges::sort(used);
  used.erase(std::unique(used.begin(), used.end()), used.end());
  // The triangle 7 4 9 uses the vertices 4 7 9 and becomes 1 0 2. The search finds each index
  // because `used` was made from the same list.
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
    // This loop must finish before the fields are listed: NumberOf depends on colorNumber and on
    // whether there are bind poses, and a field's format holds for the whole mesh.
    for (const Layout::Primitive& primitive : primitives) {
      if (!HasTriangles(primitive)) continue;
      // Normals are always there, because primitives without them get flat ones.
      for (int i = 0; i < AttributeCount; ++i) used[i] |= i == Normal || primitive.vertices.attributes[i] != None;
      const int colors = primitive.vertices.attributes[static_cast<int>(Attribute::Color)];
      // A single primitive with other colours than normalized bytes makes all colours of the mesh
      // floats.
      if (colors != None && !layout.accessors[colors].HoldsUnitBytes()) colorNumber = Number::F32;
      // Bind poses are read once, and only if some primitive has weights. Otherwise the mesh is
      // treated as one without a skin.
      if (skin != None && data.bindPoses.empty() && !primitive.vertices.jointsAndWeights.empty())
        ReadBindPoses(layout.skins[skin]);
    }
    for (int i = 0; i < AttributeCount; ++i) {
      const auto what = static_cast<Attribute>(i);
      if (used[i]) data.fields.push_back({what, NumberOf(what), Byte(ComponentsOf(what))});
    }
    stride = StrideOf(data.fields, 0);
  }

  MeshData Join() {
    for (const Layout::Primitive& primitive : primitives)
      data.AddPart(HasTriangles(primitive) ? Add(primitive) : Indices());
    // Must follow the loop, which settles the number of vertices, and precede FitBounds, which
    // needs the positions.
    WriteVertices();
    data.FitBounds();
    data.Check();
    return std::move(data);
  }

 private:
  // Vertices of one primitive, on their way into the mesh.
  struct Piece {
    const Layout::Vertices& from;
    std::size_t count;  // number of vertices in the file
    Indices chosen;
    std::size_t first;  // index of the first one in the mesh
    bool isFlat = false;
  };

  // Adds the primitive's vertices and returns its triangles, as indices into the joined vertices.
  Indices Add(const Layout::Primitive& primitive) {
    const Layout::Vertices& vertices = primitive.vertices;
    const std::size_t count = layout.accessors[vertices.attributes[Position]].Count();
    Indices triangles = TrianglesOf(ReadCorners(primitive, count), primitive.mode);
    allowance.Spend(triangles.size() * sizeof(std::uint32_t));
    std::uint32_t first = data.vertexCount;
    if (vertices.attributes[Normal] == None) {
      // Without normals the faces are flat, so each needs corners of its own.
      Append(vertices, count, triangles);
      pieces.back().isFlat = true;
      // The corners were copied in the order of the triangles, so corner n is now simply vertex n.
      std::iota(triangles.begin(), triangles.end(), 0);
    } else if (file.sharedPositions.contains(vertices.attributes[Position])) {
      // KeepUsed also renumbers `triangles`, to match the shorter list that it returns.
      Append(vertices, count, KeepUsed(triangles));
    } else if (const auto [known, isNew] = firstOf.try_emplace(vertices, first); isNew) {
      Append(vertices, count, Sequence(count));
    } else {
      // The vertices are in the mesh already, so the triangles point to them and nothing is added.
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
    // An accessor has at least one element, so there is a maximum. ForEach and the lookups in
    // decoded lists do not check their indices; they rely on this line.
    if (std::ranges::max(corners) >= vertexCount) Fail("has an index that names no vertex");
    if (primitive.mode == Layout::Mode::Triangles && corners.size() % 3 != 0) Fail("ends within a triangle");
    return corners;
  }

  const Accessor& PerVertex(int accessor, std::size_t count) const {
    // The indices were checked against the number of positions, so every other attribute must have
    // as many elements.
    if (layout.accessors[accessor].Count() != count) Fail("has attributes of different lengths");
    return layout.accessors[accessor];
  }

  void Append(const Layout::Vertices& vertices, std::size_t count, Indices chosen) {
    // Indices into the joined vertices have 32 bits.
    if (data.vertexCount + chosen.size() > UINT32_MAX) Fail("has too many vertices");
    allowance.Spend(chosen.size() * stride);
    // The piece begins at the old vertex count, so it has to be stored before the count grows.
    pieces.push_back({vertices, count, std::move(chosen), data.vertexCount});
    data.vertexCount += pieces.back().chosen.size();
  }

  // Writes the vertices directly from the file to their place: in a large mesh, allocating memory costs most.
  void WriteVertices() {
    data.streams[0].resize(stride * data.vertexCount);
    for (const Piece& piece : pieces) {
      for (const VertexField& field : data.fields) WriteField(piece, field);
      if (piece.isFlat) Flatten(piece);
      // Weights carry no vertex number. They belong to the right vertices because the pieces are
      // handled in the order in which their places were given out.
      if (!data.bindPoses.empty()) AppendWeights(piece.from, piece.count, piece.chosen);
      // Decoded lists are kept only when meshes share positions, as a later mesh may then need
      // them again. Otherwise they are freed after each piece to keep memory low.
      if (file.sharedPositions.empty()) {
        file.floats.clear();
        file.integers.clear();
      }
    }
  }

  // The field must be in the mesh, as the result of the search is used without a check.
  Byte* PlaceOf(Attribute what, std::size_t vertex) {
    const VertexField& field = *std::ranges::find(data.fields, what, &VertexField::what);
    return data.streams[0].data() + vertex * stride + OffsetOf(data.fields, field);
  }

  void WriteField(const Piece& piece, const VertexField& field) {
    Byte* to = PlaceOf(field.what, piece.first);
    const auto write = [&](const Vec4& value) {
      WriteVertex(to, field.number, field.count, &value[0]);
      // Each call moves on by one vertex, so values must arrive in the order of piece.chosen.
      to += stride;
    };
    const int source = piece.from.attributes[static_cast<int>(field.what)];
    if (source == None) {
      // Flat pieces get zero normals here, which Flatten replaces afterwards.
      for (std::size_t i = 0; i < piece.chosen.size(); ++i) write(AbsentValueOf(field.what));
      return;
    }
    const Accessor& accessor = PerVertex(source, piece.count);
    const int components = field.what == Attribute::Color && accessor.Components() == 3 ? 3 : field.count;
    const auto take = [&](const float* numbers) {
      // Colours with 3 numbers keep the 1 from here as their alpha.
      Vec4 value(1);
      for (int i = 0; i < components; ++i) value[i] = numbers[i];
      write(InEngineSpace(field.what, value));
    };
    // Plain elements are converted straight from the file's bytes. Sparse ones, and those without
    // bytes, must be decoded into a list first.
    if (accessor.IsPlain()) return accessor.ForEach(piece.chosen, components, "vertices", take);
    const std::vector<float>& numbers = Floats(accessor, components, "vertices");
    for (const std::size_t vertex : piece.chosen) take(&numbers[vertex * components]);
  }

  const std::vector<float>& Floats(const Accessor& accessor, int components, std::string_view what) {
    std::vector<float>& numbers = file.floats[{&accessor, components}];
    // No accessor is empty, so an empty list means that it was not read yet. The allowance is
    // therefore charged once for as long as the list is kept.
    return numbers.empty() ? numbers = accessor.Floats(components, what, allowance) : numbers;
  }

  const Indices& Joints(const Accessor& accessor) {
    Indices& numbers = file.integers[{&accessor, WeightsPerSet}];
    return numbers.empty() ? numbers = accessor.Integers(WeightsPerSet, "joints", allowance) : numbers;
  }

  // Takes the positions back from the finished vertices, which are mirrored and have their corners
  // swapped, so the normal needs no further conversion. Corners at (0, 0, 0), (1, 0, 0) and (0, 1,
  // 0) give (0, 0, 1) for all three. The positions must have been written before.
  void Flatten(const Piece& piece) {
    const Byte* from = PlaceOf(Attribute::Position, piece.first);
    Byte* to = PlaceOf(Attribute::Normal, piece.first);
    const Number number = NumberOf(Attribute::Normal);
    for (std::size_t triangle = 0; triangle < piece.chosen.size() / 3; ++triangle) {
      std::array<Vec3, 3> corners;
      for (Vec3& corner : corners) {
        ReadVertex(from, Number::F32, 3, &corner[0]);
        from += stride;
      }
      // The edges are brought to length 1 first, so that the product of very short ones does not
      // vanish in rounding.
      const Vec3 normal = Unit(glm::cross(Unit(corners[1] - corners[0]), Unit(corners[2] - corners[0])));
      for (int i = 0; i < 3; ++i, to += stride) WriteVertex(to, number, 3, &normal[0]);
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
        // Each set has four joints and weights per vertex: vertex 3 reads the numbers 12 to 15.
        for (std::size_t at = vertex * WeightsPerSet; at < (vertex + 1) * WeightsPerSet; ++at) {
          // Unused slots are skipped before their joint is checked, so they may hold any number
          // there.
          if (weights[at] <= 0) continue;
          if (joints[at] >= data.bindPoses.size()) Fail("has a weight that names no joint");
          data.weights.push_back({weights[at], static_cast<std::int32_t>(joints[at])});
        }
      }
      const std::span own = std::span(data.weights).subspan(first);
      // Sorts only this vertex's own weights, the largest first.
      std::ranges::sort(own, std::greater(), &BoneWeight::weight);
      // Every vertex gets a count, even 0 when its primitive has no weights. Without it, the
      // counts of all later vertices would shift.
      data.boneCounts.push_back(own.size());
    }
  }

  void ReadBindPoses(const Layout::Skin& skin) {
    allowance.Spend(skin.joints.size() * sizeof(Mat4));
    // Without matrices in the file, the bind poses stay the identity.
    data.bindPoses.assign(skin.joints.size(), Mat4(1));
    if (skin.bindPoses == None) return;
    const Accessor& accessor = layout.accessors[skin.bindPoses];
    // More matrices than joints are accepted, and the surplus is ignored.
    if (accessor.Count() < skin.joints.size()) Fail("has a skin with fewer bind poses than joints");
    const std::vector<float> numbers = accessor.Floats(16, "bind poses", allowance);
    for (std::size_t joint = 0; joint < skin.joints.size(); ++joint)
      data.bindPoses[joint] = MirroredPlace(MatrixOf(&numbers[joint * 16]));
  }

  // Stores the directions of bodies in a small format, because there are many, and each outfit is a mesh of its own.
  Number NumberOf(Attribute what) const {
    if (what == Attribute::Color) return colorNumber;
    const bool isDirection = what == Attribute::Normal || what == Attribute::Tangent;
    return isDirection && !data.bindPoses.empty() ? Number::Signed10 : Number::F32;
  }

  [[noreturn]] void Fail(std::string_view problem) const { throw DataError(Concat("meshes[", mesh, "] ", problem)); }

  MeshUnpacker& file;
  const Layout& layout;
  const std::vector<Layout::Primitive>& primitives;
  int mesh;
  Allowance& allowance;
  std::array<bool, AttributeCount> used{};
  Number colorNumber = Number::Unit8;
  std::size_t stride = 0;
  std::vector<Piece> pieces;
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
      // Notes the first mesh that uses each list of positions. If mesh 0 and then mesh 3 use
      // accessor 7, the entry says 0 and accessor 7 counts as shared; the same mesh with another
      // skin does not make it so. All geometries are visited before the first Unpack, because its
      // choice of vertices depends on the result.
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
