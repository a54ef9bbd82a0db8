/*
 * Checks when an installation counts as complete and which blobs it may claim to hold. The fixture
 * commits a startup installation of two blobs; the tests then alter the files on disk or forget
 * blobs, and ask either the same store or a new one on the same folder. A new store shows what
 * survives a restart. The receipt and the inventory both carry the cache generation, which ties
 * them to one state of the folder.
 */
#include <gmock/gmock.h>

#include <thread>

#include "content/cache/game_installation_store.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/full_disk.h"

namespace orvessa {
namespace {

using namespace support;

struct InstallationTest : testing::Test {
  InstallationTest() { store.CommitStartup(release, {first, second}, resources); }

  GameInstallationStore Restarted() const { return GameInstallationStore(root.Path()); }

  // The folder comes before the store that opens it, and the blobs before the resources that use
  // their hash.
  TempFolder root;
  GameInstallationStore store{root.Path()};
  const std::string hash = std::string(64, 'c');
  const InstalledRelease release{{hash, 17}, "ru", hash};
  const AssetBlobIdentity first{BlobOf(AsBytes("1"))}, second{BlobOf(AsBytes("22"))};
  const InstalledResources resources{{hash, first.Hash()}};
};

TEST_F(InstallationTest, TheReceiptNamesExactlyOneInstallation) {
  const std::string generation = root.ReadText("cache-generation-v1.txt");
  EXPECT_EQ(root.ReadText("installed-v1.txt"), Concat("OVSTARTUP1\t", hash, "/17\tru\t", generation, "\t", hash));
  EXPECT_EQ(root.ReadText("installed-files-v1.txt"),
            Concat("OVFILES1\t", generation, "\n", first.Hash(), "\t1\n", second.Hash(), "\t2\n"));
  EXPECT_TRUE(Restarted().IsStartupComplete(release));
  EXPECT_FALSE(store.IsComplete(release));
  EXPECT_EQ(Restarted().ReadResources(), resources);
  // Each of these differs from the committed release in one field, and one difference is enough to
  // refuse it.
  for (const InstalledRelease& other :
       {InstalledRelease{{hash, 18}, "ru", hash}, InstalledRelease{{hash, 17}, "en", hash},
        InstalledRelease{{hash, 17}, "ru"}, InstalledRelease{{hash, 17}, "ru", first.Hash()}}) {
    EXPECT_FALSE(store.IsStartupComplete(other));
  }
  store.Commit(release, {first});
  EXPECT_TRUE(store.IsComplete(release) && store.IsStartupComplete(release));
  EXPECT_THROW(store.Commit({{hash, 17}, "de"}, {}), ArgumentError);

  // The receipt and the inventory still exist, but the generation they name is gone, so neither
  // counts.
  DeleteFile(root / "cache-generation-v1.txt");
  EXPECT_FALSE(Restarted().IsComplete(release));
  EXPECT_TRUE(Restarted().ReadInstalledBlobs().empty());
}

TEST_F(InstallationTest, OneBadLineEmptiesTheInventory) {
  const std::string good = root.ReadText("installed-files-v1.txt");
  // A byte order mark, CRLF line ends and a last line without a line end are all accepted. The
  // size 33554432 is the largest allowed, and one more is refused. A refused line gives 0 rather
  // than 2, because the good lines are dropped with it.
  const std::pair<std::string, std::size_t> cases[] = {{"\xEF\xBB\xBF" + Replace(good, "\n", "\r\n"), 2},
                                                       {good + hash + "\t33554432", 3},
                                                       {good + hash + "\t33554433", 0},
                                                       {good + hash + "\t0", 0},
                                                       {good + hash + "\t+1", 0},
                                                       {good + hash + "\t1\t1", 0},
                                                       {good + ToUpper(hash) + "\t1", 0},
                                                       {good + first.Hash() + "\t1", 0}};
  for (const auto& [text, count] : cases) {
    root.Write("installed-files-v1.txt", text);
    EXPECT_EQ(Restarted().ReadInstalledBlobs().size(), count) << text;
  }
  root.Write("installed-files-v1.txt", good);
  // The inventory is good again, yet this invalidation file alone is enough to make it read as
  // empty.
  root.Write("invalidated-files-v1.txt", "OVBAD1\tanother\n");
  EXPECT_TRUE(Restarted().ReadInstalledBlobs().empty());
}

TEST_F(InstallationTest, AForgottenBlobStaysForgottenEvenWhenTheFirstWriteFails) {
  // This hash is not among the installed blobs, so the receipt stays valid.
  store.Forget(hash);
  EXPECT_TRUE(store.IsStartupComplete(release));
  std::string failure;
  {
    const FullDisk disk;
    failure = Thrown([&] { store.Forget(first.Hash()); });
  }
  EXPECT_THAT(failure, testing::StartsWith("DiskFullError"));
  // Although the write failed, the store no longer vouches for the installation. The next call
  // repeats the removal with room on the disk, and a restarted store then sees it.
  EXPECT_FALSE(store.IsStartupComplete(release));
  store.Forget(first.Hash());
  EXPECT_EQ(Restarted().ReadInstalledBlobs(), (InstalledBlobs{{second.Hash(), 2}}));
  store.CommitStartup(release, {first, second});
  EXPECT_EQ(store.ReadInstalledBlobs().size(), 2u);
}

// The commit withdraws the old receipt first. So a blob that is forgotten once the receipt is gone is forgotten during
// the commit or after it.
TEST_F(InstallationTest, ABlobForgottenDuringACommitWithholdsTheReceipt) {
  std::vector<AssetBlobIdentity> blobs;
  // Many blobs make the commit long enough to be caught halfway. Their contents differ, so the
  // final count is exactly one less.
  for (int i = 0; i < 5000; ++i) blobs.emplace_back(BlobOf(AsBytes(Concat("blob", i))));
  // Ends the wait below if the commit finishes before this thread ever sees the receipt gone.
  std::atomic<bool> ended = false;
  std::jthread commit([&] {
    store.CommitStartup(release, blobs);
    ended = true;
  });
  while (InfoOf(root / "installed-v1.txt") && !ended) std::this_thread::yield();
  store.Forget(blobs[0].Hash());
  // The commit has to end before the checks, or they could look at a half-written state.
  commit.join();
  EXPECT_FALSE(store.IsStartupComplete(release));
  EXPECT_EQ(store.ReadInstalledBlobs().size(), blobs.size() - 1);
  EXPECT_FALSE(Restarted().ReadInstalledBlobs().contains(blobs[0].Hash()));
}

}  // namespace
}  // namespace orvessa
