/*
 * Decodes game release JSON in a single pass and throws at the first field that does not fit. The
 * reader walks an object or array and calls back for each member or element, and the callback has
 * to consume that value before it returns. After the root closes, End must hold, so nothing can
 * follow the document.
 */
#include "content/trust/game_release_json.h"

#include <algorithm>
#include <limits>

#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int ReleaseFields = 8, RoleFields = 7;
constexpr const char* TrailingData = "Trailing JSON data";

}  // namespace

void GameReleaseJson::ValidateDocument(ByteSpan bytes, int baseDepth, std::int64_t limit) {
  Reader reader(bytes, false, limit);
  reader.Skip(baseDepth);
  Demand(reader.End(), TrailingData);
}

std::map<std::string, bool> GameReleaseJson::ReadOptionalRootObjects(ByteSpan bytes,
                                                                     const std::vector<std::string>& names) {
  Reader reader(bytes, true);
  std::map<std::string, bool> found;
  const auto member = [&](const std::string& name) {
    // A name outside the list is skipped, unless it differs from a wanted one only in case. If
    // "roles" is wanted, "Roles" throws and "other" is passed over, so a misspelt field is not
    // mistaken for an absent one.
    if (std::ranges::find(names, name) == names.end()) {
      Demand(std::ranges::none_of(names, [&](const std::string& wanted) { return EqualsNoCase(wanted, name); }),
             "Ambiguous source JSON field");
    } else {
      found[name] = !reader.Null();
      // The null has already been consumed, so the Skip below must not run for it.
      if (!found[name]) return;
      Demand(reader.IsObject(), "Optional source JSON field must be an object or null");
    }
    reader.Skip(1);
  };
  reader.Members(member, FieldNames::IgnoringCase);
  Demand(reader.End(), TrailingData);
  return found;
}

// Unknown names throw, so a count of 8 stands for the complete set of fields, given that the
// reader refuses a repeated name. A new field needs both a branch here and a higher ReleaseFields.
GameReleaseSet GameReleaseJson::Decode(ByteSpan bytes) {
  Reader reader(bytes);
  GameReleaseSet set;
  const int fields = reader.Members([&](const std::string& name) {
    if (name == "schema_version") {
      set.schemaVersion = reader.PositiveInt();
    } else if (name == "min_apk_version_code") {
      set.minApkVersionCode = reader.PositiveInt();
    } else if (name == "renderer_abi") {
      set.rendererAbi = reader.PositiveInt();
    } else if (name == "catalog_abi") {
      set.catalogAbi = reader.PositiveInt();
    } else if (name == "protocol") {
      set.protocol = reader.String();
    } else if (name == "texture_encoding") {
      set.textureEncoding = reader.String();
    } else if (name == "astc_y_flip") {
      set.astcYFlip = reader.Boolean();
    } else {
      Demand(name == "roles", "Unknown game release field");
      reader.Array([&] {
        // Tested before the element is parsed, so a ninth role stops the decoding at once. The
        // lower bound, MinRoles, is not tested here.
        Demand(std::ssize(set.roles) < GameReleaseSet::MaxRoles, "Too many game roles");
        set.roles.push_back(Role(reader));
      });
    }
  });
  Demand(fields == ReleaseFields && reader.End(), "Missing or trailing game release fields");
  return set;
}

GameReleaseRole GameReleaseJson::Role(Reader& reader) {
  GameReleaseRole role;
  const int fields = reader.Members([&](const std::string& name) {
    if (name == "role") {
      role.role = reader.String();
    } else if (name == "version") {
      role.version = reader.String();
    } else if (name == "origin_path") {
      role.originPath = reader.String();
    } else if (name == "manifest_sha256") {
      role.manifestSha256 = reader.String();
    } else if (name == "envelope_sha256") {
      role.envelopeSha256 = reader.String();
    } else if (name == "sequence") {
      role.sequence = reader.Unsigned();
    } else {
      Demand(name == "envelope_bytes", "Unknown game role field");
      const std::uint64_t size = reader.Unsigned();
      // The size is kept as a signed number: 9223372036854775807 still fits, and one more would
      // turn negative in the cast.
      Demand(size <= std::numeric_limits<std::int64_t>::max(), "Game envelope length overflow");
      role.envelopeBytes = static_cast<std::int64_t>(size);
    }
  });
  Demand(fields == RoleFields, "Incomplete game role");
  return role;
}

std::string GameReleaseJson::RoleVersion(ByteSpan bytes) {
  Reader reader(bytes);
  std::string version;
  reader.Members([&](const std::string& name) {
    if (name == "version") {
      version = reader.String();
    } else {
      Demand(!EqualsNoCase(name, "version"), "Ambiguous role version field");
      reader.Skip(1);
    }
  });
  // A missing "version" leaves the text empty, which IsHash refuses because it needs 64 digits. No
  // separate flag for the field is needed.
  Demand(reader.End() && IsHash(version), "Incomplete role version");
  return version;
}

}  // namespace orvessa
