#pragma once

#include <memory>

#include "runtime/reset.h"

namespace runtime {

// The only T of the process: created when first used, and again after ResetRuntime.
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
