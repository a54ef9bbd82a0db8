/*
 * Reads zip archives through libzip and writes them by hand. Opening an archive lists its entries
 * once; ZipReader::Open then wraps an EntryReader in an Unpacker, and that reader fetches packed
 * bytes, inflates them if needed and checks size and check sum as they pass. The Unpacker keeps
 * the EntryReader alive and that keeps the Archive alive, whose reading flag admits one open entry
 * at a time. MakeZip builds the entries and their directory side by side in memory and joins them
 * at the end.
 */
#include "runtime/zip.h"

#include <zip.h>

#include <atomic>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "runtime/errors.h"
#include "runtime/file.h"

namespace runtime {

namespace {

struct ZipFailure : zip_error_t {
  ZipFailure() { zip_error_init(this); }
  ZipFailure(const ZipFailure&) = delete;
  ~ZipFailure() { zip_error_fini(this); }
};

[[noreturn]] void Refuse(zip_error_t* error) {
  // The text belongs to the error, which unwinding may destroy, so it is copied before the throw.
  const std::string message = std::string("The archive cannot be read: ") + zip_error_strerror(error);
  const int code = zip_error_code_zip(error);
  if (code == ZIP_ER_EOF) throw EndOfStreamError(message);
  if (code == ZIP_ER_READ || code == ZIP_ER_OPEN) throw IoError(message);
  throw DataError(message);
}

}  // namespace

struct ZipReader::Archive {
  void Open(zip_source_t* source, ZipFailure& failure) {
    if (!source) Refuse(&failure);
    zip.reset(zip_open_from_source(source, ZIP_RDONLY, &failure));
    if (!zip) {
      // The library takes over the source only when opening succeeds, so after a failure it must
      // be freed here.
      zip_source_free(source);
      Refuse(&failure);
    }
    for (zip_int64_t i = 0, count = zip_get_num_entries(zip.get(), 0); i < count; ++i) {
      const zip_stat_t status = StatusOf(i);
      ZipEntry& entry = entries.emplace_back(status.name, status.size, status.comp_size);
      zip_file_get_external_attributes(zip.get(), i, 0, nullptr, &entry.attributes);
    }
  }

  zip_stat_t StatusOf(zip_uint64_t index) const {
    zip_stat_t status;
    if (zip_stat_index(zip.get(), index, ZIP_FL_ENC_RAW, &status) != 0) Refuse(zip_get_error(zip.get()));
    return status;
  }

  // Keeps the bytes alive that zip reads without a copy. It is declared before zip so that it is
  // destroyed after it. An archive opened by path leaves it unset.
  SharedBytes memory;
  std::unique_ptr<zip_t, decltype(&zip_discard)> zip{nullptr, zip_discard};
  std::vector<ZipEntry> entries;
  std::atomic<bool> reading = false;
};

// Takes the packed bytes from the library and unpacks them itself, so that the declared size is a hard limit.
class ZipReader::EntryReader {
 public:
  // Throws for an entry that it cannot read. The destructor does not run then, so the file is
  // opened last and nothing after that may throw. The status is read through the archive member,
  // which must stay declared before it.
  EntryReader(std::shared_ptr<Archive> owner, int entry) : archive(std::move(owner)), status(archive->StatusOf(entry)) {
    if (status.encryption_method != ZIP_EM_NONE) Fail("is encrypted");
    if (status.comp_method == ZIP_CM_DEFLATE) {
      // Bound to this, so the object must stay where it is. The file is still null here, so the
      // inflater may ask for bytes only once Read is called.
      inflater.emplace(std::bind_front(&EntryReader::ReadPacked, this), Packing::Raw, status.size);
    } else if (status.comp_method != ZIP_CM_STORE) {
      Fail("is packed in an unknown way");
    } else if (status.size != status.comp_size) {
      Fail("has two different sizes");
    }
    file = zip_fopen_index(archive->zip.get(), entry, ZIP_FL_COMPRESSED);
    if (!file) Refuse(zip_get_error(archive->zip.get()));
    archive->reading = true;
  }
  EntryReader(const EntryReader&) = delete;

  ~EntryReader() {
    zip_fclose(file);
    archive->reading = false;
  }

  std::size_t Read(std::span<Byte> into) {
    // libzip 1.11 returns no packed bytes for an empty entry, and the inflater would miss the end of the data.
    const std::size_t count = status.size == 0 ? 0 : inflater ? inflater->Read(into) : ReadPacked(into);
    size += count;
    crc = Crc32(into.first(count), crc);
    // Zero bytes mean the end, so the caller must offer room until then. With a declared size of
    // 100, reads of 60 and 0 bytes fail here, while 60 and 40 reach the check sum below. The first
    // 60 bytes have been handed out by that time.
    if (count == 0 && size != status.size) Fail("is smaller than declared");
    if (size == status.size && crc != status.crc) Fail("has a wrong check sum");
    return count;
  }

 private:
  std::size_t ReadPacked(std::span<Byte> into) {
    const zip_int64_t count = zip_fread(file, into.data(), into.size());
    if (count < 0) Refuse(zip_file_get_error(file));
    return count;
  }

  [[noreturn]] void Fail(const char* fault) const {
    throw DataError(std::string("The archive entry ") + status.name + " " + fault);
  }

  std::shared_ptr<Archive> archive;
  zip_stat_t status;
  zip_file_t* file = nullptr;
  std::optional<Unpacker> inflater;
  std::uint64_t size = 0;
  std::uint32_t crc = 0;
};

ZipReader::ZipReader(const FilePath& path) : archive(std::make_shared<Archive>()) {
  // Opens the file first to get the usual types of errors, and because the library would accept an empty file as an
  // empty archive.
  if (File(path, File::Mode::Read).Size() == 0) throw DataError("The archive is empty");
  ZipFailure failure;
  archive->Open(zip_source_file_create(path.c_str(), 0, 0, &failure), failure);
}

ZipReader::ZipReader(SharedBytes bytes) : archive(std::make_shared<Archive>()) {
  if (!bytes || bytes->empty()) throw DataError("The archive is empty");
  archive->memory = bytes;
  ZipFailure failure;
  archive->Open(zip_source_buffer_create(bytes->data(), bytes->size(), 0, &failure), failure);
}

std::span<const ZipEntry> ZipReader::Entries() const { return archive->entries; }

Unpacker ZipReader::Open(int entry) {
  if (entry < 0 || entry >= std::ssize(archive->entries)) throw RangeError("The archive has no such entry", "entry");
  if (archive->reading) throw InvalidOperationError("Another entry of the archive is still open");
  // The bound function owns the reader, so the entry counts as open until the Unpacker lets go of
  // it, even when it has been read to the end.
  return Unpacker(std::bind_front(&EntryReader::Read, std::make_shared<EntryReader>(archive, entry)));
}

namespace {

constexpr std::uint32_t localSignature = 0x04034b50, directorySignature = 0x02014b50, endSignature = 0x06054b50;
constexpr std::uint16_t versionNeeded = 20, madeOnUnix = 0x0300 | versionNeeded, namesAreUtf8 = 0x0800;
// The day stands in bits 0 to 4, the month from bit 5 and the years since 1980 from bit 9: 1 + (1
// << 5) = 0x21. A fixed date keeps the output equal for equal input.
constexpr std::uint16_t firstOfJanuary1980 = 0x0021;

template <class N>
void Put(Bytes& out, std::initializer_list<std::uint64_t> values) {
  for (const std::uint64_t value : values) {
    // A name of 65536 bytes or an offset of 4 GiB does not fit its field and ends here instead of
    // being cut off.
    if (!std::in_range<N>(value)) throw OverflowError("The archive is too large");
    out.resize(out.size() + sizeof(N));
    WriteLittle<N>(out, out.size() - sizeof(N), static_cast<N>(value));
  }
}

void Append(Bytes& out, ByteSpan bytes) { out.insert(out.end(), bytes.begin(), bytes.end()); }

// The part that the local header and the directory have in common.
Bytes DescriptionOf(const ZipSource& source, std::size_t packedSize) {
  const std::uint16_t method = source.deflate ? ZIP_CM_DEFLATE : ZIP_CM_STORE;
  Bytes out;
  Put<std::uint16_t>(out, {versionNeeded, namesAreUtf8, method, 0, firstOfJanuary1980});
  Put<std::uint32_t>(out, {Crc32(source.content), packedSize, source.content.size()});
  Put<std::uint16_t>(out, {source.name.size(), 0});
  return out;
}

}  // namespace

// Written without the library, which refuses the repeated names that tests of a reader need.
Bytes MakeZip(std::span<const ZipSource> sources) {
  Bytes out, directory;
  for (const ZipSource& source : sources) {
    const Bytes packed = source.deflate ? Pack(source.content, Packing::Raw) : source.content;
    const Bytes description = DescriptionOf(source, packed.size());

    Put<std::uint32_t>(directory, {directorySignature});
    Put<std::uint16_t>(directory, {madeOnUnix});
    Append(directory, description);
    Put<std::uint16_t>(directory, {0, 0, 0});  // comment, disk, internal attributes
    // At this moment out.size() is the place where the local header of this entry will start, so
    // the directory record must be written before anything is added to out. A stored entry named
    // "a" with 3 bytes takes 30 + 1 + 3 = 34 bytes, so the second entry gets the offset 34.
    Put<std::uint32_t>(directory, {source.attributes, out.size()});
    Append(directory, AsBytes(source.name));

    Put<std::uint32_t>(out, {localSignature});
    Append(out, description);
    Append(out, AsBytes(source.name));
    Append(out, packed);
  }
  const std::size_t directoryStart = out.size();
  Append(out, directory);
  Put<std::uint32_t>(out, {endSignature});
  Put<std::uint16_t>(out, {0, 0, sources.size(), sources.size()});  // two disk numbers; entries on this disk and on all
  Put<std::uint32_t>(out, {directory.size(), directoryStart});
  Put<std::uint16_t>(out, {0});  // comment
  return out;
}

void WriteZip(const FilePath& path, std::span<const ZipSource> sources) { WriteFileSafely(path, MakeZip(sources)); }

}  // namespace runtime
