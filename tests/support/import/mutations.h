#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "runtime/bytes.h"
#include "runtime/errors.h"

namespace support {

// Calls `decode` with the file cut at many lengths, and with a few bytes changed. It may succeed or throw a DataError
// or EndOfStreamError: the sanitizers judge the rest. `mend` repairs checksums, so that the changes reach what lies
// behind them.
inline void ExpectToSurviveDamage(runtime::ByteSpan file, const std::function<void(runtime::ByteSpan)>& decode,
                                  const std::function<void(runtime::Bytes&)>& mend = {}, int rounds = 2000) {
  using namespace runtime;
  ASSERT_NO_THROW(decode(file));
  int refused = 0;
  const auto attempt = [&](Bytes damaged) {
    if (mend) mend(damaged);
    try {
      decode(ToBytes(ByteSpan(damaged)));  // without spare room behind it
    } catch (const DataError&) {
      ++refused;
    } catch (const EndOfStreamError&) {
      ++refused;
    }
  };
  for (std::size_t length = 0; length < file.size(); length += 1 + file.size() / 500)
    attempt(ToBytes(file.first(length)));
  EXPECT_GT(std::exchange(refused, 0), 0);
  std::mt19937 random(1);
  constexpr Byte Telling[] = {0, 1, 0x7F, 0x80, 0xFF, '0', '1', '2', '9', '-'};
  for (int round = 0; round < rounds; ++round) {
    Bytes damaged = ToBytes(file);
    for (int changes = 1 + random() % 3; changes > 0; --changes)
      damaged[random() % file.size()] = random() % 2 ? Byte(random()) : Telling[random() % std::size(Telling)];
    attempt(std::move(damaged));
  }
  EXPECT_GT(refused, 0);
}

}  // namespace support
