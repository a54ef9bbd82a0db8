#pragma once

#include <cstdint>
#include <optional>

#include "content/cache/verified_file_index.h"

namespace orvessa {

// Content on its way into the cache, under a temporary name and locked against other writers. Everything blocks.
class IncomingFile {
 public:
  // From the beginning, whatever the file held; or behind what it holds.
  enum Start { Fresh, Resumed };
  IncomingFile(const FilePath& temporary, Start start);

  std::int64_t Size() const { return size; }
  void Append(ByteSpan bytes);
  void Flush() { file.Flush(); }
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
