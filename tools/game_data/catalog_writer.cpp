/*
 * Writes catalog rows into SQLite files and describes these in JSON. Rows are grouped by kind and
 * locale, and each group gets a database of its own, while texts and names that repeat go once
 * into a shared one and are referred to by number. NewDatabase wraps one file and its open
 * transaction, WriteRow spreads a row over the tables, and Listing hashes the finished files. A
 * database must be committed before Listing reads it, and the shared one comes last because every
 * group adds to it.
 */
#include "game_data/catalog_writer.h"

#include <sqlite3.h>
#include <zlib.h>

#include <algorithm>
#include <fstream>
#include <map>
#include <memory>
#include <sstream>
#include <stdexcept>

#include "modelling/json.h"
#include "modelling/output.h"

namespace modelling {
namespace {

namespace fs = std::filesystem;

// Inserts name no columns, so the order of the columns here must match the order of the values in
// the calls of Insert.
constexpr const char* SharedSchema = R"(
  CREATE TABLE texts(id INTEGER PRIMARY KEY, value TEXT);
  CREATE TABLE field_names(id INTEGER PRIMARY KEY, value TEXT);
  CREATE TABLE resource_names(id INTEGER PRIMARY KEY, value TEXT);
  CREATE TABLE string_pool(table_id TEXT, locale TEXT, string_index INTEGER, complete INTEGER, text_id INTEGER, line INTEGER);
  CREATE INDEX pool_by_index ON string_pool(table_id, locale, string_index);)";

constexpr const char* ShardSchema = R"(
  CREATE TABLE definitions(kind TEXT, id INTEGER, level INTEGER, sublevel INTEGER, locale TEXT, category TEXT,
                           table_id TEXT, line INTEGER);
  CREATE TABLE localized_names(kind TEXT, id INTEGER, level INTEGER, sublevel INTEGER, locale TEXT, complete INTEGER,
                               name_text INTEGER, description_text INTEGER, table_id TEXT, line INTEGER);
  CREATE TABLE parameters(table_id TEXT, line INTEGER, fields_zlib BLOB, warnings_json TEXT);
  CREATE TABLE resource_links(table_id TEXT, line INTEGER, field_id INTEGER, resource_id INTEGER, role TEXT);
  CREATE INDEX definitions_by_id ON definitions(id, level, sublevel);
  CREATE INDEX names_by_id ON localized_names(id, level, sublevel);
  CREATE INDEX parameters_by_line ON parameters(line, table_id);
  CREATE INDEX links_by_line ON resource_links(line, table_id);)";

using Blob = std::vector<Bytef>;

/// A new database, written in one transaction.
class NewDatabase {
 public:
  // The tables are created without a check for old ones, so a file that already has them makes
  // this throw. Without Commit, closing the database drops everything written.
  NewDatabase(const fs::path& path, const char* schema) {
    fs::create_directories(path.parent_path());
    sqlite3* opened = nullptr;
    const int result = sqlite3_open(path.c_str(), &opened);
    // SQLite usually gives a handle even when opening fails. It is stored before the check, so
    // that the message can be read from it and it gets closed.
    connection.reset(opened);
    Check(result);
    Run("PRAGMA synchronous=OFF; BEGIN");
    Run(schema);
  }

  void Insert(const std::string& table, const auto&... values) {
    auto& statement = inserts.try_emplace(table, nullptr, sqlite3_finalize).first->second;
    // A statement is prepared at the first insert into its table and then reused, so later calls
    // must pass the same number of values.
    if (!statement) statement.reset(PrepareInsert(table, sizeof...(values)));
    int column = 0;
    (Check(Bind(statement.get(), ++column, values)), ...);
    // The result can be ignored here, because sqlite3_reset returns the error of a failed step. It
    // also readies the statement for the next row.
    sqlite3_step(statement.get());
    Check(sqlite3_reset(statement.get()));
  }

  /// The id of a text in a table of ids and values. Equal texts share one.
  int Pooled(const std::string& table, const std::string& value) {
    auto& ids = pools[table];
    // The number is worked out before the insertion, so ids start at 1. The texts "a", "b", "a"
    // get 1, 2, 1, and the third call writes nothing.
    const auto [place, fresh] = ids.try_emplace(value, int(ids.size()) + 1);
    if (fresh) Insert(table, place->second, value);
    return place->second;
  }

  void Commit() { Run("COMMIT"); }

 private:
  static int Bind(sqlite3_stmt* statement, int column, int value) { return sqlite3_bind_int(statement, column, value); }
  static int Bind(sqlite3_stmt* statement, int column, std::string_view text) {
    // SQLITE_TRANSIENT makes SQLite copy the text. The statement outlives this call and must not
    // keep a pointer into it.
    return sqlite3_bind_text(statement, column, text.data(), int(text.size()), SQLITE_TRANSIENT);
  }
  static int Bind(sqlite3_stmt* statement, int column, const Blob& blob) {
    return sqlite3_bind_blob(statement, column, blob.data(), int(blob.size()), SQLITE_TRANSIENT);
  }

  // Needs at least one column, since the count is lowered before it is compared. Three columns
  // give "?,?,?".
  sqlite3_stmt* PrepareInsert(const std::string& table, size_t columns) {
    std::string sql = "INSERT INTO " + table + " VALUES(?";
    while (--columns > 0) sql += ",?";
    sqlite3_stmt* statement = nullptr;
    Check(sqlite3_prepare_v2(connection.get(), (sql + ")").c_str(), -1, &statement, nullptr));
    return statement;
  }

  void Run(const char* sql) { Check(sqlite3_exec(connection.get(), sql, nullptr, nullptr, nullptr)); }
  // The message belongs to the latest call on the connection, so a result has to be checked before
  // the next call.
  void Check(int result) const {
    if (result != SQLITE_OK) throw std::runtime_error(sqlite3_errmsg(connection.get()));
  }

  // Must stay above `inserts`. Members are destroyed from the last to the first, and sqlite3_close
  // refuses while statements are still open.
  std::unique_ptr<sqlite3, int (*)(sqlite3*)> connection{nullptr, sqlite3_close};
  std::map<std::string, std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>> inserts;
  std::map<std::string, std::map<std::string, int>> pools;
};

Blob Packed(const Json::Members& fields) {
  const std::string text = Json::Object(fields).Text();
  // The largest size the packed text can have. compress replaces it with the true size, to which
  // the blob is then cut.
  uLongf size = compressBound(text.size());
  Blob packed(size);
  if (compress(packed.data(), &size, reinterpret_cast<const Bytef*>(text.data()), text.size()) != Z_OK)
    throw std::runtime_error("The fields of a row could not be packed");
  packed.resize(size);
  return packed;
}

/// A row has a line in two tables: one defines it, the other names it.
void WriteRow(NewDatabase& shard, NewDatabase& shared, const CatalogRow& row, int line) {
  // The kind "skill" gives the tables "skills" and "skill-names". Both use the same line number
  // for the row.
  const std::string definitions = row.kind + "s", names = row.kind + "-names";
  Json::Members defined, named;
  if (!row.icon.empty()) {
    // The icon is kept twice: in brackets among the packed fields, and as a link between pooled
    // names. A row without an icon has neither.
    defined.emplace_back("icon", "[" + row.icon + "]");
    shard.Insert("resource_links", definitions, line, shared.Pooled("field_names", "icon"),
                 shared.Pooled("resource_names", row.icon), "icon");
  }
  constexpr int RowsAtMost = 1'000'000;
  for (int index = line; const auto& [field, text] : {std::pair("desc_param", &row.parameters),
                                                      {"enchant_name", &row.enchantName},
                                                      {"enchant_desc", &row.enchantDescription}}) {
    if (!text->empty()) {
      // The row stores only the index. The text is found through string_pool by table, locale and
      // index.
      named.emplace_back(field, std::to_string(index));
      shared.Insert("string_pool", names, row.locale, index, 1, shared.Pooled("texts", *text), line);
    }
    index += RowsAtMost;
  }
  shard.Insert("definitions", row.kind, row.id, row.level, row.sublevel, row.locale, row.kind, definitions, line);
  shard.Insert("parameters", definitions, line, Packed(defined), "[]");
  const int name = shared.Pooled("texts", row.name), description = shared.Pooled("texts", row.description);
  shard.Insert("localized_names", row.kind, row.id, row.level, row.sublevel, row.locale, 1, name, description, names,
               line);
  shard.Insert("parameters", names, line, Packed(named), "[]");
}

/// The lists of finished files in the descriptor and the manifest.
struct Listing {
  Json Add(const std::string& path) {
    // The file is read back from disk, so size and hash are those of the bytes that were really
    // written.
    const std::string content = (std::ostringstream() << std::ifstream(folder / path, std::ios::binary).rdbuf()).str();
    files.push_back("@file:" + path);
    bytes += content.size();
    // The hashes are joined in the order of the calls, so the hash of the whole list in the
    // manifest depends on that order.
    hashes += Sha256(content);
    return Json::Object({{"path", path}, {"sha256", Sha256(content)}, {"bytes", content.size()}});
  }

  fs::path folder;
  std::vector<std::string> files{};
  std::string hashes{};
  size_t bytes = 0;
};

}  // namespace

void WriteCatalogRole(const fs::path& folder, std::span<const CatalogRow> rows) {
  constexpr int ChunkBytes = 8 << 20;
  // Holds pointers into `rows` rather than copies. The map sorts the groups by kind and locale,
  // and within a group the rows keep their given order, which sets their lines.
  std::map<std::pair<std::string, std::string>, std::vector<const CatalogRow*>> groups;
  for (const CatalogRow& row : rows) groups[{row.kind, row.locale}].push_back(&row);

  NewDatabase shared(folder / "shared.sqlite", SharedSchema);
  Listing listing{folder};
  std::vector<Json> ranges;
  for (const auto& [group, members] : groups) {
    const std::string path = "entities/" + group.first + "-" + group.second + ".sqlite";
    NewDatabase shard(folder / path, ShardSchema);
    // Lines start at 1 again in each group. Table and locale keep equal lines of different groups
    // apart in the shared database.
    for (int line = 0; const CatalogRow* row : members) WriteRow(shard, shared, *row, ++line);
    shard.Commit();
    // A group exists only once it has a row, so there is always a smallest and a largest id.
    const auto [first, last] = std::ranges::minmax(members, {}, &CatalogRow::id);
    ranges.push_back(Json::Object({{"kind", group.first},
                                   {"locale", group.second},
                                   {"min_id", first->id},
                                   {"max_id", last->id},
                                   {"file", listing.Add(path)}}));
  }
  // Has to come after the last group and before the shared file is listed below. Without any rows
  // the file still gets its empty tables.
  shared.Commit();

  const Json descriptor =
      Json::Object({{"schema_version", 1}, {"shared", listing.Add("shared.sqlite")}, {"shards", Json::List(ranges)}});
  const Json manifest = Json::Object({{"schema_version", 1},
                                      {"version", "@version"},
                                      {"source_manifest_sha256", Sha256(listing.hashes)},
                                      {"descriptor", "@blob:descriptor.json"},
                                      {"files", Json::List(listing.files)},
                                      {"blobs", "@blobs"},
                                      {"bytes", "@bytes"},
                                      {"file_bytes", listing.bytes},
                                      {"chunk_bytes", ChunkBytes}});
  SaveFile(folder / "descriptor.json", descriptor.Text());
  SaveFile(folder / "manifest.json", manifest.Text());
}

}  // namespace modelling
