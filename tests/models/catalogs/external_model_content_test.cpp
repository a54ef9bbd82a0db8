/*
 * Publishes small model releases to a test site and checks what ExternalModelContent makes of
 * them. A Role describes a release twice, as the jobs that are delivered and as the metadata that
 * speaks of them; Publish turns it into files, a manifest and an open session, and Open reads the
 * content from that session. Publish must therefore run before Open. The tests cover lookups,
 * contradictions between the two descriptions, and the metadata cache, which may save work but
 * must not change the answer.
 */
#include "models/catalogs/external_model_content.h"

#include <gmock/gmock.h>

#include "content/delivery/content_delivery_session.h"
#include "measure/perf_flags.h"
#include "models/catalogs/external_model_documents.h"
#include "models/catalogs/local_armor_catalog.h"
#include "models/catalogs/model_metadata_cache.h"
#include "runtime/json.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using support::Await;

const std::string SomeHash(64, 'a'), ArmorJob = "armor-0123456789abcdef01234567", Content = "a file";

ModelCatalogFile Record(std::string path, std::string_view content = Content) {
  return {std::move(path), support::HashOf(AsBytes(content)), std::ssize(content)};
}

// All models list the same texture. That is allowed because the records are identical; changing
// the hash in just one of them is the "Cross-model output identity collision" below.
ModelCatalogSourceJob ModelJob(const std::string& id) {
  const std::string glb = "models/" + id + "/a.glb";
  return {id, "models", "converted", {Record(glb), Record(glb + ".astc.json"), Record("textures/shared.astc")}};
}

// The descriptions of a release's models, and the jobs that it really delivers.
struct Role {
  // These jobs go into the signed manifest, while models and npcs only claim what it contains. A
  // case alters one side so that the two disagree.
  std::vector<ModelCatalogSourceJob> delivered{ModelJob("weapon-1"), ModelJob(ArmorJob), ModelJob("npc-1")};
  ExternalModelSourceManifest models{1, {ModelJob("weapon-1"), ModelJob(ArmorJob)}};
  WorldNPCManifest npcs{1,
                        "ASTC",
                        SomeHash,
                        SomeHash,
                        SomeHash,
                        SomeHash,
                        {{1, "npc-1", "m", "c", "", "", "", "", "", -1}},
                        {{"npc-1", ModelJob("npc-1").outputs}}};
  ExternalWeaponManifest weapons{3, {{{7, "weapon-1", "1HS"}}}, {{57, "weapon-1"}}};
  ArmorBinding coat{5, 10, "melf", {{ArmorJob, "set.coat", "u"}}};
  bool sharded = false, strayFile = false;
  // Runs when the other metadata files have been written but the index has not, so it can make the
  // index contradict them.
  std::function<void(ExternalModelContentIndex&)> changeIndex = [](auto&) {};
};

class ExternalModels : public testing::Test {
 protected:
  void Publish(Role role) {
    ModelCatalogSourceJob job{ExternalModelContent::MetadataJob, "model-index", "converted"};
    // Writes a metadata file and also lists it as an output of the metadata job. The result is a
    // copy of the record, so it stays valid when outputs grows.
    const auto add = [&](const std::string& path, const std::string& text) {
      site.WriteSource("models/" + path, AsBytes(text));
      return job.outputs.emplace_back(Record(path, text));
    };
    ExternalModelContentIndex index{1, "ASTC", role.sharded ? "sharded" : "flat"};
    index.banks = {{"models", "a", add("a/manifest.json", ToJson(role.models))},
                   {"world-npcs", "b", add("b/world-npcs.json", ToJson(role.npcs))}};
    index.weapons = add("weapons.json", ToJson(role.weapons));
    if (role.sharded) {
      const std::string shard = ToJson(ArmorBindingShard{1, 10, "melf", {role.coat}});
      const std::string blob = support::BlobOf(AsBytes(shard)).path;
      add("armor/" + blob, shard);
      add("armor/source-catalog.json", Content);
      // Paths inside this manifest are relative to its own folder, so the records are made anew
      // without the "armor/" that the job's outputs carry.
      const ArmorBindingManifest armor{
          1, 1, 1, 1, Record("source-catalog.json"), {{"melf", 10, 1, Record(blob, shard)}}};
      index.armorBindings = add("armor/armor-bindings.json", ToJson(armor));
    } else {
      index.armorBindings = add("armor.json", ToJson(ExternalArmorManifest{1, {{role.coat}}}));
    }
    if (role.strayFile) add("stray.json", Content);
    role.changeIndex(index);
    add("models-content-index.json", ToJson(index));

    for (const auto& model : role.delivered) {
      for (const auto& file : model.outputs) site.WriteSource("models/" + file.path, AsBytes(Content));
    }
    // The metadata job joins only after the loop above, which fills the outputs of the listed jobs
    // with Content and would otherwise overwrite the metadata just written.
    role.delivered.push_back(job);
    site.WriteSource("models/manifest.json", AsBytes(ToJson(ExternalModelSourceManifest{1, role.delivered})));
    site.maker.PublishStandalone("models", {site.source / "models"});
    session = Await(ContentDeliverySession::Open("models", releases, store, false, {}));
  }
  std::shared_ptr<ExternalModelContent> Open(FilePath cache = {}) {
    return Await(ExternalModelContent::Open(session, {}, cache));
  }

  // Must be declared before releases and store, whose initialisers use its server, folders and
  // key.
  support::ContentSite site;
  const std::shared_ptr<ReleaseFetcher> releases = std::make_shared<ReleaseFetcher>(
      std::make_shared<AssetBlobDownloader>(site.server.Origin(), site.cache, site.Downloads()));
  const std::shared_ptr<AssetReleaseStore> store =
      std::make_shared<AssetReleaseStore>(site.storage / "state", site.signer.PublicKey());
  std::shared_ptr<ContentDeliverySession> session;
};

TEST_F(ExternalModels, AnswersWithFlatAndWithShardedArmor) {
  for (const bool sharded : {false, true}) {
    Publish({.sharded = sharded});
    // The flag changes together with the armor format, so two of the four combinations are run.
    PerfFlags::compactCatalog.now = sharded;
    const auto content = Open();
    EXPECT_THAT(content->IDs(), testing::ElementsAre("weapon-1", ArmorJob, "npc-1"));
    EXPECT_EQ(content->Geometry("npc-1").path, "models/npc-1/a.glb");
    EXPECT_EQ(content->Weapon(7)->job + *content->GroundItem(57), "weapon-1weapon-1");
    EXPECT_FALSE(content->Weapon(57) || content->GroundItem(7));
    EXPECT_EQ(Await(content->ResolveArmor("melf", 10, 5, {})).value().parts.at(0).job, ArmorJob);
    EXPECT_FALSE(Await(content->ResolveArmor("felf", 10, 5, {})));
  }
}

TEST_F(ExternalModels, OneInconsistencyRefusesTheWholeRole) {
  const auto use = [&](const Role& role) {
    Publish(role);
    const auto content = Open();
    content->ValidateModelJob(*Await(session->LoadJob("weapon-1", {})));
    Await(content->ResolveArmor("melf", 10, 5, {}));
  };
  const std::string setsDiffer = "Models role and source metadata job sets differ",
                    noModel = "External armor source part/model missing";
  // A wrong hash on the shared texture is caught by comparing models. The same on the geometry,
  // which only weapon-1 lists, shows up when its delivered job is compared with the metadata. The
  // job ending in '0' is well formed but names no model.
  support::ExpectRefusals<Role>(
      {}, use,
      {{[](Role& r) { r.delivered.push_back(ModelJob("unknown")); }, setsDiffer},
       {[](Role& r) { r.delivered[2].id = "npc-2"; }, setsDiffer},
       {[](Role& r) { r.changeIndex = [](auto& index) { index.banks[0].root = "B"; }; }, "Source bank identity/path"},
       {[](Role& r) { r.changeIndex = [](auto& index) { index.weapons.sha256 = SomeHash; }; },
        "Metadata file differs from signed job: weapons.json"},
       {[](Role& r) { r.strayFile = true; }, "Unused external model metadata outputs"},
       {[](Role& r) { r.models.jobs[0].status = "failed"; }, "Incomplete source model: weapon-1"},
       {[](Role& r) { r.models.jobs[0].outputs[1].path += "x"; },
        "External source model ASTC geometry/companion missing"},
       {[](Role& r) { r.models.jobs[0].outputs[2].sha256 = SomeHash; }, "Cross-model output identity collision"},
       {[](Role& r) { r.models.jobs.push_back(ModelJob("npc-1")); }, "Invalid/repeated source model job: npc-1"},
       {[](Role& r) { r.weapons.groundItems[0].job = "purse"; }, "External ground item binding"},
       {[](Role& r) { r.coat.parts[0].mesh = "set..coat"; }, "External armor source mesh segment"},
       {[](Role& r) { r.coat.parts[0].job.back() = '0'; }, noModel},
       // These three faults are found only when the job or the shard is loaded.
       {[](Role& r) { r.sharded = true, r.coat.parts[0].job.back() = '0'; }, noModel},
       {[](Role& r) { r.models.jobs[0].outputs[0].sha256 = SomeHash; },
        "Model descriptor differs from source metadata: weapon-1"},
       {[](Role& r) { r.delivered[0].outputs.push_back(Record("more")); },
        "Model descriptor absent from authoritative source metadata"}});
}

TEST_F(ExternalModels, ACacheSparesTheBanksAndABadOneCostsASecondAttempt) {
  const support::LogLines log;
  const FilePath cache = site.storage / "derived";
  Publish({});
  Open(cache);
  // The cache file may appear only after Open has returned, so wait until it can be read.
  MainThread::RunUntil([&] { return ModelMetadataCache::Read(cache) != nullptr; });
  DeleteFile(session->Root() / "a/manifest.json");
  EXPECT_EQ(Open(cache)->ModelCount(), 3);
  EXPECT_FALSE(InfoOf(session->Root() / "a/manifest.json")) << "it was not needed";

  ModelMetadataCache::Stored stale = *ModelMetadataCache::Read(cache);
  // Drops the armor model from the cached bank but leaves the key alone, so the cache still seems
  // to fit the release. Only the comparison of two models with three jobs exposes it.
  std::get<ExternalModelSourceManifest>(stale.banks[0].document).jobs.pop_back();
  ModelMetadataCache::Save(cache, stale);
  EXPECT_EQ(Open(cache)->ModelCount(), 3);
  EXPECT_EQ(log.Count("model metadata cache rejected · Models role and source metadata job sets differ"), 1);
  EXPECT_FALSE(InfoOf(cache / ModelMetadataCache::FileName));
}

}  // namespace
}  // namespace orvessa
