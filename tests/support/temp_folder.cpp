/*
 * Makes a folder with a new name below the system's temporary one, writes and reads files in it by
 * relative path, and deletes it with its content.
 */
#include "support/temp_folder.h"

#include <limits>

#include "runtime/file.h"

namespace support {

using namespace runtime;

TempFolder::TempFolder() : path(RealPath(std::filesystem::temp_directory_path()) / ("orvessa-" + NewId())) {
  MakeFolders(path);
}

TempFolder::~TempFolder() {
  std::error_code ignored;
  // With an error code, a failed removal does not throw out of the destructor.
  std::filesystem::remove_all(path, ignored);
}

FilePath TempFolder::Write(const FilePath& relative, ByteSpan content) const {
  const FilePath whole = path / relative;
  MakeFolders(whole.parent_path());
  File file(whole, File::Mode::Write);  // no flush: that would only slow tests down
  // Otherwise shorter content would leave the end of an older file.
  file.SetSize(0);
  file.Write(content);
  return whole;
}

FilePath TempFolder::Write(const FilePath& relative, std::string_view content) const {
  return Write(relative, AsBytes(content));
}

std::string TempFolder::ReadText(const FilePath& relative) const {
  return std::string(AsText(ReadFile(path / relative, std::numeric_limits<std::size_t>::max())));
}

}  // namespace support
