/*
 * Turns the NPC manifest into a checked lookup from NPC id to appearance. Open reads the bytes
 * against a hash, Decode scans their structure strictly and then decodes them, and the constructor
 * checks the values and the links between bindings and models. Find and Resolve afterwards only
 * read the finished map. The checks throw at the first violation, so no catalog exists with part
 * of its data refused.
 */
#include "models/catalogs/world_npc_catalog.h"

#include <algorithm>
#include <unordered_set>

#include "content/trust/sha256_digest.h"
#include "content/trust/strict_json_reader.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MaxEntries = 8192, MaxJobLength = 128;
constexpr int MaxNpcId = 1'000'000, MaxBones = 4096, MaxNameLength = 256;
constexpr float MaxScale = 100, MaxSpeed = 10'000, MaxWalkingShare = 10;

// True when the value is between 0 and `most`; false for NaN.
bool Within(float value, float most) { return value >= 0 && value <= most; }
// Unlike Within, this excludes zero; NaN fails as well.
bool IsScale(float value) { return value > 0 && value <= MaxScale; }
bool IsName(std::string_view text) { return !text.empty() && Length16(text) <= MaxNameLength; }

// Checks presence and shape only. The values read here are dropped, and FromJson decodes the
// record later.
void ScanBinding(StrictJsonReader& reader) {
  // Stays 0 when the field is missing, which the range check at the end refuses.
  int npcId = 0;
  const auto member = [&](const std::string& name) {
    if (name == "npc_id") {
      npcId = reader.PositiveInt();
      return;
    }
    if (name == "right_hand_mount" || name == "left_hand_mount") {
      if (reader.Null()) return;
      Demand(reader.IsObject(), "NPC hand attachment must be an object or null");
    } else {
      // An exact "npc_id" was handled above, so a match here is another spelling such as "NPC_ID",
      // which a reader that ignores case would take for the same field.
      for (const std::string_view known : {"npc_id", "right_hand_mount", "left_hand_mount"})
        Demand(!EqualsNoCase(name, known), "Ambiguous NPC binding field");
    }
    reader.Skip(3);
  };
  reader.Members(member, FieldNames::IgnoringCase);
  Demand(npcId >= 1 && npcId <= MaxNpcId, "NPC binding presence identity missing");
}

void ValidateFiles(const WorldNPCModel& model, bool astc,
                   std::unordered_map<std::string_view, const ModelCatalogFile*>& known) {
  const std::string folder = "models/" + model.id + "/";
  int geometries = 0;
  bool hasCompanion = false;
  for (const ModelCatalogFile& file : model.files) {
    ModelCatalogIndex::Validate(file, ModelCatalogIndex::MaxPayloadBytes);
    // Textures may lie outside the model's folder, which lets several models share them.
    Demand(file.path.starts_with(folder) || (file.path.starts_with("textures/") && file.path.ends_with(".astc")),
           "NPC file belongs to another model");
    // emplace keeps an existing entry, so `first` is the file that introduced this path, possibly
    // in an earlier model. Two models that list the same texture must agree on its size and hash.
    const ModelCatalogFile& first = *known.emplace(file.path, &file).first->second;
    Demand(first.bytes == file.bytes && first.sha256 == file.sha256, "NPC file identity collision");
    geometries += file.path.ends_with(".glb");
    // A name ending in ".glb.astc.json" does not end in ".glb", so a companion is not counted as
    // geometry.
    hasCompanion |= file.path.ends_with(".glb.astc.json");
  }
  // ASTC needs the companion, and PNG must not have one.
  Demand(geometries == 1 && hasCompanion == astc, "NPC geometry/encoding inventory differs");
}

void ValidateLooks(const WorldNPCBinding& npc) {
  // With a drawScale of 1.5 the effective scale must also be 1.5; with -1, meaning not specified,
  // it may be anything from 0 to MaxScale.
  Demand(Within(npc.effectiveDrawScale, MaxScale) && Within(npc.groundSpeed, MaxSpeed) &&
             Within(npc.walkingPct, MaxWalkingShare) && (npc.drawScale <= 0 || npc.effectiveDrawScale == npc.drawScale),
         "Invalid/unverified NPC class defaults");
  // Unknown hand items must be 0, so an item number is never present without its source being
  // known.
  Demand(npc.rightHandItemId >= 0 && npc.leftHandItemId >= 0 &&
             (npc.sourceHandItemsKnown || (npc.rightHandItemId == 0 && npc.leftHandItemId == 0)),
         "Invalid NPC source hand item metadata");
  WorldNPCCatalog::ValidateMount(npc.rightHandMount);
  WorldNPCCatalog::ValidateMount(npc.leftHandMount);
}

}  // namespace

WorldNPCCatalog::WorldNPCCatalog(const WorldNPCManifest& manifest)
    : models(manifest.models), encoding(manifest.textureEncoding) {
  Demand(manifest.schemaVersion == 1 && (encoding == "PNG" || encoding == "ASTC") &&
             IsHash(manifest.sourceManifestSha256) && IsHash(manifest.appearancePlanSha256) &&
             IsHash(manifest.namesManifestSha256) && IsHash(manifest.classDefaultsSha256) &&
             !manifest.bindings.empty() && manifest.bindings.size() <= MaxEntries && models.size() <= MaxEntries,
         "Invalid world NPC manifest");

  std::unordered_set<std::string_view> ids, addressed;
  // Shared by all models, so that collisions between them are found. The keys are views into
  // `models`, which does not change during the loop.
  std::unordered_map<std::string_view, const ModelCatalogFile*> files;
  for (const WorldNPCModel& model : models) {
    Demand(ValidJob(model.id) && ids.insert(model.id).second && !model.files.empty() &&
               model.files.size() <= ModelCatalogIndex::MaxOutputs,
           "Invalid/repeated world NPC model");
    ValidateFiles(model, encoding == "ASTC", files);
  }

  for (const WorldNPCBinding& npc : manifest.bindings) {
    // The emplace both stores the binding and detects a repeated id.
    Demand(npc.npcId >= 1 && npc.npcId <= MaxNpcId && bindings.emplace(npc.npcId, npc).second &&
               !npc.meshReference.empty() && !npc.classReference.empty() &&
               (npc.drawScale == -1 || IsScale(npc.drawScale)),
           "Invalid/repeated world NPC binding");
    ValidateLooks(npc);
    if (npc.unavailable.empty()) {
      // Looked up among the ids of all models, which is why the models are checked first.
      Demand(ids.contains(npc.jobId), "NPC appearance model missing");
      addressed.insert(npc.jobId);
    } else {
      Demand(npc.jobId.empty(), "Unavailable NPC must not silently select another appearance");
    }
  }
  // Every addressed job is a known id, so equal sizes mean that each model is used by some
  // binding. With three models and two addressed ones this fails.
  Demand(addressed.size() == ids.size(), "Unaddressed world NPC model");
}

WorldNPCManifest WorldNPCCatalog::Decode(ByteSpan bytes) {
  // The first pass goes through the strict reader; the bytes are decoded into records only after
  // it has accepted the whole document.
  StrictJsonReader reader(bytes, true, MaxManifestBytes);
  bool hasBindings = false;
  std::size_t count = 0;
  const auto member = [&](const std::string& name) {
    if (name != "bindings") {
      Demand(!EqualsNoCase(name, "bindings"), "Ambiguous NPC bindings field");
      return reader.Skip(1);
    }
    hasBindings = true;
    reader.Array([&] {
      // Counted during the scan, so an oversized list is refused before FromJson builds its
      // records.
      Demand(++count <= MaxEntries, "Too many NPC binding presence records");
      ScanBinding(reader);
    });
  };
  reader.Members(member, FieldNames::IgnoringCase);
  Demand(hasBindings && reader.End(), "Incomplete or trailing NPC source JSON");
  return FromJson<WorldNPCManifest>(AsText(bytes));
}

// The parameters are taken by value because the coroutine still needs them after it has moved to a
// worker.
Task<Snapshot<WorldNPCCatalog>> WorldNPCCatalog::Open(std::string hash, CatalogReader read, CancelToken token) {
  Demand(IsHash(hash) && read, "World NPC manifest pin/reader missing");
  co_await ToWorker();
  const Bytes bytes = co_await ReadPinned(read, ManifestPath, hash, MaxManifestBytes, token);
  co_return std::make_shared<const WorldNPCCatalog>(Decode(bytes));
}

// The pointer refers into the catalog, so it is valid only as long as the catalog.
const WorldNPCBinding* WorldNPCCatalog::Find(int npcId) const {
  const auto found = bindings.find(npcId);
  return found == bindings.end() ? nullptr : &found->second;
}

std::string WorldNPCCatalog::Resolve(int npcId) const {
  const WorldNPCBinding* binding = Find(npcId);
  // Without a binding, 57 gives "npc-57"; nothing here checks that such a model exists.
  if (!binding) return DefaultJob(npcId);
  if (!binding->unavailable.empty()) throw InvalidOperationError(binding->unavailable);
  return binding->jobId;
}

std::string WorldNPCCatalog::DefaultJob(int npcId) { return Concat("npc-", npcId); }

// Slashes, dots and capitals are refused, so an id that passes is a single folder name in the
// paths that ValidateFiles builds.
bool WorldNPCCatalog::ValidJob(std::string_view text) {
  return text.size() <= MaxJobLength && text.starts_with("npc-") &&
         text.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789-_") == text.npos;
}

void WorldNPCCatalog::ValidateMount(const std::optional<WorldNPCHandMount>& mount) {
  if (!mount) return;
  // Also gives boneCount its lower limit: two different valid indexes need at least two bones, so
  // a count of 0 or 1 fails.
  const auto isBone = [&](int index) { return index >= 0 && index < mount->boneCount; };
  Demand(IsName(mount->boneName) && IsName(mount->parentName) && mount->boneCount <= MaxBones &&
             isBone(mount->boneIndex) && isBone(mount->parentIndex) && mount->boneIndex != mount->parentIndex &&
             IsHash(mount->sourceSkeletonSha256) && IsHash(mount->namePropertyPayloadSha256) &&
             IsName(mount->namePropertyOwner) && IsScale(mount->weaponScale),
         "Invalid source NPC hand attachment");
}

}  // namespace orvessa
