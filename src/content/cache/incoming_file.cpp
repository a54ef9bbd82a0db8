#include "content/cache/incoming_file.h"

#include "runtime/device_threads.h"

namespace orvessa {

IncomingFile::IncomingFile(const FilePath& temporary, Start start) : file(temporary, File::Mode::Write) {
  size = file.Size();
  if (start == Resumed) {
    file.Seek(size);
    return;
  }
  if (std::exchange(size, 0) > 0) file.SetSize(0);
  streamed.emplace();
}

void IncomingFile::Append(ByteSpan bytes) {
  if (streamed) streamed->Append(bytes);
  file.Write(bytes);
  const std::int64_t before = std::exchange(size, size + std::ssize(bytes));
  // Starts writing to the device while the rest is still arriving.
  if (size / Mebibyte != before / Mebibyte) file.StartFlush();
}

Task<> IncomingFile::FlushAside() {
  return RunOnDeviceThread([this] { Flush(); });
}

bool IncomingFile::HasHash(std::string_view hash, const CancelToken& token) {
  if (streamed) return streamed->Finish().Matches(hash);
  file.Seek(0);
  return HashFile(file, token).Matches(hash);
}

void IncomingFile::Publish(const FilePath& target, std::string_view hash, VerifiedFileIndex& ledger) {
  // The lock does not prevent another user of the cache from deleting the file and creating another one with the same
  // name.
  const FileInfo verified = file.Info();
  const auto named = InfoOf(file.Path());
  if (!named || named->size != size || named->written != verified.written || named->changed != verified.changed) {
    throw IoError("Asset file was replaced while it was written");
  }
  MoveFile(file.Path(), target, Existing::Replace);
  ledger.Remember(target, hash);
}

}  // namespace orvessa
