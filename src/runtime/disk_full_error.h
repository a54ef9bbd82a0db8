#pragma once

#include "runtime/errors.h"

namespace runtime {

// There is no room for what was to be written. Trying again helps only when the user has made some.
struct DiskFullError : IoError {
  using IoError::IoError;
};

// The outermost in a chain of causes; null when there is none. It lives as long as the error.
const DiskFullError* DiskFullIn(const std::exception_ptr& error) noexcept;

}  // namespace runtime
