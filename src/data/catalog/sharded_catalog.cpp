/*
 * Finds catalog rows in databases split by kind, locale and ID range, with one of them open at a
 * time. A look-up takes `gate`, lets Select verify and open the file that covers the query, and
 * runs the statements through a Reading. Parameter blobs pass through DecodeParameters, which
 * unpacks and checks them before CatalogStringFields parses them. The lock is held for the whole
 * look-up, because another query could replace the open database.
 */
#include "data/catalog/sharded_catalog.h"

#include <array>

#include "content/byte_sizes.h"
#include "content/trust/sha256_digest.h"
#include "data/catalog/catalog_queries.h"
#include "data/catalog/catalog_string_fields.h"
#include "runtime/compression.h"
#include "runtime/demand.h"
#include "runtime/file.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

namespace sql = catalog_queries;

constexpr std::size_t MaxEntities = 512, MaxResources = 4096, MaxParameterBytes = Mebibyte;

std::string TextOf(const Statement& row, int column) { return row.Text(column).value_or(""); }

// A NULL becomes an error here, while TextOf turns it into an empty text.
std::int64_t IntegerOf(const Statement& row, int column, const char* whenNull = "Required catalog integer is NULL") {
  const std::optional<std::int64_t> value = row.Integer(column);
  Demand(value.has_value(), whenNull);
  return *value;
}

std::string FieldsOf(const Statement& row, int column) {
  // A NULL blob becomes empty data, which DecodeParameters refuses as shorter than its 6 fixed
  // bytes.
  return ShardedCatalog::DecodeParameters(row.Blob(column).value_or(Bytes()), MaxParameterBytes);
}

// The statements of one look-up in the open shard.
class Reading {
 public:
  // Holds references, so it must not outlive the query, the token or the lock that protects the
  // database.
  Reading(Database& database, const CatalogQuery& query, const CancelToken& token)
      : database(database), query(query), token(token) {}

  std::vector<CatalogEntity> Entities() {
    std::vector<CatalogEntity> entities;
    // This statement ends with its loop, before the next loop runs others for each entity.
    for (Statement rows = Ask(sql::Entities); rows.Next();) {
      token.ThrowIfCancelled();
      // Checked before adding, so 512 rows pass and the 513th throws.
      Demand(entities.size() < MaxEntities, "Catalog entity result exceeds limit");
      entities.push_back(EntityOf(rows));
    }
    for (CatalogEntity& entity : entities) {
      token.ThrowIfCancelled();
      ReadResources(entity);
      ReadParameters(entity);
    }
    return entities;
  }

  CatalogLocalization Localization() {
    Statement rows = Ask(sql::Localization);
    // Having no localized row is allowed and leaves all these texts empty.
    if (!rows.Next()) return {};
    CatalogLocalization result{TextOf(rows, 0), IntegerOf(rows, 1, "Missing localized source line")};
    CatalogStringFields::Map fields = CatalogStringFields::Read(FieldsOf(rows, 2));
    if (query.kind == "item") result.additionalName = fields["additionalname"];
    if (query.kind == "skill") ReadSkillTexts(fields, result);
    // A second row for the same identity is refused, as the choice between them would be
    // arbitrary.
    Demand(!rows.Next(), "Ambiguous localized display identity");
    return result;
  }

 private:
  Statement Ask(std::string_view text) {
    return database.Prepare(text, query.kind, query.locale, query.id, query.level, query.sublevel);
  }

  static CatalogEntity EntityOf(const Statement& row) {
    CatalogEntity entity;
    entity.kind = TextOf(row, 0);
    entity.id = IntegerOf(row, 1);
    entity.level = IntegerOf(row, 2);
    entity.sublevel = IntegerOf(row, 3);
    entity.locale = TextOf(row, 4);
    entity.category = TextOf(row, 5);
    // Stays optional, so that a NULL differs from an empty text.
    entity.name = row.Text(6);
    entity.description = row.Text(7);
    // A NULL counts as incomplete.
    entity.localizationComplete = row.Integer(8) == 1;
    entity.sourceTable = TextOf(row, 9);
    entity.sourceLine = IntegerOf(row, 10);
    return entity;
  }

  void ReadResources(CatalogEntity& entity) {
    for (Statement rows = database.Prepare(sql::Resources, entity.sourceTable, entity.sourceLine); rows.Next();) {
      token.ThrowIfCancelled();
      Demand(entity.resources.size() < MaxResources, "Catalog resource result exceeds limit");
      entity.resources.push_back({TextOf(rows, 0), TextOf(rows, 1), TextOf(rows, 2)});
    }
  }

  void ReadParameters(CatalogEntity& entity) {
    Statement rows = database.Prepare(sql::Parameters, entity.sourceTable, entity.sourceLine);
    // Unlike resources, parameters are required, in exactly one row.
    Demand(rows.Next(), "Catalog parameters missing");
    entity.parameters = {FieldsOf(rows, 0), rows.Text(1)};
    Demand(!rows.Next(), "Duplicate catalog parameter source");
  }

  // Reads the further texts of a skill, which its fields refer to by their numbers in a pool.
  void ReadSkillTexts(CatalogStringFields::Map& fields, CatalogLocalization& result) {
    const auto pool = [&](std::int64_t index) {
      return database.Prepare(sql::Pool, result.table, query.locale, index);
    };
    // The field may be absent, but one that is not a number is an error.
    if (fields.contains("desc_param")) {
      const auto index = ParseDigits<std::int64_t>(fields["desc_param"]);
      Demand(index.has_value(), "Invalid desc_param pool index");
      Statement rows = pool(*index);
      if (rows.Next()) result.descriptionParameters = TextOf(rows, 0);
      Demand(!rows.Next(), "Ambiguous localized description parameter pool");
    }
    // Enchant texts are read from sublevel 1 up.
    if (query.sublevel < 1) return;
    // More lenient than the description parameters: an absent or unreadable number, or a number
    // without a row, gives an empty text.
    const auto pooled = [&](const char* field) {
      const auto index = ParseDigits<std::int64_t>(fields[field]);
      if (!index) return std::string();
      Statement rows = pool(*index);
      return rows.Next() ? TextOf(rows, 0) : std::string();
    };
    result.enchantName = pooled("enchant_name");
    result.enchantNameParameters = pooled("enchant_name_param");
    result.enchantDescription = pooled("enchant_desc");
    result.enchantDescriptionParameters = pooled("enchant_desc_param");
  }

  Database& database;
  const CatalogQuery& query;
  const CancelToken& token;
};

bool HasZlibHeader(ByteSpan data) {
  // For the bytes 78 9C, 0x78 & 0x8F is 8, 0x9C lacks the dictionary bit, and 0x789C = 30876 = 31
  // * 996, so they pass. The caller must have checked that there are two bytes.
  constexpr int Deflate = 8, MethodAndLargeWindow = 0x8F, PresetDictionary = 0x20, Check = 31;
  return (data[0] & MethodAndLargeWindow) == Deflate && !(data[1] & PresetDictionary) &&
         (data[0] << 8 | data[1]) % Check == 0;
}

std::string Inflate(ByteSpan stream, std::size_t limit) try {
  // Raw, because the caller has cut off the header and the checksum.
  Unpacker unpacker(stream, Packing::Raw, UINT64_MAX);
  std::string text;
  std::array<Byte, 4096> piece;
  while (const std::size_t count = unpacker.Read(piece)) {
    // Checked before each piece is added, so the text cannot grow past the limit however far a
    // small stream expands.
    Demand(text.size() + count <= limit, "Catalog parameter row exceeds limit");
    text += AsText(ByteSpan(piece).first(count));
  }
  return text;
} catch (const EndOfStreamError& error) {
  throw DataError(error.Message(), std::current_exception());  // the row is invalid, not the disk
}

}  // namespace

ShardedCatalog::ShardedCatalog(FilePath root, CatalogDescriptor source, Verifier verifier)
    : root(std::move(root)), descriptor(std::move(source)), verifier(std::move(verifier)) {
  // Checks the member, since `source` has been moved from.
  ValidateDescriptor(descriptor);
}

std::vector<CatalogEntity> ShardedCatalog::Lookup(const CatalogQuery& query, const CancelToken& token) {
  std::lock_guard lock(gate);
  if (!Select(query, token)) return {};
  return Reading(*database, query, token).Entities();
}

std::vector<CatalogDisplayRecord> ShardedCatalog::LookupDisplay(const CatalogQuery& query, const CancelToken& token) {
  // Made before the lock, so an invalid query throws before a file is opened.
  const MobileDisplayKey key(query.kind, query.locale, query.id, query.level, query.sublevel);
  std::lock_guard lock(gate);
  if (!Select(query, token)) return {};
  Reading reading(*database, query, token);
  const std::vector<CatalogEntity> entities = reading.Entities();
  if (entities.empty()) return {};
  const CatalogLocalization localized = reading.Localization();
  token.ThrowIfCancelled();
  std::vector<CatalogDisplayRecord> records;
  // The localized row belongs to the query, so each record gets a copy of it.
  for (const CatalogEntity& entity : entities) records.emplace_back(key, entity, localized);
  return records;
}

std::string ShardedCatalog::CurrentShard() const {
  std::lock_guard lock(gate);
  return selected ? selected->file.path : std::string();
}

void ShardedCatalog::Dispose() {
  // Waits for a running look-up. Later ones throw in Select.
  std::lock_guard lock(gate);
  disposed = true;
  database.reset();
  selected = nullptr;
}

bool ShardedCatalog::Select(const CatalogQuery& query, const CancelToken& token) {
  if (disposed) throw DisposedError("ShardedCatalog");
  token.ThrowIfCancelled();
  const CatalogRange* range = descriptor.Find(query.kind, query.locale, query.id);
  // The open range is used again without another check of its file. A query outside the ranges
  // returns false and leaves the open database as it is.
  if (!range || range == selected) return range != nullptr;
  // The shared file is checked until a first selection succeeds, and not again when the shard
  // changes.
  if (!selected) VerifyFile(descriptor.shared, token);
  VerifyFile(range->file, token);
  Database opened(root / range->file.path);
  opened.Attach(root / descriptor.shared.path, "shared");
  token.ThrowIfCancelled();
  // Replaced after the checks and the opening, so a failure there leaves the previous shard open
  // and `selected` still matches it.
  database = std::move(opened);
  selected = range;
  return true;
}

void ShardedCatalog::VerifyFile(const CatalogFile& file, const CancelToken& token) const {
  token.ThrowIfCancelled();
  // A given verifier replaces the comparison of size and hash below.
  if (verifier) return Demand(verifier(root / file.path, file, token), "Prepared catalog file identity differs");
  File input(root / file.path, File::Mode::Read);
  // Compared first, as it needs no reading of the contents.
  Demand(input.Size() == file.bytes, "Catalog file byte size differs");
  FastSha256 hash;
  Bytes piece(64 * Kibibyte);
  while (const std::size_t count = input.Read(piece)) {
    token.ThrowIfCancelled();
    hash.Append(ByteSpan(piece).first(count));
  }
  Demand(hash.Finish().Matches(file.sha256), "Catalog file SHA-256 differs");
}

std::string ShardedCatalog::DecodeParameters(ByteSpan data, std::size_t limit) {
  constexpr std::size_t HeaderBytes = 2, SumBytes = 4, LargestLimit = 16 * Mebibyte;
  Demand(data.size() >= HeaderBytes + SumBytes && limit >= 1 && limit <= LargestLimit && HasZlibHeader(data),
         "Invalid catalog zlib container or size limit");
  // Of 100 bytes, 2 are the header, 94 the stream and 4 the checksum.
  const std::string text = Inflate(data.subspan(HeaderBytes, data.size() - HeaderBytes - SumBytes), limit);
  std::uint32_t sum = 0;
  // The checksum is stored with its highest byte first: 00 01 02 03 gives 0x00010203. It covers
  // the unpacked text, so it can be compared only after inflating.
  for (const Byte byte : data.last(SumBytes)) sum = sum << 8 | byte;
  Demand(sum == Adler32(AsBytes(text)), "Catalog parameter Adler-32 differs");
  return DecodeUtf8(AsBytes(text));
}

}  // namespace orvessa
