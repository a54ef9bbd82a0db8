/*
 * Checks a region's manifest and reads the pack file it lists. ReadRegion compares size and
 * marker, then pulls the file through a PackReader in order, hashing along the way unless the
 * marker matches. Header and small sections go into one buffer and DATA into another, and
 * RegionPackData::Parse turns both into the result. The marker is written last, once digest and
 * content have both passed.
 */
#include "world/packs/region_pack_files.h"

#include <algorithm>

#include "content/trust/sha256_digest.h"
#include "runtime/crypto.h"
#include "runtime/demand.h"
#include "runtime/file.h"
#include "runtime/json.h"
#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr const char* BadManifest = "Invalid region-pack manifest";

// Reads a file from its beginning, and computes its hash on request.
class PackReader {
 public:
  // Keeps references to the file and the token, so both must outlive the reader.
  PackReader(File& file, bool hashes, const CancelToken& token) : file(file), token(token) {
    if (hashes) digest.emplace();
  }

  // `size` is the total length that `bytes` shall reach, not the amount to add: growing from 16 to
  // 256 reads 240 bytes. Steps of 1 MiB let a cancellation take effect between them.
  void ReadOn(Bytes& bytes, std::size_t size) {
    constexpr std::size_t Step = 1 << 20;
    bytes.reserve(size);
    for (std::size_t at = bytes.size(); at < size; at = bytes.size()) {
      token.ThrowIfCancelled();
      bytes.resize(std::min(size, at + Step));
      const std::span<Byte> piece = std::span(bytes).subspan(at);
      if (file.Read(piece) < piece.size()) throw EndOfStreamError("Truncated region-pack file");
      if (digest) digest->Add(piece);
    }
  }

  // Call it once, after the last byte: Finish ends the hash. Without a digest it accepts the file.
  void CheckDigest(std::string_view expected) {
    Demand(!digest || Hex(digest->Finish()) == expected, "Region-pack file hash differs from its manifest");
  }

 private:
  File& file;
  const CancelToken& token;
  std::optional<Sha256> digest;
};

bool HasMarker(const FilePath& path, std::string_view marker) {
  try {
    return InfoOf(path) && AsText(ReadFile(path, marker.size())) == marker;
  } catch (const Error&) {
    // Any failure counts as "no marker", which costs just a new hash.
    return false;
  }
}

// A failure is logged and not passed on, as the pack itself is usable; the next load hashes again.
void MarkVerified(const FilePath& path, std::string_view marker) {
  try {
    WriteFileSafely(path, marker);
  } catch (const Error& error) {
    LogWarning("OVRegionPack cannot record verification: ", error.Message());
  }
}

}  // namespace

RegionPackManifest RegionPackManifest::Parse(ByteSpan file, std::string_view regionFolder) {
  RegionPackManifest manifest;
  try {
    manifest = FromJson<RegionPackManifest>(AsText(file));
  } catch (const FormatError&) {
    throw DataError(BadManifest, std::current_exception());
  }
  // `files` is tested here because the loop below dereferences it.
  Demand(manifest.schemaVersion == ManifestSchema && manifest.regionPath == regionFolder && manifest.files,
         BadManifest);
  for (const RegionPackFile& entry : *manifest.files) {
    Demand(entry.path.starts_with(Concat(regionFolder, PackFolder)) && entry.bytes >= 1 &&
               entry.bytes <= RegionPackFile::MaximumRegionBytes && IsHash(entry.sha256),
           "Invalid region-pack file entry");
  }
  return manifest;
}

// The result refers into this manifest and is valid only as long as its list is.
const RegionPackFile& RegionPackManifest::PackFile(std::string_view name) const {
  if (files) {
    const auto found = std::ranges::find(*files, Concat(regionPath, PackFolder, name), &RegionPackFile::path);
    if (found != files->end()) return *found;
  }
  throw DataError(Concat("Region-pack file missing: ", name));
}

ReadRegionPack ReadRegion(const FilePath& root, const RegionPackFile& entry, const CancelToken& token) {
  // The prefix test in the manifest still admits "..", so each segment is checked. An empty one
  // also excludes a leading or doubled slash.
  for (const std::string_view segment : Split(entry.path, '/'))
    Demand(!segment.empty() && segment != "." && segment != "..", "Region-pack path escapes local root");
  File file(root / entry.path, File::Mode::Read);
  Demand(file.Size() == entry.bytes, "Region-pack file size differs from its manifest");
  const FilePath markerPath = root / Concat(entry.path, RegionPackFile::VerifiedSuffix);
  // Holds digest, size and time of writing, so a change in any of them calls for a new hash.
  const std::string marker = Concat("1 ", entry.sha256, " ", entry.bytes, " ", file.Info().written);
  const bool trusted = HasMarker(markerPath, marker);

  PackReader reader(file, !trusted, token);
  Bytes head, data;
  // Each length comes from the part before it: the header gives the size of the table, and the
  // table gives the start of DATA.
  reader.ReadOn(head, RegionPackData::HeaderBytes);
  reader.ReadOn(head, RegionPackData::TableBytes(head));
  const std::size_t dataStart = RegionPackData::DataStart(head, entry.bytes);
  // ReadOn never shortens `head`, so a smaller start would shift everything that is read into
  // `data`.
  Demand(dataStart >= head.size(), "Region-pack DATA overlaps its section table");
  reader.ReadOn(head, dataStart);
  reader.ReadOn(data, entry.bytes - dataStart);
  reader.CheckDigest(entry.sha256);

  ReadRegionPack read{RegionPackData::Parse(head, std::move(data)), trusted};
  if (!trusted) MarkVerified(markerPath, marker);
  return read;
}

}  // namespace orvessa
