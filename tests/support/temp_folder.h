#pragma once

#include <string>
#include <string_view>

#include "runtime/bytes.h"
#include "runtime/files.h"

namespace support {

// A new empty folder, with no link above it, that is deleted with the object.
class TempFolder {
 public:
  TempFolder();
  TempFolder(const TempFolder&) = delete;
  TempFolder& operator=(const TempFolder&) = delete;
  ~TempFolder();

  const runtime::FilePath& Path() const { return path; }
  runtime::FilePath operator/(const runtime::FilePath& relative) const { return path / relative; }

  // Writes a file, makes the folders above it, and returns its whole path.
  runtime::FilePath Write(const runtime::FilePath& relative, runtime::ByteSpan content) const;
  runtime::FilePath Write(const runtime::FilePath& relative, std::string_view content) const;
  std::string ReadText(const runtime::FilePath& relative) const;

 private:
  runtime::FilePath path;
};

}  // namespace support
