// Each function is measured in turns with a reference implementation, and the best round of each counts, so that both
// run under the same conditions.
#include <benchmark/benchmark.h>
#include <openssl/sha.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <vector>

#include "content/archives/archive_index.h"
#include "runtime/clock.h"
#include "runtime/main_thread.h"
#include "server_process.h"
#include "support/await.h"
#include "support/content/content_site.h"

namespace orvessa {
namespace {

using namespace support;
using Step = std::function<void()>;

double SecondsOf(const Step& step) {
  const double start = Clock::System().Now();
  step();
  return Clock::System().Now() - start;
}

void Compare(
    benchmark::State& state, std::int64_t bytes, const Step& ours, const std::string& name, const Step& theirs,
    const Step& before = [] {}) {
  double ourBest = 1e9, theirBest = 1e9;
  std::vector<double> ratios;
  for (auto _ : state) {
    before();
    const double theirSeconds = SecondsOf(theirs);
    theirBest = std::min(theirBest, theirSeconds);
    before();
    const double seconds = SecondsOf(ours);
    ourBest = std::min(ourBest, seconds);
    ratios.push_back(theirSeconds / seconds);
    state.SetIterationTime(seconds);
  }
  state.counters["MB/s"] = bytes / 1e6 / ourBest;
  state.counters[name + " MB/s"] = bytes / 1e6 / theirBest;
  state.counters["ratio"] = theirBest / ourBest;
  std::ranges::sort(ratios);
  state.counters["median ratio"] = ratios[ratios.size() / 2];
}

// A chunk of the usual size, in memory and in a file that the system has cached.
struct Chunk {
  const TempFolder folder;
  const Bytes bytes = Noise(ContentChunkBytes, 1);
  const DeliveredFile blob = BlobOf(bytes);
  const FilePath path = folder.Write(blob.path, bytes);

  // The reference gets its bytes in memory.
  void BesideOpenSsl(benchmark::State& state, const Step& ours) const {
    Compare(state, blob.bytes, ours, "OpenSSL", [&] {
      Byte digest[SHA256_DIGEST_LENGTH];
      benchmark::DoNotOptimize(SHA256(bytes.data(), bytes.size(), digest));
    });
  }
};

void HashInMemory(benchmark::State& state) {
  const Chunk chunk;
  chunk.BesideOpenSsl(state, [&] { VerifyBytes(chunk.bytes, chunk.blob); });
}
BENCHMARK(HashInMemory)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

void VerifyFile(benchmark::State& state) {
  const Chunk chunk;
  VerifiedFileIndex ledger(chunk.folder.Path());
  chunk.BesideOpenSsl(state, [&] {
    ledger.Clear();
    Demand(ledger.Matches(chunk.path, chunk.blob.sha256, chunk.blob.bytes), "The file does not match");
  });
}
BENCHMARK(VerifyFile)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

void ReadVerifiedBlob(benchmark::State& state) {
  const Chunk chunk;
  chunk.BesideOpenSsl(state,
                      [&] { benchmark::DoNotOptimize(VerifiedBlobReader::ReadBlocking(chunk.path, chunk.blob, {})); });
}
BENCHMARK(ReadVerifiedBlob)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

// Leaves no cache and nothing to write. The files are emptied and put aside, for after a deletion some file systems are
// slow to create files for a while, and the next round would pay for the last.
void ClearAway(const ContentSite& site) {
  if (InfoOf(site.cache)) {
    for (const std::string& file : FilesIn(site.cache)) File(site.cache / file, File::Mode::Write).SetSize(0);
    MoveFile(site.cache, site.folder / NewId(), Existing::Keep);
  }
  ::sync();
}

// curl fetches blobs four at a time into the empty cache. It neither hashes nor flushes them; with `durable` the time
// to get its files onto the device is counted too.
Step CurlOf(const std::vector<AssetBlobIdentity>& blobs, const ContentSite& site, const ServerProcess& server,
            bool durable) {
  std::string list;
  for (const AssetBlobIdentity& blob : blobs) {
    list +=
        Concat("url = \"", server.Origin().Text(), blob.Path(), "\"\noutput = \"", site.cache / blob.Path(), "\"\n");
  }
  std::string curl = Concat(
      "curl --silent --no-progress-meter --fail --noproxy '*' --parallel --parallel-immediate --parallel-max 4 "
      "--create-dirs --cacert ",
      server.Root(), " --config ", site.folder.Write("list", list));
  if (durable) curl += Concat(" && sync --file-system ", site.cache);
  return [curl] { Demand(std::system(curl.c_str()) == 0, "curl failed"); };
}

// Downloads the same files from the same server as curl, with four transfers at a time. With `archives` our side takes
// them from a channel's archives, while curl still fetches each file.
void Download(benchmark::State& state) {
  const std::int64_t count = state.range(0), size = state.range(1) * Kibibyte;
  const bool durable = state.range(2), archives = state.range(3);
  const ContentSite site;
  const ServerProcess server(site.tree);
  const auto set = std::make_shared<GameStartupDownload>();
  for (int i = 0; i < count; ++i) {
    const Bytes content = Noise(size, i);
    set->Add(site.OfferBlob(content), "");
    if (archives) site.WriteSource(Concat("models/models/job", i / 100, "/", i), content);
  }
  Snapshot<DownloadArchiveCatalog> catalog;
  if (archives) {
    site.WriteRequiredRoles();
    const GameSnapshotIdentity release = site.Publish({.shape = ReleaseOptions::Shape::Indexed});
    catalog = Await(DownloadCatalog(site.NewClient().downloader, release, site.signer.PublicKey(), {}));
  }

  const auto ours = [&] {
    const auto downloader =
        std::make_shared<AssetBlobDownloader>(server.Origin(), site.cache, ImpatientDownloads(server.ClientOptions()));
    Await(set->Ensure({.downloader = downloader,
                       .installer = std::make_shared<ChannelArchives>(downloader),
                       .archives = catalog,
                       .requireArchives = archives},
                      {}),
          600);
  };
  Compare(state, count * size, ours, "curl", CurlOf(set->Blobs(), site, server, durable), [&] { ClearAway(site); });
}
BENCHMARK(Download)
    ->ArgNames({"files", "KiB", "durable", "archives"})
    ->Args({48, 8192, 0, 0})
    ->Args({48, 8192, 1, 0})
    ->Args({2000, 64, 0, 0})
    ->Args({2000, 64, 1, 0})
    ->Args({2000, 64, 0, 1})
    ->UseManualTime()
    ->Iterations(7)
    ->Unit(benchmark::kMillisecond);

// Measures the time until a first file is verified, starting with nothing in memory and a release of 2,000 files
// installed. The argument is the number of entries in the ledger.
void StartWithLedger(benchmark::State& state) {
  constexpr int files = 2000;
  const ContentSite site;
  site.WriteRequiredRoles();
  for (int i = 0; i < files; ++i) site.WriteSource(Concat("models/models/job", i / 100, "/", i), Noise(1000, i));
  site.Publish({.shape = ReleaseOptions::Shape::Channel});
  site.NewClient().Update();
  const FilePath ledger = site.cache / "verified-files-v1.txt";
  std::string text = site.folder.ReadText(ledger);
  for (int i = files; i < state.range(0); ++i) {
    const std::string hash = HashOf(AsBytes(Concat(i)));
    text += Concat(hash, "\t", hash, "\t1000\t", Clock::System().Utc(), "\t", Clock::System().Utc(), "\n");
  }
  site.folder.Write(ledger, text);

  const DeliveredFile blob = BlobOf(Noise(1000, 0));
  for (auto _ : state) {
    const ContentClient client = site.NewClient();
    Demand(!client.Update().prepared, "The release was not installed");
    Demand(client.downloader->VerifiedFiles().MatchesStamp(site.cache / blob.path, blob.sha256, blob.bytes),
           "The ledger was not loaded");
  }
}
BENCHMARK(StartWithLedger)
    ->ArgName("entries")
    ->Arg(2000)
    ->Arg(100'000)
    ->UseRealTime()
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace orvessa

int main(int count, char** arguments) {
  runtime::MainThread::Attach();
  if (count == 3 && arguments[1] == support::ServerProcess::Option) {
    support::ServerProcess::Serve(arguments[2]);
    return 0;
  }
  benchmark::Initialize(&count, arguments);
  if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
  benchmark::RunSpecifiedBenchmarks();
}
