/*
 * Runs the blob downloader against a local server whose answers can be cut, stalled or altered,
 * and checks what lands in the cache, how many requests were made and which error comes out.
 * DownloaderTest offers one blob of 1000 bytes; most cases set a fault, fetch, and then compare
 * the error text and the request log. Later tests cover limits on parallel transfers, cancelling,
 * and which addresses and headers may leave. FailureReportTest adds a manual clock and a listener
 * to check the report shown to the player, whose state is shared by the whole process.
 */
#include <gmock/gmock.h>

#include "content/transfer/asset_transport_policy.h"
#include "content/transfer/network_failure_report.h"
#include "measure/crash_reports.h"
#include "runtime/main_thread.h"
#include "runtime/wait.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using namespace support;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

Uri Address(const std::string& text) { return Uri::Parse(text).value(); }

struct DownloaderTest : testing::Test, ContentSite {
  // Returns the error as "Type: message", or an empty string when the fetch succeeded. Wrong bytes
  // do not show in the result; they fail the expectation inside.
  std::string FailureOfFetch(bool allowDownload = true) {
    return Thrown([&] {
      EXPECT_EQ(ReadFile(Await(downloader->Fetch(AssetBlobIdentity(blob), {}, allowDownload)), Mebibyte), content);
    });
  }
  // One entry for each blob request in order of arrival, with "all" for a request without a Range
  // header, so a test can tell a resumed transfer from a fresh one.
  std::vector<std::string> Ranges() const {
    std::vector<std::string> ranges;
    for (const auto& request : server.Requests("blobs"))
      ranges.push_back(request.headers.Find("Range").value_or("all"));
    return ranges;
  }
  // Clears the blobs, the faults and the request log between the cases of a table. The downloader
  // object stays the same, so anything it holds in memory carries over.
  void StartAgain() {
    DeleteTree(cache / "blobs");
    server.Behave();
    server.ForgetRequests();
  }

  const Bytes content = Noise(1000, 1);
  // Built from content, and the downloader below uses the server and cache of the base, so the
  // order of declaration matters.
  const DeliveredFile blob = OfferBlob(content);
  std::shared_ptr<AssetBlobDownloader> downloader =
      std::make_shared<AssetBlobDownloader>(server.Origin(), cache, Downloads());
};

TEST_F(DownloaderTest, ManyFetchesOfOneBlobMakeOneRequest) {
  EXPECT_EQ(FailureOfFetch(false), "IoError: Verified asset is absent from the offline cache");
  std::vector<Task<FilePath>> fetches;
  // Eight tasks are started before any is awaited, so they overlap. The single request counted
  // below covers them and the offline fetch that follows.
  for (int i = 0; i < 8; ++i) fetches.push_back(downloader->Fetch(AssetBlobIdentity(blob), {}));
  EXPECT_THAT(Await(WhenAll(fetches)), testing::Each(cache / blob.path));
  EXPECT_EQ(FailureOfFetch(false), "");
  EXPECT_EQ(server.Count(), 1);
  // The first six characters are "blobs/". Finding just this name also shows that no ".part" or
  // ".etag" file was left behind.
  EXPECT_THAT(FilesIn(cache / "blobs"), ElementsAre(blob.path.substr(6)));
}

TEST_F(DownloaderTest, ResumesOnlyUnderAStrongTag) {
  // A cut answer delivers half of what was asked: 500 of 1000 bytes, then 250 of the remaining
  // 500. The third request therefore starts at 750 and completes the blob.
  server.Misbehave("blobs", faults::Cut(), 2);
  EXPECT_EQ(FailureOfFetch(), "");
  EXPECT_THAT(Ranges(), ElementsAre("all", "bytes=500-", "bytes=750-"));

  // Four bytes of junk lie on the disk with each of these tags. An empty, weak, "*" or overlong
  // tag cannot prove that the partial file belongs to the blob, so the transfer starts from zero.
  // The well-formed but stale tag is tried at byte 4, and that one request must still end with the
  // right content.
  const std::pair<std::string, const char*> tags[] = {{"", "all"},
                                                      {"W/\"1\"", "all"},
                                                      {"*", "all"},
                                                      {'"' + std::string(511, 'a') + '"', "all"},
                                                      {"\"stale\"", "bytes=4-"}};
  for (const auto& [tag, range] : tags) {
    StartAgain();
    folder.Write(cache / (blob.path + ".part"), "junk");
    folder.Write(cache / (blob.path + ".etag"), tag);
    EXPECT_EQ(FailureOfFetch(), "") << tag;
    EXPECT_THAT(Ranges(), ElementsAre(range)) << tag;
  }
}

TEST_F(DownloaderTest, AResumedAnswerMustFitExactly) {
  const std::string invalid = "DataError: Invalid resumed asset range or validator";
  const std::pair<Fault, std::string> cases[] = {
      {faults::Header("Content-Range", "bytes 499-999/1000"), invalid},
      {faults::Header("Content-Range", "bytes 500-999/*"), invalid},
      {faults::Header("Content-Range", ""), invalid},
      {faults::Header("ETag", "\"other\""), invalid},
      {faults::WrongHash(), "DataError: Asset SHA-256 differs from manifest"}};
  for (const auto& [fault, failure] : cases) {
    StartAgain();
    // The first request is cut and leaves 500 bytes, so the second asks for "bytes=500-" and meets
    // the fault of the table. Starting at 499, hiding the total or changing the tag makes the
    // answer unusable.
    server.Misbehave("blobs", faults::Cut(), 1);
    server.Misbehave("blobs", fault);
    EXPECT_EQ(FailureOfFetch(), failure);
    // Nothing may stay, not even the partial file, or the next fetch would resume from bytes that
    // have just been rejected.
    EXPECT_TRUE(FilesIn(cache / "blobs").empty());
  }
}

TEST_F(DownloaderTest, WhatIsOnTheDiskCountsOnlyWithItsHash) {
  for (const char* suffix : {"", ".part"}) {
    for (const bool good : {true, false}) {
      StartAgain();
      // The bad bytes have the right length, so only the hash can tell them apart. Good bytes need
      // no request, even if they are still under the ".part" name.
      folder.Write(cache / (blob.path + suffix), good ? content : Noise(1000, 2));
      EXPECT_EQ(FailureOfFetch(), "");
      EXPECT_EQ(server.Count(), good ? 0 : 1) << suffix;
    }
  }

  // Damage that the ledger has not noticed is found by a verified read.
  const InstalledRelease release{{blob.sha256, 1}, "ru"};
  downloader->Installation().Commit(release, {AssetBlobIdentity(blob)});
  for (const bool allowDownload : {false, true}) {
    // Records damaged bytes under the good hash, so the ledger vouches for them. The verified read
    // hashes them all the same: offline it fails and removes the file, with downloads allowed it
    // fetches the blob again.
    downloader->VerifiedFiles().Remember(folder.Write(cache / blob.path, Noise(1000, 2)), blob.sha256);
    EXPECT_EQ(Refusal([&] { EXPECT_EQ(Await(downloader->ReadVerifiedBlob(blob, {}, allowDownload)), content); }),
              allowDownload ? "" : BlobHashDiffers);
    EXPECT_EQ(InfoOf(cache / blob.path).has_value(), allowDownload);
  }
  // The release was committed as installed before the damage. Finding the damage withdraws that,
  // and replacing the blob does not restore it.
  EXPECT_FALSE(downloader->Installation().IsComplete(release));
}

TEST_F(DownloaderTest, OnlyTransientFailuresAreRetried) {
  // Adds a second tag next to the server's own, in lower case, so the header has two values and
  // neither can be chosen.
  const Fault twoTags = [](HttpExchange& exchange, HonestAnswer answer) {
    answer.headers.Add("etag", "\"second\"");
    answer.Send(exchange);
  };
  // Nine requests mean that the failure was retried until the attempts ran out; one means that it
  // was final at once. Timeouts, throttling, server errors and cut bodies count as passing, while
  // other statuses and malformed headers do not.
  const struct {
    Fault fault;
    int requests;
    const char* failure;
  } cases[] = {{faults::Status(404), 1, "AssetHttpStatusError: Asset response status 404"},
               {faults::Status(499), 1, "AssetHttpStatusError: Asset response status 499"},
               {faults::Status(408), 9, "AssetHttpStatusError: Asset response status 408"},
               {faults::Status(429), 9, "AssetHttpStatusError: Asset response status 429"},
               {faults::Status(503), 9, "AssetHttpStatusError: Asset response status 503"},
               {faults::Cut(), 9, "IoError: Truncated asset HTTPS response"},
               {faults::Header("Content-Encoding", "identity"), 1, "DataError: Encoded asset response is forbidden"},
               {faults::Header("Content-Range", "bytes 0-999/1000"), 1, "DataError: Unexpected asset Content-Range"},
               {faults::Header("Content-Range", "bytes"), 1, "DataError: Malformed asset HTTPS header"},
               {faults::Header("ETag", "bare"), 1, "DataError: Malformed asset HTTPS header"},
               {twoTags, 1, "DataError: Ambiguous native HTTPS header"},
               {faults::WrongLength(MaxBlobBytes), 1, "DataError: Native HTTPS body length exceeds limit"}};
  for (const auto& [fault, requests, failure] : cases) {
    StartAgain();
    server.Misbehave("blobs", fault);
    EXPECT_EQ(FailureOfFetch(), failure);
    EXPECT_EQ(server.Count("blobs"), requests) << failure;
  }
  // Errors of the local disk are not transient either: asking the server again would not mend a
  // short or read-only file.
  EXPECT_FALSE(TransientTransfer(std::make_exception_ptr(EndOfStreamError("cut file"))));
  EXPECT_FALSE(TransientTransfer(std::make_exception_ptr(AccessError("read-only"))));
  // The pause is random, hence the hundred draws. Its middle is 0.5 at attempt 1 and 4 at attempt
  // 4, which fits doubling, and it stays at 8 from attempt 5 on. Each draw may stray by half, so
  // attempt 1 gives 0.25 to 0.75.
  for (const auto& [attempt, middle] : {std::pair{1, 0.5}, {4, 4.0}, {5, 8.0}, {8, 8.0}}) {
    for (int i = 0; i < 100; ++i) EXPECT_NEAR(TransferBackoff(attempt), middle, middle / 2);
  }
}

TEST_F(DownloaderTest, AStalledTransferIsGivenUpAndResumed) {
  // With a limit of two seconds, the first request gets no answer, the second stalls and the third
  // can succeed. The count is a lower bound because a slow machine may time out once more.
  downloader = std::make_shared<AssetBlobDownloader>(server.Origin(), cache, Downloads(2));
  server.Misbehave("blobs", faults::Silence(), 1);
  server.Misbehave("blobs", faults::Stall(), 1);
  EXPECT_EQ(FailureOfFetch(), "");
  EXPECT_GE(server.Count("blobs"), 3);
  EXPECT_THAT(NetworkFailureReport::Details(), HasSubstr("timeout 2000ms"));
}

TEST_F(DownloaderTest, SixTransfersRunAtOnceAndTheWaitingOnesCanLeave) {
  server.Misbehave("blobs", faults::Stall());
  const CancelSource player;
  std::vector<Task<FilePath>> fetches;
  for (int i = 0; i < 9; ++i)
    fetches.push_back(downloader->Fetch(AssetBlobIdentity(OfferBlob(Noise(100, i))), player.Token()));
  MainThread::RunUntil([&] { return server.Count() >= 6; }, 60);
  // Waiting for six shows that six may run; this extra moment gives a seventh the chance to appear
  // before the count is taken.
  Await(Delay(0.1));
  EXPECT_EQ(server.Count(), 6);
  player.Cancel();
  for (const auto& fetch : fetches) EXPECT_THROW(Await(fetch), CancelledError);
  // Leaving is the player's choice and not a network fault, so the report stays empty for running
  // and waiting transfers alike.
  EXPECT_EQ(NetworkFailureReport::Text(), "");
  downloader->Dispose();
  EXPECT_THROW(Await(downloader->Fetch(AssetBlobIdentity(blob), {})), DisposedError);
}

TEST_F(DownloaderTest, ItsEndIsNotPutOffByAPauseBetweenTwoAttempts) {
  const auto pausing = std::make_shared<std::atomic<bool>>(false);
  DownloaderOptions options = Downloads();
  // The comma sets the flag and then returns an hour as the pause. The flag is shared and atomic
  // because the downloader keeps the callback and may call it from another thread.
  options.backoff = [pausing](int) { return *pausing = true, 3600.0; };
  downloader = std::make_shared<AssetBlobDownloader>(server.Origin(), cache, options);
  server.Misbehave("blobs", faults::Status(503));
  const Task<FilePath> fetch = downloader->Fetch(AssetBlobIdentity(blob), {});
  MainThread::RunUntil([&] { return pausing->load(); }, 60);
  // If disposing did not wake the pause, the wait below would last the whole hour.
  downloader->Dispose();
  EXPECT_THROW(Await(fetch), CancelledError);
}

TEST_F(DownloaderTest, AStartupSetHasFourTransfersAndKeepsThemThroughRetries) {
  server.Misbehave("blobs", faults::Cut());
  const auto set = std::make_shared<GameStartupDownload>();
  for (int i = 0; i < 20; ++i) set->Add(OfferBlob(Noise(100'000, i)), "");
  DownloaderOptions patient = Downloads();
  // Attempts one and two are repeated at once; after the third each transfer pauses for 1000
  // seconds. Four transfers with three requests each give twelve. If a pausing transfer gave up
  // its place, a fifth blob would start and the count would rise.
  patient.backoff = [](int attempt) { return attempt < 3 ? 0.0 : 1000.0; };
  const CancelSource player;
  const Task<> run =
      set->Ensure({std::make_shared<AssetBlobDownloader>(server.Origin(), cache, patient)}, player.Token());
  MainThread::RunUntil([&] { return server.Count("blobs") >= 4 * 3; }, 60);
  Await(Delay(0.1));
  EXPECT_EQ(server.Count("blobs"), 4 * 3);
  player.Cancel();
  EXPECT_THROW(Await(run), CancelledError);
}

TEST_F(DownloaderTest, OnlyPlainRequestsBelowTheOriginLeave) {
  using Request = HttpRequest;
  const std::string escaped = "Asset request escaped configured HTTPS origin",
                    validator = "Invalid asset range validator";
  const std::string closedRange = "Only open-ended asset resume ranges are supported";
  // The address is resolved against the request's own, so "../file" climbs out of the origin's
  // folder and "//localhost/..." keeps the path but names another host.
  const auto to = [&](const char* address) { return [=](Request& r) { r.uri = r.uri.Resolve(address).value(); }; };
  const auto with = [](const char* name, const char* value) { return [=](Request& r) { r.headers.Set(name, value); }; };
  // Each change is made to a request that is otherwise acceptable, so the refusal can be put down
  // to that change. Range and If-Range must come together, with a strong tag and one open range
  // that starts above zero.
  ExpectRefusals<Request>(downloader->Transport().RequestFor("file", 5, "\"tag\""),
                          [&](auto& request) { Await(downloader->Transport().Send(request, {})); },
                          {{to("../file"), escaped},
                           {to("/Android/file"), escaped},
                           {to("//localhost/android/file"), escaped},
                           {to("file?x"), escaped},
                           {[](auto& r) { r.method = "POST"; }, escaped},
                           {to("a%20b"), "Non-canonical asset path"},
                           {to("a//b"), "Non-canonical asset path"},
                           {with("Cookie", "x"), "Unsupported asset request header"},
                           {with("Accept-Encoding", "gzip"), "Asset transfer requires identity encoding"},
                           {[](auto& r) { r.headers.Remove("If-Range"); }, validator},
                           {[](auto& r) { r.headers.Remove("Range"); }, validator},
                           {with("If-Range", "W/\"tag\""), validator},
                           {with("Range", "bytes=1-,5-"), validator},
                           {with("Range", "bytes=0-"), closedRange},
                           {with("Range", "bytes=5-9"), closedRange}});
  // Fifteen altered requests were refused and the server saw one, so the refusals happened before
  // anything was sent. The archive request below would add to this count.
  EXPECT_EQ(server.Count(), 1);

  AssetHttpTransport& archives = downloader->ArchiveTransport();
  // Unlike a blob, an archive may resume without a validator. The 404 shows that the request did
  // leave; the server just has no such file.
  EXPECT_EQ(Await(archives.Send(archives.RequestFor("client-4096.zip", 5), {})).status, 404);
  EXPECT_EQ(Refusal([&] { Await(archives.Send(archives.RequestFor(blob.path), {})); }),
            "Archive transport requires an approved archive path");
}

TEST_F(DownloaderTest, OnlyTheDeploymentsOriginsGoWithoutTls) {
  const Deployment named{.migrationOrigin = "http://old:8182/android/"};
  EXPECT_TRUE(AssetTransportPolicy::IsAllowed(Address("http://OLD:8182/android/blobs/x"), named));
  // Each address misses the named origin by one part: the port, the closing slash, the host or the
  // scheme. Only the case of the host is ignored above.
  for (const char* address :
       {"http://old:8183/android/", "http://old:8182/android", "http://new:8182/android/", "ftp://old/"}) {
    EXPECT_FALSE(AssetTransportPolicy::IsAllowed(Address(address), named)) << address;
  }
  EXPECT_FALSE(AssetTransportPolicy::IsMigrationChannel(Address("http://old:8182/android/beta/"), named));
  // An origin needs TLS unless the deployment names it, must end in a slash, and may carry no
  // user, query or fragment, not even an empty query.
  for (const char* address :
       {"http://127.0.0.1/a/", "https://h/a", "https://u@h/a/", "https://h/a/?", "https://h/a/#b"}) {
    EXPECT_THROW(AssetBlobDownloader(Address(address), cache), ArgumentError) << address;
  }
  EXPECT_THROW(AssetBlobDownloader(server.Origin(), cache, {.transferTimeout = 0.5}), RangeError);

  const auto stateOf = [&](const std::string& origin) {
    return GameContentCoordinator::StateDirectoryForOrigin(storage, Address(origin));
  };
  EXPECT_EQ(stateOf(Deployment::Current().contentOrigin), storage);
  // The hash is taken after normalising: the host goes to lower case and the default port 443 is
  // dropped, so two spellings of one origin share a state folder.
  EXPECT_EQ(stateOf("https://H:443/beta/"), storage / "channels" / HashOf(AsBytes("https://h/beta/")));
}

struct FailureReportTest : DownloaderTest {
  FailureReportTest() { Offer("game.release.json", AsBytes("{}")); }
  // The report follows the clock given to Reset, and that clock is a member here. This body runs
  // before members are destroyed, so the report lets go of it in time.
  ~FailureReportTest() override { NetworkFailureReport::Reset(); }

  void Fail(const std::string& path) const {
    NetworkFailureReport::Record({server.Origin(), downloader->Transport().Network(), path}, IoError("broken\nline"));
  }
  // Reports may be filed from another thread, so the list is copied under the lock while the main
  // thread keeps running its tasks.
  std::vector<std::string> AwaitReports(std::size_t count) {
    const auto filed = [&] {
      const std::lock_guard lock(gate);
      return reports;
    };
    MainThread::RunUntil([&] { return filed().size() >= count; }, 60);
    return filed();
  }

  ManualClock clock;
  std::mutex gate;
  std::vector<std::string> reports;
  // Declared last so that it is destroyed first; otherwise a late report could reach a mutex and a
  // list that no longer exist.
  Subscription listening = CrashReports::Reported().Subscribe([this](const CrashReports::Problem& problem) {
    const std::lock_guard lock(gate);
    reports.push_back(Concat(problem.kind, "|", problem.title, "\n", problem.details));
  });
};

TEST_F(FailureReportTest, ATransferThatGaveUpIsExplained) {
  NetworkFailureReport::Reset(clock);
  EXPECT_FALSE(NetworkFailureReport::Explains("Asset"));
  NetworkFailureReport::PublishGame(42, true);
  server.Misbehave("blobs", faults::Cut());
  const std::string failure = FailureOfFetch();
  EXPECT_EQ(AwaitReports(1).at(0), "net-failure|" + NetworkFailureReport::Text());
  // The ninth cut explains "2/4": 1000 bytes remain at first, then 500, 250, 125, 63, 32, 16, 8
  // and 4, and the last answer breaks off after two of those four.
  EXPECT_THAT(NetworkFailureReport::Details(),
              AllOf(HasSubstr("при чтении файла"),
                    HasSubstr("Файл: /android/" + blob.path + "\nОшибка: IoError — truncated 2/4 bytes\n"),
                    HasSubstr("Попыток: 9\nЗапросов за сеанс: удачных 0, сбоев 9\nСеть телефона: Wi-Fi\n"
                              "Игровой сервер: на связи, пинг 42 мс\nПроверка сервера файлов: OK, 0 мс\nВерсия: ")));
  // A check has already been made for this failure, so asking again sends no second request.
  NetworkFailureReport::StartProbe();
  EXPECT_EQ(server.Count("/android/game.release.json"), 1);

  // The failure explains later errors for 600 seconds inclusive; at 601 it is too old.
  clock.Advance(600);
  EXPECT_TRUE(NetworkFailureReport::Explains(failure) && NetworkFailureReport::Explains("TRANSFER"));
  EXPECT_FALSE(NetworkFailureReport::Explains("asset"));
  clock.Advance(1);
  EXPECT_FALSE(NetworkFailureReport::Explains(failure));
  EXPECT_EQ(NetworkFailureReport::Clean("\n" + std::string(500, 'a')), std::string(219, 'a'));
}

TEST_F(FailureReportTest, TheVerdictFollowsTheCheck) {
  using Reachability = NetworkFailureReport::Reachability;
  const auto after = [&](double seconds) -> Fault {
    // Moves the manual clock while the server is answering, so the check measures exactly this
    // delay and the test does not have to wait.
    return [this, seconds](HttpExchange& exchange, HonestAnswer answer) {
      clock.Advance(seconds);
      answer.Send(exchange);
    };
  };
  // Three seconds still count as working and 3.001 as slow, while at ten the check has timed out
  // even though an answer comes. A phone without a network outweighs a good answer, and when the
  // file server is silent, the game server's state picks the wording.
  const struct {
    Fault fault;
    bool gameAlive;
    Reachability network;
    const char* text;
  } cases[] = {{after(3), true, Reachability::MobileData, "сейчас работает (ответ за 3000 мс)"},
               {after(3.001), true, Reachability::MobileData, "очень медленно (3001 мс)"},
               {after(10), true, Reachability::MobileData, "нет ответа (timeout 10s)"},
               {after(0), true, Reachability::None, "на телефоне нет интернета"},
               {faults::Status(503), true, Reachability::MobileData, "отвечает ошибкой 503"},
               {faults::Nothing(), true, Reachability::MobileData, "а игровой сервер на связи"},
               {faults::Nothing(), false, Reachability::MobileData, "ни с игровым сервером"}};
  for (std::size_t done = 0; const auto& [fault, gameAlive, network, text] : cases) {
    NetworkFailureReport::Reset(clock);
    NetworkFailureReport::PublishGame(-1, gameAlive);
    NetworkFailureReport::WatchNetwork([kind = network] { return kind; });
    server.Behave();
    server.Misbehave("game", fault);
    Fail("/android/a");
    // Names another path than the failed one, and the text goes on saying that the check is
    // pending. The call that contains "/android/a" is the one followed by a report.
    NetworkFailureReport::FinalAttempt("b", 9);
    EXPECT_THAT(NetworkFailureReport::Text(),
                AllOf(HasSubstr("Проверяем"), HasSubstr("broken line"), testing::Not(HasSubstr("Сеть"))));
    NetworkFailureReport::FinalAttempt("bank /android/a", 9);
    // Reports pile up over the cases, so the number to wait for grows by one each time and the
    // last one belongs to this case.
    EXPECT_THAT(AwaitReports(++done).back(), HasSubstr(text));
  }
}

TEST_F(FailureReportTest, TheCheckReadsTheGamesFolderWhateverHasFailed) {
  NetworkFailureReport::Reset(clock);
  NetworkFailureReport::SetGameFolder(server.Origin());
  // The failed origin is a folder below the game's, and the release file is offered only in the
  // game's folder. The check finds it because the folder was set beforehand.
  NetworkFailureReport::Record(
      {server.Origin().Resolve("textures/").value(), downloader->Transport().Network(), "/android/textures/a"},
      IoError("broken line"));
  NetworkFailureReport::StartProbe();
  EXPECT_THAT(AwaitReports(1).at(0), HasSubstr("сейчас работает"));
}

TEST_F(FailureReportTest, AnOvertakenCheckReportsItsOwnFailure) {
  NetworkFailureReport::Reset(clock);
  // A second failure is recorded while the check for the first is being answered. The finished
  // report must keep to "/first", while the current text has moved on to "/second" and waits for
  // its own check.
  server.Misbehave("game", [&](HttpExchange& exchange, HonestAnswer answer) {
    Fail("/second");
    answer.Send(exchange);
  });
  Fail("/first");
  NetworkFailureReport::StartProbe();
  EXPECT_THAT(AwaitReports(1).at(0), AllOf(HasSubstr("сейчас работает"), HasSubstr("/first")));
  EXPECT_THAT(NetworkFailureReport::Text(), AllOf(HasSubstr("Проверяем"), HasSubstr("/second")));
}

}  // namespace
}  // namespace orvessa
