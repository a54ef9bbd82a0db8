/*
 * Measures how fast the game and login ciphers process packet bodies, with a plain memcpy as the
 * yardstick. Each benchmark passes its step to MeasureBytes, which repeats it on one buffer. The
 * buffer and the cipher object live through all iterations, so each step works on what the last
 * one left.
 */
#include <benchmark/benchmark.h>

#include <cstring>

#include "protocol/game_packet_crypt.h"
#include "protocol/login_packet_crypt.h"

namespace orvessa {
namespace {

// Sizes of a movement, a typical list and the longest packet.
void PacketSizes(benchmark::internal::Benchmark* bench) { bench->Arg(29)->Arg(1024)->Arg(65533); }

template <class Step>
void MeasureBytes(benchmark::State& state, Step step) {
  Bytes body(state.range(), 7);
  for (auto _ : state) {
    // The two calls after it make the compiler treat the bytes as read, so it cannot drop the
    // work.
    step(body);
    benchmark::DoNotOptimize(body.data());
    benchmark::ClobberMemory();
  }
  // The library multiplies this by the iterations and divides by the time: 1024 bytes in 1 µs give
  // 1024 MB/s.
  state.counters["MB/s"] = {state.range() / 1e6, benchmark::Counter::kIsIterationInvariantRate};
}

void PlainCopy(benchmark::State& state) {
  const Bytes source(state.range(), 3);
  MeasureBytes(state, [&](Bytes& body) { std::memcpy(body.data(), source.data(), body.size()); });
}
BENCHMARK(PlainCopy)->Apply(PacketSizes);

void GameDecrypt(benchmark::State& state) {
  GamePacketCrypt crypt(Bytes(GamePacketCrypt::PrefixSize, 5), true);
  MeasureBytes(state, [&](Bytes& body) { crypt.DecryptInPlace(body); });
}
BENCHMARK(GameDecrypt)->Apply(PacketSizes);

void GameEncrypt(benchmark::State& state) {
  GamePacketCrypt crypt(Bytes(GamePacketCrypt::PrefixSize, 5), true);
  MeasureBytes(state, [&](Bytes& body) { crypt.EncryptInPlace(body); });
}
BENCHMARK(GameEncrypt)->Apply(PacketSizes);

void LoginEncrypt(benchmark::State& state) {
  LoginPacketCrypt crypt(Bytes(LoginPacketCrypt::KeySize, 5));
  MeasureBytes(state, [&](Bytes& body) { benchmark::DoNotOptimize(crypt.Encrypt(body)); });
}
BENCHMARK(LoginEncrypt)->Arg(257);

}  // namespace
}  // namespace orvessa
