/*
 * Splits a manifest into raw spans with Parts, then parses just the part that a caller asks for.
 * GameBytes, Roles and Archives each call Parts anew and share no state, so they can be called in
 * any order, and each repeats the check of the outer fields. Malformed input throws, while none or
 * null is kept for a manifest without "game".
 */
#include "content/release/plain_game_release.h"

#include <limits>

#include "content/trust/game_release_json.h"
#include "content/trust/release_names.h"

namespace orvessa {
namespace {

// The number of names that ReadArchive knows. Compared with the count from Members, it refuses an
// archive that has only four of them.
constexpr int ArchiveFields = 5;

// Sizes are signed elsewhere, so 9223372036854775807 is the largest accepted; one more throws
// instead of turning negative in the cast.
std::int64_t ReadSize(StrictJsonReader& reader) {
  const std::uint64_t size = reader.Unsigned();
  if (size > std::numeric_limits<std::int64_t>::max()) throw OverflowError("Channel size overflow");
  return static_cast<std::int64_t>(size);
}

// ["HASH", SIZE]
DeliveredFile ReadMember(StrictJsonReader& reader) {
  reader.Expect('[');
  const std::string hash = reader.String();
  reader.Expect(',');
  const std::int64_t size = ReadSize(reader);
  reader.Expect(']');
  Demand(IsHash(hash), "Invalid channel file hash");
  return DeliveredFile::Of(hash, size);
}

DownloadArchive ReadArchive(StrictJsonReader& reader) {
  DownloadArchive archive;
  const auto member = [&](const std::string& name) {
    if (name == "path") {
      archive.path = reader.String();
    } else if (name == "sha256") {
      archive.sha256 = reader.String();
    } else if (name == "bytes") {
      archive.bytes = ReadSize(reader);
    } else if (name == "unpacked_bytes") {
      archive.unpackedBytes = ReadSize(reader);
    } else {
      Demand(name == "files", "Unknown channel archive field");
      reader.Array([&] {
        // Checked before the next file is parsed, so an overlong list fails without growing
        // further.
        Demand(archive.files.size() < DownloadArchiveCatalog::MaximumArchiveFiles, "Too many channel files");
        archive.files.push_back(ReadMember(reader));
      });
    }
  };
  Demand(reader.Members(member, FieldNames::IgnoringCase) == ArchiveFields && IsStableArchivePath(archive.path),
         "Invalid channel archive fields/path");
  return archive;
}

}  // namespace

std::optional<PlainGameRelease::Members> PlainGameRelease::Parts(ByteSpan manifest) {
  StrictJsonReader reader(manifest);
  std::map<std::string, ByteSpan> values;
  reader.Members([&](const std::string& name) { values[name] = reader.RawValue(); }, FieldNames::IgnoringCase);
  Demand(reader.End(), "Trailing channel payload");
  // The presence of "game" alone selects the form. A manifest with "game" and "roles" but no
  // "archives" therefore throws below and is not taken for a bare game document.
  if (!values.contains("game")) return std::nullopt;
  Demand(values.size() == 3 && values.contains("roles") && values.contains("archives"), "Invalid channel fields");
  return Members{values["game"], values["roles"], values["archives"]};
}

ByteSpan PlainGameRelease::GameBytes(ByteSpan manifest) {
  const auto parts = Parts(manifest);
  return parts ? parts->game : manifest;
}

std::optional<std::map<std::string, Bytes>> PlainGameRelease::Roles(ByteSpan manifest) {
  const auto parts = Parts(manifest);
  if (!parts) return std::nullopt;
  StrictJsonReader reader(parts->roles);
  std::map<std::string, Bytes> roles;
  reader.Array([&] {
    Demand(roles.size() < GameReleaseSet::MaxRoles, "Too many inline roles");
    const SignedAssetEnvelope envelope = AssetEnvelopeJson::Decode(reader.RawValue());
    // An inline role may not pose as the game document or the archive index. A second envelope of
    // the same kind makes emplace return false and is refused as well.
    Demand(envelope.kind != GameKind && envelope.kind != ArchiveIndexKind &&
               roles.emplace(envelope.kind, AssetEnvelopeJson::EncodeLegacy(envelope)).second,
           "Invalid inline role");
  });
  Demand(roles.size() >= GameReleaseSet::MinRoles, "Incomplete inline roles");
  return roles;
}

Snapshot<DownloadArchiveCatalog> PlainGameRelease::Archives(ByteSpan manifest) {
  const auto parts = Parts(manifest);
  if (!parts) return nullptr;
  StrictJsonReader reader(parts->archives);
  std::vector<DownloadArchive> archives;
  reader.Array([&] {
    Demand(archives.size() < MaxChannelArchives, "Too many channel archives");
    archives.push_back(ReadArchive(reader));
  });
  return std::make_shared<const DownloadArchiveCatalog>(std::move(archives));
}

}  // namespace orvessa
