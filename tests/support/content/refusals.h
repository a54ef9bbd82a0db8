#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <initializer_list>
#include <string>

#include "runtime/errors.h"

namespace support {

// The message of the DataError that `step` throws; empty when it throws nothing. Other errors pass.
inline std::string Refusal(const std::function<void()>& step) {
  try {
    step();
    return {};
  } catch (const runtime::DataError& error) {
    return error.Message();
  }
}

// One way to spoil a good value, and the message with which it is then refused; empty when it stays good.
template <class T>
struct Spoiling {
  std::function<void(T&)> change;
  std::string refusal;
};

template <class T>
void ExpectRefusals(const T& good, const std::function<void(const T&)>& check,
                    std::initializer_list<Spoiling<T>> cases) {
  EXPECT_EQ(Refusal([&] { check(good); }), "");
  for (int row = 0; const Spoiling<T>& spoiling : cases) {
    T value = good;
    spoiling.change(value);
    EXPECT_EQ(Refusal([&] { check(value); }), spoiling.refusal) << "row " << row;
    ++row;
  }
}

}  // namespace support
