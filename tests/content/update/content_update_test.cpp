/*
 * Runs whole content updates against a test server and checks what is left in the storage folder
 * after cancels, kills, faults and damage. A test writes source files, publishes them, lets a
 * fresh client update and compares the result with the source. Interruptions come from faults that
 * the server applies to chosen requests, or from a second process that works on the same storage
 * and is killed. The steps of a test share server, source and storage, so a fault must be set
 * before the run it should hit, and requests must be forgotten before those that are to be
 * counted.
 */
#include <spawn.h>
#include <sys/wait.h>

#include <csignal>
#include <future>

#include "content/cache/incoming_file.h"
#include "measure/perf_flags.h"
#include "runtime/main_thread.h"
#include "support/full_disk.h"
#include "support/log_lines.h"
#include "update_fixture.h"

namespace orvessa {
namespace {

using namespace support;
using testing::ElementsAre;
using testing::HasSubstr;

struct ContentUpdateTest : UpdateFixture {
  ContentUpdateTest() { WriteRequiredRoles(); }

  // Puts a hundred files into a job folder: number 250 becomes job2/250.glb with 750 bytes. The
  // length grows with the number, so no two files have the same content and none can share a blob.
  void WriteModels(int count) const {
    for (int i = 0; i < count; ++i)
      WriteSource(Concat("models/models/job", i / 100, "/", i, ".glb"), Noise(500 + i, i));
  }

  // Runs the updater that lies beside the test binary as a process of its own, so that SIGKILL
  // ends the update without ending the test. The child cannot see this process's options, so the
  // root certificate reaches it as a file. The caller must pass the process id to WasKilled, which
  // reaps the child.
  pid_t StartVictim(int steps) const {
    const FilePath program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "update_once";
    std::vector<std::string> words{program, server.Origin().Text(),
                                   folder.Write("root.der", server.ClientOptions().extraRoots.at(0)), storage,
                                   Concat(steps)};
    // These pointers lead into the strings above, so that list must neither change nor go away
    // before the spawn. The null at the end is how posix_spawn finds the end of the arguments.
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    pid_t victim = 0;
    // posix_spawn returns the error number itself, so zero is its success.
    if (posix_spawn(&victim, arguments[0], nullptr, nullptr, arguments.data(), environ)) throw IoError("No victim");
    return victim;
  }

  // Blocks until the process has ended. A raw wait status of 0 means a normal exit with code 0, a
  // run that got to its end; a death by anything but SIGKILL fails the expectation.
  static bool WasKilled(pid_t victim) {
    int status = 0;
    waitpid(victim, &status, 0);
    EXPECT_TRUE(status == 0 || (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL)) << status;
    return status != 0;
  }

  // Kills a run in the middle of an answer, once the first half of it is on the disk.
  void KillDuring(const std::string& part, int spared, const FilePath& partial = {}) {
    // The fault has to be in place before the victim starts, but its process id is known only
    // afterwards, so the handler waits for this promise. A shared future can be copied with the
    // lambda and read from its const call operator.
    std::promise<pid_t> started;
    const auto kill = [victim = started.get_future().share(), partial] {
      // Waits up to 6000 times 10 ms, a minute, for the first bytes of the partial file. Without a
      // path it kills at once.
      for (int i = 0; !partial.empty() && SizeOf(partial) == 0 && i < 6000; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
      }
      ::kill(victim.get(), SIGKILL);
    };
    server.Misbehave(part, faults::CutAfter(kill), 1, spared);
    const pid_t victim = StartVictim(0);
    started.set_value(victim);
    // Waiting for the victim's death first keeps it from using the server once that behaves again,
    // or from writing while the blobs are checked.
    EXPECT_TRUE(WasKilled(victim));
    server.Behave();
    ExpectOnlyVerifiedBlobs();
  }

  // Finishes the interrupted update with a fresh client, which can build only on what the storage
  // holds, and compares the assembled files with the source.
  void ExpectComplete(const GameSnapshotIdentity& published) {
    const ContentClient client = NewClient();
    const GameSnapshot release = client.Update().release;
    EXPECT_EQ(release->Identity(), published);
    EXPECT_EQ(Assembled(client, release, "models"), HashesIn(source / "models/models"));
    EXPECT_EQ(Assembled(client, release, "world"), HashesIn(source / "world/maps"));
    // A blob's file name is its hash, so a leftover with a suffix such as .part fails here.
    for (const std::string& path : FilesIn(cache / "blobs"))
      EXPECT_TRUE(IsHash(FilePath(path).filename().string())) << path;
  }

  // The total of one and the one request for the game release together prove that nothing else was
  // asked for.
  void ExpectNothingLeftToDo() {
    server.ForgetRequests();
    EXPECT_EQ(NewClient().Update().prepared, nullptr);
    EXPECT_EQ(server.Count(), 1);
    EXPECT_EQ(server.Count("/game.release.json"), 1);
  }
};

TEST_F(ContentUpdateTest, TwoThousandFilesArriveThroughCancelsAndKillsWithoutComingTwice) {
  WriteModels(2000);
  // One full chunk and 300,000 bytes more, so the file is delivered in two parts, of which the
  // first is looked up below by its own hash.
  const Bytes large = Noise(ContentChunkBytes + 300'000, 7);
  WriteSource("world/maps/town/large.bin", large);
  const GameSnapshotIdentity published = Publish();

  const CancelSource player;
  // The first interruption is a cancel within this process; the two after it kill a second process
  // on the same storage.
  server.Misbehave("/blobs/", faults::CutAfter([=] { player.Cancel(); }), 1, 500);
  EXPECT_THROW(Await(NewClient().Start({}, player.Token()), 400), CancelledError);
  KillDuring("/blobs/", 600);
  const DeliveredFile chunk = BlobOf(ByteSpan(large).first(ContentChunkBytes));
  KillDuring(chunk.path, 0, cache / (chunk.path + ".part"));
  const std::int64_t arrived = SizeOf(cache / (chunk.path + ".part"));
  // With nothing on the disk there would be nothing to resume, and the check of the Range header
  // would prove nothing.
  ASSERT_GT(arrived, 0);

  ExpectComplete(published);
  // The last request for the chunk is the one made by ExpectComplete. Had 4096 bytes arrived, it
  // would have to ask for bytes=4096-.
  EXPECT_EQ(server.Requests(chunk.path).back().headers.Find("Range"), Concat("bytes=", arrived, "-"));
  // Each of the three interruptions can lose the blobs under way; the one that was cut may have been requested once
  // more.
  const int blobs = static_cast<int>(FilesIn(cache / "blobs").size());
  // Keeps the next bound from being met by an almost empty cache. If eight files could be under
  // way, that bound would allow 3 * 9 = 27 requests beyond the number of blobs.
  EXPECT_GT(blobs, 2000);
  EXPECT_LE(server.Count("/blobs/"), blobs + 3 * (FilesUnderWay + 1));
  ExpectNothingLeftToDo();
}

// The models have 500 to 2499 bytes, 2,999,000 together, and noise hardly shrinks. Archives of one
// mebibyte therefore cannot hold them in one piece, and there is a second archive to interrupt.
TEST_F(ContentUpdateTest, TwoThousandFilesArriveInArchivesThatAKillDoesNotLose) {
  WriteModels(2000);
  const GameSnapshotIdentity published = Publish({.shape = Shape::Channel, .archiveBytes = Mebibyte});
  // The partial archive is named by its hash and not by its published name, so a different archive
  // under the same name cannot be continued from it.
  const FilePath partial = cache / "packs" / (HashOf(Offered("client-0002.zip")) + ".zip.part");
  KillDuring("client-0002.zip", 0, partial);
  const std::int64_t arrived = SizeOf(partial);

  ExpectComplete(published);
  EXPECT_EQ(server.Requests("client-0002.zip").back().headers.Find("Range"), Concat("bytes=", arrived, "-"));
  // The release arrived through the channel's files alone, without a request for a loose file
  // under the releases folder.
  EXPECT_EQ(server.Count("/releases/"), 0);
  ExpectNothingLeftToDo();
}

struct KilledUpdateTest : ContentUpdateTest, testing::WithParamInterface<Shape> {};
INSTANTIATE_TEST_SUITE_P(, KilledUpdateTest, testing::Values(Shape::Ordinary, Shape::Channel));

// Starts a victim with step 1, 2, 3 and so on until one gets to its end unharmed. After each kill
// it looks at the active release first and only then lets an ordinary update finish, because that
// update would activate the second release and hide the state the kill left behind.
TEST_P(KilledUpdateTest, AtEveryStepOneWholeReleaseIsActiveAndTheNextRunFinishes) {
  const GameSnapshotIdentity first = Publish({.shape = GetParam()});
  NewClient().Update();
  const FilePath before = folder / "before";
  std::filesystem::copy(storage, before, std::filesystem::copy_options::recursive);
  WriteRequiredRoles(1);
  const GameSnapshotIdentity second = Publish({.shape = GetParam()});

  PerfFlags::Set("ensurememo", 0);  // the storage is replaced behind this process's back
  // The set sorts the sequences and drops repeats. Finding both at the end proves that kills
  // landed before as well as after the activation.
  std::set<std::uint64_t> seen;
  for (int step = 1; WasKilled(StartVictim(step)); ++step) {
    SCOPED_TRACE(step);
    ExpectOnlyVerifiedBlobs();
    const ContentClient client = NewClient();
    const GameSnapshot active = Await(client.coordinator->Active({}));
    seen.insert(active->Identity().Sequence());
    EXPECT_EQ(Assembled(client, active, "models").size(), 1u);
    ExpectComplete(second);
    // Puts the first release back, so the next step is counted from the same state and not from a
    // finished update.
    DeleteTree(storage);
    std::filesystem::copy(before, storage, std::filesystem::copy_options::recursive);
  }
  EXPECT_THAT(seen, ElementsAre(first.Sequence(), second.Sequence()));
}

TEST_F(ContentUpdateTest, AnUpdateFetchesOnlyWhatChanged) {
  WriteModels(3);
  Publish();
  NewClient().Update();
  WriteSource("models/models/job0/1.glb", Noise(100, 99));
  WriteSource("models/models/job0/new.glb", Noise(100, 98));
  DeleteFile(source / "models/models/job0/2.glb");
  const GameSnapshotIdentity published = Publish();
  server.ForgetRequests();

  const ContentUpdate::Result result = NewClient().Update();
  EXPECT_EQ(result.release->Identity(), published);
  // The three ones stand for new.glb, 1.glb and 2.glb, in that order; 0.glb is unchanged and is
  // not mentioned.
  EXPECT_EQ(result.prepared->ChangeSummary(),
            " Обязательные файлы запуска: новых 1, изменено 1, исключено из набора 1.");
  // The game release and the one role that changed.
  EXPECT_EQ(server.Count(".release.json"), 2);
  EXPECT_EQ(server.Count("/blobs/"), 3);  // the job's descriptor and two files
}

TEST_F(ContentUpdateTest, BindsOnTheMainThreadBeforeTheReleaseIsActivatedAndAsksFirst) {
  const GameSnapshotIdentity published = Publish();
  const ContentClient client = NewClient();
  std::vector<std::string> events;
  bool allowed = false;
  // The callbacks refer to the variables above, so the same options give a different answer once
  // allowed is set.
  const ContentUpdate::Options options{
      .mark = [&](std::string_view stage) { events.emplace_back(stage); },
      .bind =
          [&](GameSnapshot, bool installed, CancelToken) {
            events.push_back(Concat("bind main=", MainThread::IsCurrent(), " installed=", installed));
            return Task<>::Done();
          },
      .mayApply =
          [&] {
            events.push_back(Concat("ask main=", MainThread::IsCurrent()));
            return allowed;
          }};
  EXPECT_THROW(client.Update(options), CancelledError);
  // A refusal comes after the files are complete: nothing is active, yet the release stays as a
  // candidate for the next run.
  EXPECT_EQ(Await(client.coordinator->Active({})), nullptr);
  EXPECT_EQ(Await(client.coordinator->Candidate({}))->Identity(), published);

  allowed = true;
  events.clear();
  client.Update(options);
  EXPECT_THAT(events, ElementsAre("check", "receipt.missing", "files", "bind main=True installed=False", "active",
                                  "ask main=True", "activate", "commit"));
  events.clear();
  client.Update(options);
  // The receipt now stands in for the look at the files, and a release that is already active is
  // applied without asking.
  EXPECT_THAT(events, ElementsAre("check", "receipt", "bind main=True installed=True", "active", "activate", "commit"));
}

TEST_F(ContentUpdateTest, WithoutTheServerOnlyAnInstalledReleaseStarts) {
  Publish();
  server.Misbehave("", faults::Nothing());
  // Nothing is installed yet, so there is no release to fall back on and the failure reaches the
  // caller.
  EXPECT_THAT(FailureOfUpdate(), HasSubstr("HttpError: Android HTTPS request failed"));
  server.Behave();
  EXPECT_FALSE(NewClient().Update().offline);

  server.Misbehave("", faults::Nothing());
  const LogLines log;
  EXPECT_TRUE(NewClient().Update().offline);
  EXPECT_EQ(log.Count("OVStartupTiming offline start · HttpError"), 1);
}

TEST_F(ContentUpdateTest, FullVerificationFindsWhatTheReceiptHides) {
  Publish();
  NewClient().Update();
  const Bytes body = ReadFile(source / "models/models/hero/body.glb", Mebibyte);
  // The noise is as long as the real file, so a look at the size cannot reveal it. The ordinary
  // run that follows trusts the receipt and does not notice.
  folder.Write(cache / BlobOf(body).path, Noise(body.size(), 1));
  ExpectNothingLeftToDo();

  NewClient().Update({.fullVerification = true});
  // Counted since ExpectNothingLeftToDo forgot the requests: the damaged blob is fetched again and
  // the good ones are not.
  EXPECT_EQ(server.Count("/blobs/"), 1);
  ExpectOnlyVerifiedBlobs();
  ExpectNothingLeftToDo();
}

TEST_F(ContentUpdateTest, AFullVerificationKeepsNobodyOutWhoseFilesAreGood) {
  Publish();
  NewClient().Update();
  const auto startOffline = [&](bool fullVerification) {
    server.Misbehave("", faults::Nothing());
    EXPECT_TRUE(NewClient().Update({.fullVerification = fullVerification}).offline);
    server.Behave();
  };
  startOffline(true);
  // An ordinary start after the full one shows that verifying offline did not spoil the stored
  // state.
  startOffline(false);

  // A full verification that was begun and not finished does not keep him out either.
  const CancelSource player;
  const auto leave = [&](std::string_view stage) {
    if (stage == "receipt.missing") player.Cancel();
  };
  EXPECT_THROW(Await(NewClient().Start({.fullVerification = true, .mark = leave}, player.Token())), CancelledError);
  startOffline(true);

  const Bytes body = ReadFile(source / "models/models/hero/body.glb", Mebibyte);
  folder.Write(cache / BlobOf(body).path, Noise(body.size(), 1));
  server.Misbehave("/blobs/", faults::Status(404));
  EXPECT_THROW(NewClient().Update({.fullVerification = true}), AssetHttpStatusError);
  server.Misbehave("", faults::Nothing());
  // An ordinary run would not have noticed the damage by itself. The failed verification is
  // remembered, so the release no longer starts without the server.
  EXPECT_THROW(NewClient().Update(), HttpError);
}

TEST_F(ContentUpdateTest, AChannelThatIsRepublishedMeanwhileIsCheckedOnceMore) {
  Publish({.shape = Shape::Channel});
  // Has to be read before the next Publish replaces the file.
  const Bytes stale = Offered("game.release.json");
  WriteRequiredRoles(1);
  const GameSnapshotIdentity published = Publish({.shape = Shape::Channel});
  // The client first gets the old channel file and then a 404 for its archive. That makes it read
  // the channel again, and now it finds the new release.
  server.Misbehave("game.release.json", faults::Instead(stale), 1);
  server.Misbehave("client-0001.zip", faults::Status(404), 1);
  EXPECT_EQ(NewClient().Update().release->Identity(), published);

  DeleteTree(storage);
  server.ForgetRequests();
  server.Misbehave("client-0001.zip", faults::WrongHash());
  EXPECT_EQ(FailureOfUpdate(), "ArchiveChangedError: Archive changed while the channel was being published");
  // One attempt and one more after the repeated check; then the update gives up instead of going
  // round for ever.
  EXPECT_EQ(server.Count("client-0001.zip"), 2);
}

TEST_F(ContentUpdateTest, AnyDamagedStateFileIsMadeGoodFromTheServer) {
  const GameSnapshotIdentity published = Publish();
  NewClient().Update();
  for (const std::string& path : FilesIn(storage)) {
    // An ordinary run does not notice a damaged blob while the receipt is good, so blobs are left
    // out here.
    if (path.find("/blobs/") != path.npos) continue;
    SCOPED_TRACE(path);
    // Earlier damage is not undone by the test: each update must have repaired its file before the
    // next one is spoiled.
    folder.Write(storage / path, "damaged");
    const ContentClient client = NewClient();
    const GameSnapshot release = client.Update().release;
    EXPECT_EQ(Await(client.coordinator->Active({}))->Identity(), published);
    EXPECT_TRUE(Await(client.coordinator->IsStartupReady(release, "ru", {})));
  }
}

TEST_F(ContentUpdateTest, AnInstalledReleaseStartsThoughItsLedgerCannotBeSaved) {
  Publish();
  NewClient().Update();
  ASSERT_TRUE(DeleteFile(cache / "verified-files-v1.txt"));
  const ContentClient client = NewClient();
  const AssetBlobIdentity icons(BlobOf(ReadFile(source / "ui/icons.bin", Mebibyte)));
  // The ledger is gone, so this client has to verify the blob anew before the disk is full.
  ASSERT_TRUE(Await(client.downloader->IsCached(icons, {})));
  std::string failure;
  {
    const FullDisk disk;
    failure = Thrown([&] { client.Update(); });
  }
  EXPECT_EQ(failure, "");
}

TEST_F(ContentUpdateTest, NothingIsWrittenThroughALinkAnywhereInTheStorage) {
  PerfFlags::Set("dircache", 0);  // the storage is replaced behind this process's back
  PerfFlags::Set("ensurememo", 0);
  const auto updateAndAssemble = [&] {
    const ContentClient client = NewClient();
    Assembled(client, client.Update().release, "models");
  };
  Publish();
  updateAndAssemble();
  const FilePath before = folder / "before", outside = folder / "outside";
  MoveFile(storage, before, Existing::Keep);
  WriteRequiredRoles(1);
  Publish();

  for (const FileInfo& entry : ListFolder(before, true)) {
    const std::string path = entry.path.lexically_relative(before);
    // The blobs folder itself is still replaced by a link, since its own path does not end in a
    // slash.
    if (path.find("/blobs/") != path.npos) continue;  // the new release needs none of them
    SCOPED_TRACE(path);
    std::filesystem::copy(before, storage, std::filesystem::copy_options::recursive);
    MakeFolders(outside);
    // The real entry goes outside and a link takes its place, so reading through it gives the same
    // content and nothing but the link is wrong.
    MoveFile(storage / path, outside / "moved", Existing::Keep);
    std::filesystem::create_symlink(outside / "moved", storage / path);
    const auto untouched = HashesIn(outside);
    // Replacing the link and refusing it are both right; what counts is that the files outside
    // stay as they were.
    EXPECT_THAT(Thrown(updateAndAssemble), testing::AnyOf("", testing::MatchesRegex("DataError: .* links?")));
    EXPECT_EQ(HashesIn(outside), untouched);
    DeleteTree(storage);
    DeleteTree(outside);
  }
}

TEST_F(ContentUpdateTest, DisposalEndsARunningUpdate) {
  Publish();
  const ContentClient client = NewClient();
  server.Misbehave("/blobs/", faults::Stall());
  const auto running = client.Start();
  // Makes sure that the update is waiting for a blob when the coordinator is disposed of, and not
  // still ahead of its first request.
  MainThread::RunUntil([&] { return server.Count("/blobs/") > 0; }, 60);
  client.coordinator->Dispose();
  EXPECT_THROW(Await(running), CancelledError);
  EXPECT_THROW(client.Update(), DisposedError);
}

}  // namespace
}  // namespace orvessa
