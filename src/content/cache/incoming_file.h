#pragma once

#include <cstdint>
#include <optional>

#include "content/cache/verified_file_index.h"

namespace orvessa {

// How many files one run may have between its first step and their publishing. A device flushes many at once in little
// more time than one.
inline constexpr int FilesUnderWay = 64;

// A file that is being written to the cache, under a temporary name and locked against other writers. All functions
// except FlushAside block.
class IncomingFile {
 public:
  // Fresh starts from the beginning, discarding the file's content; Resumed appends to it.
  enum Start { Fresh, Resumed };
  IncomingFile(const FilePath& temporary, Start start);

  std::int64_t Size() const { return size; }
  void Append(ByteSpan bytes);
  void Flush() { file.Flush(); }
  // Flushes without blocking a worker. The file must exist and remain unused until the task completes.
  Task<> FlushAside();
  // Checks the hash of the whole file; call it after the last Append. Only a resumed file is read again.
  bool HasHash(std::string_view hash, const CancelToken& token);
  // Gives the verified file its final name, and enters it in the ledger.
  void Publish(const FilePath& target, std::string_view hash, VerifiedFileIndex& ledger);

 private:
  File file;
  std::int64_t size = 0;
  std::optional<FastSha256> streamed;
};

}  // namespace orvessa
