#include "runtime/file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <utility>

#include "runtime/errors.h"
#include "runtime/file_system.h"

namespace runtime {

using detail::ThrowFileError;
using detail::Uninterrupted;

namespace {

constexpr mode_t newFileRights = 0666;  // the user's mask takes from it

int FlagsOf(File::Mode mode) {
  // Without O_NONBLOCK a pipe in the place of a file would hold the open up for ever.
  const int always = O_CLOEXEC | O_NONBLOCK;
  if (mode == File::Mode::Read) return always | O_RDONLY;
  return always | O_RDWR | O_CREAT | (mode == File::Mode::CreateNew ? O_EXCL : 0);
}

}  // namespace

File::File(FilePath filePath, Mode mode) : path(std::move(filePath)) {
  descriptor = Uninterrupted([&] { return ::open(path.c_str(), FlagsOf(mode), newFileRights); });
  if (descriptor < 0) ThrowFileError("open", path);
  try {
    if (mode == Mode::Read) {
      if (Info().folder) ThrowFileError("open", path, EISDIR);
    } else if (::flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
      // Any other failure means a disk that knows no locks, which must stay usable.
      throw IoError("Cannot open " + path.string() + ": it is being written already");
    }
  } catch (...) {
    ::close(descriptor);
    throw;
  }
}

File::File(File&& other) noexcept : path(std::move(other.path)), descriptor(std::exchange(other.descriptor, -1)) {}

File& File::operator=(File&& other) noexcept {
  File taken(std::move(other));
  path.swap(taken.path);
  std::swap(descriptor, taken.descriptor);
  return *this;
}

File::~File() {
  if (descriptor >= 0) ::close(descriptor);
}

std::size_t File::Read(std::span<Byte> into) {
  std::size_t done = 0;
  while (done < into.size()) {
    const auto count = Uninterrupted([&] { return ::read(descriptor, into.data() + done, into.size() - done); });
    if (count < 0) ThrowFileError("read", path);
    if (count == 0) break;
    done += count;
  }
  return done;
}

void File::ReadExactly(std::span<Byte> into) {
  if (Read(into) != into.size()) throw EndOfStreamError("The file " + path.string() + " ends too early");
}

void File::Write(ByteSpan bytes) {
  while (!bytes.empty()) {
    const auto count = Uninterrupted([&] { return ::write(descriptor, bytes.data(), bytes.size()); });
    if (count < 0) ThrowFileError("write", path);
    bytes = bytes.subspan(count);
  }
}

void File::Seek(std::int64_t position) {
  if (::lseek(descriptor, position, SEEK_SET) < 0) ThrowFileError("seek in", path);
}

std::int64_t File::Position() const {
  const auto position = ::lseek(descriptor, 0, SEEK_CUR);
  if (position < 0) ThrowFileError("seek in", path);
  return position;
}

std::int64_t File::Size() const { return Info().size; }

void File::SetSize(std::int64_t size) {
  if (Uninterrupted([&] { return ::ftruncate(descriptor, size); }) != 0) ThrowFileError("resize", path);
}

void File::Flush() {
  if (Uninterrupted([&] { return ::fsync(descriptor); }) != 0) ThrowFileError("flush", path);
}

// Errors are ignored here, because Flush reports them.
void File::StartFlush() { ::sync_file_range(descriptor, 0, 0, SYNC_FILE_RANGE_WRITE); }

FileInfo File::Info() const {
  struct stat status;
  if (::fstat(descriptor, &status) != 0) ThrowFileError("examine", path);
  return detail::ToFileInfo(path, status);
}

}  // namespace runtime
