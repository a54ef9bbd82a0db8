/*
 * Checks a document against the layout of its file and builds the tree of an instance from both:
 * distinct names, an order with parents first, and shapes that share geometry. The checks come
 * first because the later steps use parents, meshes and skins as indices without testing them
 * again. Naming then fills the order, which the listing of shapes walks to find the meshes in use.
 */
#include "engine/gltf/read/tree.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

// The scene walks its trees by recursion.
constexpr int DeepestTree = 256;

// None passes and stands for no reference. The count is cast to a signed type because, compared
// with an unsigned one, the negative None would become a huge number and be refused.
void CheckIndex(int index, std::size_t count, std::string_view what) {
  if (index < None || index >= static_cast<std::int64_t>(count))
    throw DataError(Concat("The document names a ", what, " that is not there"));
}

void Check(const Document& document, const Layout& layout) {
  if (document.nodes.size() != layout.nodes.size() || document.meshes.size() != layout.meshes.size())
    throw DataError("The document has not the nodes and meshes of its file");
  for (const Document::Mesh& mesh : document.meshes)
    for (const int material : mesh.materials) CheckIndex(material, document.materials.size(), "material");
  for (int index = 0; const Document::Node& node : document.nodes) {
    CheckIndex(node.parent, document.nodes.size(), "node");
    CheckIndex(node.mesh, document.meshes.size(), "mesh");
    CheckIndex(node.skin, layout.skins.size(), "skin");
    if (!IsFinite(node.rest)) throw DataError(Concat("nodes[", index, "] has a pose that is not finite"));
    ++index;
  }
  // Climbs from each node to its root, which needs parents that are already known to be in range.
  // A cycle never reaches None, so the limit catches it as well: a chain of 256 nodes passes, the
  // 257th throws.
  for (std::size_t index = 0; index < document.nodes.size(); ++index) {
    int depth = 0;
    for (int above = index; above != None; above = document.nodes[above].parent)
      if (++depth > DeepestTree) throw DataError(Concat("nodes[", index, "] stands below itself, or too deep"));
  }
}

void NameAndOrder(const Document& document, const Layout& layout, Tree& tree) {
  std::vector<std::vector<int>> childrenOf(document.nodes.size() + 1);  // the first are those of the root
  for (int node = 0; node < std::ssize(document.nodes); ++node)
    if (layout.nodes[node].isInScene) childrenOf[document.nodes[node].parent + 1].push_back(node);
  const auto addChildren = [&](int parent) {
    std::vector<int>& children = childrenOf[parent + 1];
    std::ranges::stable_sort(children, {}, [&](int child) { return layout.nodes[child].rank; });
    std::vector<std::string*> names;
    for (const int child : children) {
      const std::string& name = document.nodes[child].name;
      names.push_back(&(tree.nodes[child].name = name.empty() ? Concat("Node ", child) : name));
      tree.order.push_back(child);
    }
    MakeDistinct(names);
  };
  addChildren(None);
  // The order serves as its own queue: a pass may append children to it, so the size is read anew
  // and elements are reached by index. Nodes that are not reached keep an empty name, which Shows
  // takes as not in the scene.
  for (std::size_t done = 0; done < tree.order.size(); ++done) addChildren(tree.order[done]);
}

// For each mesh, the index of the first mesh that refers to the same numbers.
std::vector<int> FirstTwins(const Layout& layout) {
  std::map<std::vector<Layout::Primitive>, int> firsts;
  std::vector<int> twins;
  // An insertion fails for a known key and returns the older entry, so meshes with the primitives
  // A, B, A give 0, 1, 0.
  for (const auto& primitives : layout.meshes)
    twins.push_back(firsts.try_emplace(primitives, twins.size()).first->second);
  return twins;
}

void ListShapes(const Document& document, const Layout& layout, Tree& tree, Allowance& allowance) {
  const std::vector<int> twins = FirstTwins(layout);
  // Shapes are told apart by mesh and skin, geometries by first twin and skin: two meshes with
  // equal primitives but different materials give two shapes and one geometry.
  std::map<std::pair<int, int>, int> known, knownGeometries;
  const auto geometryOf = [&](int mesh, int skin) {
    const auto [found, isNew] = knownGeometries.try_emplace({twins[mesh], skin}, tree.geometries.size());
    if (isNew) tree.geometries.push_back({mesh, skin});
    return found->second;
  };
  const auto shapeOf = [&](int mesh, int skin) {
    const std::vector<int>& materials = document.meshes[mesh].materials;
    // Every node gets its own list of materials and of bones.
    allowance.Spend((materials.size() + (skin == None ? 0 : tree.skins[skin].joints.size())) * sizeof(Ref<Object>));
    const auto [found, isNew] = known.try_emplace({mesh, skin}, tree.shapes.size());
    if (isNew) tree.shapes.push_back({mesh, skin, geometryOf(mesh, skin), materials});
    return found->second;
  };
  std::vector<bool> used(document.meshes.size());
  for (const int index : tree.order) {
    const Document::Node& node = document.nodes[index];
    if (node.mesh == None) continue;
    tree.nodes[index].shape = shapeOf(node.mesh, node.skin);
    used[node.mesh] = true;
  }
  // A mesh that no node of the scene uses still gets a shape, without a skin.
  for (int mesh = 0; mesh < std::ssize(used); ++mesh)
    if (!used[mesh]) shapeOf(mesh, None);
}

}  // namespace

Tree::Tree(const Document& document, const Layout& layout, Allowance& allowance) : skins(layout.skins) {
  Check(document, layout);
  for (const Document::Node& node : document.nodes) nodes.push_back({.parent = node.parent, .rest = node.rest});
  NameAndOrder(document, layout, *this);
  ListShapes(document, layout, *this, allowance);
}

std::string Tree::PathOf(int node) const {
  const Node& last = nodes[node];
  return last.parent == None ? last.name : PathOf(last.parent).append("/").append(last.name);
}

void MakeDistinct(std::span<std::string* const> names) {
  if (names.size() < 2) return;
  std::unordered_map<std::string, int> lastNumber;  // highest number appended to a name; 0: the name has not come yet
  // Registers the given names first, so that a generated one cannot take a name that comes later:
  // "A", "A", "A 2" become "A", "A 3", "A 2".
  for (const std::string* name : names) lastNumber[*name];
  for (std::string* name : names) {
    int& number = lastNumber[*name];
    if (++number == 1) continue;
    while (!lastNumber.try_emplace(Concat(*name, " ", number), 1).second) ++number;
    *name = Concat(*name, " ", number);
  }
}

}  // namespace engine::gltf
