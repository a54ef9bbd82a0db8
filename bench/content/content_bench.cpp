// Each of ours runs in turns with its yardstick, and the best round of each counts: so both see the same machine.
#include <benchmark/benchmark.h>
#include <openssl/sha.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "runtime/clock.h"
#include "runtime/tls_identity.h"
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
  for (auto _ : state) {
    before();
    theirBest = std::min(theirBest, SecondsOf(theirs));
    before();
    const double seconds = SecondsOf(ours);
    ourBest = std::min(ourBest, seconds);
    state.SetIterationTime(seconds);
  }
  state.counters["MB/s"] = bytes / 1e6 / ourBest;
  state.counters[name + " MB/s"] = bytes / 1e6 / theirBest;
  state.counters["ratio"] = theirBest / ourBest;
}

// A chunk of the usual size, in memory and in a file that the system has cached.
struct Chunk {
  const TempFolder folder;
  const Bytes bytes = Noise(ContentChunkBytes, 1);
  const UIBlob blob = BlobOf(bytes);
  const FilePath path = folder.Write(blob.path, bytes);

  // The yardstick has its bytes in memory already.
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

// Both fetch four files at a time from the same server into an empty folder. curl neither hashes nor flushes them;
// with `durable` the time to get its files onto the device is counted too.
void Download(benchmark::State& state) {
  const std::int64_t count = state.range(0), size = state.range(1) * Kibibyte;
  const bool durable = state.range(2);
  const ContentSite site;
  const auto set = std::make_shared<GameStartupDownload>();
  std::string list;
  for (int i = 0; i < count; ++i) {
    const UIBlob blob = site.OfferBlob(Noise(size, i));
    set->Add(blob, "");
    list +=
        Concat("url = \"", site.server.Origin().Text(), blob.path, "\"\noutput = \"", site.cache / blob.path, "\"\n");
  }
  const TlsIdentity root{.certificate = site.server.ClientOptions().extraRoots.at(0)};
  std::string curl = Concat(
      "curl --silent --no-progress-meter --fail --noproxy '*' --parallel --parallel-immediate --parallel-max 4 "
      "--create-dirs --cacert ",
      site.folder.Write("root.pem", root.CertificatePem()), " --config ", site.folder.Write("list", list));
  if (durable) curl += Concat(" && sync --file-system ", site.cache);

  const auto ours = [&] {
    Await(set->Ensure({std::make_shared<AssetBlobDownloader>(site.server.Origin(), site.cache, site.Downloads())}, {}),
          600);
  };
  const auto emptyFolder = [&] {
    DeleteTree(site.cache);
    ::sync();
  };
  Compare(
      state, count * size, ours, "curl", [&] { Demand(std::system(curl.c_str()) == 0, "curl failed"); }, emptyFolder);
}
BENCHMARK(Download)
    ->ArgNames({"files", "KiB", "durable"})
    ->Args({48, 8192, 0})
    ->Args({48, 8192, 1})
    ->Args({2000, 64, 0})
    ->Args({2000, 64, 1})
    ->UseManualTime()
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);

// From nothing in memory to a first verified file, with a release of 2,000 files installed. The ledger is filled up
// to so many entries.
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

  const UIBlob blob = BlobOf(Noise(1000, 0));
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
