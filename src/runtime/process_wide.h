#pragma once

#include <memory>

#include "runtime/reset.h"

namespace runtime {

// The one T of the process: made when it is first asked for, and anew by ResetRuntime.
template <class T>
T& ProcessWide() {
  static T& one = []() -> T& {
    AddRuntimeReset([] {
      T* old = &ProcessWide<T>();
      std::destroy_at(old);
      std::construct_at(old);
    });
    return *new T;
  }();
  return one;
}

}  // namespace runtime
