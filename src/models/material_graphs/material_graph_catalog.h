#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "measure/base.h"
#include "models/material_graphs/material_graph.h"
#include "runtime/collections.h"

namespace orvessa {

// Resolves an import of one package to an export of another.
struct MaterialImportBinding {
  std::string sourcePackage, sourceSha256, targetPackage, targetSha256;
  int sourceImportIndex = 0, targetExportIndex = 0;
};
void Fields(auto& json, MaterialImportBinding& binding) {
  json("source_package", binding.sourcePackage);
  json("source_sha256", binding.sourceSha256);
  json("target_package", binding.targetPackage);
  json("target_sha256", binding.targetSha256);
  json("source_import_index", binding.sourceImportIndex);
  json("target_export_index", binding.targetExportIndex);
}

struct MaterialImportSet {
  std::vector<MaterialImportBinding> bindings;
};
void Fields(auto& json, MaterialImportSet& set) { json("bindings", set.bindings); }

// All captured graphs of a release as one inventory of nodes, across packages. Every import link in it leads somewhere.
// Immutable, for any thread. Every refusal is a DataError.
class MaterialGraphCatalog {
 public:
  using Location = Snapshot<MaterialNodeLocation>;
  static constexpr std::size_t MaxGraphs = 4096;

  MaterialGraphCatalog(const MaterialGraphSet& graphs, const MaterialImportSet& imports);

  int NodeCount() const { return static_cast<int>(nodes.size()); }
  int ImportCount() const { return static_cast<int>(imports.size()); }
  const Location& Node(const std::string& package, const std::string& sha256, int exportIndex) const;
  const Location& Node(const MaterialNodeLocation& location) const;
  // The node that a link of `owner` leads to.
  const Location& Resolve(const MaterialNodeLocation& owner, const MaterialLink& link) const;
  const std::string& PackageHash(const std::string& package) const;
  // The only node with this identity, whatever the package is called.
  const Location& SourceNode(const std::string& sourceSha256, int exportIndex, const std::string& object,
                             const std::string& className, const std::string& serializedSha256) const;

 private:
  void Add(const MaterialGraph& graph);
  void Add(const MaterialImportBinding& binding);
  void RequireUseOfImports() const;
  const Location& TargetOf(const MaterialNodeLocation& owner, const MaterialLink& link) const;

  std::unordered_map<std::string, Location> nodes, imports;  // by node key; for imports, with the negative index
  std::unordered_map<std::string, std::string> packages;     // hashes by package
};

// "town.Wall" for the node Wall of the package tex/town.bin.
std::string QualifiedName(const MaterialNodeLocation& location);

}  // namespace orvessa
