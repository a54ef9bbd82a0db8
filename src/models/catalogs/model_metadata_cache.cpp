/*
 * Keeps decoded model manifests in a binary file and reads them back. Compose writes a header with
 * the key, a table of strings, the bank records and a SHA-256 digest of all that; Parse checks and
 * reads them in the same order. CacheWriter and CacheReader both walk the records through Fields,
 * so the two must treat each type alike. Preload leaves a running read in a process-wide slot,
 * from which TryLoad takes it before it falls back to reading the file itself.
 */
#include "models/catalogs/model_metadata_cache.h"

#include <algorithm>
#include <mutex>

#include "content/profile_span.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/log.h"
#include "runtime/process_wide.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Stored = ModelMetadataCache::Stored;

constexpr std::string_view Magic = "OVMC", EarlierFileName = "model-metadata-v1.bin";
// The records carry no field names, so a change to any stored Fields or to the layout needs a new
// Version; otherwise an older file would be read into the wrong members.
constexpr int Version = 2, MaxStrings = 16'777'216;
// The minimum exceeds the trailer, so Parse can subtract TrailerBytes from the size without
// wrapping around.
constexpr std::size_t MinFileBytes = 64, MaxFileBytes = 256 * Mebibyte, TrailerBytes = 32;

template <class T>
constexpr int MaxItems = std::is_same_v<T, WorldNPCBinding> || std::is_same_v<T, WorldNPCModel> ? 65'536 : 1'048'576;

// A record is its members in the order of its Fields. A text is an index into the file's table of strings; a list is a
// count, and a flag of presence before each item.
class CacheWriter {
 public:
  template <class T>
  void operator()(std::string_view, const T& value) {
    Write(value);
  }

  template <class T>
  void Write(const T& value) {
    if constexpr (std::is_arithmetic_v<T>) {
      bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    } else if constexpr (std::is_same_v<T, std::string>) {
      // The map and the list hold views of the caller's strings, so the written records must
      // outlive the writer. The first text gets index 0, and a repeat of it writes 0 again.
      const auto [entry, isNew] = indices.try_emplace(value, static_cast<int>(strings.size()));
      if (isNew) strings.push_back(value);
      Write(entry->second);
    } else if constexpr (runtime::detail::isInstanceOf<T, std::optional>) {
      Write(value.has_value());
      if (value) Write(*value);
    } else if constexpr (runtime::detail::isInstanceOf<T, std::vector>) {
      Write(static_cast<int>(value.size()));
      for (const auto& item : value) Write(true), Write(item);
    } else {
      // Fields takes a mutable reference because it also serves reading; the writer does not
      // change the value.
      Fields(*this, const_cast<T&>(value));
    }
  }

  // Writes the length first, seven bits per byte.
  void String(std::string_view text) {
    std::size_t length = text.size();
    // A length of 300 becomes the bytes 0xAC 0x02: the low seven bits with the continuation bit,
    // then 300 >> 7 = 2.
    for (; length >= 0x80; length >>= 7) bytes += static_cast<char>(length | 0x80);
    bytes.append(1, static_cast<char>(length)).append(text);
  }

  std::string bytes;
  std::vector<std::string_view> strings;  // strings of the written records

 private:
  std::unordered_map<std::string_view, int> indices;
};

class CacheReader {
 public:
  explicit CacheReader(ByteSpan bytes) : rest(bytes) {}

  template <class T>
  void operator()(std::string_view, T& value) {
    Read(value);
  }

  template <class T>
  void Read(T& value) {
    if constexpr (std::is_same_v<T, bool>) {
      value = Flag();
    } else if constexpr (std::is_arithmetic_v<T>) {
      value = Number<T>();
    } else if constexpr (std::is_same_v<T, std::string>) {
      // A negative index leaves the text as it was; one past the table makes at() throw, which
      // Read turns into null.
      if (const int index = Number<int>(); index >= 0) value = strings.at(index);
    } else if constexpr (runtime::detail::isInstanceOf<T, std::optional>) {
      if (Flag()) Read(value.emplace());
    } else if constexpr (runtime::detail::isInstanceOf<T, std::vector>) {
      // A count of -1 gives an empty list, as 0 does.
      for (int left = Count(MaxItems<typename T::value_type>); left > 0; --left) {
        auto& item = value.emplace_back();
        // An item whose flag is 0 stays in the list with its default values, so later items keep
        // their positions.
        if (Flag()) Read(item);
      }
    } else {
      Fields(*this, value);
    }
  }

  template <class N>
  N Number() {
    return ReadLittle<N>(Take(sizeof(N)), 0);
  }
  bool Flag() { return Number<Byte>() != 0; }

  // Returns -1 for an absent list. Every item takes at least one byte.
  int Count(int maximum) {
    const int count = Number<int>();
    // The comparison with the remaining bytes stops a damaged count before the loop creates items:
    // 1000 items cannot follow when 10 bytes are left.
    Demand(count >= -1 && count <= maximum && count <= std::ssize(rest), "Cache count");
    return count;
  }

  std::string_view String() {
    std::size_t length = 0;
    for (int shift = 0;; shift += 7) {
      // Allows five bytes at most, with shifts 0 to 28. For 0xAC 0x02 the sum is 44 + (2 << 7) =
      // 300.
      Demand(shift < 35, "Cache count");
      const Byte next = Number<Byte>();
      length |= std::size_t(next & 0x7f) << shift;
      if (next < 0x80) return AsText(Take(length));
    }
  }

  ByteSpan Take(std::size_t count) {
    // Every read passes through this check, so none can go beyond the end of the data.
    Demand(count <= rest.size(), "The cache ends early");
    return std::exchange(rest, rest.subspan(count)).first(count);
  }

  ByteSpan rest;
  // Views into the file's bytes, valid only while Parse runs on them; Read copies a text into its
  // record.
  std::vector<std::string_view> strings;
};

Snapshot<Stored> Parse(ByteSpan file, const std::optional<std::string>& key) {
  if (file.size() < MinFileBytes) return nullptr;
  CacheReader reader(file.first(file.size() - TrailerBytes));
  // Must come before the first Take, because `rest` shrinks with each read and the digest covers
  // everything before the trailer.
  if (FastSha256::Hash(reader.rest) != Sha256Digest::From(file.last(TrailerBytes))) return nullptr;
  if (AsText(reader.Take(Magic.size())) != Magic || reader.Number<int>() != Version) return nullptr;
  Stored stored{std::string(reader.String())};
  // Compared before the strings and banks, so a file for other content costs no decoding.
  if (key && *key != stored.key) return nullptr;

  const int strings = reader.Count(MaxStrings);
  for (int i = 0; i < strings; ++i) reader.strings.push_back(reader.String());
  const int banks = reader.Count(ModelCatalogIndex::MaxBanks);
  for (int i = 0; i < banks; ++i) {
    ModelMetadataCache::Bank& bank = stored.banks.emplace_back(std::string(reader.String()));
    // A new bank holds an ExternalModelSourceManifest, the variant's first alternative. The flag
    // switches it, so that the visit reads the type that was written.
    if (reader.Flag()) bank.document = WorldNPCManifest();
    std::visit([&](auto& document) { reader.Read(document); }, bank.document);
  }
  // An absent table or bank list, or bytes left over after the last bank, means that the layout is
  // not the expected one.
  if (strings < 0 || banks < 0 || !reader.rest.empty()) return nullptr;
  return std::make_shared<const Stored>(std::move(stored));
}

std::string Compose(const Stored& stored) {
  // The table of strings stands before the records but is complete only once they are written,
  // hence a separate writer for the body.
  CacheWriter body, file;
  body.Write(static_cast<int>(stored.banks.size()));
  for (const ModelMetadataCache::Bank& bank : stored.banks) {
    body.String(bank.root);
    body.Write(std::holds_alternative<WorldNPCManifest>(bank.document));
    std::visit([&](const auto& document) { body.Write(document); }, bank.document);
  }
  file.bytes = Magic;
  file.Write(Version);
  file.String(stored.key);
  file.Write(static_cast<int>(body.strings.size()));
  // String puts the text itself into the bytes, whereas Write would add it to a table and store an
  // index.
  for (const std::string_view text : body.strings) file.String(text);
  file.bytes += body.bytes;
  const Sha256Digest trailer = FastSha256::Hash(AsBytes(file.bytes));
  return std::move(file.bytes.append(AsText(trailer.bytes)));
}

void DeleteIfPossible(const FilePath& path) {
  std::error_code ignored;
  std::filesystem::remove(path, ignored);
}

struct PreloadSlot {
  std::mutex gate;
  FilePath directory;
  Task<Snapshot<Stored>> reading;
};

Task<Snapshot<Stored>> TakePreload(const FilePath& directory) {
  PreloadSlot& slot = ProcessWide<PreloadSlot>();
  const std::lock_guard lock(slot.gate);
  // The exchange empties the slot, so one caller gets the result and a later Preload can start
  // again. For another directory the slot stays as it is and the caller gets an empty task.
  return slot.directory == directory ? std::exchange(slot.reading, {}) : Task<Snapshot<Stored>>();
}

}  // namespace

std::string ModelMetadataCache::Key(const std::vector<CatalogDeliveryFile>& files) {
  std::vector<std::string> lines;
  for (const CatalogDeliveryFile& file : files) lines.push_back(Concat(file.path, "\n", file.sha256, "\n", file.bytes));
  // Sorting makes the key independent of the order of the files.
  std::ranges::sort(lines, Order16());
  return FastSha256::Hash(AsBytes("model-metadata-v1\n" + Join(lines, "\n"))).Hex();
}

void ModelMetadataCache::Preload(FilePath directory) {
  PreloadSlot& slot = ProcessWide<PreloadSlot>();
  const std::lock_guard lock(slot.gate);
  if (slot.reading) return;
  slot.directory = directory;
  // The lambda owns a copy of the directory, because it may run after this call has returned.
  slot.reading = RunOnWorker([directory] {
    ProfileSpan span("metadata", "cache preload");
    // The key is not known yet, so any content is accepted here and TryLoad compares the key.
    const Snapshot<Stored> stored = Read(directory);
    if (stored) span.count = static_cast<int>(stored->banks.size());
    return stored;
  });
}

Task<Snapshot<Stored>> ModelMetadataCache::TryLoad(FilePath directory, std::string key) {
  if (const Task<Snapshot<Stored>> preload = TakePreload(directory)) {
    const Snapshot<Stored> stored = co_await preload;
    // After a mismatch the file is read again below, which also finds one saved since the preload.
    if (stored && stored->key == key) co_return stored;
  }
  co_await ToWorker();
  co_return Read(directory, key);
}

Snapshot<Stored> ModelMetadataCache::Read(const FilePath& directory, const std::optional<std::string>& key) {
  try {
    return Parse(ReadFile(directory / FileName, MaxFileBytes), key);
  } catch (const std::exception&) {
    return nullptr;  // missing or damaged: the banks are decoded anew
  }
}

void ModelMetadataCache::Save(const FilePath& directory, const Stored& stored) {
  try {
    MakeFolders(directory);
    // Done before the new file is written, so the earlier one goes even if that fails.
    DeleteIfPossible(directory / EarlierFileName);
    WriteFileSafely(directory / FileName, Compose(stored));
  } catch (const std::exception& error) {
    LogWarning("OVStartupTiming model metadata cache not saved · ", error.what());
  }
}

void ModelMetadataCache::Delete(const FilePath& directory) {
  DeleteIfPossible(directory / FileName);
  DeleteIfPossible(directory / EarlierFileName);
}

}  // namespace orvessa
