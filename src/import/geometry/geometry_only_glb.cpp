/*
 * Checks a binary glTF 2.0 file that may hold only static, indexed triangles without textures.
 * Validate checks the header and the two chunks, parses the JSON and hands both to Core, which
 * works upwards from the buffer to the scenes. The order matters: the work estimate charges a
 * budget and checks references before any vertex is read, and later steps use those indices
 * without testing them again. The extrema measured in the data become a box for each mesh, which
 * is placed through the node tree to prove that world positions stay finite.
 */
#include "import/geometry/geometry_only_glb.h"

#include <algorithm>
#include <cfloat>

#include "content/byte_sizes.h"
#include "engine/math.h"
#include "import/geometry/geometry_only_json.h"
#include "import/geometry/glb_header.h"
#include "runtime/demand.h"
#include "runtime/numbers.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

using Json = GeometryOnlyJson;
using Items = std::span<const Json>;

constexpr std::size_t LargestJson = 8 * Mebibyte, MostItems = 65'536;
// The first three are glTF codes. Nobody marks a node without a parent or without a mesh.
constexpr int VertexTarget = 34962, IndexTarget = 34963, Triangles = 4, Nobody = -1;
constexpr int ElementsPerPoll = 1024, WidestStride = 252;
constexpr double Infinite = std::numeric_limits<double>::infinity(), QuaternionTolerance = 0.0001;
const Json::Names Attributes{"POSITION", "NORMAL", "TANGENT", "TEXCOORD_0", "TEXCOORD_1", "COLOR_0"};

// The glTF component types. 5124 is skipped, because glTF has no accessors of signed 32-bit
// integers.
enum ComponentType : int { SignedByte = 5120, UnsignedByte, SignedShort, UnsignedShort, UnsignedInt = 5125, Float };

// A stride of 0 means tightly packed elements, and a target of 0 means that none was declared.
struct View {
  int offset, length, stride, target;
};

struct Accessor {
  int view = 0, type = 0, components = 0, count = 0;
  bool normalized = false;
  // Starts inverted, so that the first value replaces both ends. Components that the accessor
  // lacks keep the infinities.
  glm::dvec4 min{Infinite}, max{-Infinite};  // of the values actually stored

  bool IsFloats(int wanted) const { return type == Float && components == wanted; }
  // A normalized unsigned integer stands for a fraction from 0 to 1, so 255 in a byte is 1.0.
  bool HoldsFractions() const {
    return type == Float || (normalized && (type == UnsignedByte || type == UnsignedShort));
  }
};

// The empty box is inverted too, so joining it with another box gives that other box.
struct Box {
  glm::dvec3 min{Infinite}, max{-Infinite};
};

// Indices that connect the nodes.
struct NodeTree {
  // One element for each node: an index, or Nobody.
  std::vector<int> parents, meshes;
  std::vector<std::vector<int>> children;

  // Returns the nodes and everything below them, each after its parent.
  std::vector<int> Below(std::vector<int> nodes) const {
    // The list grows while it is read, so the size must be tested anew on each pass. From node 0
    // with children 1 and 2, and 3 below 1, it becomes 0, 1, 2, 3. The walk ends only if the given
    // nodes lead into no cycle, which holds for nodes without a parent, as no node has two
    // parents.
    for (std::size_t i = 0; i < nodes.size(); ++i) std::ranges::copy(children[nodes[i]], std::back_inserter(nodes));
    return nodes;
  }

  // Leaves out the nodes of a cycle, since each of them has a parent. ReadTree finds cycles by
  // this.
  std::vector<int> Rooted() const {
    std::vector<int> roots;
    for (int node = 0; node < std::ssize(parents); ++node)
      if (parents[node] == Nobody) roots.push_back(node);
    return Below(std::move(roots));
  }
};

// False for infinities and also for NaN, which fails every comparison of this kind.
bool FitsFloat(double value) { return std::abs(value) <= FLT_MAX; }

// Returns 0 for matrices and unknown types, which the callers refuse.
int ComponentsOf(std::string_view type) {
  return type == "SCALAR" ? 1 : type == "VEC2" ? 2 : type == "VEC3" ? 3 : type == "VEC4" ? 4 : 0;
}

int SizeOf(int type) {
  if (type == SignedByte || type == UnsignedByte) return 1;
  if (type == SignedShort || type == UnsignedShort) return 2;
  return type == UnsignedInt || type == Float ? 4 : 0;
}

// The type must be one that SizeOf knows, because all the rest is read as a float. A double holds
// each of these values exactly.
double NumberAt(ByteSpan bytes, std::size_t at, int type) {
  switch (type) {
    case SignedByte: return ReadLittle<std::int8_t>(bytes, at);
    case UnsignedByte: return ReadLittle<std::uint8_t>(bytes, at);
    case SignedShort: return ReadLittle<std::int16_t>(bytes, at);
    case UnsignedShort: return ReadLittle<std::uint16_t>(bytes, at);
    case UnsignedInt: return ReadLittle<std::uint32_t>(bytes, at);
    default: return ReadLittle<float>(bytes, at);
  }
}

void NamedFields(const Json& object, Json::Names allowed) {
  object.Fields(allowed);
  if (const Json* name = object.Find("name")) name->String();
}

Items BoundedList(const Json& object, std::string_view name, const char* refusal) {
  const Items items = object.Array(name);
  Demand(!items.empty() && items.size() <= MostItems, refusal);
  return items;
}

int Reference(const Json& object, std::string_view key, std::size_t count, std::optional<int> fallback = {}) {
  const int index = object.Int(key, fallback);
  // A negative index would become a huge unsigned number and fail the same test.
  if (std::size_t(index) >= count) throw DataError(Concat("Geometry reference out of range: ", key));
  return index;
}

// Returns an empty vector when the member is absent.
std::vector<double> Vector(const Json& object, std::string_view name, std::size_t length, double least = -FLT_MAX,
                           double most = FLT_MAX) {
  const Json* member = object.Find(name);
  if (!member) return {};
  Demand(member->Array().size() == length, "Geometry vector length differs");
  std::vector<double> numbers;
  for (const Json& item : member->Array()) {
    numbers.push_back(item.Finite());
    Demand(numbers.back() >= least && numbers.back() <= most, "Invalid geometry vector");
  }
  return numbers;
}

// Vector is called here for its checks alone; the numbers are dropped.
void CheckMaterial(const Json& material) {
  NamedFields(material,
              {"name", "pbrMetallicRoughness", "emissiveFactor", "alphaMode", "alphaCutoff", "doubleSided", "extras"});
  if (const Json* surface = material.Find("pbrMetallicRoughness")) {
    surface->Fields({"baseColorFactor", "metallicFactor", "roughnessFactor", "extras"});
    Vector(*surface, "baseColorFactor", 4, 0, 1);
    for (const char* name : {"metallicFactor", "roughnessFactor"})
      if (const Json* factor = surface->Find(name))
        Demand(factor->Finite() >= 0 && factor->Finite() <= 1, "PBR factor invalid");
  }
  Vector(material, "emissiveFactor", 3, 0, 1);
  if (const Json* mode = material.Find("alphaMode"))
    Demand(mode->String() == "OPAQUE" || mode->String() == "MASK" || mode->String() == "BLEND", "Unknown alpha mode");
  if (const Json* cutoff = material.Find("alphaCutoff"))
    Demand(cutoff->Finite() >= 0 && FitsFloat(cutoff->Finite()),
           "Alpha cutoff must be a finite nonnegative float32 value");
  if (const Json* doubleSided = material.Find("doubleSided")) doubleSided->Boolean();
}

bool Suits(std::string_view attribute, const Accessor& accessor) {
  if (attribute == "TANGENT") return accessor.IsFloats(4);
  if (attribute == "COLOR_0") return accessor.components >= 3 && accessor.HoldsFractions();
  if (attribute.starts_with("TEXCOORD")) return accessor.components == 2 && accessor.HoldsFractions();
  // The work estimate has limited the names to the list in Attributes, so only POSITION and NORMAL
  // get here.
  return accessor.IsFloats(3);
}

// Accepts either a matrix or the separate parts, never both. A node with neither gets the
// identity.
glm::dmat4 LocalMatrix(const Json& node) {
  NamedFields(node, {"name", "mesh", "children", "matrix", "translation", "rotation", "scale", "extras"});
  glm::dmat4 matrix(1);
  if (node.Find("matrix")) {
    Demand(!node.Find("translation") && !node.Find("rotation") && !node.Find("scale"),
           "Node matrix and TRS cannot coexist");
    const std::vector<double> m = Vector(node, "matrix", 16);
    // glTF stores matrices by column, so these four elements are the bottom row.
    Demand(m[3] == 0 && m[7] == 0 && m[11] == 0 && m[15] == 1, "Non-affine source matrix");
    // Element 13, for example, goes to column 3, row 1, the y of the translation.
    for (int i = 0; i < 16; ++i) matrix[i / 4][i % 4] = float(m[i]);
    return matrix;
  }
  const auto move = Vector(node, "translation", 3), turn = Vector(node, "rotation", 4), size = Vector(node, "scale", 3);
  if (!turn.empty()) {
    // glTF stores x, y, z, w, while this constructor takes w first.
    const glm::dquat rotation(turn[3], turn[0], turn[1], turn[2]);
    // Compares the squared length, so the length itself may differ from 1 by about 0.00005.
    Demand(std::abs(glm::dot(rotation, rotation) - 1) <= QuaternionTolerance, "Node quaternion is not normalized");
    matrix = glm::mat4_cast(glm::dquat(glm::quat(rotation)));
  }
  // Scaling the columns of the rotation makes the scale apply first, then the rotation, then the
  // translation. Absent parts are empty vectors, and their loops do nothing.
  for (int axis = 0; axis < std::ssize(size); ++axis) matrix[axis] *= size[axis];
  for (int axis = 0; axis < std::ssize(move); ++axis) matrix[3][axis] = move[axis];
  return matrix;
}

// Finds the bounds of the transformed box without computing its eight corners. Along each world
// axis, a column adds its smaller product to the low end and its larger one to the high end: a
// factor of -2 over the range 1 to 3 adds -6 and -2. The box cannot be empty, because each mesh
// has a primitive and each accessor at least one element.
void CheckPlaced(const Box& box, const glm::dmat4& world) {
  for (int row = 0; row < 3; ++row) {
    double low = world[3][row], high = low;
    for (int column = 0; column < 3; ++column) {
      const double a = world[column][row] * box.min[column], b = world[column][row] * box.max[column];
      low += std::min(a, b);
      high += std::max(a, b);
    }
    Demand(FitsFloat(low) && FitsFloat(high), "Composed geometry exceeds finite world positions");
  }
}

// Checks the rules in order; the first violated one determines the message.
class Core {
 public:
  Core(const Json& root, ByteSpan binary, const CancelToken& token, std::int64_t workUnits)
      : root(root), binary(binary), token(token), workLeft(workUnits) {}

  // Views, accessors and mesh boxes are appended in the order of the JSON, so a glTF index is also
  // the position in these vectors.
  void Check() {
    CheckHead();
    CheckBuffer();
    EstimateWork();
    for (const Json& view : BoundedList(root, "bufferViews", "Geometry view count exceeds bound")) AddView(view);
    for (const Json& accessor : root.Array("accessors")) AddAccessor(accessor);
    for (const Json& material : root.OptionalArray("materials")) CheckMaterial(material);
    for (const Json& mesh : root.Array("meshes")) AddMesh(mesh);
    CheckPlaces();
    CheckScenes();
  }

 private:
  void CheckHead() const {
    root.Fields({"asset", "buffers", "bufferViews", "accessors", "images", "textures", "samplers", "materials",
                 "meshes", "nodes", "scene", "scenes", "animations", "skins", "extras"});
    const Json& asset = root.Required("asset");
    asset.Fields({"version", "minVersion", "generator", "copyright", "extras"});
    const Json* least = asset.Find("minVersion");
    Demand(asset.Required("version").String() == "2.0" && (!least || least->String() == "2.0"),
           "Only core glTF2 supported");
    for (const char* name : {"generator", "copyright"})
      if (const Json* text = asset.Find(name)) text->String();
    for (const char* name : {"images", "textures", "samplers", "animations", "skins"})
      Demand(root.OptionalArray(name).empty(), "Explicit geometry-only core has no images/textures/animation/skins");
  }

  void CheckBuffer() {
    const Items buffers = root.Array("buffers");
    Demand(buffers.size() == 1, "One embedded buffer required");
    NamedFields(buffers[0], {"byteLength", "name", "extras"});
    const std::size_t length = buffers[0].Int("byteLength");
    // The chunk is padded to a multiple of 4, so at most 3 bytes may follow the buffer: a length
    // of 10 in a chunk of 12 leaves 2, which must be zero. The length is compared first, so that
    // the unsigned subtraction cannot wrap.
    Demand(length >= 1 && length <= binary.size() && binary.size() - length <= 3,
           "Embedded BIN byteLength/padding differs");
    Demand(std::ranges::all_of(binary.subspan(length), [](Byte byte) { return byte == 0; }), "BIN padding is not zero");
    binary = binary.first(length);
  }

  // The budget may be used up exactly, but not exceeded. It is shared by the whole estimate, and
  // each charge also polls for cancellation.
  void Spend(std::int64_t units) {
    token.ThrowIfCancelled();
    Demand((workLeft -= units) >= 0, "Geometry validation work limit");
  }

  // Runs before any data is read, because a small file can refer to the same numbers any number of times.
  void EstimateWork() {
    std::vector<std::int64_t> counts, numbers, instanceWork;
    for (const Json& accessor : BoundedList(root, "accessors", "Geometry accessor count exceeds bound")) {
      const int components = ComponentsOf(accessor.Required("type").String());
      counts.push_back(accessor.Int("count"));
      Demand(components > 0 && counts.back() >= 1, "Unsupported static accessor type/count");
      // Pays for the one pass over the accessor's data: 1000 elements of VEC3 cost 3000. The
      // counts are 64 bits wide, so the product cannot overflow.
      Spend(numbers.emplace_back(counts.back() * components));
    }
    for (const Json& mesh : BoundedList(root, "meshes", "Real static mesh required")) {
      std::int64_t& work = instanceWork.emplace_back();
      for (const Json& primitive : BoundedList(mesh, "primitives", "Bounded primitive list required")) {
        const Json& attributes = primitive.Required("attributes");
        attributes.Fields(Attributes);
        // The cost of one appearance of the mesh, charged below for each node that shows it. With
        // 24 vertices and 36 indices it is 72 + 144 = 216.
        work += 3 * counts[Reference(attributes, "POSITION", counts.size())];
        work += 4 * counts[Reference(primitive, "indices", counts.size())];
        // An accessor is charged again for each primitive that uses it. This loop also checks the
        // attribute references that CheckPrimitive follows later.
        for (const Json::Member& member : attributes.Object())
          Spend(numbers[Reference(attributes, member.name, counts.size())]);
      }
    }
    // RootsOf and the walk below need the parents and children that this fills in.
    ReadTree(instanceWork.size());
    const Items scenes = BoundedList(root, "scenes", "Main scene required");
    // Covers only the selected scene, which is the first one if none is named.
    for (const int node : tree.Below(RootsOf(scenes[Reference(root, "scene", scenes.size(), 0)]))) {
      if (tree.meshes[node] == Nobody) continue;
      Spend(instanceWork[tree.meshes[node]]);
      showsGeometry = true;
    }
  }

  void ReadTree(std::size_t meshCount) {
    const Items nodes = BoundedList(root, "nodes", "Bounded source nodes required");
    tree.parents.assign(nodes.size(), Nobody);
    for (int index = 0; index < std::ssize(nodes); ++index) {
      token.ThrowIfCancelled();
      tree.meshes.push_back(nodes[index].Find("mesh") ? Reference(nodes[index], "mesh", meshCount) : Nobody);
      std::vector<int>& children = tree.children.emplace_back();
      for (const Json& item : nodes[index].OptionalArray("children")) {
        const std::int64_t child = item.Integer();
        // The parent is set as soon as a child is accepted, so a child that is listed twice fails
        // here, whether under one node or two.
        Demand(child != index && child < std::ssize(nodes) && tree.parents[child] == Nobody,
               "Node child/tree reference invalid");
        tree.parents[child] = index;
        children.push_back(static_cast<int>(child));
      }
    }
    // Each node has at most one parent, so nodes that no root reaches form a cycle.
    Demand(tree.Rooted().size() == nodes.size(), "Node cycle");
  }

  // The roots are distinct and have no parents, so a walk from them meets no node twice and the
  // estimate charges none twice. Sorting puts equal roots side by side for the duplicate test.
  std::vector<int> RootsOf(const Json& scene) const {
    std::vector<int> roots;
    for (const Json& item : scene.Array("nodes")) {
      const std::int64_t node = item.Integer();
      Demand(node < std::ssize(tree.parents) && tree.parents[node] == Nobody, "Invalid scene root");
      roots.push_back(static_cast<int>(node));
    }
    std::ranges::sort(roots);
    Demand(std::ranges::adjacent_find(roots) == roots.end(), "Invalid scene root");
    return roots;
  }

  void AddView(const Json& json) {
    token.ThrowIfCancelled();
    NamedFields(json, {"buffer", "byteOffset", "byteLength", "byteStride", "target", "name", "extras"});
    const View view{json.Int("byteOffset", 0), json.Int("byteLength"), json.Int("byteStride", 0),
                    json.Int("target", 0)};
    // The end of the view is computed in 64 bits, since the sum of two ints could overflow.
    Demand(json.Int("buffer") == 0 && view.length >= 1 && view.offset % 4 == 0 &&
               std::int64_t{view.offset} + view.length <= std::ssize(binary) && view.stride <= WidestStride &&
               view.stride % 4 == 0 && (view.target == 0 || view.target == VertexTarget || view.target == IndexTarget),
           "Invalid embedded bufferView");
    views.push_back(view);
  }

  void AddAccessor(const Json& json) {
    NamedFields(json, {"bufferView", "byteOffset", "componentType", "normalized", "count", "type", "min", "max", "name",
                       "extras"});
    Accessor& accessor = accessors.emplace_back();
    accessor.type = json.Int("componentType");
    accessor.components = ComponentsOf(json.Required("type").String());
    const int size = SizeOf(accessor.type), element = size * accessor.components;
    // Must come before the offset test, which would otherwise divide by a size of 0.
    Demand(element > 0, "Unsupported static accessor type");
    accessor.view = Reference(json, "bufferView", views.size());
    const int offset = json.Int("byteOffset", 0);
    accessor.count = json.Int("count");
    if (const Json* normalized = json.Find("normalized")) accessor.normalized = normalized->Boolean();

    const View& view = views[accessor.view];
    const std::int64_t stride = view.stride == 0 ? element : view.stride;
    // The last element needs only its own bytes and not a full stride: 10 elements of 12 bytes at
    // a stride of 16 end at 9 * 16 + 12 = 156. Normalizing is refused for the 4-byte types.
    Demand(offset % size == 0 && stride >= element && (accessor.count - 1) * stride + element + offset <= view.length &&
               !(accessor.normalized && size == 4),
           "Accessor exceeds/alters its actual BIN view");
    // An absent limit becomes an infinity, so the comparison in the loop lets any finite value
    // pass.
    const glm::dvec4 least = Declared(json, "min", accessor, -Infinite),
                     most = Declared(json, "max", accessor, Infinite);
    for (int index = 0; index < accessor.count; ++index) {
      if (index % ElementsPerPoll == 0) token.ThrowIfCancelled();
      for (int i = 0; i < accessor.components; ++i) {
        const double value = NumberAt(binary, view.offset + offset + index * stride + i * size, accessor.type);
        Demand(FitsFloat(value), "Non-finite BIN attribute");
        Demand(value >= least[i] && value <= most[i], "Accessor extrema do not contain actual BIN data");
        // Declared limits may be wider than the data. The later checks use these measured ones.
        accessor.min[i] = std::min(accessor.min[i], value);
        accessor.max[i] = std::max(accessor.max[i], value);
      }
    }
  }

  // Limits of float data are rounded to float like the data itself. The float nearest to 0.1 is
  // slightly above 0.1, so a stored 0.1 would exceed an unrounded maximum of 0.1.
  static glm::dvec4 Declared(const Json& json, std::string_view name, const Accessor& accessor, double absent) {
    glm::dvec4 limits(absent);
    for (int i = 0; const double value : Vector(json, name, accessor.components))
      limits[i++] = accessor.type == Float ? float(value) : value;
    return limits;
  }

  void AddMesh(const Json& mesh) {
    NamedFields(mesh, {"name", "primitives", "extras"});
    Box& box = meshBoxes.emplace_back();
    for (const Json& primitive : mesh.Array("primitives")) CheckPrimitive(primitive, box);
  }

  void CheckPrimitive(const Json& primitive, Box& box) const {
    token.ThrowIfCancelled();
    primitive.Fields({"indices", "attributes", "material", "mode", "extras"});
    Demand(primitive.Int("mode", Triangles) == Triangles, "Static indexed triangles required");
    const Json& attributes = primitive.Required("attributes");
    // The index is used directly, because the estimate has already checked it. The same holds for
    // the other attributes and for the indices.
    const Accessor& positions = accessors[attributes.Int("POSITION")];
    Demand(positions.IsFloats(3), "Float32 VEC3 positions required");
    // Takes in the whole accessor, including vertices that no triangle uses.
    box = {glm::min(box.min, glm::dvec3(positions.min)), glm::max(box.max, glm::dvec3(positions.max))};
    for (const Json::Member& member : attributes.Object()) {
      const Accessor& accessor = accessors[member.value.Integer()];
      // All attributes must describe the same vertices. A view without a declared target is
      // accepted.
      Demand(accessor.count == positions.count && views[accessor.view].target != IndexTarget,
             "Vertex attribute count/target differs");
      Demand(Suits(member.name, accessor), "Unsupported typed static vertex attribute");
    }

    const Accessor& indices = accessors[primitive.Int("indices")];
    const bool isUnsigned =
        indices.type == UnsignedByte || indices.type == UnsignedShort || indices.type == UnsignedInt;
    // Three indices make a triangle, so their count must be a multiple of 3. The view of the
    // indices must be tightly packed.
    Demand(indices.components == 1 && isUnsigned && !indices.normalized && indices.count % 3 == 0 &&
               views[indices.view].stride == 0 && views[indices.view].target != VertexTarget,
           "Invalid triangle index accessor");
    // The maximum was measured in the data, so one comparison covers every index: with 24 vertices
    // the largest may be 23.
    Demand(indices.max[0] < positions.count, "Triangle index exceeds actual vertex count");
    // The estimate does not look at materials, so this reference is checked here.
    if (primitive.Find("material")) Reference(primitive, "material", root.OptionalArray("materials").size());
  }

  void CheckPlaces() const {
    std::vector<glm::dmat4> places;
    for (const Json& node : root.Array("nodes")) places.push_back(LocalMatrix(node));
    // Parents come before their children in this list, so the parent's matrix has already become a
    // world matrix when a child is multiplied by it. Nodes outside every scene are checked too.
    for (const int node : tree.Rooted()) {
      token.ThrowIfCancelled();
      glm::dmat4& world = places[node];
      if (tree.parents[node] != Nobody) world = places[tree.parents[node]] * world;
      for (int i = 0; i < 16; ++i) Demand(FitsFloat(world[i / 4][i % 4]), "Non-finite composed source transform");
      if (tree.meshes[node] != Nobody) CheckPlaced(meshBoxes[tree.meshes[node]], world);
    }
  }

  void CheckScenes() const {
    for (const Json& scene : root.Array("scenes")) {
      NamedFields(scene, {"nodes", "name", "extras"});
      // Called for its checks alone. Scenes other than the selected one have their roots checked
      // here for the first time.
      RootsOf(scene);
    }
    Demand(showsGeometry, "Selected scene has no real static geometry");
  }

  // Refers to the caller's document, as `token` does to its token; both must outlive this object.
  const Json& root;
  // CheckBuffer shortens this to the declared length, so no view can reach into the padding.
  ByteSpan binary;
  const CancelToken& token;
  std::int64_t workLeft;
  NodeTree tree;
  // Set by the estimate when the selected scene reaches a node with a mesh, and demanded at the
  // very end.
  bool showsGeometry = false;
  std::vector<View> views;
  std::vector<Accessor> accessors;
  std::vector<Box> meshBoxes;
};

}  // namespace

void GeometryOnlyGLB::Validate(ByteSpan glb, const CancelToken& token, std::int64_t maximumWorkUnits) {
  if (maximumWorkUnits < 1 || maximumWorkUnits > MaximumValidationWorkUnits)
    throw RangeError("Validation budget may only tighten the compiled limit", "maximumWorkUnits");
  token.ThrowIfCancelled();
  const GlbHeader header(glb);
  Demand(std::ssize(glb) >= SmallestFile && std::ssize(glb) <= LargestFile && header.isVersion2 &&
             header.totalLength == glb.size(),
         "Bounded complete GLB2 required");
  const std::uint64_t binaryStart = header.JsonEnd() + GlbHeader::ChunkHeaderSize;
  // The start of the binary data must be proved to lie within the file before the span is cut and
  // the second chunk header is read.
  Demand(header.jsonLength >= 4 && header.jsonLength <= LargestJson && header.jsonLength % 4 == 0 &&
             header.beginsWithJson && binaryStart <= glb.size(),
         "GLB JSON chunk differs");
  const ByteSpan binary = glb.subspan(binaryStart);
  // The BIN chunk must fill the rest of the file exactly, which leaves no room for a third chunk.
  Demand(ReadLittle<std::uint32_t>(glb, header.JsonEnd()) == binary.size() && binary.size() % 4 == 0 &&
             ReadLittle<std::uint32_t>(glb, header.JsonEnd() + 4) == GlbHeader::BinaryChunk,
         "Exactly one embedded BIN chunk required");

  const Json root = Json::Parse(glb.subspan(GlbHeader::Size, header.jsonLength), token);
  Core(root, binary, token, maximumWorkUnits).Check();
  token.ThrowIfCancelled();
}

}  // namespace orvessa
