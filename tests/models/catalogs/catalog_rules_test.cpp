/*
 * Checks the rules of the model, weapon, NPC and armor catalogs and of the metadata cache. Several
 * tests hand a sound sample to ExpectRefusals with a table, in which each row makes one small
 * change and names the refusal it must cause; an empty text stands for a change that is accepted.
 * Tests that load documents serialise such samples into a Shelf, pin the hash of the top document,
 * and count reads to show when something is fetched.
 */
#include <gmock/gmock.h>

#include "models/catalogs/local_armor_catalog.h"
#include "models/catalogs/local_model_catalog.h"
#include "models/catalogs/model_file_table.h"
#include "models/catalogs/model_metadata_cache.h"
#include "models/catalogs/weapon_visual_binding.h"
#include "runtime/json.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"
#include "support/hex.h"

namespace orvessa {
namespace {

using support::Await;
using support::ExpectRefusals;
using support::Refusal;

const std::string SomeHash(64, 'a'), ArmorJob = "armor-0123456789abcdef01234567";

// No file stands behind such a record; its hash and size only have to be well formed for rules
// that look at records alone.
ModelCatalogFile FileAt(std::string path) { return {std::move(path), SomeHash, 10}; }

// Files in memory, which count how often they are read.
struct Shelf {
  // An empty path files the text under the name that BlobOf derives from its content. The returned
  // record has the real hash and size, so a parent document can embed it and pass the hash check
  // on loading.
  ModelCatalogFile Put(std::string path, const std::string& text) {
    const DeliveredFile blob = support::BlobOf(AsBytes(text));
    if (path.empty()) path = blob.path;
    files[path] = text;
    return {path, blob.sha256, blob.bytes};
  }
  // The reader keeps a pointer to this shelf, which must therefore outlive it. A path that was
  // never put throws from at(), after the read has been counted.
  CatalogReader Reader() {
    return [this](std::string path, std::int64_t, bool, CancelToken) {
      ++reads;
      return Task<Bytes>::Done(ToBytes(files.at(path)));
    };
  }

  std::map<std::string, std::string> files;
  std::atomic<int> reads = 0;
};

TEST(ModelCatalog, PathsStayBelowTheirRoot) {
  // Dots are refused only as a whole segment: ".a" and "..b" are names, "." and ".." are not.
  for (const char* path : {"a", "a b/c!.glb", "модели/я", ".a/..b"})
    EXPECT_TRUE(ModelCatalogIndex::SafePath(path)) << path;
  for (const char* path : {"", "/a", "a/", "a//b", "./a", "a/../b", "a\\b", "c:a", "a?b", "a#b", "a%2e"})
    EXPECT_FALSE(ModelCatalogIndex::SafePath(path)) << path;
  EXPECT_FALSE(ModelCatalogIndex::SafePath(std::string(1025, 'a')));
}

struct PackagedModels {
  explicit PackagedModels(int count) {
    banks = {1, count, {{.astc = {"bank", SomeHash, 10, count}}}};
    for (int i = 0; i < count; ++i) {
      const std::string id = Concat("m", i);
      // The descriptor must be complete before it is serialised, because the catalog pins the hash
      // of that very text. Each round overwrites the member, so for a count of 2 it ends as "m1".
      descriptor = {1,
                    "bank",
                    FileAt("manifest.json"),
                    {id, "models", "converted", {FileAt("a.glb"), FileAt("a.glb.astc.json")}}};
      catalog.jobs.push_back({id, "models", {}});
      descriptors.push_back(ToJson(descriptor));
      const DeliveredFile blob = support::BlobOf(AsBytes(descriptors.back()));
      catalog.jobs.back().descriptor = {blob.path, blob.sha256, blob.bytes};
    }
  }

  ModelCatalogManifest catalog{1, "ASTC", FileAt("bank-index.json")};
  ModelBankManifest banks;
  ModelCatalogDescriptor descriptor;  // of the last model
  std::vector<std::string> descriptors;
};

TEST(ModelCatalog, CatalogBankAndDescriptorMustAgree) {
  const std::string differs = "Model descriptor differs from bank/catalog",
                    inventory = "Model geometry/encoding/metadata budget";
  // An output "A.GLB" beside "a.glb" is an alias, so paths are told apart without regard to case.
  // Spelling is still exact elsewhere: the encoding "astc", the geometry "a.GLB" and an upper-case
  // hash are all refused.
  ExpectRefusals<PackagedModels>(
      PackagedModels(2),
      [](const PackagedModels& m) { ModelCatalogIndex(m.catalog, m.banks).Select("m1", m.descriptor); },
      {{[](auto& m) { m.catalog.textureEncoding = "astc"; }, "Model catalog/bank coverage"},
       {[](auto& m) { m.catalog.textureEncoding = "PNG"; }, "Model bank bundle identity"},
       {[](auto& m) { m.banks.bundles.push_back({.astc = {"BANK", SomeHash, 10, 1}}); }, "Model bank bundle identity"},
       {[](auto& m) { m.banks.bundles[0].astc.jobs = 1; }, "Model bank bundle count"},
       {[](auto& m) { m.catalog.jobs[0].id = "m1"; }, "Model descriptor identity/repetition"},
       {[](auto& m) { m.catalog.jobs[0].descriptor.path = "elsewhere"; }, "Model descriptor identity/repetition"},
       {[](auto& m) { m.catalog.jobs[1].id = "other"; }, "Model absent from pinned catalog"},
       {[](auto& m) { m.descriptor.sourceJob.id = "m0"; }, differs},
       {[](auto& m) { m.descriptor.sourceManifest.bytes = 11; }, differs},
       {[](auto& m) { m.descriptor.sourceJob.outputs[0].sha256 = ToUpper(SomeHash); },
        "Model file identity/path/budget"},
       {[](auto& m) { m.descriptor.sourceJob.outputs.push_back(FileAt("A.GLB")); }, "Model output aliases"},
       {[](auto& m) { m.descriptor.sourceJob.outputs.push_back(FileAt("b.glb")); }, "Ambiguous model geometry"},
       {[](auto& m) { m.descriptor.sourceJob.outputs[0].path = "a.GLB"; }, inventory},
       {[](auto& m) { m.descriptor.sourceJob.outputs.pop_back(); }, inventory}});
}

TEST(LocalModelCatalog, ReadsOnlyWhatItsPinNamesAndKeepsTheLastSixteen) {
  PackagedModels models(17);
  Shelf shelf;
  for (const std::string& text : models.descriptors) shelf.Put("", text);
  // The true record of the bank index must be in the catalog before the catalog is serialised,
  // since the pin is the hash of that whole text.
  models.catalog.bankIndex = shelf.Put("bank-index.json", ToJson(models.banks));
  const std::string pin = shelf.Put("model-catalog.json", ToJson(models.catalog)).sha256;
  const auto open = [&](std::string hash) {
    return Await(LocalModelCatalog::Open(hash, shelf.Reader(), shelf.Reader(), {}));
  };
  EXPECT_EQ(Refusal([&] { open(SomeHash); }), "Model file hash");

  const auto catalog = open(pin);
  const auto readsFor = [&](int model) {
    shelf.reads = 0;
    EXPECT_EQ(Await(catalog->Load(Concat("m", model), {}))->root, "bank");
    return shelf.reads.load();
  };
  // Models 0 to 15 fill the cache at one read each. The hit on m0 then leaves m1 as the one used
  // longest ago, so m16 pushes out m1 while m0 stays.
  for (int i = 0; i < 16; ++i) EXPECT_EQ(readsFor(i), 1);
  EXPECT_EQ(readsFor(0), 0);
  EXPECT_EQ(readsFor(16), 1);
  EXPECT_EQ(readsFor(0), 0);
  // Puts m2's text under m1's path: an answer from memory would not notice, but a fresh read fails
  // the hash check.
  shelf.files[models.catalog.jobs[1].descriptor.path] = models.descriptors[2];
  EXPECT_EQ(Refusal([&] { readsFor(1); }), "Model file hash") << "it was used longest ago, and is read again";
  // Each of the sixteen models counts 128 for each of its two files, plus two for each character
  // of their paths (5 and 15) and hashes (64 each): 256 + 296 = 552, or 8832 in all.
  EXPECT_EQ(catalog->CachedMetadataBytes(), 16 * (2 * 128 + 2 * (5 + 15 + 2 * 64)));
}

TEST(ModelFileTable, GivesBackThePathsThatItTook) {
  const std::string other(64, '7');
  // The runs of 64 digits stand as a folder, inside a longer folder name and as a whole path, some
  // equal to the file's own hash and some not. The last size exceeds 32 bits.
  const std::vector<ModelCatalogFile> files{{"textures/" + other + "/mip.astc", SomeHash, 1},
                                            {other + "0/" + other + ".GLB", other, 2},
                                            {other, other, 3},
                                            {"b/" + SomeHash + ".glb", other, 5'000'000'000}};
  ModelFileTable table;
  EXPECT_TRUE(table.TryAdd("first", {FileAt("first.glb")}));
  EXPECT_TRUE(table.TryAdd("second", files));
  EXPECT_FALSE(table.TryAdd("first", files));
  table.Seal();
  EXPECT_EQ(ToJson(*table.Files("second")), ToJson(files));
  // The earlier ".GLB" is passed over, so the extension is matched with its case.
  EXPECT_EQ(ToJson(*table.Geometry("second")), ToJson(files[3]));
  EXPECT_EQ(table.Geometry("first")->path, "first.glb");
  EXPECT_FALSE(table.Files("third") || table.Geometry("third"));
}

TEST(WeaponVisualBinding, OnlyWellFormedWeaponsPass) {
  struct Case {
    int schema;
    ExternalWeaponBinding weapon;
  };
  const std::string invalid = "Invalid weapon visual binding",
                    pair = "Paired weapon requires exact right and left source attachments";
  // The attachments are reset, not cleared, because a single weapon with an empty list is still
  // refused.
  const auto single = [](Case& c, const char* family) { c.weapon.family = family, c.weapon.attachments.reset(); };
  // Under schema 2 the pair passes for item 7 but not for item 5, and under schema 1 not even for
  // item 7. Right must come before left, so reversing the same two attachments is refused.
  ExpectRefusals<Case>(
      {3, {5, "weapon-7", "Dual", false, {{{"weapon-7", false}, {"weapon-7-left", true}}}}},
      [](const Case& c) {
        WeaponVisualBinding::Validate(c.schema, c.weapon, [](auto& job) { return job != "weapon-8"; });
      },
      {{[](auto& c) { c.schema = 2; }, invalid},
       {[](auto& c) { c.schema = 2, c.weapon.itemId = 7; }, ""},
       {[](auto& c) { c.schema = 1, c.weapon.itemId = 7; }, pair},
       {[](auto& c) { c.weapon.job = "weapon-07"; }, invalid},
       {[](auto& c) { std::ranges::reverse(*c.weapon.attachments); }, pair},
       {[](auto& c) { c.weapon.family = "1HS", c.weapon.attachments->clear(); },
        "Single weapon cannot declare paired attachments"},
       {[&](auto& c) { single(c, "Shield"); }, invalid},
       {[&](auto& c) { single(c, "FishingRod"), c.weapon.leftHand = true; }, invalid},
       {[&](auto& c) { single(c, "Bow"), c.weapon.job = "weapon-8"; }, "Weapon attachment absent from model set"}});
  // The binding names no hand, yet a bow comes out in the left one.
  EXPECT_TRUE(WeaponVisualBinding::Parts({1, "weapon-1", "Bow"}).at(0).leftHand);
  EXPECT_THROW(WeaponVisualBinding::Part("weapon-1", false, {}, 1), RangeError);
}

WorldNPCManifest OneWolf() {
  WorldNPCManifest manifest{1, "ASTC", SomeHash, SomeHash, SomeHash, SomeHash};
  manifest.models = {
      {"npc-wolf",
       {FileAt("models/npc-wolf/a.glb"), FileAt("models/npc-wolf/a.glb.astc.json"), FileAt("textures/t.astc")}}};
  // A drawScale of -1 is accepted beside an effective scale of 1.5, while 2 beside the same 1.5 is
  // refused.
  manifest.bindings = {
      {.npcId = 5,
       .jobId = "npc-wolf",
       .meshReference = "m",
       .classReference = "c",
       .drawScale = -1,
       .effectiveDrawScale = 1.5f,
       .leftHandMount = WorldNPCHandMount{"hand", "arm", SomeHash, "owner", SomeHash, 1, 0, 2}},
      {.npcId = 6, .meshReference = "m", .classReference = "c", .unavailable = "lost", .drawScale = -1}};
  return manifest;
}

TEST(WorldNPCCatalog, BindsEveryModelAndNothingElse) {
  // Files with the same path must agree: "npc-2" gives the shared texture 11 bytes where the wolf
  // gives 10. Erasing the first binding leaves the wolf without an NPC, which is refused too.
  ExpectRefusals<WorldNPCManifest>(
      OneWolf(), [](const WorldNPCManifest& manifest) { WorldNPCCatalog{manifest}; },
      {{[](auto& m) { m.models[0].id = "npc-Wolf"; }, "Invalid/repeated world NPC model"},
       {[](auto& m) { m.models[0].files[2].path = "textures/t.png"; }, "NPC file belongs to another model"},
       {[](auto& m) { m.models.push_back({"npc-2", {{"textures/t.astc", SomeHash, 11}}}); },
        "NPC file identity collision"},
       {[](auto& m) { m.textureEncoding = "PNG"; }, "NPC geometry/encoding inventory differs"},
       {[](auto& m) { m.bindings[1].npcId = 5; }, "Invalid/repeated world NPC binding"},
       {[](auto& m) { m.bindings[0].drawScale = 2; }, "Invalid/unverified NPC class defaults"},
       {[](auto& m) { m.bindings[0].groundSpeed = NAN; }, "Invalid/unverified NPC class defaults"},
       {[](auto& m) { m.bindings[0].rightHandItemId = 5; }, "Invalid NPC source hand item metadata"},
       {[](auto& m) { m.bindings[0].leftHandMount->boneIndex = 2; }, "Invalid source NPC hand attachment"},
       {[](auto& m) { m.bindings[0].jobId = "npc-5"; }, "NPC appearance model missing"},
       {[](auto& m) { m.bindings[1].jobId = "npc-wolf"; },
        "Unavailable NPC must not silently select another appearance"},
       {[](auto& m) { m.bindings.erase(m.bindings.begin()); }, "Unaddressed world NPC model"}});

  const WorldNPCCatalog catalog(WorldNPCCatalog::Decode(AsBytes(ToJson(OneWolf()))));
  EXPECT_TRUE(catalog.Find(5)->leftHandMount && !catalog.Find(5)->rightHandMount);
  // An NPC without a binding gets a name made from its number; one marked as unavailable throws
  // its stated reason instead.
  EXPECT_EQ(catalog.Resolve(5) + " " + catalog.Resolve(1234), "npc-wolf npc-1234");
  EXPECT_EQ(support::Thrown([&] { catalog.Resolve(6); }), "InvalidOperationError: lost");
}

TEST(WorldNPCCatalog, RefusesWhatReadsInTwoWays) {
  // A field name that differs only in case is refused rather than skipped, because a reader that
  // ignores case would take it for the real field.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {R"({"Bindings":[]})", "Ambiguous NPC bindings field"},
      {R"({"bindings":[{"NPC_ID":1}]})", "Ambiguous NPC binding field"},
      {R"({"bindings":[{"npc_id":1,"job_id":"a","Job_Id":"b"}]})", "Duplicate game JSON field"},
      {R"({"bindings":[{"npc_id":1,"left_hand_mount":7}]})", "NPC hand attachment must be an object or null"},
      {R"({"bindings":[{}]})", "NPC binding presence identity missing"},
      {R"({"bindings":[]} x)", "Incomplete or trailing NPC source JSON"}};
  for (const auto& [text, refusal] : cases)
    EXPECT_EQ(Refusal([&] { WorldNPCCatalog::Decode(AsBytes(text)); }), refusal);
}

TEST(LocalArmorCatalog, ChecksAShardWhenItIsFirstNeeded) {
  // The index is built from the already changed shard, so the hash fits and a refusal must come
  // from checking the content.
  const auto load = [](const ArmorBindingShard& shard) {
    Shelf shelf;
    const ArmorBindingManifest index{
        1, 2, 2, 1, FileAt("source-catalog.json"), {{"morc", 10, 2, shelf.Put("", ToJson(shard))}}};
    const auto catalog =
        Await(LocalArmorCatalog::Open(shelf.Put("armor-bindings.json", ToJson(index)).sha256, shelf.Reader(), {}));
    // Item 0 and a name without a shard are answered without reading a shard; the single read is
    // that of the index.
    EXPECT_FALSE(Await(catalog->Load("morc", 10, 0, {})) || Await(catalog->Load("forc", 10, 5, {})));
    EXPECT_EQ(shelf.reads, 1);
    EXPECT_EQ(Await(catalog->Load("morc", 10, 9, {})).value().parts[0].mesh, "set.plate");
    EXPECT_FALSE(Await(catalog->Load("morc", 10, 7, {})));
    EXPECT_EQ(shelf.reads, 2);
    EXPECT_THROW(Await(catalog->Load("morc", 7, 5, {})), ArgumentError);
  };
  // Repeating a part exactly is accepted, but a second part that differs only in its mesh
  // conflicts. Item 9 in first place collides with the second entry.
  ExpectRefusals<ArmorBindingShard>(
      {1,
       10,
       "morc",
       {{5, 10, "morc", {{ArmorJob, "set.coat", "u"}}, {"h", "u"}}, {9, 10, "morc", {{ArmorJob, "set.plate", "u"}}}}},
      load,
      {{[](auto& s) { s.slot = 11; }, "Armor shard differs from index"},
       {[](auto& s) { s.armor[0].itemId = 9; }, "Armor binding identity/order"},
       {[](auto& s) { s.armor[0].parts[0].job.back() = 'A'; }, "Armor source part"},
       {[](auto& s) { s.armor[0].parts[0].mesh = "set..coat"; }, "Armor source part"},
       {[](auto& s) { s.armor[0].parts.push_back(s.armor[0].parts[0]); }, ""},
       {[](auto& s) { s.armor[0].parts.push_back(s.armor[1].parts[0]); }, "Conflicting armor source parts"},
       {[](auto& s) { s.armor[0].hide = {"t"}; }, "Armor source hide mask"}});
}

class MetadataCache : public testing::Test {
 protected:
  // Stores this content with a valid checksum, and reads it.
  Snapshot<ModelMetadataCache::Stored> Read(Bytes content) {
    std::ranges::copy(Sha256::Of(content), std::back_inserter(content));
    folder.Write(ModelMetadataCache::FileName, content);
    return ModelMetadataCache::Read(folder.Path());
  }

  support::TempFolder folder;
};

TEST_F(MetadataCache, HasItsFixedLayout) {
  // The bytes are spelled out by hand, so a changed format shows here even if Save and Read still
  // agree.
  const std::string head = "4f564d43 02000000 01 6b", strings = " 02000000 01 61 01 70",
                    bank = " 01000000 01 72 00 01000000";
  const std::string jobs = " 01000000 01 00000000 00000000 01000000 01000000 01 01000000 00000000 0900000000000000";
  const Bytes file = support::FromHex(head + strings + bank + jobs);
  ModelMetadataCache::Save(folder.Path(),
                           {"k", {{"r", ExternalModelSourceManifest{1, {{"a", "a", "p", {{"p", "a", 9}}}}}}}});
  const std::string written = folder.ReadText(ModelMetadataCache::FileName);
  EXPECT_EQ(Hex(AsBytes(written)), Hex(file) + support::HashOf(file));
  ASSERT_TRUE(Read(file));

  EXPECT_TRUE(Read(support::FromHex(head + strings + bank + " 02000000 00 01 ffffffff ffffffff ffffffff ffffffff")))
      << "absent ones";
  // Read gives each of these a valid checksum, so they are refused for their structure; the first
  // merely has one byte too many.
  for (const std::string& damaged :
       {head + strings + bank + jobs + " 00", head + " 01000000 01 61" + bank + jobs,
        head + strings + bank + " 00001000 00000000", head + " ffffffff" + bank + " 00000000 00000000"})
    EXPECT_FALSE(Read(support::FromHex(damaged))) << damaged;
  folder.Write(ModelMetadataCache::FileName, Replace(written, "p", "q"));
  EXPECT_FALSE(ModelMetadataCache::Read(folder.Path()));
}

TEST_F(MetadataCache, ServesOnlyItsKey) {
  ModelMetadataCache::Save(folder.Path(), {"old", {{"npcs", OneWolf()}}});
  ModelMetadataCache::Preload(folder.Path());
  EXPECT_FALSE(Await(ModelMetadataCache::TryLoad(folder / "other", "old")));
  EXPECT_FALSE(Await(ModelMetadataCache::TryLoad(folder.Path(), "new")));
  const auto stored = Await(ModelMetadataCache::TryLoad(folder.Path(), "old"));
  EXPECT_EQ(ToJson(std::get<WorldNPCManifest>(stored->banks.at(0).document)), ToJson(OneWolf()));
  // The files are sorted before they are joined and hashed, so the order in which they are passed
  // does not change the key.
  EXPECT_EQ(ModelMetadataCache::Key({{"b", "2", 20}, {"a", "1", 10}}),
            support::HashOf(AsBytes("model-metadata-v1\na\n1\n10\nb\n2\n20")));
}

}  // namespace
}  // namespace orvessa
