#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "runtime/bytes.h"
#include "runtime/clock.h"

// Whole files and folders. Everything here blocks. What the system refuses is a NotFoundError, FileExistsError,
// AccessError or plain IoError, with the path and the system's words in its message.
namespace runtime {

using FilePath = std::filesystem::path;

struct FileInfo {
  FilePath path;
  bool folder = false;
  bool link = false;
  std::int64_t size = 0;
  UtcTicks written = 0;  // the time of the content
  UtcTicks changed = 0;  // moves with every change and cannot be set
};

// What to do when the target already exists. Keep leaves it unchanged and throws FileExistsError.
enum class Existing { Replace, Keep };

// Describes the path, or the link itself if it is one; empty when it does not exist.
std::optional<FileInfo> InfoOf(const FilePath& path);
// Sorted by Compare16 of the whole path. Links are listed, not entered.
std::vector<FileInfo> ListFolder(const FilePath& folder, bool deep = false);

// DataError when the file is longer than `maximum` or changes its length meanwhile.
Bytes ReadFile(const FilePath& path, std::size_t maximum);
// Whenever the program or the device stops, the path holds the old or the new content. The folder must exist.
void WriteFileSafely(const FilePath& path, ByteSpan content, Existing existing = Existing::Replace);
void WriteFileSafely(const FilePath& path, std::string_view content, Existing existing = Existing::Replace);

// An atomic rename of a file or folder within one disk.
void MoveFile(const FilePath& from, const FilePath& to, Existing existing);
// Replaces the target as safely as WriteFileSafely does.
void CopyFile(const FilePath& from, const FilePath& to);
void MakeFolders(const FilePath& path);
// A missing path is no error (DeleteFile then returns false). Links are removed, not followed.
bool DeleteFile(const FilePath& path);
void DeleteTree(const FilePath& path);

// True when the path itself or any folder above it, up to the root, is a link.
bool HasLink(const FilePath& path);
// Absolute and without links. The end of the path need not exist yet.
FilePath RealPath(const FilePath& path);
// The number of bytes that the program may still write on the disk that holds the path, or would hold it.
std::int64_t FreeBytes(const FilePath& path);
void SetWritten(const FilePath& path, UtcTicks time);

}  // namespace runtime
