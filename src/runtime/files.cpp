#include "runtime/files.h"

#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <functional>
#include <system_error>

#include "runtime/disk_full_error.h"
#include "runtime/errors.h"
#include "runtime/file.h"
#include "runtime/file_system.h"
#include "runtime/text.h"

namespace runtime {

using detail::ThrowFileError;

namespace {

constexpr std::int64_t nanosecondsPerTick = 100;
constexpr std::size_t copyPieceSize = 256 * 1024;

UtcTicks ToTicks(const timespec& time) { return FromUnix(time.tv_sec) + time.tv_nsec / nanosecondsPerTick; }

bool MeansMissing(int code) { return code == ENOENT || code == ENOTDIR; }

FilePath Absolute(const FilePath& path) {
  std::error_code error;
  FilePath absolute = std::filesystem::absolute(path, error);
  if (error) ThrowFileError("find", path, error.value());
  return absolute;
}

void AppendFolder(const FilePath& folder, bool deep, std::vector<FileInfo>& found) {
  std::error_code error;
  for (std::filesystem::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
    const std::optional<FileInfo> info = InfoOf(at->path());
    if (!info) continue;  // deleted meanwhile
    found.push_back(*info);
    if (!deep || !info->folder) continue;
    try {
      AppendFolder(info->path, deep, found);
    } catch (const NotFoundError&) {
      found.pop_back();
    }
  }
  if (error) ThrowFileError("list", folder, error.value());
}

// A rename is on the device only when its folder is.
void FlushFolderOf(const FilePath& path) {
  const FilePath folder = path.has_parent_path() ? path.parent_path() : ".";
  const int descriptor = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (descriptor < 0) ThrowFileError("open", folder);
  const int code = detail::Uninterrupted([&] { return ::fsync(descriptor); }) == 0 ? 0 : errno;
  ::close(descriptor);
  if (code != 0 && code != EINVAL) ThrowFileError("flush", folder, code);  // EINVAL: this disk cannot flush folders
}

void ReplaceSafely(const FilePath& path, Existing existing, const std::function<void(File&)>& write) {
  const FilePath temporary = path.string() + "." + NewId() + ".tmp";
  try {
    {
      File file(temporary, File::Mode::CreateNew);
      write(file);
      file.Flush();
    }
    MoveFile(temporary, path, existing);
  } catch (...) {
    ::unlink(temporary.c_str());
    throw;
  }
  FlushFolderOf(path);
}

int RenameWithoutReplacing(const FilePath& from, const FilePath& to) {
  if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return 0;
  if (errno != EINVAL && errno != ENOSYS) return -1;
  // The file system does not know RENAME_NOREPLACE. A hard link cannot replace a file either, but not every file system
  // has them.
  if (::link(from.c_str(), to.c_str()) == 0) return ::unlink(from.c_str());
  if (errno == EEXIST || InfoOf(to)) {
    errno = EEXIST;
    return -1;
  }
  return ::rename(from.c_str(), to.c_str());
}

}  // namespace

void detail::ThrowFileError(std::string_view action, const FilePath& path, int code) {
  const std::string message =
      "Cannot " + std::string(action) + " " + path.string() + ": " + std::generic_category().message(code);
  if (MeansMissing(code)) throw NotFoundError(message);
  if (code == EEXIST) throw FileExistsError(message);
  if (code == EACCES || code == EPERM || code == EROFS) throw AccessError(message);
  if (code == ENOSPC || code == EDQUOT || code == EFBIG) throw DiskFullError(message);
  throw IoError(message);
}

FileInfo detail::ToFileInfo(FilePath path, const struct stat& status) {
  const bool folder = S_ISDIR(status.st_mode);
  return {.path = std::move(path),
          .folder = folder,
          .link = S_ISLNK(status.st_mode),
          .size = folder ? 0 : status.st_size,
          .written = ToTicks(status.st_mtim),
          .changed = ToTicks(status.st_ctim)};
}

const DiskFullError* DiskFullIn(const std::exception_ptr& error) noexcept {
  const Error* link = ErrorAs<Error>(error);
  while (link && !dynamic_cast<const DiskFullError*>(link)) link = ErrorAs<Error>(link->Cause());
  return static_cast<const DiskFullError*>(link);
}

std::optional<FileInfo> InfoOf(const FilePath& path) {
  struct stat status;
  if (::lstat(path.c_str(), &status) == 0) return detail::ToFileInfo(path, status);
  if (MeansMissing(errno)) return std::nullopt;
  ThrowFileError("examine", path);
}

std::vector<FileInfo> ListFolder(const FilePath& folder, bool deep) {
  std::vector<FileInfo> found;
  AppendFolder(folder, deep, found);
  std::ranges::sort(found, [](auto& a, auto& b) { return Compare16(a.path.native(), b.path.native()) < 0; });
  return found;
}

Bytes ReadFile(const FilePath& path, std::size_t maximum) {
  File file(path, File::Mode::Read);
  const auto size = static_cast<std::uint64_t>(file.Size());
  if (size > maximum) throw DataError("The file " + path.string() + " is too large");
  Bytes content(size);
  Byte beyond;
  if (file.Read(content) != size || file.Read({&beyond, 1}) != 0) {
    throw DataError("The file " + path.string() + " changed while it was read");
  }
  return content;
}

void WriteFileSafely(const FilePath& path, ByteSpan content, Existing existing) {
  ReplaceSafely(path, existing, [&](File& file) { file.Write(content); });
}

void WriteFileSafely(const FilePath& path, std::string_view content, Existing existing) {
  WriteFileSafely(path, AsBytes(content), existing);
}

void MoveFile(const FilePath& from, const FilePath& to, Existing existing) {
  const int result = existing == Existing::Keep ? RenameWithoutReplacing(from, to) : ::rename(from.c_str(), to.c_str());
  if (result == 0) return;
  const int code = errno;
  ThrowFileError("move " + from.string() + " to", to, code);
}

void CopyFile(const FilePath& from, const FilePath& to) {
  File source(from, File::Mode::Read);
  ReplaceSafely(to, Existing::Replace, [&](File& target) {
    Bytes piece(copyPieceSize);
    while (const std::size_t count = source.Read(piece)) target.Write({piece.data(), count});
  });
}

void MakeFolders(const FilePath& path) {
  constexpr mode_t rights = 0777;
  if (::mkdir(path.c_str(), rights) == 0) return;
  if (errno == ENOENT && path.has_parent_path() && path.parent_path() != path) {
    MakeFolders(path.parent_path());
    if (::mkdir(path.c_str(), rights) == 0) return;
  }
  const int code = errno;
  std::error_code ignored;
  if (!std::filesystem::is_directory(path, ignored)) ThrowFileError("make the folder", path, code);
}

bool DeleteFile(const FilePath& path) {
  if (::unlink(path.c_str()) == 0) return true;
  if (MeansMissing(errno)) return false;
  ThrowFileError("delete", path);
}

void DeleteTree(const FilePath& path) {
  // With a slash at its end, a link would be followed.
  const FilePath tree = path.has_filename() ? path : path.parent_path();
  const std::optional<FileInfo> info = InfoOf(tree);
  if (!info) return;
  if (!info->folder) {
    DeleteFile(tree);
    return;
  }
  try {
    for (const FileInfo& entry : ListFolder(tree)) DeleteTree(entry.path);
    if (::rmdir(tree.c_str()) != 0) ThrowFileError("delete", tree);
  } catch (const NotFoundError&) {
    // Somebody else has deleted it first.
  }
}

bool HasLink(const FilePath& path) {
  FilePath walked;
  for (const FilePath& part : Absolute(path)) {
    walked /= part;
    if (const std::optional<FileInfo> info = InfoOf(walked); info && info->link) return true;
  }
  return false;
}

FilePath RealPath(const FilePath& path) {
  std::error_code error;
  const FilePath real = std::filesystem::weakly_canonical(Absolute(path), error);
  if (error) ThrowFileError("find", path, error.value());
  return real.has_filename() ? real : real.parent_path();
}

std::int64_t FreeBytes(const FilePath& path) {
  struct statvfs disk;
  for (FilePath at = Absolute(path); ::statvfs(at.c_str(), &disk) != 0; at = at.parent_path()) {
    if (!MeansMissing(errno) || !at.has_relative_path()) ThrowFileError("examine the disk of", path);
  }
  return static_cast<std::int64_t>(disk.f_bavail * disk.f_frsize);
}

void SetWritten(const FilePath& path, UtcTicks time) {
  const std::int64_t seconds = ToUnix(time);
  const timespec times[] = {{0, UTIME_OMIT}, {seconds, (time - FromUnix(seconds)) * nanosecondsPerTick}};
  if (::utimensat(AT_FDCWD, path.c_str(), times, 0) != 0) ThrowFileError("set the time of", path);
}

}  // namespace runtime
