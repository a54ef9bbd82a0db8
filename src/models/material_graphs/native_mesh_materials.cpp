/*
 * Turns the captured material list of a source mesh into a table of slots and later proves that a
 * captured graph node belongs to one of them. The constructor joins material entries with the
 * texture entries they point to and refuses inconsistent data, so a finished table holds only
 * checked slots. VerifySource then compares a slot with a node, as an import or as a local export
 * depending on the sign of the slot's reference. A failed rule goes through Demand, and there is
 * no partial result.
 */
#include "models/material_graphs/native_mesh_materials.h"

#include <algorithm>
#include <utility>

#include "content/delivery/content_delivery_index.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MaxEntries = 4096;
constexpr std::string_view None = "None";

bool IsPackage(std::string_view path) { return !IsBlank(path) && ContentDeliveryIndex::SafePath(path); }

// Checks both ends of an import: it must start at this mesh's package, hash and import reference,
// and end at the target's package, hash and export index. A slot with reference -3 thus needs a
// sourceImportIndex of -3, sign included.
bool Leads(const MaterialImportBinding& imported, const std::string& package, const std::string& sha256, int reference,
           const MaterialNodeLocation& target) {
  return imported.sourcePackage == package && imported.sourceSha256 == sha256 &&
         imported.sourceImportIndex == reference && imported.targetPackage == target.package &&
         imported.targetSha256 == target.sourceSha256 && imported.targetExportIndex == target.node.exportIndex;
}

}  // namespace

NativeMeshMaterialTable::NativeMeshMaterialTable(const NativeMeshMaterialMetadata& source)
    : object(source.object), exportIndex(source.exportIndex) {
  Demand(!IsBlank(object) && exportIndex > 0 && !source.materials.empty() && source.materials.size() <= MaxEntries &&
             source.textures.size() <= MaxEntries,
         "Captured native mesh material tables/identity required");
  // Only texture entries that a material points to are checked, and several materials may share
  // one entry. Unused entries pass unread.
  for (const auto& [polyFlags, textureIndex] : source.materials) {
    // The flags arrive as 64 bits. Without the range check, -1 or 4294967296 would silently wrap
    // in the cast to 32 bits below.
    Demand(textureIndex >= 0 && textureIndex < std::ssize(source.textures) && std::in_range<std::uint32_t>(polyFlags),
           "Native mesh material has no captured texture-table entry");
    const NativeMeshTextureEntry& texture = source.textures[textureIndex];
    Demand(!IsBlank(texture.object) && !IsBlank(texture.className), "Native mesh texture identity is incomplete");
    // A zero reference, the object "None" and the class "None" must occur together or not at all.
    // IsNone can therefore look at the reference alone.
    const bool isNone = texture.reference == 0;
    Demand((texture.object == None) == isNone && (texture.className == None) == isNone,
           "Native None reference differs from its object/class");
    // Count() is read before the slot is added, so the first slot gets 0 and each slot's number
    // equals its position in the list.
    slots.push_back({Count(), textureIndex, static_cast<std::uint32_t>(polyFlags), texture.object, texture.className,
                     texture.reference});
  }
}

const NativeMeshMaterialSlot& NativeMeshMaterialTable::Slot(int ordinal) const {
  Demand(ordinal >= 0 && ordinal < Count(), "Material ordinal is absent from native mesh table");
  return slots[ordinal];
}

const NativeMeshMaterialSlot& NativeMeshMaterialTable::VerifySource(int ordinal, const std::string& meshPackage,
                                                                    const std::string& meshSha256,
                                                                    const MaterialNodeLocation& source,
                                                                    const MaterialImportBinding* imported) const {
  const NativeMeshMaterialSlot& slot = Slot(ordinal);
  Demand(!slot.IsNone(), "Native None cannot be replaced by a captured graph");
  Demand(IsPackage(meshPackage) && IsHash(meshSha256),
         "Authenticated mesh/package and canonical material source required");
  Demand(source.node.className == slot.className, "Material class differs from native mesh slot");
  // A negative reference needs an import binding, and the package and hash of the mesh are
  // compared with the binding's source end.
  if (slot.reference < 0) {
    Demand(imported && IsPackage(source.package) && Leads(*imported, meshPackage, meshSha256, slot.reference, source),
           "Exact material import differs from native mesh slot");
    Demand(QualifiedName(source) == slot.object, "Imported material object differs from native mesh slot");
  } else {
    // A local reference is the export index itself: reference 5 accepts only export 5 of the
    // mesh's own package and hash. An import binding passed along with it is refused as a
    // contradiction.
    Demand(!imported && source.package == meshPackage && source.sourceSha256 == meshSha256 &&
               source.node.exportIndex == slot.reference && source.node.object == slot.object,
           "Local material export differs from native mesh slot");
  }
  return slot;
}

}  // namespace orvessa
