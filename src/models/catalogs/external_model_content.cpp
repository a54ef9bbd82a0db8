/*
 * Opens the models role of a delivery session and builds the tables that answer lookups of models,
 * weapons, ground items and armor. Open runs an Opening, which loads the signed metadata job,
 * merges its banks of models, and then adds weapons and armor, whose checks need the models to be
 * present. Each metadata file that is used gets recorded, and a file left over fails the opening.
 * Decoded banks can come from a cache directory; a DataError during such an attempt leads to a
 * second one without the cache. Armor is either held in memory or loaded by shard in ResolveArmor.
 */
#include "models/catalogs/external_model_content.h"

#include <algorithm>
#include <unordered_set>

#include "content/parallel_steps.h"
#include "content/profile_span.h"
#include "content/trust/signed_json.h"
#include "content/update/game_download_plan.h"
#include "measure/perf_flags.h"
#include "models/catalogs/external_model_documents.h"
#include "models/catalogs/local_armor_catalog.h"
#include "models/catalogs/model_metadata_cache.h"
#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Bank = ModelMetadataCache::Bank;
using Session = std::shared_ptr<ContentDeliverySession>;

constexpr const char* MetadataPath = "models-content-index.json";
constexpr std::int64_t IndexLimit = Mebibyte, MetadataLimit = 8 * Mebibyte;
constexpr std::size_t MaximumFiles = 262'144, MaxBindings = 100'000, MaxGroundItems = 200'000;
constexpr int DecodeLanes = 2, PrepareLanes = 4;

// The separators keep numbers apart: slot 1 with item 57 gives "mfighter:1:57", slot 15 with item
// 7 gives "mfighter:15:7".
std::string ArmorKey(std::string_view profile, int slot, int item) { return Concat(profile, ":", slot, ":", item); }
bool HoldsNpcs(const ExternalModelBank& bank) { return bank.kind == "world-npcs"; }
std::int64_t LimitOf(const ExternalModelBank& bank) {
  return HoldsNpcs(bank) ? WorldNPCCatalog::MaxManifestBytes : MetadataLimit;
}

// The returned views refer to ids owned by the session, which must outlive the set.
std::unordered_set<std::string_view> AdvertisedModels(const ContentDeliverySession& session) {
  std::unordered_set<std::string_view> models;
  bool hasMetadata = false;
  // Repeated ids have already been rejected by the role's index.
  for (const ContentDeliveryJob& job : session.Jobs()) {
    Demand(ModelCatalogIndex::ID(job.id), "Invalid advertised model job");
    const bool isIndex = job.kind == ExternalModelContent::MetadataKind;
    if (isIndex && job.id == ExternalModelContent::MetadataJob) {
      hasMetadata = true;
    } else if (!isIndex || (job.id != "mobile-visuals-astc" && job.id != "mobile-visuals-etc2")) {
      // Whatever is neither the metadata job nor one of the two mobile visual indexes has to be a
      // model with a new id.
      Demand(job.kind == "models" && models.insert(job.id).second, "Unexpected/repeated models role job");
    }
  }
  Demand(hasMetadata && !models.empty() && models.size() <= ModelCatalogIndex::MaxModels,
         "Authoritative model metadata job missing/repeated");
  return models;
}

// Stands outside Opening so that the armor shard reader can still call it after the opening has
// ended.
Task<Bytes> ReadMetadata(const Session& session, const CatalogDeliveryFile& file, CancelToken token) {
  return GameDownloadPlan::Read(session, ExternalModelContent::MetadataJob, file, std::move(token));
}

// Checks the files of one model and changes nothing shared, which lets AddModels run it on several
// lanes. Repeated ids are found later, in Commit.
void Prepare(const std::string& id, const std::vector<ModelCatalogFile>& outputs) {
  if (!ModelCatalogIndex::ID(id) || outputs.empty() || outputs.size() > ModelCatalogIndex::MaxOutputs)
    throw DataError("Invalid/repeated source model job: " + id);
  Demand(ModelCatalogIndex::TakeInventory(outputs, "Source model output aliases", "Ambiguous source model geometry")
             .hasCompanion,
         "External source model ASTC geometry/companion missing");
}

// Returns pointers into `manifest`, so the caller must keep it alive. One model that is not
// converted fails the whole bank.
std::vector<const ModelCatalogSourceJob*> ConvertedModels(const ExternalModelSourceManifest& manifest) {
  Demand(manifest.schemaVersion == 1 && !manifest.jobs.empty() && manifest.jobs.size() <= ModelCatalogIndex::MaxModels,
         "Source model manifest coverage");
  std::unordered_set<std::string_view> ids;
  std::vector<const ModelCatalogSourceJob*> selected;
  for (const ModelCatalogSourceJob& job : manifest.jobs) {
    Demand(ModelCatalogIndex::ID(job.id) && ids.insert(job.id).second, "Source job identity/repetition");
    // Jobs of other kinds are left out, but their ids have already taken part in the test for
    // repetition.
    if (job.kind != "models") continue;
    if (job.status != "converted") throw DataError("Incomplete source model: " + job.id);
    selected.push_back(&job);
  }
  Demand(!selected.empty(), "Source bank contains no converted models");
  return selected;
}

// False for a cache miss, and when the number, order, roots or kinds of the banks differ. AddBanks
// picks the document type from the stored variant, so a stored bank of the wrong kind must not get
// through.
bool Fits(const Snapshot<ModelMetadataCache::Stored>& cached, const std::vector<ExternalModelBank>& banks) {
  return cached && std::ranges::equal(cached->banks, banks, [](const Bank& stored, const ExternalModelBank& bank) {
           return stored.root == bank.root &&
                  std::holds_alternative<WorldNPCManifest>(stored.document) == HoldsNpcs(bank);
         });
}

}  // namespace

// One attempt to open the role, with the data that is needed only during it.
class ExternalModelContent::Opening final : public WorkerTasks {
 public:
  Opening(Session session, CancelToken token, FilePath cacheDirectory)
      : session(std::move(session)), token(std::move(token)), cacheDirectory(std::move(cacheDirectory)) {}

  Task<std::shared_ptr<ExternalModelContent>> Run() {
    if (!PerfFlags::compactCatalog) content->models = ModelFileTable(ModelFileTable::Paths::Whole);
    co_await ToWorker();
    // Taken first, so a role without its metadata job or without models fails before anything is
    // loaded.
    const std::unordered_set<std::string_view> advertised = AdvertisedModels(*session);
    metadata = co_await session->LoadJob(MetadataJob, token);
    const CatalogDeliveryFile& file = metadata->File(MetadataPath);
    // Reading the index through Read also marks it as used, which the count of used files below
    // depends on.
    index = FromSignedJson<ExternalModelContentIndex>(co_await Read({file.path, file.sha256, file.bytes}, IndexLimit));
    const bool flat = index.armorBindingFormat == "flat";
    Demand(index.schemaVersion == 1 && index.textureEncoding == Encoding() && !index.banks.empty() &&
               index.banks.size() <= ModelCatalogIndex::MaxBanks && (flat || index.armorBindingFormat == "sharded"),
           "External model metadata schema/encoding");

    // The banks come first because weapon, ground item and armor checks ask whether `content`
    // contains a model.
    co_await AddBanks();
    // Equal sizes alone are not enough: {a, b} and {a, c} both have two ids, and only the lookup
    // of c shows the difference.
    Demand(content->npcs && content->IDs().size() == advertised.size() &&
               std::ranges::all_of(content->IDs(), [&](const std::string& id) { return advertised.contains(id); }),
           "Models role and source metadata job sets differ");
    co_await AddWeapons();
    {
      const ProfileSpan span("metadata", flat ? "armor flat" : "armor sharded");
      co_await (flat ? AddFlatArmor() : OpenShardedArmor());
    }
    // `used` holds only paths found in the metadata job, so equal counts mean that no signed file
    // was left out.
    Demand(used.size() == metadata->Files().size(), "Unused external model metadata outputs");
    token.ThrowIfCancelled();
    content->models.Seal();
    // Saving waits until all checks have passed, so rejected banks are not stored. The task takes
    // its own copies of the directory and the pointer because it may run after this opening is
    // gone.
    if (decodedAnew && !cacheDirectory.empty())
      PostToWorker([directory = cacheDirectory, banks = banks] { ModelMetadataCache::Save(directory, *banks); });
    co_return content;
  }

 private:
  // Ties a file named by the metadata to the signed job: path, size and hash must all agree. It
  // reads nothing, so it also serves files that are loaded later or not at all.
  void Reference(const ModelCatalogFile& file, std::int64_t maximum) {
    ModelCatalogIndex::Validate(file, maximum);
    const auto signedFile = std::ranges::find(metadata->Files(), file.path, &CatalogDeliveryFile::path);
    Demand(
        signedFile != metadata->Files().end() && signedFile->bytes == file.bytes && signedFile->sha256 == file.sha256,
        "Metadata file differs from signed job: " + file.path);
    used.insert(file.path);
  }

  Task<Bytes> Read(const ModelCatalogFile& file, std::int64_t maximum) {
    Reference(file, maximum);
    return ReadMetadata(session, metadata->File(file.path), token);
  }

  // Checks all bank headers, obtains the documents, and then merges them one after another in the
  // order of the index.
  Task<> AddBanks() {
    ProfileSpan whole("metadata", "banks merge+validate");
    whole.count = static_cast<int>(index.banks.size());
    std::unordered_set<std::string_view, HashNoCase, EqualNoCase> roots;
    for (const ExternalModelBank& bank : index.banks) {
      // A bank with the root "x" must name "x/world-npcs.json" if it holds NPCs, and
      // "x/manifest.json" otherwise. Roots that differ only in case count as repeated.
      Demand(ModelCatalogIndex::ID(bank.root) && roots.insert(bank.root).second &&
                 (HoldsNpcs(bank) || bank.kind == "models") &&
                 bank.manifest.path == bank.root + (HoldsNpcs(bank) ? "/world-npcs.json" : "/manifest.json"),
             "Source bank identity/path");
      // Done here for each bank, because a cache hit skips reading the manifests and they would
      // otherwise count as unused.
      Reference(bank.manifest, LimitOf(bank));
    }

    const std::int64_t started = LoadProfiler::Timestamp();
    co_await ObtainBanks();
    const double waitMs = LoadProfiler::Ms(started, LoadProfiler::Timestamp());
    double modelsMs = 0, npcsMs = 0;
    for (const Bank& bank : banks->banks) {
      token.ThrowIfCancelled();
      const std::int64_t begun = LoadProfiler::Timestamp();
      const auto* npcManifest = std::get_if<WorldNPCManifest>(&bank.document);
      if (npcManifest) {
        AddNpcs(*npcManifest);
      } else {
        // The document type is certain here: DecodeBank chooses it by the kind of bank, and Fits
        // has compared it for cached banks.
        co_await AddModels(ConvertedModels(std::get<ExternalModelSourceManifest>(bank.document)));
      }
      (npcManifest ? npcsMs : modelsMs) += LoadProfiler::Ms(begun, LoadProfiler::Timestamp());
    }
    LoadProfiler::SpanSince("metadata", "banks detail", started, std::ssize(outputs), content->ModelCount(),
                            Concat("wait=", int(waitMs), " models=", int(modelsMs), " npc=", int(npcsMs)));
  }

  // Leaves the documents in `banks`, either from the cache or freshly decoded. The key is derived
  // from the file list of the signed metadata job.
  Task<> ObtainBanks() {
    const std::string key = ModelMetadataCache::Key(metadata->Files());
    if (!cacheDirectory.empty()) {
      const std::int64_t started = LoadProfiler::Timestamp();
      banks = co_await ModelMetadataCache::TryLoad(cacheDirectory, key);
      LoadProfiler::SpanSince("metadata", banks ? "cache hit" : "cache miss", started);
      // On a hit `decodedAnew` stays false, so Run does not write the same data back. A miss or a
      // misfit goes on to decoding.
      if (Fits(banks, index.banks)) co_return;
    }
    // The list has its full size from the start, so each step writes to its own element and none
    // is moved while others run.
    const auto decoded = std::make_shared<ModelMetadataCache::Stored>(key, std::vector<Bank>(index.banks.size()));
    const ParallelStep decode = [&](int i, CancelToken step) {
      return DecodeBank(&index.banks[i], &decoded->banks[i], step);
    };
    // Awaiting the steps here keeps `decode` and the locals it refers to alive until they have
    // finished.
    co_await RunParallelSteps(static_cast<int>(index.banks.size()), DecodeLanes, decode, token);
    // Published only after every bank has been decoded, so a failed step cannot leave a
    // half-filled list here.
    banks = decoded;
    decodedAnew = true;
  }

  // Runs on several lanes at once, so it calls ReadMetadata and not Read, which would change the
  // shared set `used`. AddBanks has already checked the manifest against the signed job.
  Task<> DecodeBank(const ExternalModelBank* bank, Bank* decoded, CancelToken step) {
    const Bytes bytes = co_await ReadMetadata(session, metadata->File(bank->manifest.path), step);
    decoded->root = bank->root;
    if (HoldsNpcs(*bank)) {
      decoded->document = WorldNPCCatalog::Decode(bytes);
    } else {
      decoded->document = FromSignedJson<ExternalModelSourceManifest>(bytes, MetadataLimit);
    }
  }

  // The checks run in parallel, the additions afterwards one by one in job order, because Commit
  // changes tables shared by all models.
  Task<> AddModels(std::vector<const ModelCatalogSourceJob*> jobs) {
    const ParallelStep prepare = [&](int i, CancelToken) {
      Prepare(jobs[i]->id, jobs[i]->outputs);
      return Task<>::Done();
    };
    co_await RunParallelSteps(static_cast<int>(jobs.size()), PrepareLanes, prepare, token);
    for (const ModelCatalogSourceJob* job : jobs) Commit(job->id, job->outputs);
  }

  void AddNpcs(const WorldNPCManifest& manifest) {
    // A second NPC bank fails here. The absence of one is noticed in Run, after all banks are
    // merged.
    Demand(!content->npcs, "Exactly one world NPC appearance catalog required");
    content->npcs = std::make_shared<const WorldNPCCatalog>(manifest);
    Demand(manifest.textureEncoding == index.textureEncoding, "NPC model encoding differs from release");
    // `manifest` must be the one inside `banks`, since Commit keeps pointers to these files.
    for (const WorldNPCModel& model : manifest.models) {
      Prepare(model.id, model.files);
      Commit(model.id, model.files);
    }
  }

  // Adds a model. `outputs` refers to its files, which `banks` owns. Models may share files.
  void Commit(const std::string& id, const std::vector<ModelCatalogFile>& files) {
    if (!content->models.TryAdd(id, files)) throw DataError("Invalid/repeated source model job: " + id);
    for (const ModelCatalogFile& file : files) {
      // If the path is known, the earlier file is kept and returned. Keys ignore case, so "a/X"
      // finds "a/x" and the exact comparison below rejects it, while a truly shared file passes
      // with equal hash and size.
      const ModelCatalogFile& first = *outputs.try_emplace(file.path, &file).first->second;
      Demand(first.path == file.path && first.sha256 == file.sha256 && first.bytes == file.bytes,
             "Cross-model output identity collision");
      // Counts distinct paths, so a file shared by several models is charged once.
      Demand(outputs.size() <= MaximumFiles, "External model metadata budget");
    }
  }

  Task<> AddWeapons() {
    ProfileSpan span("metadata", "weapons", index.weapons.bytes);
    const auto manifest = FromSignedJson<ExternalWeaponManifest>(co_await Read(index.weapons, MetadataLimit));
    Demand(manifest.schemaVersion >= 1 && manifest.schemaVersion <= 3 && manifest.weapons &&
               manifest.weapons->size() <= MaxBindings,
           "External weapon bindings");
    for (const ExternalWeaponBinding& weapon : *manifest.weapons) {
      // The callback ties the validation to the models already merged, which is why AddBanks must
      // have finished.
      WeaponVisualBinding::Validate(manifest.schemaVersion, weapon,
                                    [&](const std::string& job) { return content->ContainsModel(job); });
      Demand(content->weapons.emplace(weapon.itemId, weapon).second, "Repeated external weapon binding");
    }
    Demand(manifest.groundItems.size() <= MaxGroundItems, "External ground item bindings");
    for (const ExternalGroundItemBinding& item : manifest.groundItems) {
      Demand(item.itemId >= 1 && content->ContainsModel(item.job), "External ground item binding");
      // An item has at most one ground model, but several items may name the same job.
      Demand(content->groundItems.emplace(item.itemId, item.job).second, "Repeated ground item binding");
    }
    span.count = static_cast<int>(content->weapons.size());
  }

  // Validates every binding during the opening and keeps it in memory, so ResolveArmor can answer
  // without reading a file.
  Task<> AddFlatArmor() {
    const auto manifest = FromSignedJson<ExternalArmorManifest>(co_await Read(index.armorBindings, MetadataLimit));
    Demand(manifest.schemaVersion == 1 && manifest.armor && manifest.armor->size() <= MaxBindings,
           "External armor bindings");
    for (const ArmorBinding& binding : *manifest.armor) {
      content->ValidateArmor(binding);
      Demand(content->flatArmor.emplace(ArmorKey(binding.profile, binding.slot, binding.itemId), binding).second,
             "Repeated external armor binding");
    }
  }

  // Reads only the index of the shards. The shards are checked against the signed job now and
  // loaded on demand, so their bindings are validated in ResolveArmor.
  Task<> OpenShardedArmor() {
    const ModelCatalogFile& file = index.armorBindings;
    const auto manifest = FromSignedJson<ArmorBindingManifest>(co_await Read(file, LocalArmorCatalog::MaxIndexBytes));
    // Keeps the folder with its slash: "x/y.json" gives "x/". Without a slash rfind returns npos,
    // adding 1 wraps to 0, and the prefix is empty.
    const std::string prefix = file.path.substr(0, file.path.rfind('/') + 1);
    Demand(file.path == prefix + LocalArmorCatalog::IndexPath, "Armor binding index path");
    Demand(!manifest.sourceCatalog.path.empty() && !manifest.shards.empty(), "Armor binding evidence missing");
    const auto isArmor = [](const std::string& id) { return id.starts_with(ArmorAppearanceRules::JobPrefix); };
    // The index states how many armor models it covers, and this must match the merged ids that
    // begin with the armor prefix.
    Demand(std::ranges::count_if(content->IDs(), isArmor) == manifest.models,
           "Armor binding/model bank coverage differs");
    // Paths in the armor index are relative to its folder, while the signed job lists them in
    // full.
    const auto below = [&](const ModelCatalogFile& relative) {
      return ModelCatalogFile{prefix + relative.path, relative.sha256, relative.bytes};
    };
    // The source catalog is not read here. Referencing it verifies its entry and counts it as
    // used.
    Reference(below(manifest.sourceCatalog), ModelCatalogIndex::MaxPayloadBytes);
    for (const ArmorBindingHeader& shard : manifest.shards)
      Reference(below(shard.descriptor), LocalArmorCatalog::MaxShardBytes);

    // The catalog outlives this opening, so the reader must not refer to it.
    const CatalogReader read = [session = session, job = metadata, prefix](std::string path, std::int64_t limit, bool,
                                                                           CancelToken reading) {
      const CatalogDeliveryFile& shard = job->File(prefix + path);
      // The signed size is compared with the limit before any reading starts.
      Demand(shard.bytes <= limit, "Armor metadata exceeds reader bound");
      return ReadMetadata(session, shard, std::move(reading));
    };
    content->shardedArmor = std::make_shared<LocalArmorCatalog>(manifest, read);
  }

  const Session session;
  const CancelToken token;
  const FilePath cacheDirectory;
  // Handed out only at the end of Run, so a failed attempt leaves the caller no partly filled
  // content.
  const std::shared_ptr<ExternalModelContent> content = std::make_shared<ExternalModelContent>();
  Snapshot<ContentJobIndex> metadata;
  ExternalModelContentIndex index;
  std::unordered_set<std::string> used;  // files of the metadata job
  // Owns the files that `outputs` points to, so it must not be replaced once models have been
  // committed.
  Snapshot<ModelMetadataCache::Stored> banks;
  bool decodedAnew = false;
  // The first file committed under each path, used to detect models that disagree about a shared
  // file.
  std::unordered_map<std::string_view, const ModelCatalogFile*, HashNoCase, EqualNoCase> outputs;
};

Task<std::shared_ptr<ExternalModelContent>> ExternalModelContent::Open(Session session, CancelToken token,
                                                                       FilePath cacheDirectory) {
  if (!session || session->Role() != "models") throw ArgumentError("Models role session required");
  co_await ToWorker();
  if (!cacheDirectory.empty()) {
    try {
      // The co_await has to stay inside the try block, so that errors from the running attempt are
      // caught here.
      co_return co_await std::make_shared<Opening>(session, token, cacheDirectory)->Run();
    } catch (const DataError& error) {
      // Only a DataError gets here; other errors go straight to the caller. The second attempt
      // stands after the block because a handler may not contain co_await.
      LogWarning("OVStartupTiming model metadata cache rejected · ", error.Message());
      ModelMetadataCache::Delete(cacheDirectory);
    }
  }
  // The empty path turns off both reading and saving of the cache. If the signed data itself is at
  // fault, the same check fails again and the error reaches the caller.
  co_return co_await std::make_shared<Opening>(session, token, FilePath())->Run();
}

ModelCatalogFile ExternalModelContent::Geometry(const std::string& id) const {
  // Every admitted model has a geometry file.
  std::optional<ModelCatalogFile> geometry = models.Geometry(id);
  if (!geometry) throw DataError("Model absent from authoritative metadata: " + id);
  return *std::move(geometry);
}

// Compares a job descriptor, loaded separately, with what the metadata says about the model of
// that id.
void ExternalModelContent::ValidateModelJob(const ContentJobIndex& job) const {
  Demand(job.Kind() == "models", "Model descriptor absent from authoritative source metadata");
  models.Validate(job.ID(), job);
}

// Returns null when the item has no binding. The pointer refers to the table of this content and
// must not outlive it.
const ExternalWeaponBinding* ExternalModelContent::Weapon(int itemId) const {
  const auto found = weapons.find(itemId);
  return found == weapons.end() ? nullptr : &found->second;
}

const std::string* ExternalModelContent::GroundItem(int itemId) const {
  const auto found = groundItems.find(itemId);
  return found == groundItems.end() ? nullptr : &found->second;
}

// Returns no value when the item has no binding for this profile and slot, which is not an error.
Task<std::optional<ArmorBinding>> ExternalModelContent::ResolveArmor(std::string profile, int slot, int item,
                                                                     CancelToken token) {
  token.ThrowIfCancelled();
  // Only the sharded format sets `shardedArmor`, so its absence means that all bindings are
  // already in `flatArmor`.
  if (!shardedArmor) {
    const auto found = flatArmor.find(ArmorKey(profile, slot, item));
    co_return found == flatArmor.end() ? std::nullopt : std::optional(found->second);
  }
  std::optional<ArmorBinding> binding = co_await shardedArmor->Load(std::move(profile), slot, item, token);
  // Flat bindings passed this check during the opening; those from a shard are seen here for the
  // first time.
  if (binding) ValidateArmor(*binding);
  // Tested again because the caller may have cancelled while the shard was loading.
  token.ThrowIfCancelled();
  co_return binding;
}

// Shared by both armor formats. It requires the merged models, as each part must name a job that
// this content contains.
void ExternalModelContent::ValidateArmor(const ArmorBinding& binding) const {
  using Rules = ArmorAppearanceRules;
  Demand(binding.itemId > 0 && Rules::Slot(binding.slot) && Rules::Profile(binding.profile) && !binding.parts.empty() &&
             binding.parts.size() <= Rules::MaxParts && binding.hide.size() <= Rules::MaxHide,
         "External armor appearance identity");
  for (const ArmorBindingPart& part : binding.parts) {
    Demand(part.job.size() == Rules::JobLength && part.job.starts_with(Rules::JobPrefix) && ContainsModel(part.job) &&
               Rules::Part(part.part) && part.mesh.size() <= Rules::MaxMeshLength &&
               part.mesh.find('.') != std::string::npos,
           "External armor source part/model missing");
    Demand(Rules::Job(part.job), "External armor source job identity");
    // A letter may occur twice only with the same job and mesh. The part comes from this very
    // binding, as Conflicts requires.
    Demand(!Rules::Conflicts(binding, part), "Conflicting external armor source parts");
    Demand(Rules::MeshSegments(part.mesh), "External armor source mesh segment");
    Demand(Rules::MeshLetters(part.mesh), "External armor source mesh name");
  }
  // An empty list passes, {"u", "l"} passes, and {"u", "u"} fails because of the repeated letter.
  Demand(Rules::HideMask(binding.hide), "External armor hide mask");
}

}  // namespace orvessa
