/*
 * Merges the nodes of many graphs into one inventory and connects import links to nodes of other
 * packages. Graphs are added before bindings, because a binding must find both its source package
 * and its target node already there. A last pass then follows each import link, so a missing or
 * surplus binding is found at construction and not at lookup. Nodes and imports share the same
 * snapshots, so an imported target is the very object that a direct lookup returns.
 */
#include "models/material_graphs/material_graph_catalog.h"

#include <algorithm>
#include <unordered_set>

#include "content/delivery/content_delivery_index.h"
#include "content/trust/sha256_digest.h"
#include "models/material_graphs/material_graph_reader.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MaxBindings = 32'768, MaxNodes = 65'536;

}  // namespace

MaterialGraphCatalog::MaterialGraphCatalog(const MaterialGraphSet& graphs, const MaterialImportSet& imports) {
  Demand(!graphs.graphs.empty() && graphs.graphs.size() <= MaxGraphs && imports.bindings.size() <= MaxBindings,
         "Invalid material dependency inventory");
  for (const MaterialGraph& graph : graphs.graphs) Add(graph);
  for (const MaterialImportBinding& binding : imports.bindings) Add(binding);
  RequireUseOfImports();
}

void MaterialGraphCatalog::Add(const MaterialGraph& graph) {
  const MaterialGraphReader reader(graph);
  Demand(ContentDeliveryIndex::SafePath(graph.package) && reader.RootExportIndex() >= 1,
         "Invalid captured material package/root");
  // emplace leaves an existing entry alone, so the comparison sees either the hash just stored or
  // the one from an earlier graph. A package can thus appear in many graphs, but in one version
  // only.
  Demand(packages.emplace(graph.package, graph.sourceSha256).first->second == graph.sourceSha256,
         "Mixed native package versions");
  for (const MaterialNode& node : graph.nodes) {
    // The subscript inserts a null entry for a new key, which is filled below. A node found in
    // several graphs is stored once, and each repetition must equal it in full, properties and
    // references included.
    Location& kept = nodes[MaterialNodeKey(graph.package, graph.sourceSha256, node.exportIndex)];
    if (kept) {
      Demand(kept->node == node, "Conflicting captured native node");
      continue;
    }
    // The new entry is already counted here, so 65,536 nodes pass and the next one is refused.
    Demand(nodes.size() <= MaxNodes, "Material node count exceeds limit");
    kept = std::make_shared<const MaterialNodeLocation>(graph.package, graph.sourceSha256, node);
  }
}

void MaterialGraphCatalog::Add(const MaterialImportBinding& binding) {
  const auto source = packages.find(binding.sourcePackage);
  Demand(binding.sourceImportIndex < 0 && binding.targetExportIndex > 0 && source != packages.end() &&
             source->second == binding.sourceSha256,
         "Invalid native source import identity");
  const Location& target = Node(binding.targetPackage, binding.targetSha256, binding.targetExportIndex);
  const std::string key = MaterialNodeKey(binding.sourcePackage, binding.sourceSha256, binding.sourceImportIndex);
  // A second binding for the same import is refused even when it names the same target.
  Demand(imports.emplace(key, target).second, "Repeated native import binding");
}

// TargetOf throws for a link without a binding, so the used keys are a subset of the imports, and
// equal counts prove the two sets equal. Three links to import -2 of one package count once; if -5
// is bound too but no link uses it, 1 differs from 2 and the set is refused.
void MaterialGraphCatalog::RequireUseOfImports() const {
  std::unordered_set<std::string> used;
  for (const auto& [key, owner] : nodes) {
    for (const MaterialLink& link : owner->node.references) {
      // Links to exports are not followed here, so one may lead to a node that was not captured.
      // That shows only when Resolve is called for it.
      if (link.index >= 0) continue;
      TargetOf(*owner, link);
      used.insert(MaterialNodeKey(owner->package, owner->sourceSha256, link.index));
    }
  }
  Demand(used.size() == imports.size(), "Unrelated import binding supplied");
}

const MaterialGraphCatalog::Location& MaterialGraphCatalog::Node(const std::string& package, const std::string& sha256,
                                                                 int exportIndex) const {
  const auto found = nodes.find(MaterialNodeKey(package, sha256, exportIndex));
  Demand(found != nodes.end(), "Exact native material node is not captured");
  return found->second;
}

const MaterialGraphCatalog::Location& MaterialGraphCatalog::Node(const MaterialNodeLocation& location) const {
  return Node(location.package, location.sourceSha256, location.node.exportIndex);
}

const MaterialGraphCatalog::Location& MaterialGraphCatalog::Resolve(const MaterialNodeLocation& owner,
                                                                    const MaterialLink& link) const {
  Demand(link.index != 0 && !link.field.empty(), "Material link is absent/invalid");
  // The references come from the stored node, not from the caller's copy, so a link added to that
  // copy is refused.
  const std::vector<MaterialLink>& links = Node(owner)->node.references;
  Demand(std::ranges::find(links, link) != links.end(), "Link does not belong to captured source node");
  return TargetOf(owner, link);
}

const MaterialGraphCatalog::Location& MaterialGraphCatalog::TargetOf(const MaterialNodeLocation& owner,
                                                                     const MaterialLink& link) const {
  const bool isImport = link.index < 0;
  // Looked up for exports too, which is harmless: import keys hold negative indices, so an export
  // finds nothing and the iterator is not dereferenced.
  const auto imported = imports.find(MaterialNodeKey(owner.package, owner.sourceSha256, link.index));
  Demand(!isImport || imported != imports.end(), "Native imported material target is not captured");
  const Location& target = isImport ? imported->second : Node(owner.package, owner.sourceSha256, link.index);
  // An import link names its target with the package, as in "town.Wall", while an export link has
  // only the object name, "Wall".
  Demand(target->node.className == link.className &&
             EqualsNoCase(link.object, isImport ? QualifiedName(*target) : target->node.object),
         "Native target class/qualified path differs");
  return target;
}

const std::string& MaterialGraphCatalog::PackageHash(const std::string& package) const {
  const auto found = packages.find(package);
  Demand(found != packages.end(), "Native package is not captured");
  return found->second;
}

// The same package content may be captured under several names, so every package with this hash is
// searched. A candidate that differs in name, class or node hash is passed over, but a second full
// match is an error, since nothing here could decide between the two.
const MaterialGraphCatalog::Location& MaterialGraphCatalog::SourceNode(const std::string& sourceSha256, int exportIndex,
                                                                       const std::string& object,
                                                                       const std::string& className,
                                                                       const std::string& serializedSha256) const {
  Demand(IsHash(sourceSha256) && IsHash(serializedSha256) && exportIndex >= 1 && !object.empty() && !className.empty(),
         "Invalid serialized source identity");
  const Location* match = nullptr;
  for (const auto& [package, hash] : packages) {
    if (hash != sourceSha256) continue;
    const auto found = nodes.find(MaterialNodeKey(package, hash, exportIndex));
    if (found == nodes.end()) continue;
    const MaterialNode& node = found->second->node;
    if (node.object != object || node.className != className || node.serializedSha256 != serializedSha256) continue;
    Demand(!match, "Serialized source package is ambiguous");
    match = &found->second;
  }
  Demand(match, "Exact serialized source node is not captured");
  return *match;
}

std::string QualifiedName(const MaterialNodeLocation& location) {
  // Without a slash, rfind returns npos, and adding 1 wraps it to 0, which keeps the whole path.
  // Only the last extension is cut below: "tex/a.b.bin" gives "a.b", and a name without a dot
  // stays whole.
  const std::string file = location.package.substr(location.package.rfind('/') + 1);
  return Concat(file.substr(0, file.rfind('.')), ".", location.node.object);
}

}  // namespace orvessa
