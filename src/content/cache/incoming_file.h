#pragma once

#include <cstdint>
#include <optional>

#include "content/cache/verified_file_index.h"

namespace orvessa {

// How many files one run may have between its first step and their publishing. A device flushes many at once in little
// more time than one.
inline constexpr int FilesUnderWay = 64;

// Content on its way into the cache, under a temporary name and locked against other writers. All but FlushAside
// blocks.
class IncomingFile {
 public:
  // From the beginning, whatever the file held; or behind what it holds.
  enum Start { Fresh, Resumed };
  IncomingFile(const FilePath& temporary, Start start);

  std::int64_t Size() const { return size; }
  void Append(ByteSpan bytes);
  void Flush();
  // Flushes without keeping a worker. The file must live, and be left alone, until the task ends.
  Task<> FlushAside();
  // Of the whole file, once nothing more comes. Only a resumed file is read again for it.
  bool HasHash(std::string_view hash, const CancelToken& token);
  // Gives the verified file its final name, and enters it in the ledger.
  void Publish(const FilePath& target, std::string_view hash, VerifiedFileIndex& ledger);

 private:
  File file;
  std::int64_t size = 0;
  std::optional<FastSha256> streamed;
};

}  // namespace orvessa
