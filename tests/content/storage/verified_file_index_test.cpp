/*
 * Exercises a ledger in the cache folder that lets a later run accept a file by its size and times
 * instead of hashing it again. LedgerTest saves one verified entry before each test body; the
 * tests then alter the file, the ledger text or the disk space and open new indexes over the same
 * folder to see what survives. The last tests cover a blob reader that checks hashes itself, the
 * publishing of a received file, and a guard against linked parent folders.
 */
#include "content/cache/verified_file_index.h"

#include <gmock/gmock.h>

#include "content/cache/cache_directory_guard.h"
#include "content/cache/incoming_file.h"
#include "measure/perf_flags.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"
#include "support/full_disk.h"

namespace orvessa {
namespace {

using namespace support;

constexpr const char* LedgerName = "verified-files-v1.txt";

struct LedgerTest : testing::Test {
  LedgerTest() {
    VerifiedFileIndex ledger(root.Path());
    EXPECT_TRUE(ledger.Matches(file, hash, 4));
    ledger.Save();
  }

  // A new index has nothing but the saved text to go by, so this answers for the disk and not for
  // entries still in memory.
  bool KnownAfterRestart() { return VerifiedFileIndex(root.Path()).MatchesStamp(file, hash, 4); }
  std::size_t Lines() const { return std::ranges::count(root.ReadText(LedgerName), '\n'); }
  static std::string ForeignLine(int number) {
    const std::string key = HashOf(AsBytes(std::to_string(number)));
    return Concat(key, "\t", key, "\t1\t1\t1\n");
  }

  TempFolder root;
  const FilePath file = root.Write("blobs/file", "good");
  const std::string hash = HashOf(AsBytes("good"));
};

TEST_F(LedgerTest, AVerificationStandsUntilTheFileChanges) {
  const FileInfo info = *InfoOf(file);
  // The key is the hash of the path below the root, so the location of the cache itself is not
  // part of it.
  EXPECT_EQ(root.ReadText(LedgerName), Concat("DODORAR1\n", HashOf(AsBytes("/blobs/file")), "\t", hash, "\t4\t",
                                              info.written, "\t", info.changed, "\n"));
  VerifiedFileIndex ledger(root.Path());
  EXPECT_FALSE(ledger.MatchesKnown(file, hash, 4));
  // MatchesKnown turns from false to true because of this call, so the three lines must keep their
  // order.
  EXPECT_TRUE(VerifiedFileIndex::KnownByLedger(file, hash, 4));
  EXPECT_TRUE(ledger.MatchesKnown(file, hash, 4));
  EXPECT_FALSE(ledger.Matches(file, HashOf({}), 4));

  // Resetting the time of writing does not hide a change.
  do {
    // The length is the same and the write time is put back, so only the change time can differ.
    // Two writes may share one clock tick, hence the loop.
    root.Write("blobs/file", "evil");
    SetWritten(file, info.written);
  } while (InfoOf(file)->changed == info.changed);
  EXPECT_FALSE(ledger.Matches(file, hash, 4));
  root.Write("blobs/file", "good");
  // The bytes are right again but the stamp is not; Matches has to hash the file before the stamp
  // counts.
  EXPECT_FALSE(ledger.MatchesStamp(file, hash, 4));
  EXPECT_TRUE(ledger.Matches(file, hash, 4));
  EXPECT_TRUE(ledger.MatchesStamp(file, hash, 4));

  std::filesystem::create_symlink("file", root / "blobs/link");
  EXPECT_FALSE(ledger.Matches(root / "blobs/link", hash, 4));
  EXPECT_EQ(Refusal([&] { ledger.Forget(root / "../other"); }), "Verification path leaves cache");
}

TEST_F(LedgerTest, OnlyATornEndIsForgiven) {
  const std::string good = root.ReadText(LedgerName), line = ForeignLine(1);
  // A broken last line is dropped and the rest kept. A broken line followed by another, a signed
  // number in a full entry, or a different header costs the whole ledger.
  const std::pair<std::string, bool> cases[] = {{good + line.substr(0, 70), true},
                                                {good + line.substr(0, line.size() - 1), true},
                                                {good + "half\n", true},
                                                {good + "half\n" + line, false},
                                                {good + Replace(line, "\t1\n", "\t+1\n"), false},
                                                {Replace(good, "DODORAR1", "DODORAR2"), false}};
  for (const auto& [text, known] : cases) {
    root.Write(LedgerName, text);
    EXPECT_EQ(KnownAfterRestart(), known) << text;
    VerifiedFileIndex ledger(root.Path());
    ledger.Remember(file, hash);
    ledger.Save();
    EXPECT_EQ(root.ReadText(LedgerName), good) << text;
  }
}

TEST_F(LedgerTest, AppendsUntilItIsMostlyRepetition) {
  VerifiedFileIndex ledger(root.Path());
  // One header, the fixture's entry and 1025 repeats make 1027 lines. One repeat more and the save
  // rewrites the ledger as header and single entry.
  for (int i = 0; i < 1025; ++i) ledger.Remember(file, hash);
  ledger.Save();
  EXPECT_EQ(Lines(), 1 + 1026u);
  ledger.Remember(file, hash);
  ledger.Save();
  EXPECT_EQ(Lines(), 2u);
  ledger.Forget(file);
  ledger.Save();
  EXPECT_EQ(Lines(), 1u);
}

TEST_F(LedgerTest, AnAppendThatFailedIsNotContinued) {
  VerifiedFileIndex ledger(root.Path());
  ledger.Remember(file, hash);
  std::string failure;
  {
    // Twenty bytes cannot hold an entry, so the append stops midway. The second Save runs with
    // space again and must not join its line to the torn one.
    const FullDisk disk(SizeOf(root / LedgerName) + 20);
    failure = Thrown([&] { ledger.Save(); });
  }
  EXPECT_THAT(failure, testing::StartsWith("DiskFullError"));
  ledger.Save();
  EXPECT_TRUE(KnownAfterRestart());
}

TEST_F(LedgerTest, NeverSavesMoreThanItLoads) {
  std::string text = root.ReadText(LedgerName);
  // Counting from 1 leaves room for the fixture's entry, so the text holds exactly MaxEntries
  // before five more are remembered.
  for (std::size_t i = 1; i < VerifiedFileIndex::MaxEntries; ++i) text += ForeignLine(static_cast<int>(i));
  root.Write(LedgerName, text);
  std::vector<FilePath> files;
  {
    VerifiedFileIndex ledger(root.Path());
    for (int i = 0; i < 5; ++i) ledger.Remember(files.emplace_back(root.Write(Concat("more", i), "good")), hash);
    ledger.Save();
  }
  files.push_back(file);
  VerifiedFileIndex ledger(root.Path());
  // Which entries are dropped is left open, but a ledger saved above the limit and rejected on
  // loading would know none of these files.
  EXPECT_TRUE(std::ranges::any_of(files, [&](const FilePath& path) { return ledger.MatchesStamp(path, hash, 4); }));
}

TEST_F(LedgerTest, TheBlobReaderBelievesNoLedger) {
  EXPECT_EQ(Await(VerifiedBlobReader::Read(file, DeliveredFile::Of(hash, 4), {})), ToBytes("good"));
  EXPECT_EQ(Refusal([&] { VerifiedBlobReader::ReadBlocking(file, DeliveredFile::Of(hash, 3), {}); }),
            "Cached asset size changed");
  EXPECT_EQ(Refusal([&] { VerifiedBlobReader::ReadBlocking(file, BlobOf(AsBytes("evil")), {}); }), BlobHashDiffers);
}

TEST_F(LedgerTest, AnotherWritersFileIsNotPublishedInPlaceOfOurs) {
  VerifiedFileIndex ledger(root.Path());
  IncomingFile ours(root / "new.part", IncomingFile::Fresh);
  ours.Append(AsBytes("good"));
  DeleteFile(root / "new.part");
  // Another file now has the name while ours is still open, so publishing by name alone would move
  // the wrong bytes.
  root.Write("new.part", "ev");
  EXPECT_THROW(ours.Publish(root / "new", hash, ledger), IoError);
  EXPECT_FALSE(InfoOf(root / "new"));
}

TEST(CacheDirectoryGuard, FindsALinkAboveAndRemembersOnlyWholePaths) {
  const TempFolder root;
  const auto refusal = [&](const char* path) {
    return Refusal([&] { CacheDirectoryGuard::CheckAncestors(root / path, "link"); });
  };
  MakeFolders(root / "a/b");
  EXPECT_EQ(refusal("a/b") + refusal("a/missing"), "");
  // The remembered "a/b" still passes after its parent became a link, whereas "a/missing" did not
  // exist, was not remembered and is checked afresh. Switching off "dircache" brings the check
  // back for both.
  MoveFile(root / "a", root / "real", Existing::Keep);
  std::filesystem::create_directory_symlink("real", root / "a");
  EXPECT_EQ(refusal("a/missing"), "link");
  EXPECT_EQ(refusal("a/b"), "");
  PerfFlags::Set("dircache", 0);
  EXPECT_EQ(refusal("a/b"), "link");
}

}  // namespace
}  // namespace orvessa
