#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "runtime/bytes.h"
#include "runtime/compression.h"
#include "runtime/files.h"

namespace runtime {

// An entry as declared by the archive. The caller must check names and attributes.
struct ZipEntry {
  std::string name;
  std::uint64_t size = 0;
  std::uint64_t packedSize = 0;
  std::uint32_t attributes = 0;  // the external ones: a Unix mode stands in the upper 16 bits
};

class ZipReader {
 public:
  // DataError when it is no archive.
  explicit ZipReader(const FilePath& path);
  explicit ZipReader(SharedBytes archive);

  // All entries in the order of the archive, with their stored names.
  std::span<const ZipEntry> Entries() const;
  // Opens an entry. Entries that are neither stored nor deflated are a DataError, and so is content that does not match
  // its size or check sum. While the Unpacker exists, a second Open is an InvalidOperationError. It may outlive the
  // reader.
  Unpacker Open(int entry);

 private:
  struct Archive;
  class EntryReader;
  std::shared_ptr<Archive> archive;
};

struct ZipSource {
  std::string name;
  Bytes content;
  bool deflate = true;
  std::uint32_t attributes = 0;
};

// Creates an archive, for tools and tests: names are written as they are, including repeated and unsafe ones. Equal
// input gives equal bytes.
Bytes MakeZip(std::span<const ZipSource> sources);
void WriteZip(const FilePath& path, std::span<const ZipSource> sources);

}  // namespace runtime
