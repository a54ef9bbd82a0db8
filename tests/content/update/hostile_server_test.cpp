/*
 * Plays a server that sends wrong, old, endless or forged data and checks the exact failure the
 * client reports. Faults change an answer on its way, while the forging tests take the honest
 * manifest, alter its text, sign it again and offer it in place of the real file. The fixture
 * leaves the device one release behind the server, so that there is always something to fetch. A
 * case that needs a fresh release publishes again or raises the sequence, because the client
 * remembers the highest one it has accepted.
 */
#include "content/release/plain_game_release.h"
#include "content/trust/release_names.h"
#include "measure/perf_flags.h"
#include "protocol/development_keys.h"
#include "runtime/base64.h"
#include "runtime/json.h"
#include "runtime/text.h"
#include "runtime/zip.h"
#include "support/full_disk.h"
#include "support/log_lines.h"
#include "update_fixture.h"

namespace orvessa {
namespace {

using namespace support;
using testing::HasSubstr;
using testing::StartsWith;

constexpr const char* GameFile = "game.release.json";
constexpr const char* Rejected = "DataError: Release key, role or sequence rejected";

// A device has a good release; the server has a newer one, and then something goes wrong. After each test the good
// release must start without the server, with all its files.
struct HostileServerTest : UpdateFixture {
  // Publishes three releases and installs the second. Each game file is read before the next
  // Publish replaces it, and the models are hashed before the sources of the third release
  // overwrite them. The body belongs to the third release, so it is not in the cache when a test
  // begins.
  HostileServerTest() {
    WriteRequiredRoles(0);
    Publish();
    olderFile = Offered(GameFile);
    WriteRequiredRoles(1);
    Publish();
    goodFile = Offered(GameFile);
    good = NewClient().Update().release;
    goodModels = HashesIn(source / "models/models");
    WriteRequiredRoles(2);
    sequence = Publish().Sequence();
    body = BlobOf(ReadFile(source / "models/models/hero/body.glb", Mebibyte));
  }

  // Clears the faults of the test before silencing the server, then starts with a fresh client
  // that has only the storage to go by. No file may have appeared outside, whatever path or link
  // the test tried.
  void TearDown() override {
    server.Behave();
    server.Misbehave("", faults::Nothing());
    const ContentClient client = NewClient();
    const ContentUpdate::Result start = client.Update();
    EXPECT_EQ(start.release->Identity(), good->Identity());
    EXPECT_EQ(Assembled(client, start.release, "models"), goodModels);
    ExpectOnlyVerifiedBlobs();
    EXPECT_EQ(FilesIn(outside), std::set<std::string>());
  }

  // Removes the previous fault first, so that the calls within a test do not add up.
  std::string FailureWith(const std::string& part, Fault fault, double transferTimeout = 120) {
    server.Behave();
    server.Misbehave(part, std::move(fault));
    return FailureOfUpdate(transferTimeout);
  }

  // Unpacks the text that was signed, without checking the signature, so that a test can alter it
  // and sign it again.
  std::string ManifestOf(const std::string& path) const {
    return std::string(AsText(FromBase64(AssetEnvelopeJson::Decode(Offered(path)).manifestBase64)));
  }

  // Reads the game file on offer at the moment, so after another Publish it describes the role of
  // that later release.
  GameReleaseRole NewRole(std::string_view name) const {
    return GameReleaseIndex::Decode(AsBytes(ManifestOf(GameFile)),
                                    GameReleaseCapabilities::WithGeometryOnlyRenderer(46))
        .Role(name);
  }

  // Publishes a release with a spoiled archive and returns the failure: even a publisher's signature must not make it
  // acceptable.
  std::string FailureWithArchive(const std::function<void(std::vector<ZipSource>&)>& change,
                                 const std::function<void(Bytes&)>& patch = {}) {
    // Publishing anew gives each call a higher sequence, so the client does not turn the release
    // away as an old one.
    const std::uint64_t next = Publish({.shape = Shape::Channel}).Sequence();
    const std::string manifest = ManifestOf(GameFile);
    const DownloadArchive archive = PlainGameRelease::Archives(AsBytes(manifest))->Archives().at(0);
    ZipReader honest(tree / archive.path);
    std::vector<ZipSource> entries;
    for (int i = 0; const ZipEntry& entry : honest.Entries())
      entries.push_back({entry.name, honest.Open(i++).ReadToEnd()});
    // The first callback changes the entries before the archive is built. The second changes the
    // finished bytes, for lies that a proper archive writer would not produce.
    change(entries);
    Bytes zip = MakeZip(entries);
    if (patch) patch(zip);
    Offer(archive.path, zip);
    // Matches the hash together with the size that follows it in the manifest, as in
    // abc","bytes":1234, so that one replacement corrects both.
    const auto identity = [](const std::string& hash, std::size_t size) { return Concat(hash, R"(","bytes":)", size); };
    // The signature, the archive's hash and its size are all correct again, so the client can
    // object only to what is inside.
    Offer(GameFile, signer.PlainEnvelope(
                        GameKind, next,
                        Replace(manifest, identity(archive.sha256, archive.bytes), identity(HashOf(zip), zip.size()))));
    return FailureOfUpdate();
  }

  // Entries are named by their blob path. The archive must contain the body.
  ZipSource& BodyIn(std::vector<ZipSource>& entries) const {
    return *std::ranges::find(entries, body.path, &ZipSource::name);
  }

  // The target of the escaping paths and links; TearDown expects no file in it.
  const FilePath outside = folder / "outside";
  Bytes olderFile, goodFile;
  GameSnapshot good;
  std::map<std::string, std::string> goodModels;
  std::uint64_t sequence = 0;  // of the new release
  DeliveredFile body;          // one of its blobs
};

TEST_F(HostileServerTest, AnOlderRelease) {
  EXPECT_EQ(FailureWith(GameFile, faults::Instead(olderFile)), Rejected);

  // Damaging or deleting the stored floor does not help either.
  const FilePath floor = ListFolder(storage / "GameReleaseState").at(0).path / "security/game.release";
  // The older file is still being served, since FailureOfUpdate does not reset the server.
  folder.Write(floor, "damaged");
  EXPECT_EQ(FailureOfUpdate(), Rejected);
  DeleteFile(floor);
  EXPECT_EQ(FailureOfUpdate(), Rejected);
}

TEST_F(HostileServerTest, AnErrorInThePlaceOfARelease) {
  // Announces gzip over a body that is not compressed. The status has to decide before anything
  // tries to unpack it.
  const Fault encodedPage = [](HttpExchange& exchange, HonestAnswer answer) {
    answer.status = 502;
    answer.headers.Add("Content-Encoding", "gzip");
    answer.Send(exchange);
  };
  for (const Fault& fault :
       {faults::Status(404), faults::Status(500), faults::Status(503), faults::Redirect(), encodedPage}) {
    // Five faults on two files give ten cases. An error in place of the game release or of a
    // role's release counts as no answer, and the installed release starts.
    for (const char* part : {GameFile, "models.release.json"}) {
      server.Behave();
      server.Misbehave(part, fault);
      const LogLines log;
      const ContentUpdate::Result start = NewClient().Update();
      EXPECT_TRUE(start.offline);
      EXPECT_EQ(log.Count(Concat(part, " was answered with status ")), 1);
      EXPECT_EQ(start.release->Identity(), good->Identity());
    }
  }
  // The redirect's target was never asked for anything.
  EXPECT_EQ(server.Count("elsewhere"), 0);
}

TEST_F(HostileServerTest, AWithheldNewerRelease) {
  EXPECT_EQ(FailureWith(body.path, faults::Status(404)), "AssetHttpStatusError: Asset response status 404");
  // Once the client has seen the newer release, the server cannot pretend that there is none.
  EXPECT_EQ(FailureWith(GameFile, faults::Instead(goodFile)), Rejected);
}

TEST_F(HostileServerTest, TheReleaseInUseWrittenAnotherWay) {
  Bytes padded = goodFile;
  // The space changes the bytes and their hash, but not the release they describe.
  padded.push_back(' ');
  server.Misbehave(GameFile, faults::Instead(padded));
  // This is only a check, as while the game runs: no new receipt follows it.
  EXPECT_EQ(Await(NewClient().coordinator->CheckForUpdate({}))->Identity(), good->Identity());
}

TEST_F(HostileServerTest, AMixtureOfTwoReleases) {
  const Bytes& oldModels = good->Role("models").Authenticated().EnvelopeBytes();
  // One space makes the old envelope exactly as long as the new one, so the size check passes and
  // the hash has to tell them apart.
  ASSERT_EQ(std::ssize(oldModels) + 1, NewRole("models").envelopeBytes);  // the old sequence has one digit less
  Bytes padded = oldModels;
  padded.push_back(' ');
  EXPECT_EQ(FailureWith("models.release.json", faults::Instead(padded)),
            "DataError: Immutable release envelope size/hash differs from aggregate");
  // Another file of the good release is served as the body. Its size is right, or the message
  // would be about the length; only the path of the made-up file is used to find it in the cache.
  EXPECT_EQ(FailureWith(body.path, faults::Instead(ReadFile(
                                       cache / DeliveredFile::Of(goodModels.begin()->second, 1).path, Mebibyte))),
            "DataError: Asset SHA-256 differs from manifest");

  server.Behave();
  const std::uint64_t next = Publish({.shape = Shape::Channel}).Sequence();
  // A channel carries the role's envelope within the game manifest. The old one is put in there
  // and the whole is signed properly, but the hash recorded beside it still belongs to the new
  // one.
  const Bytes newModels = Offered(NewRole("models").originPath + "models.release.json");
  Offer(GameFile,
        signer.PlainEnvelope(GameKind, next, Replace(ManifestOf(GameFile), AsText(newModels), AsText(oldModels))));
  EXPECT_EQ(FailureOfUpdate(), "DataError: Inline role bytes differ from game");
}

TEST_F(HostileServerTest, AnotherKey) {
  const std::string manifest = ManifestOf(GameFile);
  const RsaPrivateKey retired = RsaPrivateKey::FromPem(DevelopmentKeys::PreviousReleaseKey());
  SignedAssetEnvelope forged = ReleaseSigner(retired).Sign(GameKind, sequence, AsBytes(manifest));
  // Encodes the envelope as it stands at the time of the call, so each change below is tried in
  // turn.
  const auto failure = [&] { return FailureWith(GameFile, faults::Instead(AssetEnvelopeJson::EncodeLegacy(forged))); };
  EXPECT_EQ(failure(), "DataError: Previous release key is retired for new publications");
  forged.keyId = HashOf(AsBytes("a stranger"));
  EXPECT_EQ(failure(), Rejected);
  forged.keyId = signer.PublicKey().keyId;
  // The key id is part of the signed message, so the signature is made again for the claimed id.
  // The private key is then the one thing that does not fit.
  forged.signatureBase64 = ToBase64(
      retired.SignPss(AssetManifestVerifier::SignedMessage(forged.keyId, sequence, GameKind, AsBytes(manifest))));
  EXPECT_EQ(failure(), "CryptoError: Asset release signature rejected");
}

TEST_F(HostileServerTest, AValidSignatureOverAnotherKind) {
  SignedAssetEnvelope other = signer.Sign("hud", sequence, AsBytes(ManifestOf(GameFile)));
  EXPECT_EQ(FailureWith(GameFile, faults::Instead(AssetEnvelopeJson::EncodeLegacy(other))), Rejected);
  // Changing the label does not help, because the kind is part of what was signed.
  other.kind = GameKind;
  EXPECT_EQ(FailureWith(GameFile, faults::Instead(AssetEnvelopeJson::EncodeLegacy(other))),
            "CryptoError: Asset release signature rejected");
}

TEST_F(HostileServerTest, AnUntrustedCertificate) {
  const ContentClient client(server.Origin(), storage, ImpatientDownloads({}));
  server.ForgetRequests();
  EXPECT_TRUE(client.Update().offline);
  // The connection already fails at the certificate, so no request reaches the server.
  EXPECT_EQ(server.Count(), 0);
}

TEST_F(HostileServerTest, ARedirectedFile) {
  // A release that cannot be fetched leads to an offline start, but once a newer release is
  // accepted, a failure of one of its files ends the update with an error.
  EXPECT_EQ(FailureWith(body.path, faults::Redirect()), "AssetHttpStatusError: Asset response status 302");
  EXPECT_EQ(server.Count("elsewhere"), 0);
}

TEST_F(HostileServerTest, EndlessData) {
  EXPECT_EQ(FailureWith(GameFile, faults::Endless()), "DataError: Release envelope exceeds limit");
  EXPECT_EQ(FailureWith(body.path, faults::Endless()), "DataError: Asset response exceeds manifest size");
  // A file that grew past its size cannot be continued, so its partial file is removed.
  EXPECT_FALSE(InfoOf(cache / (body.path + ".part")));
  Publish({.shape = Shape::Channel});
  EXPECT_EQ(FailureWith(".zip", faults::Endless()), "DataError: Archive exceeds declared size");
  EXPECT_EQ(FilesIn(cache / "packs"), std::set<std::string>());
}

TEST_F(HostileServerTest, ASlowTrickle) {
  server.Misbehave(GameFile, faults::Trickle());
  EXPECT_TRUE(NewClient(1).Update().offline);

  // Bytes keep coming, and still every attempt ends at its deadline.
  server.Behave();
  const std::string scope = NewRole("models").originPath;
  server.Misbehave(body.path, faults::Trickle());
  // Fetches the one file directly, so the failure seen is that of its own attempts and not of an
  // update around them.
  EXPECT_THAT(Thrown([&] { Await(NewClient(1).downloader->Fetch(AssetBlobIdentity(body), {}, true, scope)); }),
              testing::AllOf(StartsWith("IoError: Asset "), HasSubstr("timed out")));
}

TEST_F(HostileServerTest, AWrongLength) {
  // The honest length plus the limit is above the limit, however small the envelope is.
  EXPECT_EQ(FailureWith(GameFile, faults::WrongLength(AssetEnvelopeJson::MaxEnvelopeBytes)),
            "DataError: Release envelope exceeds limit");
  EXPECT_THAT(FailureWith(GameFile, faults::WrongSize(-1)), StartsWith("DataError: Malformed release envelope"));
  // An empty envelope is refused by the same check as one that is too long.
  EXPECT_EQ(FailureWith(GameFile, faults::Instead({})), "DataError: Release envelope exceeds limit");
  // The game release states the exact size of a role's envelope, so a single byte less is refused
  // as well as one more.
  for (const int by : {-1, 1}) {
    EXPECT_EQ(FailureWith("models.release.json", faults::WrongLength(by)), "DataError: Release envelope exceeds limit");
  }
  for (const int by : {-1, 1}) {
    EXPECT_EQ(FailureWith(body.path, faults::WrongLength(by)),
              "DataError: Asset response length differs from manifest");
  }
  // One byte too many is noticed while the data arrives, one too few when it ends; a wrong
  // announced length, above, has a message of its own.
  EXPECT_EQ(FailureWith(body.path, faults::WrongSize(1)), "DataError: Asset response exceeds manifest size");
  EXPECT_EQ(FailureWith(body.path, faults::WrongSize(-1)), "IoError: Asset transfer interrupted before expected size");
}

TEST_F(HostileServerTest, AWrongHash) {
  // The damage may leave a readable manifest with another hash or spoil the encoding itself, so
  // either message will do.
  EXPECT_THAT(
      FailureWith(GameFile, faults::WrongHash()),
      testing::AnyOf("DataError: Signed release manifest hash differs", "FormatError: Noncanonical release encoding"));
  EXPECT_EQ(FailureWith("models.release.json", faults::WrongHash()),
            "DataError: Immutable release envelope size/hash differs from aggregate");
  EXPECT_EQ(FailureWith(body.path, faults::WrongHash()), "DataError: Asset SHA-256 differs from manifest");
  // Otherwise the next attempt would continue from bytes that are known to be wrong.
  EXPECT_FALSE(InfoOf(cache / (body.path + ".part")));
}

TEST_F(HostileServerTest, APathThatLeavesTheCache) {
  const std::string honestGame = ManifestOf(GameFile);
  const GameReleaseRole role = NewRole("models");
  const std::string honestRole = ManifestOf(role.originPath + "models.release.json");
  Offer(GameFile, signer.LegacyEnvelope(GameKind, sequence, Replace(honestGame, role.originPath, "../../outside/")));
  EXPECT_EQ(FailureOfUpdate(), "DataError: Invalid, repeated or mutable game role reference");

  // Changes a path inside a job's descriptor and rebuilds everything that refers to it from the
  // bottom up: the descriptor's hash in the role manifest, the role's envelope, then its path,
  // hashes and sequence in the game release. With all signatures and hashes right, the path alone
  // can be the reason for the refusal.
  const auto failureWithJob = [&](std::string_view from, std::string_view to) {
    auto manifest = FromJson<ContentDeliveryManifest>(honestRole);
    const Bytes descriptor =
        ToBytes(Replace(AsText(Offered(role.originPath + manifest.jobs[0].descriptor.path)), from, to));
    manifest.jobs[0].descriptor = BlobOf(descriptor);
    // If the sequence was 10, this call signs role and game as 11 and the next call as 12. Each
    // call starts again from the honest manifests.
    const std::string scope = ScopePrefix("models", role.version, ++sequence), text = ToJson(manifest);
    const Bytes envelope = signer.LegacyEnvelope("models", sequence, text);
    Offer(scope + BlobOf(descriptor).path, descriptor);
    Offer(scope + "models.release.json", envelope);
    std::string game = Replace(honestGame, role.originPath, scope);
    game = Replace(game, role.manifestSha256, HashOf(AsBytes(text)));
    game = Replace(game, Concat(role.envelopeSha256, R"(","sequence":)", role.sequence),
                   Concat(HashOf(envelope), R"(","sequence":)", sequence));
    Offer(GameFile, signer.LegacyEnvelope(GameKind, sequence, game));
    return FailureOfUpdate();
  };
  EXPECT_EQ(failureWithJob("hero/body.glb", "../../../../../../outside/body.glb"),
            "DataError: Invalid chunked content file");
  // Joining a folder with an absolute path drops the folder, so this needs no dots to get out.
  EXPECT_EQ(failureWithJob("hero/body.glb", (outside / "body.glb").string()),
            "DataError: Invalid chunked content file");
  EXPECT_EQ(failureWithJob("blobs/", "../../outside/"), "DataError: Invalid UI blob identity, path or size");
}

TEST_F(HostileServerTest, ALinkInTheCache) {
  MakeFolders(outside);
  const FilePath blob = cache / body.path;
  MakeFolders(blob.parent_path());
  // The links lead to a file that does not exist. A check that follows links would see nothing
  // there, and a write would create the file outside.
  for (const char* suffix : {"", ".part", ".etag"}) {
    std::filesystem::create_symlink(outside / "victim", WithSuffix(blob, suffix));
    EXPECT_EQ(FailureOfUpdate(), "DataError: Asset cache cannot contain file links") << suffix;
    DeleteFile(WithSuffix(blob, suffix));
  }

  // The name with .unpacking is used when a blob comes out of an archive, so this case needs a
  // channel.
  Publish({.shape = Shape::Channel});
  std::filesystem::create_symlink(outside / "victim", WithSuffix(blob, ".unpacking"));
  EXPECT_EQ(FailureOfUpdate(), "DataError: Asset cache cannot contain file links");
  // The folder has to go before a link can take its name.
  DeleteTree(cache / "packs");
  std::filesystem::create_directory_symlink(outside, cache / "packs");
  PerfFlags::Set("dircache", 0);  // a new process has checked no folder yet
  EXPECT_EQ(FailureOfUpdate(), "DataError: Asset cache cannot contain directory links");
}

TEST_F(HostileServerTest, AnArchiveWithABomb) {
  // Zeros shrink to a tiny archive. The odd number makes its four bytes, 03 2D 31 01, easy to find
  // in the finished file.
  constexpr std::uint32_t bombBytes = 20'000'003;
  const auto plant = [&](std::vector<ZipSource>& entries) { BodyIn(entries).content = Bytes(bombBytes); };
  EXPECT_EQ(FailureWithArchive(plant), "DataError: Unexpected archive path, type or size");

  // Writes the honest size wherever the archive states the real one. The fields are not aligned,
  // so the search goes byte by byte, and it stops while four bytes are still left to read.
  const auto understate = [&](Bytes& zip) {
    for (std::size_t at = 0; at + 4 <= zip.size(); ++at) {
      if (ReadLittle<std::uint32_t>(zip, at) == bombBytes) WriteLittle(zip, at, static_cast<std::uint32_t>(body.bytes));
    }
  };
  // Unpacking stops at the declared size, instead of failing by the hash once all of the data is on the disk.
  EXPECT_THAT(FailureWithArchive(plant, understate),
              testing::AnyOf("DataError: Packed data is larger than allowed",
                             "DataError: The archive entry " + body.path + " has a wrong check sum"));
  EXPECT_FALSE(InfoOf(cache / body.path));
  EXPECT_FALSE(InfoOf(cache / (body.path + ".unpacking")));
}

TEST_F(HostileServerTest, AnArchiveWithForeignEntries) {
  using Entries = std::vector<ZipSource>;
  constexpr const char* unexpected = "DataError: Unexpected archive path, type or size";
  // Serves to show that the refusals below come before a single blob is unpacked.
  const std::set<std::string> before = FilesIn(cache / "blobs");
  EXPECT_EQ(FailureWithArchive([](Entries& all) { all.push_back({"extra", {1}}); }),
            "DataError: Archive member count differs");
  EXPECT_EQ(FailureWithArchive([](Entries& all) { all.back().name = "../../outside/file"; }), unexpected);
  // This would name the same file once the path is tidied up, so names have to be compared as they
  // are written.
  EXPECT_EQ(FailureWithArchive([](Entries& all) { all.back().name.insert(0, "./"); }), unexpected);
  // The upper 16 bits hold the Unix mode: here a symbolic link, in the next case a folder.
  EXPECT_EQ(FailureWithArchive([](Entries& all) { all.back().attributes = 0120777u << 16; }), unexpected);
  EXPECT_EQ(FailureWithArchive([](Entries& all) { all.back().attributes = 040755u << 16; }), unexpected);
  // The repeated entry takes the place of another, so the count is right and the repetition itself
  // must be noticed.
  EXPECT_EQ(FailureWithArchive([](Entries& all) { all.back() = all.front(); }), unexpected);
  EXPECT_EQ(FilesIn(cache / "blobs"), before);
  // Name, size and check sum are right here, so it takes the SHA-256 to refuse it. This case comes
  // after the look at the blobs, since other members may be unpacked before the bad one.
  EXPECT_EQ(FailureWithArchive([&](Entries& all) { BodyIn(all).content[0] ^= 1; }),
            "DataError: Archive member SHA-256 differs");
}

TEST_F(HostileServerTest, AFullDisk) {
  // The file has 300,000 bytes, three times the room given in the second attempt below, while the
  // release's own files are small enough to fit.
  const Bytes large = Noise(300'000, 1);
  WriteSource("models/models/hero/large.glb", large);
  for (const Shape shape : {Shape::Ordinary, Shape::Channel}) {
    Publish({.shape = shape});
    // Without any room the release itself cannot be stored; with some, its largest file does not fit.
    std::string failure;
    bool offline = false;
    {
      const FullDisk disk(0);
      offline = NewClient().Update().offline;
    }
    {
      const FullDisk disk(100'000);
      failure = FailureOfUpdate();
    }
    EXPECT_TRUE(offline);
    EXPECT_THAT(failure, StartsWith("DiskFullError: Cannot "));
    EXPECT_LE(server.Count(BlobOf(large).path), 1) << "trying again makes no room";
  }

  DownloaderOptions nearlyFull = Downloads();
  // Exactly the reserve is free, which leaves nothing for the archives. The update must refuse
  // before it asks for the first of them.
  nearlyFull.availableSpace = [](const FilePath&) { return RetainedArchives::SpareBytes; };
  server.ForgetRequests();
  EXPECT_EQ(Thrown([&] { ContentClient(server.Origin(), storage, nearlyFull).Update(); }),
            "DiskFullError: Недостаточно свободного места для архивов и распаковки");
  EXPECT_EQ(server.Count(".zip"), 0);
}

}  // namespace
}  // namespace orvessa
