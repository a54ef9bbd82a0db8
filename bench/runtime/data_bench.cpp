/*
 * Compares the runtime's SHA-256, UTF-8 and JSON code with OpenSSL and simdjson. Each benchmark
 * gives Compare two callables that do the same job on the same input; it times them in turns and
 * reports the medians as speeds and as a ratio. The ratio is only reported: exceeding the limit
 * fails nothing. Both JSON benchmarks read the text that Inventory builds.
 */
#include <benchmark/benchmark.h>
#include <openssl/sha.h>
#include <simdjson.h>

#include <algorithm>
#include <ctime>
#include <vector>

#include "runtime/crypto.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace runtime {
namespace {

// Measures processor time, which other programs disturb less.
double SecondsOf(auto& work) {
  const std::clock_t start = std::clock();
  // Keeps the result alive, since the compiler could otherwise remove work whose result nobody
  // uses.
  benchmark::DoNotOptimize(work());
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// Sorts its own copy, so the caller's order stays. Needs at least one value; of an even number it
// takes the upper middle one, such as index 2 of 4.
double Median(std::vector<double> values) {
  std::ranges::sort(values);
  return values[values.size() / 2];
}

// Runs both in turns, so that they meet the same conditions. Ours may take a tenth longer.
void Compare(benchmark::State& state, std::size_t bytes, auto ours, auto library) {
  std::vector<double> ourTimes, libraryTimes;
  for (auto _ : state) {
    ourTimes.push_back(SecondsOf(ours));
    libraryTimes.push_back(SecondsOf(library));
  }
  const double megabytes = static_cast<double>(bytes) / 1e6;
  state.counters["ours MB/s"] = megabytes / Median(ourTimes);
  state.counters["library MB/s"] = megabytes / Median(libraryTimes);
  // Below 1 ours is faster: 1.05 ms against 1.00 ms gives 1.05, which is within the limit.
  state.counters["cost (limit 1.1)"] = Median(ourTimes) / Median(libraryTimes);
}

void Sha256OfAMegabyte(benchmark::State& state) {
  const Bytes data(1'000'000, 7);
  Hash256 hash;
  Compare(
      state, data.size(), [&] { return Sha256::Of(data); },
      [&] { return SHA256(data.data(), data.size(), hash.data()); });
}
BENCHMARK(Sha256OfAMegabyte);

// Both functions check the bytes and return a new string.
void DecodeUtf8Text(benchmark::State& state) {
  // Grows by whole sentences to at least a million bytes, so no character is cut in half and the
  // text stays valid.
  std::string text;
  while (text.size() < 1'000'000) text += "Меч рассвета +3 (grade A), 12 500 монет. ";
  Compare(
      state, text.size(), [&] { return DecodeUtf8(AsBytes(text)); },
      [&] { return simdjson::validate_utf8(text) ? text : std::string(); });
}
BENCHMARK(DecodeUtf8Text);

struct Entry {
  std::string path, hash;
  std::int64_t bytes = 0;
  bool packed = false;
  std::vector<double> position;
};
// ReadByHand looks up the same five names, so a renamed key has to change in both places.
void Fields(auto& json, Entry& entry) {
  json("path", entry.path);
  json("hash", entry.hash);
  json("bytes", entry.bytes);
  json("packed", entry.packed);
  json("position", entry.position);
}

std::string Inventory() {
  std::vector<Entry> entries;
  for (int i = 0; i < 5000; ++i) {
    const std::string path = Concat("regions/", i % 40, "/piece-", i, ".bin");
    // For i = 81 this gives regions/1/piece-81.bin, 641439 bytes, packed, at 20.25, -121.5 and
    // 12.125. All coordinates are exact in binary.
    entries.push_back({path, Hex(Sha256::Of(AsBytes(path))), i * 7919, i % 3 == 0, {i * 0.25, -i * 1.5, 12.125}});
  }
  return ToJson(entries);
}

void ParseJsonDocument(benchmark::State& state) {
  const std::string text = Inventory();
  // Lives outside the timed work, so simdjson reuses its buffers from one parse to the next.
  simdjson::dom::parser parser;
  Compare(
      state, text.size(), [&] { return JsonDocument(text).Root().Kind(); }, [&] { return parser.parse(text).error(); });
}
BENCHMARK(ParseJsonDocument);

// The library's side of ReadJsonRecords: it fills the same records as FromJson, so that both sides
// pay for the strings and vectors and not just for parsing. A missing field or a wrong type
// throws.
std::vector<Entry> ReadByHand(simdjson::dom::parser& parser, const std::string& text) {
  const simdjson::dom::array list = parser.parse(text);
  std::vector<Entry> entries;
  entries.reserve(list.size());
  for (const simdjson::dom::element item : list) {
    Entry& entry = entries.emplace_back();
    // The view points into the parser's memory, which the next parse overwrites, so the text is
    // copied into the entry.
    entry.path = std::string_view(item["path"]);
    entry.hash = std::string_view(item["hash"]);
    entry.bytes = item["bytes"];
    entry.packed = item["packed"];
    const simdjson::dom::array position = item["position"];
    entry.position.reserve(position.size());
    for (const double coordinate : position) entry.position.push_back(coordinate);
  }
  return entries;
}

void ReadJsonRecords(benchmark::State& state) {
  const std::string text = Inventory();
  simdjson::dom::parser parser;
  Compare(
      state, text.size(), [&] { return FromJson<std::vector<Entry>>(text); }, [&] { return ReadByHand(parser, text); });
}
BENCHMARK(ReadJsonRecords);

}  // namespace
}  // namespace runtime
