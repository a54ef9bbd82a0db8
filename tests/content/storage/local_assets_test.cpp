/*
 * Reads game assets from plain folders and from packages through one interface, and moves old
 * storage to its new place. The reading tests check that both sources give the same bytes and
 * refuse the same bad paths and sizes, and that a ledger of verified files can spare the hashing.
 * The migration tests run on small folder trees and compare the names and contents left on both
 * sides.
 */
#include <gmock/gmock.h>

#include "content/cache/verified_file_index.h"
#include "content/local/game_storage_paths.h"
#include "content/local/local_asset_reader.h"
#include "content/local/packed_asset_reader.h"
#include "runtime/zip.h"
#include "support/await.h"
#include "support/content/content_site.h"

namespace orvessa {
namespace {

using namespace support;
using testing::ElementsAre;
using testing::StartsWith;

struct LocalAssetsTest : testing::Test {
  // Open packages are shared by the whole process and limited in number, so each test must close
  // its own. This runs before the member "root" removes the folder they lie in.
  ~LocalAssetsTest() override { PackedAssetReader::Close(); }

  std::string Package(const std::string& name) const {
    const ZipSource entries[] = {{"assets/a b/я.bin", ToBytes("four")}, {"assets/empty", {}}};
    WriteZip(root / name, entries);
    return "jar:" + Uri::OfFile(root / name).Text() + "!/assets/";
  }

  TempFolder root;
};

TEST_F(LocalAssetsTest, FoldersAndPackagesReadAlike) {
  root.Write("plain/a b/я.bin", "four");
  root.Write("plain/empty", "");
  const std::pair<std::string, std::string> roots[] = {{root / "plain", "DataError: Local asset size differs"},
                                                       {Package("app 1.apk"), "DataError: APK asset size differs"}};
  for (const auto& [from, wrongSize] : roots) {
    // Gives the text of the failure, or an empty string when the read succeeds. That is why two
    // successful reads can be joined and compared with "" at once.
    const auto failure = [&](const char* path, int limit, bool exact = false) {
      return Thrown([&] { EXPECT_EQ(Await(LocalAssetReader::Read(from, path, limit, exact, {})), ToBytes("four")); });
    };
    EXPECT_EQ(failure("a b/я.bin", 5) + failure("a b/я.bin", 4, true), "");
    EXPECT_EQ(failure("a b/я.bin", 3), wrongSize);
    EXPECT_EQ(failure("a b/я.bin", 5, true), wrongSize);
    // An empty file is refused even though zero bytes are within the limit.
    EXPECT_EQ(failure("empty", 5), wrongSize);
    EXPECT_THAT(failure("missing", 5), StartsWith("NotFoundError"));
    // This path would end up inside the root again, but any step upwards is refused. The next one
    // hides the same step behind percent signs.
    EXPECT_EQ(failure("a b/../empty", 5), "DataError: Asset path escapes local root");
    EXPECT_EQ(failure("%2e%2e/empty", 5), "DataError: Invalid local asset relative path");
    EXPECT_EQ(failure("/empty", 5), "DataError: Invalid local asset path or byte limit");
    EXPECT_EQ(failure("empty", MaxBlobBytes + 1), "DataError: Invalid local asset path or byte limit");

    Bytes target(4);
    Await(LocalAssetReader::ReadInto(from, "a b/я.bin", target, {}));
    EXPECT_EQ(Await(LocalAssetReader::ReadVerified(from, {"a b/я.bin", HashOf(AsBytes("four")), 4}, {})), target);
    EXPECT_THROW(Await(LocalAssetReader::ReadVerified(from, {"a b/я.bin", HashOf({}), 4}, {})), DataError);
  }
}

TEST_F(LocalAssetsTest, RootsAndOpenPackagesAreLimited) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "ArgumentError: Local asset root required"},
      {"https://host/", "ArgumentError: Filesystem/APK root required"},
      {"jar:file:///a.apk", "ArgumentError: Invalid APK asset root"},
      {"jar:file:///a.apk!/b?c", "ArgumentError: Invalid APK asset root"},
      {"jar:file://u@h/a.apk!/b", "ArgumentError: Invalid APK file root"},
      {"jar:file:///a.apk!/", "DataError: Invalid local asset relative path"},
      {"jar:file:///a.apk!/b/..", "DataError: Asset path escapes root"}};
  for (const auto& [text, failure] : cases) EXPECT_EQ(Thrown([&] { LocalAssetLocation::Root(text); }), failure) << text;

  const auto failure = [&](const char* name) {
    return Thrown([&] { PackedAssetReader::Read(LocalAssetLocation::URI(Package(name), "a b/я.bin"), 4, true); });
  };
  // Two packages may be open at once. The third is refused until Close makes room, and is then
  // read normally.
  EXPECT_EQ(failure("1.apk") + failure("2.apk"), "");
  EXPECT_EQ(failure("3.apk"), "DataError: APK asset cache limit");
  PackedAssetReader::Close();
  EXPECT_EQ(failure("3.apk"), "");
}

// The ledger holds a wrong hash here, which only a read that skips hashing can believe.
TEST_F(LocalAssetsTest, HashingIsSkippedOnlyForAnUnchangedFileThatTheLedgerKnows) {
  // The hash of no bytes cannot match "four", so a read that succeeds has not hashed the file.
  const DeclaredFile file{"file", HashOf({}), 4};
  VerifiedFileIndex ledger(root.Path());
  ledger.Remember(root.Write("file", "four"), file.sha256);
  const auto read = [&](bool trust) {
    return Await(LocalAssetReader::ReadVerifiedPooled(root.Path(), file, {}, trust));
  };
  EXPECT_EQ(AsText(read(true)), "four");
  EXPECT_THROW(read(false), DataError);
  // Content and size stay as they were. The new write time alone means that the ledger can no
  // longer speak for this file.
  SetWritten(root / "file", FromUnix(1'000'000'000));
  EXPECT_THROW(read(true), DataError);
}

TEST_F(LocalAssetsTest, MigrationMovesOnceAndKeepsNewerReleaseState) {
  root.Write("old/GameAssetCache/blobs/a", "blob");
  root.Write("old/GameMediaCache/b", "whole");
  root.Write("old/GameReleaseState/game.release", "older and longer");
  root.Write("old/settings", "stays");
  // Three leftovers with three outcomes: the unfinished copy disappears, the cut media file is
  // replaced by the whole one, and the newer release state wins over the old one, although that is
  // longer.
  root.Write("new/GameAssetCache/blobs/a.migrating", "left by a killed run");
  root.Write("new/GameMediaCache/b", "cut");
  root.Write("new/GameReleaseState/game.release", "newer");
  GameStoragePaths paths(root / "old", [&] { return root / "new"; });

  const CancelSource player;
  // Cancelling from the progress callback must leave all four old files in place, so that the next
  // call can still complete the move.
  EXPECT_THROW(Await(paths.MigrateLegacy([&](auto) { player.Cancel(); }, player.Token())), CancelledError);
  EXPECT_EQ(FilesIn(root / "old").size(), 4u);
  Await(paths.MigrateLegacy({}, {}));
  EXPECT_THAT(FilesIn(root / "old"), ElementsAre("settings"));
  EXPECT_THAT(FilesIn(root / "new"), ElementsAre(".storage-migrated-v1", "GameAssetCache/blobs/a", "GameMediaCache/b",
                                                 "GameReleaseState/game.release"));
  EXPECT_EQ(root.ReadText("new/GameAssetCache/blobs/a") + root.ReadText("new/GameMediaCache/b") +
                root.ReadText("new/GameReleaseState/game.release"),
            "blobwholenewer");

  root.Write("old/GameMediaCache/later", "x");
  // The marker file written by the first migration stops this one, so the late file stays where it
  // is.
  Await(GameStoragePaths(root / "old", [&] { return root / "new"; }).MigrateLegacy({}, {}));
  EXPECT_TRUE(InfoOf(root / "old/GameMediaCache/later"));
}

TEST_F(LocalAssetsTest, OneFolderUnderTwoNamesIsNotMigrated) {
  root.Write("real/GameAssetCache/a", "blob");
  std::filesystem::create_directory_symlink("real", root / "alias");
  // Both names lead to the same folder. Moving files from it to itself could destroy them, so
  // nothing is touched and no marker is written.
  Await(GameStoragePaths(root / "alias", [&] { return root / "real"; }).MigrateLegacy({}, {}));
  EXPECT_THAT(FilesIn(root / "real"), ElementsAre("GameAssetCache/a"));
  // When the new place cannot be determined, the old one serves as the data root, with its link
  // resolved.
  EXPECT_EQ(GameStoragePaths(root / "alias", []() -> FilePath { throw IoError("no activity"); }).DataRoot(),
            root / "real");
}

}  // namespace
}  // namespace orvessa
