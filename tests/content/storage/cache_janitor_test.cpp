/*
 * Sweeps a real cache folder and pins down which files go, which stay and which move to a new
 * home. The janitor tests lay out files of a chosen age, sweep with the names to keep, and check
 * what is left. Age counts as well as names: the asset sweep may take files written 180 seconds
 * ago but spares those of 60 seconds or less. The last test covers downloaded archives, which are
 * pruned by size, free room and current use.
 */
#include <gmock/gmock.h>

#include "content/archives/retained_archives.h"
#include "content/delivery/chunked_file_assembler.h"
#include "content/update/game_cache_janitor.h"
#include "support/await.h"
#include "support/content/content_site.h"

namespace orvessa {
namespace {

using namespace support;
using testing::ElementsAre;

std::string H(char digit) { return std::string(64, digit); }

struct JanitorTest : testing::Test, ContentSite {
  // The write time is set back last, because writing the file makes it fresh. The archive test
  // relies on the default content being three bytes long.
  FilePath Aged(const std::string& path, int seconds = 180, std::string_view content = "old") const {
    const FilePath file = folder.Write(cache / path, content);
    SetWritten(file, FromUnix(ToUnix(Clock::System().Utc()) - seconds));
    return file;
  }

  const std::shared_ptr<AssetBlobDownloader> downloader =
      std::make_shared<AssetBlobDownloader>(server.Origin(), cache, Downloads());
  GameCacheJanitor janitor;
};

TEST_F(JanitorTest, DeletesOnlyOldBlobsThatNobodyNames) {
  Aged("blobs/aa/" + H('a'));
  Aged("blobs/bb/" + H('b'), 0);
  Aged("blobs/cc/" + H('c') + ".part");
  downloader->VerifiedFiles().Remember(Aged("blobs/dd/" + H('d')), H('d'));
  const FilePath outside = Aged("../outside/" + H('e'));
  // The sweep must not follow this link, or it would delete an old blob outside the cache.
  std::filesystem::create_directory_symlink(outside.parent_path(), cache / "blobs/ee");

  EXPECT_EQ(janitor.SweepAssets(*downloader, {.blobs = {H('a')}}).ToString(), "1 files, 0 MB");
  EXPECT_THAT(FilesIn(cache / "blobs"), ElementsAre("aa/" + H('a'), "bb/" + H('b'), "cc/" + H('c') + ".part", "ee"));
  EXPECT_TRUE(InfoOf(outside));
  // Just the header is left: the ledger entry of the deleted blob went with its file.
  EXPECT_EQ(folder.ReadText(cache / "verified-files-v1.txt"), "DODORAR1\n");
  EXPECT_EQ(std::tuple(janitor.Planned(), janitor.Processed(), janitor.Deleted()), std::tuple(2, 2, 1));
}

TEST_F(JanitorTest, CarriesFilesOverOnlyWhenThereIsNoDoubt) {
  const std::string kept = "content/world/v2/" + H('2'), old = "content/world/v1/" + H('1');
  Aged(old + "/map/moved");
  Aged(old + "/both");
  Aged(old + "/cut.assembling");
  Aged(kept + "/both", 180, "new");
  Aged("content/world/v0/" + H('0') + "/one of two");
  Aged("content/world/v0/" + H('1') + "/one of two");
  Aged("content/world/stray");
  Aged("content/models/v1/" + H('1') + "/two homes");

  const auto result = janitor.SweepAssets(*downloader, {.roots = {kept, "content/models/v2/a", "content/models/v3/b"}});
  // The six are "both", "cut.assembling", the two copies of "one of two", "stray" and "two homes".
  // The copies are two sources for one place, and "two homes" has two kept roots to choose from.
  // Only "map/moved" has one source, one target and nothing in its way.
  EXPECT_EQ(result.ToString(), "6 files, 0 MB, carried over 1");
  EXPECT_THAT(FilesIn(cache / "content"), ElementsAre(kept.substr(8) + "/both", kept.substr(8) + "/map/moved"));
  EXPECT_EQ(folder.ReadText(cache / kept / "both"), "new");
  EXPECT_FALSE(InfoOf(cache / "content/world/v1"));
}

TEST_F(JanitorTest, AFreshFileKeepsItsWholeFolder) {
  const std::string old = "v1/" + H('1');
  Aged("content/world/" + old + "/map/seen");
  // At 60 seconds this file is too fresh to sweep, and it protects its older neighbour in the
  // folder too.
  Aged("content/world/" + old + "/map/just seen", 60);
  Aged("databases/v1/names");
  Aged("databases/v1/names in use", 60);

  EXPECT_EQ(janitor.SweepAssets(*downloader, {.roots = {"content/world/v2/" + H('2')}}).ToString(), "0 files, 0 MB");
  EXPECT_THAT(FilesIn(cache / "content/world"), ElementsAre(old + "/map/just seen", old + "/map/seen"));
  EXPECT_THAT(FilesIn(cache / "databases"), ElementsAre("v1/names", "v1/names in use"));
}

TEST_F(JanitorTest, WhatItSparesKeepsItsFolderAndWhatItDeletesIsAssembledAgain) {
  const DeliveredFile blob = OfferBlob(AsBytes("old"));
  const auto assembler = std::make_shared<ChunkedFileAssembler>(cache / "content/world/v1", downloader);
  const auto ensure = [&] {
    return Await(assembler->Ensure({"a/file", blob.sha256, blob.bytes, {{0, blob}}}, false, {}));
  };
  // These bytes equal the offered blob, so the assembler can take the file as it stands. Its write
  // time stays old, which lets the sweep delete it.
  Aged("content/world/v1/a/file");
  ensure();
  ensure();  // the second result is remembered
  MakeFolders(cache / "content/world/v1/b");
  std::filesystem::create_symlink("nowhere", cache / "content/world/v1/b/spared");

  janitor.SweepAssets(*downloader, {});
  EXPECT_THAT(FilesIn(cache / "content"), ElementsAre("world/v1/b/spared"));
  EXPECT_FALSE(InfoOf(cache / "content/world/v1/a"));
  // The assembler remembers its earlier result, so it has to notice that the file is gone and
  // build it again.
  EXPECT_TRUE(InfoOf(ensure()));
}

TEST_F(JanitorTest, ABankKeepsWhatItsManifestReaches) {
  const auto blob = [](char digit) { return R"([{"blob":{"sha256":")" + H(digit) + R"("}},null,{}])"; };
  for (const std::string bank : {"texture-bank-shared-v2/", "audio-bank-shared-v3/"}) {
    // Manifest 1 reaches manifest 2 through "packages", while nothing names manifest 3. Here
    // "textures" is a number instead of a list, which must not stop the sweep.
    Aged(bank + H('1') + ".json", 180,
         R"({"packages":[{"sha256":")" + H('2') + R"("}],"textures":1,"files":)" + blob('a') + "}");
    Aged(bank + H('2') + ".json", 180, R"({"textures":)" + blob('b') + R"(,"files":)" + blob('c') + "}");
    Aged(bank + H('3') + ".json");
    for (const char digit : {'a', 'b', 'c'}) Aged(bank + "payloads/blobs/00/" + H(digit));
    for (const char digit : {'b', 'd'}) Aged(bank + "lz4/00/" + H(digit) + ".lz4");
  }
  Aged("texture-bank-shared-v1/deep/fresh", 0);

  // No manifest has this name, so what to keep is unknown and nothing is deleted.
  EXPECT_EQ(janitor.SweepAudioBank(cache, H('9')).files, 0);
  janitor.SweepTextureBank(cache, H('1'));
  janitor.SweepAudioBank(cache, H('1'));
  EXPECT_FALSE(InfoOf(cache / "texture-bank-shared-v1"));
  // The texture bank follows "textures" and so keeps b. The audio bank follows "files" and keeps a
  // and c.
  EXPECT_THAT(
      FilesIn(cache / "texture-bank-shared-v2"),
      ElementsAre(H('1') + ".json", H('2') + ".json", "lz4/00/" + H('b') + ".lz4", "payloads/blobs/00/" + H('b')));
  EXPECT_THAT(
      FilesIn(cache / "audio-bank-shared-v3"),
      ElementsAre(H('1') + ".json", H('2') + ".json", "payloads/blobs/00/" + H('a'), "payloads/blobs/00/" + H('c')));
}

TEST_F(JanitorTest, ArchivesGoOldestFirstButNeverWhileInUse) {
  const auto packs = [&] { return FilesIn(cache / "packs"); };
  // Simulated free space: five files of three bytes exist at first, and each one deleted adds
  // three bytes.
  const auto room = [&](const FilePath&) { return RetainedArchives::SpareBytes + 3 * (5 - std::ssize(packs())); };
  Aged("packs/" + H('a') + ".zip.part", 400);
  Aged("packs/" + H('b') + ".zip", 300);
  Aged("packs/" + H('c') + ".zip", 100);
  Aged("packs/" + H('d') + ".zip", 200);
  Aged("packs/notes.zip", 500);
  RetainedArchives retained(cache, room);

  retained.SetByteLimit(9);
  {
    // Even a short use renews b. Otherwise b, not c, would be the oldest archive free to go at the
    // next step.
    RetainedArchives::Use justUsed(retained, H('b'));
  }
  EXPECT_FALSE(packs().contains(H('a') + ".zip.part"));
  EXPECT_EQ(packs().size(), 4u);
  RetainedArchives::Use installing(retained, H('d'));
  // Four files leave three bytes beyond the spare amount. Six are wanted, so one archive goes: c,
  // since d is in use.
  installing.Reserve(6);
  EXPECT_THAT(packs(), ElementsAre(H('b') + ".zip", H('d') + ".zip", "notes.zip"));
  retained.PruneArchiveTransfers(nullptr);
  EXPECT_THAT(packs(), ElementsAre(H('d') + ".zip", "notes.zip"));

  RetainedArchives::Use second(retained, H('e'));
  // With two files left, nine bytes are free and "installing" still holds six. Three remain, so
  // four is refused.
  EXPECT_THROW(second.Reserve(4), IoError);
  EXPECT_NO_THROW(second.Reserve(3));
}

}  // namespace
}  // namespace orvessa
