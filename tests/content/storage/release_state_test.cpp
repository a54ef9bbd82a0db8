/*
 * Guards the rules by which a signed release is accepted, made active and read back. The first
 * fixture covers the store that keeps one envelope per role and compares sequence numbers. The
 * second publishes whole game releases, builds snapshots from them, and follows these from saved
 * candidate to committed pointer. The last test covers a memo that saves decoding role versions
 * again. Most checks open a new object on the same folder, so the answer has to come from disk.
 */
#include <gmock/gmock.h>

#include "content/release/game_active_store.h"
#include "content/release/role_version_memo.h"
#include "content/trust/asset_release_store.h"
#include "runtime/text.h"
#include "runtime/wait.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using namespace support;

constexpr const char* Rejected = "Release key, role or sequence rejected";

struct ReleaseStoreTest : testing::Test {
  std::shared_ptr<AssetReleaseStore> Store() const {
    return std::make_shared<AssetReleaseStore>(root.Path(), signer.PublicKey());
  }
  // Returns the reason for a refusal, or an empty string when the envelope is accepted. "lowest"
  // is the smallest sequence the caller will take, whatever is stored.
  std::string Accepting(std::uint64_t sequence, const char* manifest, std::uint64_t lowest = 1) const {
    return Refusal(
        [&] { Await(Store()->Accept("hud", signer.LegacyEnvelope("hud", sequence, manifest), {}, lowest)); });
  }
  std::uint64_t Stored() const { return Await(Store()->Current("hud", {})).value().Sequence(); }

  TempFolder root;
  const ReleaseSigner signer = ReleaseSigner::Development();
};

TEST_F(ReleaseStoreTest, ASequenceNeverFallsAndIsNeverUsedTwice) {
  EXPECT_FALSE(Await(Store()->Current("hud", {})));
  EXPECT_EQ(Accepting(5, "a"), "");
  EXPECT_EQ(Accepting(4, "b"), Rejected);
  EXPECT_EQ(Accepting(5, "b"), "Release sequence reused for different content");
  // Offering the stored release again is no error: sequence 5 with manifest "a" is what the store
  // already holds.
  EXPECT_EQ(Accepting(5, "a"), "");
  EXPECT_EQ(Accepting(6, "b"), "");
  EXPECT_EQ(Stored(), 6u);
  EXPECT_EQ(Refusal([&] { Await(Store()->Current("../download", {})); }), "Unknown release role");
  EXPECT_EQ(Refusal([&] { Await(Store()->Accept("hud", {}, {})); }), "Invalid release envelope size");

  // The link points to a genuine envelope of another role, but state files may not be links,
  // whatever they lead to.
  std::filesystem::create_symlink("hud.release", root / "apk.release");
  EXPECT_EQ(Refusal([&] { Await(Store()->Accept("apk", signer.LegacyEnvelope("apk", 1, "a"), {})); }),
            "Release state cannot contain file links");
}

TEST_F(ReleaseStoreTest, StoresOfOneFolderCannotOvertakeEachOther) {
  constexpr int count = 12;
  std::vector<Bytes> envelopes;
  // The highest sequence starts first, so a store that checked and wrote without regard to the
  // others would let a lower one overwrite it.
  for (int sequence = count; sequence > 0; --sequence) envelopes.push_back(signer.LegacyEnvelope("hud", sequence, "a"));
  std::vector<Task<Task<AcceptedAssetRelease>>> starts;
  // Each lambda refers to an element of "envelopes", which must not change until all the tasks
  // have ended.
  for (const Bytes& envelope : envelopes)
    starts.push_back(RunOnWorker([&] { return Store()->Accept("hud", envelope, {}); }));
  // Low sequences may be refused or accepted, depending on the timing. Both are fine, so the
  // reasons are dropped and only the final state counts.
  for (const auto& accepting : Await(WhenAll(starts))) Refusal([&] { Await(accepting); });
  EXPECT_EQ(Stored(), std::uint64_t{count});
}

TEST_F(ReleaseStoreTest, ADamagedEnvelopeGivesWayOnlyToOneThatIsNewEnough) {
  root.Write("hud.release", "damaged");
  EXPECT_THROW(Stored(), DataError);
  // The stored sequence cannot be read, so the caller's lower bound takes its place: 4 is below 5
  // and leaves the damaged file as it was, while 5 replaces it.
  EXPECT_EQ(Accepting(4, "a", 5), Rejected);
  EXPECT_EQ(root.ReadText("hud.release"), "damaged");
  EXPECT_EQ(Accepting(5, "a", 5), "");
  EXPECT_EQ(Stored(), 5u);
}

struct ActiveStoreTest : testing::Test, ContentSite {
  ActiveStoreTest() { WriteRequiredRoles(); }

  std::shared_ptr<GameActiveStore> Open() const {
    return std::make_shared<GameActiveStore>(
        storage, signer.PublicKey(), capabilities,
        [](const std::string&, ByteSpan manifest) { return GameReleaseJson::RoleVersion(manifest); });
  }
  AuthenticatedAssetRelease Read(const std::string& scope, const std::string& kind) const {
    const Bytes envelope = Offered(scope + kind + ".release.json");
    return {AssetManifestVerifier(signer.PublicKey()).Open(envelope, kind), envelope};
  }
  // The hook changes the roles after they were read and verified but before the snapshot is built.
  // This lets a test offer a set that does not fit the release.
  GameSnapshot Published(const std::function<void(RoleReleases&)>& change = [](auto&) {}) const {
    Publish();
    const AuthenticatedAssetRelease game = Read("", "game");
    const GameReleaseIndex index = GameReleaseIndex::Decode(game.Release().ManifestBytes(), capabilities);
    RoleReleases roles;
    for (const GameReleaseRole& role : index.Roles()) roles.emplace(role.role, Read(role.originPath, role.role));
    change(roles);
    return store->Snapshot(game, index, roles);
  }

  // Must stay above "store", whose initializer calls Open and uses these capabilities.
  const GameReleaseCapabilities capabilities = GameReleaseCapabilities::WithGeometryOnlyRenderer(46);
  const std::shared_ptr<GameActiveStore> store = Open();
};

TEST_F(ActiveStoreTest, OnlyTheCurrentCandidateOfTheSameStoreBecomesActive) {
  const GameSnapshot first = Published(), second = Published();
  // Another store object on the same folder does not accept the snapshot: a candidate belongs to
  // the object that made it.
  EXPECT_EQ(Refusal([&] { Await(Open()->SaveCandidate(first, {})); }), "Foreign game candidate");
  Await(store->SaveCandidate(first, {}));
  Await(store->SaveCandidate(second, {}));
  EXPECT_EQ(Refusal([&] { Await(store->CommitCandidate(first, {})); }), "Prepared game candidate was superseded");
  EXPECT_EQ(Await(store->Active({})), nullptr);
  Await(store->CommitCandidate(second, {}));
  // The first publication has sequence 8 and the second has 9, so the pointer names the second.
  EXPECT_EQ(folder.ReadText("storage/active.ptr"), second->Identity().ManifestSHA256() + "/9\n");
  EXPECT_EQ(Await(Open()->Active({}))->Identity(), second->Identity());
}

TEST_F(ActiveStoreTest, ASnapshotHoldsExactlyTheRolesThatItsReleaseNames) {
  const GameSnapshot old = Published();
  WriteRequiredRoles(1);
  EXPECT_EQ(Refusal([&] { Published([](auto& roles) { roles.erase("ui"); }); }), "Authenticated game role set differs");
  // The old role is properly signed, but it belongs to the earlier release and so does not match
  // this one.
  EXPECT_EQ(Refusal([&] { Published([&](auto& roles) { roles.at("ui") = old->Role("ui").Authenticated(); }); }),
            "Role manifest/version/sequence differs from game release: ui");
  EXPECT_EQ(Refusal([&] { Published([](auto& roles) { roles.at("ui") = {roles.at("ui").Release(), Bytes(1)}; }); }),
            "Role wire envelope differs from game release: ui");
}

TEST_F(ActiveStoreTest, APointerIsReadStrictly) {
  const std::string hash = Await(store->SaveCandidate(Published(), {}))->Identity().ManifestSHA256();
  // The copy under 9 still holds a release signed as 8. A pointer to 9 thus finds a folder, and
  // the contradiction shows only when the content is compared.
  std::filesystem::copy(storage / "snapshots" / hash / "8", storage / "snapshots" / hash / "9");
  const std::pair<std::string, std::string> cases[] = {
      {hash + "/8\n", ""},
      {hash + "/8", "DataError: Truncated game pointer"},
      {hash + "/8\r\n", "DataError: Invalid game pointer"},
      {hash + "/08\n", "DataError: Invalid game pointer"},
      {"../8\n", "DataError: Invalid game snapshot identity"},
      {std::string(129, '\n'), "DataError: Game state file exceeds bound"},
      {hash + "/9\n", "DataError: Game pointer and authenticated snapshot differ"},
      {hash + "/10\n", "NotFoundError: Committed game snapshot directory is absent"}};
  for (const auto& [text, failure] : cases) {
    folder.Write("storage/active.ptr", text);
    EXPECT_EQ(Thrown([&] { Await(Open()->Active({})); }), failure) << text;
  }
}

TEST(RoleVersionMemo, AnswersForTheSameBuildRoleAndBytes) {
  const TempFolder root;
  int decoded = 0;
  // Tells whether the inner decoder had to run. The memo is built anew for each call, so an answer
  // without decoding comes from the file. The counter is reset for the next call.
  const auto decodes = [&](const char* build, const std::string& role, const std::string& manifest,
                           const char* file = "a/memo") {
    const auto decoder = RoleVersionMemo(root / file, build).Wrap([&](const std::string&, ByteSpan bytes) {
      ++decoded;
      return std::string(AsText(bytes));
    });
    EXPECT_EQ(decoder(role, AsBytes(manifest)), manifest);
    return std::exchange(decoded, 0) > 0;
  };
  EXPECT_TRUE(decodes("1\t", "ui", "v"));
  EXPECT_FALSE(decodes("1\t", "ui", "v"));
  EXPECT_TRUE(decodes("1\t", "world", "v"));
  EXPECT_TRUE(decodes("2", "ui", "v"));
  // A version with a line break is returned but not remembered, so both calls decode. The entry
  // for "v" is unharmed.
  EXPECT_TRUE(decodes("2", "ui", "v\n") && decodes("2", "ui", "v\n"));
  EXPECT_FALSE(decodes("2", "ui", "v"));
  // One malformed line is enough to distrust the entire memo, including the good entry before it.
  root.Write("a/memo", root.ReadText("a/memo") + "ui\tshort\tv\n");
  EXPECT_TRUE(decodes("2", "ui", "v"));
  // "a/memo" is a file, so nothing can be created below it. The caller still gets the version.
  EXPECT_TRUE(decodes("2", "ui", "v", "a/memo/cannot be written"));
  for (int i = 0; i < 128; ++i) decodes("2", "ui", Concat(i));
  // After "v" and 128 further manifests the file has two lines: the memo starts over instead of
  // growing without end.
  EXPECT_EQ(std::ranges::count(root.ReadText("a/memo"), '\n'), 2);

  decodes("2", "ui", "version");
  const std::string whole = root.ReadText("a/memo");
  // The first text has lost its last three characters. The second keeps its shape and has one
  // wrong letter, which would give a wrong version if it were believed. Each time the version is
  // decoded once and the repaired memo answers again.
  for (const std::string& damaged : {whole.substr(0, whole.size() - 3), Replace(whole, "\tversion", "\tvarsion")}) {
    root.Write("a/memo", damaged);
    EXPECT_TRUE(decodes("2", "ui", "version"));
    EXPECT_FALSE(decodes("2", "ui", "version"));
  }
}

}  // namespace
}  // namespace orvessa
