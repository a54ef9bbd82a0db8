/*
 * Measures writing a small file safely and downloading over TLS from a server in the same process.
 * Both use real time, since much of it is spent waiting for the disk or for other threads.
 */
#include <benchmark/benchmark.h>

#include "runtime/files.h"
#include "runtime/http.h"
#include "support/await.h"
#include "support/http_server.h"
#include "support/temp_folder.h"

namespace runtime {
namespace {

void WriteSmallFileSafely(benchmark::State& state) {
  const support::TempFolder folder;
  const Bytes content(4096, 7);
  for (auto _ : state) WriteFileSafely(folder / "state", content);
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(WriteSmallFileSafely)->UseRealTime();

// Takes its arguments by value, so the coroutine owns them while it is suspended.
Task<> Download(std::shared_ptr<HttpTransport> transport, Uri uri) {
  co_await ToWorker();
  const HttpResponse response = co_await transport->Send({.uri = uri}, {});
  // One buffer serves all reads and the content is dropped; a body of 32 MiB takes at least 128
  // reads. A read of 0 bytes marks the end.
  Bytes piece(256 * 1024);
  while (co_await response.body->Read(piece, {}) > 0) {
  }
}

void HttpsOnLoopback(benchmark::State& state) {
  const Bytes body(state.range(), 7);
  const support::HttpServer server([&](support::HttpExchange& exchange) { exchange.Reply(200, body); },
                                   support::HttpServer::Security::Tls);
  const auto transport = MakeHttpTransport(server.ClientOptions());
  for (auto _ : state) support::Await(Download(transport, server.UriOf("/")));
  state.SetBytesProcessed(state.iterations() * state.range());
}
BENCHMARK(HttpsOnLoopback)->Arg(32 << 20)->UseRealTime();

}  // namespace
}  // namespace runtime
