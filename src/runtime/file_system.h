#pragma once

#include <sys/stat.h>

#include <cerrno>
#include <string_view>

#include "runtime/files.h"

// Helpers shared by file.cpp and files.cpp.
namespace runtime::detail {

// Throws the kind that fits the system's error code: "Cannot <action> <path>: <the system's words>".
[[noreturn]] void ThrowFileError(std::string_view action, const FilePath& path, int code = errno);

FileInfo ToFileInfo(FilePath path, const struct stat& status);

// Makes a system call again when a signal interrupted it.
auto Uninterrupted(auto call) {
  for (;;) {
    const auto result = call();
    if (result >= 0 || errno != EINTR) return result;
  }
}

}  // namespace runtime::detail
