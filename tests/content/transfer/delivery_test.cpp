/*
 * Takes releases from the maker that publishes them to the client that uses them: a source tree is
 * written, published to the local server and fetched through a coordinator. DeliveryTest holds one
 * client and the helpers that publish, open a role and cut a file into chunks. The tests follow
 * content through chunked assembly, download plans, role sessions and archives, and check which
 * mismatch is refused and what is left on disk. The last two turn to the maker itself, which must
 * repair a damaged tree and publish nothing from sources it cannot use.
 */
#include <gmock/gmock.h>

#include "content/archives/archive_index.h"
#include "content/delivery/bank_metadata_stats.h"
#include "content/delivery/ui_delivery_data.h"
#include "content/release/game_role_content.h"
#include "content/trust/release_names.h"
#include "content/trust/signed_json.h"
#include "content/update/game_download_plan.h"
#include "runtime/text.h"
#include "runtime/wait.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using namespace support;
using testing::ElementsAre;
using testing::Pair;

struct DeliveryTest : testing::Test, ContentSite {
  DeliveryTest() { WriteRequiredRoles(); }

  // Publishing comes first, as the check can only find what the server already offers. The result
  // is a candidate; nothing is activated here.
  GameSnapshot Checked(const ReleaseOptions& options = {}) const {
    Publish(options);
    return Await(client.coordinator->CheckForUpdate({}));
  }
  std::shared_ptr<ContentDeliverySession> Open(const GameSnapshot& release, const char* role) const {
    return Await(GameRoleContent(client.coordinator).OpenContent(release, role, false, {}));
  }
  // Cuts the content into pieces of ContentChunkBytes, the last one shorter, and offers each as a
  // blob of its own with its offset. Content five bytes over one chunk gives two chunks, and empty
  // content gives none.
  CatalogDeliveryFile OfferFile(std::string path, const Bytes& content) const {
    CatalogDeliveryFile file{std::move(path), HashOf(content), std::ssize(content)};
    for (std::int64_t at = 0; at < file.bytes; at += ContentChunkBytes) {
      file.chunks.push_back(
          {at, OfferBlob(ByteSpan(content).subspan(at, std::min(ContentChunkBytes, file.bytes - at)))});
    }
    return file;
  }
  // Makes a new assembler on each call, so two calls share the folder on disk and the downloader
  // but no assembler object.
  std::shared_ptr<ChunkedFileAssembler> Assembler(std::string_view header = {}) const {
    return std::make_shared<ChunkedFileAssembler>(cache / "databases", client.downloader, ToBytes(header));
  }

  const ContentClient client = NewClient();
};

TEST_F(DeliveryTest, AFileIsAssembledOnceFromItsChunks) {
  const Bytes content = Noise(ContentChunkBytes + 5, 1);
  const CatalogDeliveryFile file = OfferFile("a/file", content);
  folder.Write(cache / "databases/a/file", "wrong");
  // Leftovers lie under both names: a wrong finished file and an unfinished one four bytes longer
  // than the target, whose tail would survive if it were merely written over.
  folder.Write(cache / "databases/a/file.assembling", Noise(ContentChunkBytes + 9, 2));
  // Offline the chunks cannot be had, and the wrong file already there must not be accepted in
  // their place.
  EXPECT_THROW(Await(Assembler()->Ensure(file, true, {})), IoError);

  std::vector<int> ready[2];
  std::vector<Task<FilePath>> both;
  for (auto& seen : ready)
    both.push_back(Assembler()->Ensure(file, false, {}, [&](auto p) { seen.push_back(p.readyChunks); }));
  EXPECT_TRUE(ReadFile(Await(WhenAll(both))[0], MaxBlobBytes) == content);
  // One caller does the work and sees 0, 1 and 2 chunks; the other finds the file ready and sees
  // just 2. Either may come first. Two requests in all show that no chunk was fetched twice.
  EXPECT_THAT(ready, testing::UnorderedElementsAre(ElementsAre(0, 1, 2), ElementsAre(2)));
  EXPECT_THAT(FilesIn(cache / "databases"), ElementsAre("a/file"));
  EXPECT_EQ(server.Count(), 2);
}

TEST_F(DeliveryTest, AFailedAssemblyLeavesNothing) {
  CatalogDeliveryFile file = OfferFile("file", ToBytes("SQLite"));
  const auto refusal = [&](std::string_view header) {
    return Refusal([&] { Await(Assembler(header)->Ensure(file, false, {})); });
  };
  EXPECT_EQ(refusal("SQLx"), "Asset header differs");
  // This header is longer than the six bytes of the file, so it cannot match although the file
  // agrees with its beginning.
  EXPECT_EQ(refusal("SQLite format"), "Asset header differs");
  file.sha256 = HashOf({});
  EXPECT_EQ(refusal("SQL"), "Assembled asset size/hash differs");
  const DeliveredFile& chunk = file.chunks[0].blob;
  // The damaged chunk has the right length and header and the ledger vouches for it. It is still
  // caught by its hash while being copied, before the hash of the whole file is looked at.
  client.downloader->VerifiedFiles().Remember(folder.Write(cache / chunk.path, "SQLost"), chunk.sha256);
  EXPECT_EQ(refusal("SQL"), "Cached chunk size/hash changed during assembly");
  EXPECT_TRUE(FilesIn(cache / "databases").empty());
  for (const char* name : {"file.assembling", "file"}) {
    // A link under the working name or the final name would lead the writes outside the cache, so
    // both are refused.
    std::filesystem::create_symlink(folder / "outside", cache / "databases" / name);
    EXPECT_EQ(refusal("SQL"), CacheLinks.fileError) << name;
    DeleteFile(cache / "databases" / name);
  }
  EXPECT_EQ(Refusal([&] { ChunkedFileAssembler(cache / "../beside", client.downloader); }),
            "Assembly root must be inside the private blob cache");
}

TEST_F(DeliveryTest, APlanHoldsEachFileOnceAndEndsWithTheFailureNotItsCancellations) {
  for (int i = 0; i < 10; ++i) WriteSource(Concat("models/models/crowd/", i), Noise(100, i));
  const auto session = Open(Checked(), "models");
  const std::int64_t readsBefore = BankMetadataStats::jobDescriptorReads;
  // Two loads started together share one read of the job's descriptor, as the counter shows.
  const auto jobs = Await(WhenAll(std::vector{session->LoadJob("crowd", {}), session->LoadJob("crowd", {})}));
  EXPECT_EQ(BankMetadataStats::jobDescriptorReads - readsBefore, 1);

  const auto plan = std::make_shared<GameDownloadPlan>();
  for (const CatalogDeliveryFile& file : jobs[0]->Files()) plan->Add(session, "crowd", file);
  // This file is already in the plan from the loop above. Ten files of 100 bytes still make 1000,
  // so it was not counted twice.
  Await(plan->AddFile(session, "crowd", "crowd/3", {}));
  CatalogDeliveryFile other = jobs[0]->File("crowd/3");
  // The same path with one more byte is a contradiction between jobs, and the plan refuses it
  // instead of choosing one.
  ++other.bytes;
  EXPECT_EQ(Refusal([&] { plan->Add(session, "hero", other); }), "Selected jobs disagree on a shared file identity");
  EXPECT_EQ(plan->TotalBytes(), 1000);

  const CancelSource player;
  server.Misbehave("blobs", faults::Stall());
  const Task<> running = plan->Ensure(player.Token());
  // While a run is under way the plan can neither be started again nor extended, so its totals
  // hold until the run ends.
  EXPECT_THROW(Await(plan->Ensure({})), InvalidOperationError);
  EXPECT_THROW(plan->Add(session, "crowd", other), InvalidOperationError);
  player.Cancel();
  EXPECT_THROW(Await(running), CancelledError);

  server.Behave();
  // One blob fails for good while the others stall. The plan has to cancel those, and must then
  // report the 404 that began it and not the cancellations that followed.
  server.Misbehave(BlobOf(Noise(100, 4)).path, faults::Status(404));
  server.Misbehave("blobs", faults::Stall());
  EXPECT_THROW(Await(plan->Ensure({})), AssetHttpStatusError);

  server.Behave();
  std::string last;
  Await(
      plan->Ensure({}, [&](GameUpdateProgress progress) { last = Concat(progress.detail, " ", progress.readyBytes); }));
  EXPECT_EQ(last, "Проверено ресурсов: 10 из 10 1000");
  // A new index knows the file by its stamp, so the plan has saved its verifications to the ledger
  // for the next start.
  EXPECT_TRUE(VerifiedFileIndex(cache).MatchesStamp(session->Root() / "crowd/9", HashOf(Noise(100, 9)), 100));
  EXPECT_EQ(Await(GameDownloadPlan::Read(session, "crowd", jobs[0]->File("crowd/3"), {})), Noise(100, 3));
}

TEST_F(DeliveryTest, RolesOpenOnlyFromTheirOwnReleaseAndCoordinator) {
  // Everything but the completeness is in order, so the refusal below is due to that flag.
  WriteSource("texture/manifest.json", AsBytes(R"({"schema_version":1,"version":"@version","complete":false})"));
  WriteSource("audio/click.ogg", Noise(10, 1));
  const GameSnapshot release = Checked();
  const GameRoleContent roles(client.coordinator);
  const GameRoleSnapshot& audio = roles.MediaBankRole(release, AudioMediaBank);
  EXPECT_EQ(HashOf(Offered("audio/" + audio.Reference().version + ".json")), audio.Release().ManifestHash());
  EXPECT_EQ(Refusal([&] { roles.MediaBankRole(release, TextureMediaBank); }),
            "Signed media bank schema, version or completeness rejected");
  EXPECT_EQ(Refusal([&] { Open(release, "collision"); }), "Role absent from authenticated game snapshot");
  // The snapshot is genuine, but another client's coordinator obtained it. Snapshots are bound to
  // the coordinator that made them.
  EXPECT_EQ(Refusal([&] { Await(GameRoleContent(NewClient().coordinator).OpenContent(release, "world", false, {})); }),
            "Foreign game snapshot");
  EXPECT_TRUE(Open(release, "world")->GeometryOnlyEnabled());

  const GameRoleSnapshot& world = release->Role("world");
  // Opens the accepted world release with one thing wrong at a time: the role, then a single
  // number in the scope prefix, and last, with role and scope correct, the renderer.
  const auto refusal = [&](const char* role, ContentDeliverySession::Options options) {
    return Refusal(
        [&] { ContentDeliverySession::OpenFromAccepted(role, client.downloader, world.Release(), options); });
  };
  EXPECT_EQ(refusal("models", {world.ScopePrefix()}), "Accepted release belongs to another content role");
  EXPECT_EQ(refusal("world", {Replace(world.ScopePrefix(), "/8/", "/9/")}),
            "Content scope differs from its authenticated role/version/sequence");
  EXPECT_EQ(refusal("world", {world.ScopePrefix(), false, GameReleaseCapabilities(46, 1, 1), 2}),
            "Content renderer is not linked to this client");
}

TEST_F(DeliveryTest, ACandidateThatANewerReleaseHasOvertakenIsNotActivated) {
  const GameSnapshot candidate = Checked();
  WriteRequiredRoles(1);
  // The new game release is published, but the check fails on one of its roles. The client has by
  // then authenticated the newer release, so the older candidate is gone although nothing replaced
  // it.
  server.Misbehave("ui.release.json", faults::Status(404));
  EXPECT_THROW(Checked(), AssetHttpStatusError);
  EXPECT_EQ(Await(client.coordinator->Candidate({})), nullptr);
  const auto activation = [&](const ContentClient& by) {
    return Refusal(
        [&] { Await(by.coordinator->PrepareAndActivate(candidate, [](auto...) { return Task<>::Done(); }, {})); });
  };
  EXPECT_EQ(activation(client), "Game candidate is older than the authenticated security floor");
  // A new client refuses the same candidate for a different reason: its coordinator did not
  // produce it.
  EXPECT_EQ(activation(NewClient()), "Foreign game candidate");
}

TEST_F(DeliveryTest, ARoleOfItsOwnOpensAgainWithoutTheServer) {
  const auto releases = std::make_shared<ReleaseFetcher>(client.downloader);
  const auto store = std::make_shared<AssetReleaseStore>(storage / "state", signer.PublicKey());
  const auto ground = [&](bool offline) {
    return Await(Await(ContentDeliverySession::Open("world", releases, store, offline, {}))
                     ->EnsureFile("town", "town/ground.bin", {}));
  };
  // Nothing has been accepted yet, so there is no release to fall back on offline.
  EXPECT_EQ(Refusal([&] { ground(true); }), "No authenticated content release has been accepted");
  maker.PublishStandalone("world", {source / "world"});
  const FilePath file = ground(false);
  EXPECT_EQ(folder.ReadText(file), folder.ReadText("source/world/maps/town/ground.bin"));
  server.ForgetRequests();
  // Each call opens a new session. The release accepted online is kept in the store and the file
  // in the cache, which is why no request is needed now.
  EXPECT_EQ(ground(true), file);
  EXPECT_EQ(server.Count(), 0);
}

TEST_F(DeliveryTest, ArchivesAreUsedWhenTheyPayOff) {
  // The role is rebuilt from a hundred files of equal size, so the share of an archive that is
  // wanted follows directly from the number of blobs.
  DeleteTree(source / "ui");
  std::vector<DeliveredFile> blobs;
  for (int i = 0; i < 100; ++i) {
    WriteSource(Concat("ui/", i), Noise(10'000, i));
    blobs.push_back(BlobOf(Noise(10'000, i)));
  }
  const GameSnapshot release = Checked({.shape = ReleaseOptions::Shape::Indexed});
  const auto catalog = Await(DownloadCatalog(client.downloader, release->Identity(), signer.PublicKey(), {}));
  // Starts with empty blob and archive folders, fetches the first blobs through a startup set and
  // returns the requests for archives and for single blobs.
  const auto requestsFor = [&](int count, bool requireArchives = false) {
    DeleteTree(cache / "blobs");
    DeleteTree(cache / "packs");
    server.ForgetRequests();
    const auto set = std::make_shared<GameStartupDownload>();
    for (int i = 0; i < count; ++i) set->Add(blobs[i], release->Role("ui").ScopePrefix());
    Await(set->Ensure({client.downloader, client.coordinator->Archives(), catalog, {}, false, requireArchives}, {}));
    EXPECT_EQ(std::ssize(FilesIn(cache / "blobs")), count);
    return std::pair(server.Count(".zip"), server.Count("blobs"));
  };
  // With 90 of 100 files wanted, one archive is cheaper than 90 requests; with 70 the unwanted
  // part weighs too much and blobs are fetched singly. Requiring archives overrides this even for
  // two files.
  EXPECT_EQ(requestsFor(90), std::pair(1, 0));
  EXPECT_EQ(requestsFor(70), std::pair(0, 70));
  EXPECT_EQ(requestsFor(2, true), std::pair(1, 0));
  server.Misbehave(".zip", faults::Status(410));
  // The archive is tried once, then the 90 blobs are fetched singly. If archives are required
  // there is no such way out and the error reaches the caller.
  EXPECT_EQ(requestsFor(90), std::pair(1, 90));
  EXPECT_THROW(requestsFor(90, true), ArchiveUnavailableError);
  blobs[0] = BlobOf(AsBytes("not in the channel"));
  EXPECT_EQ(Refusal([&] { requestsFor(2, true); }), "Channel inventory is incomplete");
}

TEST_F(DeliveryTest, AnArchiveIndexBelongsToOneRelease) {
  const GameSnapshotIdentity first = Publish({.shape = ReleaseOptions::Shape::Indexed});
  const GameSnapshotIdentity second = Publish({.shape = ReleaseOptions::Shape::Indexed});
  // Has the first release's sequence but another hash, so the two parts of the identity can be
  // tested apart.
  const GameSnapshotIdentity other(HashOf({}), first.Sequence());
  const auto catalogOf = [&](const auto& identity) {
    return Await(DownloadCatalog(client.downloader, identity, signer.PublicKey(), {}));
  };
  EXPECT_EQ(catalogOf(other), nullptr);
  EXPECT_TRUE(catalogOf(first) && catalogOf(first));
  // One request found no index for the unknown release and one fetched the first index; the second
  // call for it was served from the cache.
  EXPECT_EQ(server.Count(), 2);

  // Damaging the stored copy forces a new download, which now delivers the second release's index.
  // For the last check the sequence fits and the hash alone gives the mismatch away.
  folder.Write(ListFolder(cache / "archive-indexes").at(0).path, "damaged");
  server.Misbehave("download", faults::Instead(Offered(DownloadArchiveCatalog::IndexPath(second))), 1);
  EXPECT_EQ(Refusal([&] { catalogOf(first); }), "Archive index sequence differs");
  server.Misbehave("download", faults::Instead(Offered(DownloadArchiveCatalog::IndexPath(first))));
  EXPECT_EQ(Refusal([&] { catalogOf(other); }), "Archive index belongs to another game release");
}

TEST_F(DeliveryTest, AResumedArchiveMustFitOrStartAgain) {
  const GameSnapshot release = Checked({.shape = ReleaseOptions::Shape::Channel});
  const Bytes zip = Offered("client-0001.zip");
  const FilePath partial = cache / (PackArchivePath(HashOf(zip)) + ".part");
  const AssetBlobIdentity blob(BlobOf(ReadFile(source / "ui/icons.bin", Mebibyte)));
  // Puts the given bytes where an interrupted archive download would have left them, with no blob
  // or other archive in the cache, applies the fault to the first archive request and returns the
  // error text.
  const auto failure = [&](ByteSpan onDisk, Fault fault = {}) {
    DeleteTree(cache / "blobs");
    DeleteTree(cache / "packs");
    folder.Write(partial, onDisk);
    server.ForgetRequests();
    if (fault) server.Misbehave(".zip", fault, 1);
    return Thrown([&] { Await(client.downloader->Fetch(blob, {})); });
  };
  const ByteSpan start = ByteSpan(zip).first(100);
  // The partial file is in fact complete, so hashing it is enough and the server is not asked.
  // With the same length but wrong bytes, the download starts again.
  EXPECT_EQ(failure(zip), "");
  EXPECT_EQ(server.Count(), 0);
  EXPECT_EQ(failure(Noise(zip.size(), 1)), "");
  // The server sends the whole archive instead of the rest, so the hundred bytes of junk must be
  // replaced and not continued.
  EXPECT_EQ(failure(Noise(100, 1), faults::Instead(zip)), "");
  EXPECT_EQ(failure(start, faults::Header("Content-Range", Concat("bytes 100-", zip.size() - 1, "/*"))),
            "DataError: Archive Content-Range differs");
  EXPECT_EQ(failure(start, faults::WrongLength(1)), "DataError: Archive response length differs");
  // A bad answer says nothing against the bytes already here, so they are kept for the next
  // attempt.
  EXPECT_EQ(SizeOf(partial), 100);
  EXPECT_EQ(failure({}, faults::Status(206)), "HttpError: Archive response status 206");
  // The answer fits, but junk followed by a correct rest gives an archive with the wrong hash. The
  // partial file is removed, or each later attempt would fail the same way.
  EXPECT_THAT(failure(Noise(100, 1)), testing::StartsWith("ArchiveChangedError"));
  EXPECT_FALSE(InfoOf(partial));
}

TEST(StartupSet, HoldsTheIndexJobsAndNoContradiction) {
  EXPECT_TRUE(GameStartupDownload::IsStartupJob("world", {"world-location-index", "world-index"}, ""));
  EXPECT_TRUE(GameStartupDownload::IsStartupJob("models", {"models-content-index", "model-index"}, ""));
  // A visuals job belongs to the startup set when its encoding is the one given. The "dxt" pair
  // agrees too but is still turned down.
  EXPECT_TRUE(GameStartupDownload::IsStartupJob("models", {"mobile-visuals-etc2", "model-index"}, "etc2"));
  EXPECT_FALSE(GameStartupDownload::IsStartupJob("models", {"mobile-visuals-etc2", "model-index"}, "astc"));
  EXPECT_FALSE(GameStartupDownload::IsStartupJob("models", {"mobile-visuals-dxt", "model-index"}, "dxt"));

  GameStartupDownload set;
  const std::string hash = HashOf({});
  // Adding the same blob and resource twice is harmless, and the three bytes are counted once. The
  // same hash with another size, or the same key with another hash, is a contradiction.
  for (int i = 0; i < 2; ++i) {
    set.Add(DeliveredFile::Of(hash, 3), "");
    set.AddResource("key", hash);
  }
  EXPECT_EQ(set.TotalBytes(), 3);
  EXPECT_EQ(Refusal([&] { set.Add(DeliveredFile::Of(hash, 4), ""); }), "Conflicting startup blob");
  EXPECT_EQ(Refusal([&] { set.AddResource("key", HashOf(AsBytes("x"))); }), "Conflicting resource identity");
}

TEST_F(DeliveryTest, TheMakerFillsInGivenDocumentsAndRefusesWhatNoClientCouldUse) {
  // The documents refer to files by name, as in "@blob:mip0.astc", and the maker puts in the
  // published identities. The test then follows that chain back from manifest to atlas to the 32
  // original bytes.
  WriteSource("hud/mip0.astc", Noise(32, 1));
  WriteSource("hud/atlas.json", AsBytes(R"({"pages":[{"astc_mips":[{"blob":"@blob:mip0.astc"}]}]})"));
  WriteSource("hud/manifest.json",
              AsBytes(R"({"schema_version":1,"version":"@version","source_manifest_sha256":"@version",
    "texture_encoding":"ASTC-6x6-sRGB","coordinate_origin":"top-left",
    "atlases":[{"id":"a","descriptor":"@blob:atlas.json"}],"blobs":"@blobs","bytes":"@bytes"})"));
  EXPECT_EQ(maker.PublishStandalone("hud", {source / "hud"}), 1u);
  const auto store = std::make_shared<AssetReleaseStore>(storage / "state", signer.PublicKey());
  const auto release = Await(std::make_shared<ReleaseFetcher>(client.downloader)->UpdateRelease("hud", store, {}));
  const auto manifest = FromSignedJson<UIDeliveryManifest>(release.ManifestBytes());
  UIDeliveryData::ValidateManifest(manifest);
  const auto atlas =
      FromSignedJson<UIAtlasDescriptor>(Await(client.downloader->ReadVerifiedBlob(manifest.atlases[0].descriptor, {})));
  EXPECT_EQ(Await(client.downloader->ReadVerifiedBlob(atlas.pages.at(0).astcMips.at(0).blob, {})), Noise(32, 1));

  // Sequence 1 was used by the first publication, and a release has to be newer than the one
  // before it.
  EXPECT_THROW(maker.PublishStandalone("hud", {source / "hud"}, {.sequence = 1}), DataError);
  // A document that names itself cannot be filled in, because its hash would depend on its own
  // content.
  WriteSource("hud/atlas.json", AsBytes(R"("@blob:atlas.json")"));
  EXPECT_THROW(maker.PublishStandalone("hud", {source / "hud"}), DataError);
  DeleteTree(source / "catalog");
  EXPECT_THROW(Publish(), DataError);
  // The failed publication must not have written the file by which clients find the release.
  EXPECT_FALSE(InfoOf(tree / "game.release.json"));
}

TEST_F(DeliveryTest, TheMakerRepairsATreeAndReleasesNothingWhenAFolderIsUnknown) {
  WriteSource("hud/mip0.astc", Noise(32, 1));
  EXPECT_THAT(maker.PublishAll(source, {.sequence = 20}), ElementsAre(Pair("game", 20), Pair("hud", 20)));
  DeleteTree(tree / "releases/models");
  std::map<std::string, Bytes> blobs;
  for (const std::string& path : FilesIn(tree)) {
    if (path.find("/blobs/") == path.npos) continue;
    blobs[path] = Offered(path);
    // The size is taken after the insertion, so the first, third and fifth blobs are deleted and
    // those between are overwritten. The noise has the original length, so a check of sizes would
    // not notice it.
    if (blobs.size() % 2) {
      DeleteFile(tree / path);
    } else {
      Offer(path, Noise(blobs[path].size(), 2));
    }
  }
  EXPECT_THAT(maker.PublishAll(source), ElementsAre(Pair("game", 21), Pair("hud", 21)));
  for (const auto& [path, content] : blobs) EXPECT_TRUE(Offered(path) == content) << path;
  // The folder of the models release was deleted above; opening the role shows that its files are
  // back as well as the blobs.
  Open(Await(client.coordinator->CheckForUpdate({})), "models");

  const Bytes game = Offered("game.release.json"), hud = Offered("hud.release.json");
  WriteSource("notes/todo.txt", AsBytes("x"));
  EXPECT_THROW(maker.PublishAll(source), DataError);
  // The game and hud sources are still usable, yet neither release moves on, so the unknown folder
  // stops the whole run before any of it is published.
  EXPECT_TRUE(Offered("game.release.json") == game && Offered("hud.release.json") == hud);
  DeleteTree(source);
  MakeFolders(source);
  EXPECT_THROW(maker.PublishAll(source), DataError);
}

}  // namespace
}  // namespace orvessa
