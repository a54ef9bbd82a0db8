#pragma once

#include <cstdint>
#include <span>

#include "runtime/bytes.h"
#include "runtime/files.h"

namespace runtime {

// An open file. Every call blocks.
class File {
 public:
  enum class Mode {
    Read,       // locks nothing, and keeps the content that it opened when the file is replaced
    CreateNew,  // FileExistsError when something is there; otherwise like Write
    Write,      // opens or creates, shortens nothing, may read too. A second writer gets an IoError at once
  };

  File(FilePath path, Mode mode);
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;
  ~File();

  // Fills `into`; less only at the end of the file.
  std::size_t Read(std::span<Byte> into);
  // EndOfStreamError when the file ends first.
  void ReadExactly(std::span<Byte> into);
  void Write(ByteSpan bytes);
  void Seek(std::int64_t position);
  std::int64_t Position() const;
  std::int64_t Size() const;
  // Shortens, or lengthens with zeros. The position stays.
  void SetSize(std::int64_t size);
  // Returns when the content is on the device.
  void Flush();
  // Lets the device begin with what is written so far, without waiting: a later Flush has less to do.
  void StartFlush();
  // Describes the opened file, whatever the path refers to by now.
  FileInfo Info() const;
  const FilePath& Path() const { return path; }

 private:
  FilePath path;
  int descriptor = -1;
};

}  // namespace runtime
