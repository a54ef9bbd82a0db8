#pragma once

#include <gtest/gtest.h>
#include <pthread.h>

#include <cstring>
#include <functional>
#include <random>
#include <vector>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/errors.h"

namespace orvessa {

// Damages packets at random. Its generator and % give the same numbers everywhere, so a failure repeats on every
// machine.
class Vandal {
 public:
  Bytes Damage(Bytes packet) {
    for (int blows = 1 + Below(4) / 2; blows > 0 && !packet.empty(); --blows) Strike(packet);
    return {packet.begin(), packet.end()};  // without spare room, in which reading too far would go unseen
  }

 private:
  void Strike(Bytes& packet) {
    static constexpr std::uint32_t Words[] = {0,          1,       2,          0xFFFFFFFF, 0x7FFFFFFF,
                                              0x80000000, 0xFFFF,  0x7FC00000, 0x7F800000, 0x7FF80000,
                                              0xD800,     1000000, 100,        400};
    const std::size_t at = Below(packet.size());
    const int blow = Below(16);
    if (blow == 0) {
      packet.resize(at);
    } else if (blow == 1) {
      packet.insert(packet.end(), 1 + Below(20), Below(2) * Below(256));
    } else if (blow == 2) {
      packet.erase(packet.begin() + at);
    } else if (blow == 3) {
      packet.insert(packet.begin() + at, Below(256));
    } else if (blow < 7) {
      packet[at] ^= 1 << Below(8);
    } else if (blow < 10) {
      packet[at] = Below(256);
    } else {
      std::memcpy(&packet[at], &Words[Below(std::size(Words))], std::min<std::size_t>(4, packet.size() - at));
    }
  }
  std::size_t Below(std::size_t limit) { return random() % limit; }

  std::mt19937 random{520};
};

// Runs `work` on a thread with a small stack. After every throw the address sanitizer sweeps a record that is as large
// as the thread's stack, which would take most of the time of a test that throws so often.
inline void OnSmallStack(std::function<void()> work) {
  const auto run = [](void* step) -> void* {
    EXPECT_NO_THROW((*static_cast<std::function<void()>*>(step))());
    return nullptr;
  };
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, 128 * 1024);
  pthread_t thread;
  ASSERT_EQ(pthread_create(&thread, &attributes, run, &work), 0);
  pthread_join(thread, nullptr);
  pthread_attr_destroy(&attributes);
}

// Gives the store its valid packets in turn, each after cut and mutated copies of it. The store may decline a damaged
// packet, take it or throw a DataError; unless it has taken the packet, it must not have changed. For packets that are
// answers, pass a store that is waiting for them.
template <class Store>
void ExpectSurvivesDamage(Store store, const std::vector<Bytes>& valid) {
  constexpr int Blows = 400;
  const auto offer = [&store](const Bytes& packet) {
    Store tried = store;
    try {
      if (tried.Apply(packet)) return;
    } catch (const DataError&) {
    }
    EXPECT_TRUE(tried == store) << Hex(packet);
  };
  OnSmallStack([&] {
    Vandal vandal;
    for (const Bytes& packet : valid) {
      for (auto end = packet.begin(); end != packet.end(); ++end) offer({packet.begin(), end});
      for (int blow = 0; blow < Blows && !testing::Test::HasFailure(); ++blow) offer(vandal.Damage(packet));
      EXPECT_TRUE(store.Apply(packet)) << Hex(packet);
    }
  });
}

}  // namespace orvessa
