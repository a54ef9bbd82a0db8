/*
 * Opens SQLite files for reading only and runs single statements on them under tight limits. The
 * constructor sets the limits before any SQL runs; Attach adds a second file under the same memory
 * settings. PrepareList checks the text, compiles it and binds the values, then Next moves through
 * the rows and the column readers copy values out. Failures of SQLite become exceptions that carry
 * the connection's last message.
 */
#include "runtime/sqlite.h"

#include <sqlite3.h>

#include <utility>

#include "runtime/errors.h"
#include "runtime/text.h"
#include "runtime/uri.h"

namespace runtime {

namespace {

// In bytes: a value of exactly 1,048,576 is still returned, one more is a DataError.
constexpr int largestColumn = 1024 * 1024;
constexpr std::pair<int, int> limits[] = {
    {SQLITE_LIMIT_LENGTH, 4 * 1024 * 1024}, {SQLITE_LIMIT_SQL_LENGTH, 64 * 1024}, {SQLITE_LIMIT_COLUMN, 64},
    {SQLITE_LIMIT_EXPR_DEPTH, 32},          {SQLITE_LIMIT_ATTACHED, 1},           {SQLITE_LIMIT_VARIABLE_NUMBER, 16},
};

// Schema features that run by themselves, which are disabled: a schema from outside may contain only tables and
// indexes.
constexpr int activeSchema[] = {SQLITE_DBCONFIG_ENABLE_VIEW, SQLITE_DBCONFIG_ENABLE_TRIGGER,
                                SQLITE_DBCONFIG_TRUSTED_SCHEMA};
// Limit for one statement, which takes about half a second.
constexpr int mostSteps = 50'000'000;

// The message belongs to the latest call on the connection, so this must run before another call
// replaces it.
std::string Describe(const char* step, sqlite3* connection) {
  return std::string("SQLite ") + step + " failed: " + DecodeUtf8Lossy(AsBytes(sqlite3_errmsg(connection)));
}

// Bind and ReadOnlyAddress hand the result over as a C string, which a zero byte inside would cut
// short.
std::string Checked(std::string_view text) {
  if (text.find('\0') != text.npos || !IsWellFormed(text)) throw ArgumentError("Invalid SQLite string");
  return std::string(text);
}

// The mode is part of the address, so it works for opening and for ATTACH alike; both need
// SQLITE_OPEN_URI on the connection.
std::string ReadOnlyAddress(const FilePath& path) { return Uri::OfFile(Checked(path.native())).Text() + "?mode=ro"; }

void LimitMemory(Database& database, std::string_view schema) {
  database.Execute("PRAGMA \"" + std::string(schema) + "\".cache_size=-4096");  // below zero it counts KiB
  database.Execute("PRAGMA \"" + std::string(schema) + "\".mmap_size=0");
}

}  // namespace

void Statement::Finalize::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

void Statement::Bind(int parameter, const SqlValue& value) {
  const int result = std::visit(
      [&]<class T>(const T& held) {
        if constexpr (std::is_null_pointer_v<T>) {
          return sqlite3_bind_null(handle.get(), parameter);
        } else if constexpr (std::is_integral_v<T>) {
          return sqlite3_bind_int64(handle.get(), parameter, held);
        } else {
          // SQLITE_TRANSIENT makes SQLite copy the text at once, because the checked string is
          // gone after this line. The -1 means up to the closing zero.
          return sqlite3_bind_text(handle.get(), parameter, Checked(held).c_str(), -1, SQLITE_TRANSIENT);
        }
      },
      value);
  if (result != SQLITE_OK) throw DataError(Describe("bind", sqlite3_db_handle(handle.get())));
}

bool Statement::Next() {
  if (ended) return false;  // another step would begin again
  const int result = sqlite3_step(handle.get());
  ended = result == SQLITE_DONE;
  if (!ended && result != SQLITE_ROW) throw DataError(Describe("step", sqlite3_db_handle(handle.get())));
  return !ended;
}

bool Statement::Holds(int column, int type, const char* otherwise) const {
  // The count is 0 when there is no current row, so reading before the first Next or after the
  // last row also ends here.
  if (column < 0 || column >= sqlite3_data_count(handle.get())) throw RangeError("SQLite row has no such column");
  // Asks for the type before any value is read, since SQLite's readers may convert the value and
  // so change its type.
  const int found = sqlite3_column_type(handle.get(), column);
  if (found != type && found != SQLITE_NULL) throw DataError(otherwise);
  return found == type;
}

std::optional<std::int64_t> Statement::Integer(int column) const {
  if (!Holds(column, SQLITE_INTEGER, "SQLite value is not an integer")) return std::nullopt;
  return sqlite3_column_int64(handle.get(), column);
}

std::optional<std::string> Statement::Text(int column) const {
  if (!Holds(column, SQLITE_TEXT, "SQLite value is not text")) return std::nullopt;
  const Byte* const text = sqlite3_column_text(handle.get(), column);
  // Comes after the call for the text, so that the size is that of the UTF-8 form just returned.
  const int size = sqlite3_column_bytes(handle.get(), column);
  if (size > largestColumn) throw DataError("SQLite text exceeds limit");
  return DecodeUtf8(ByteSpan(text, size));
}

std::optional<Bytes> Statement::Blob(int column) const {
  if (!Holds(column, SQLITE_BLOB, "SQLite value is not a blob")) return std::nullopt;
  // For an empty blob SQLite returns a null pointer and size 0, which gives empty Bytes, not the
  // empty optional that stands for NULL.
  const auto* const bytes = static_cast<const Byte*>(sqlite3_column_blob(handle.get(), column));
  const int size = sqlite3_column_bytes(handle.get(), column);
  if (size > largestColumn) throw DataError("SQLite blob exceeds limit");
  return Bytes(bytes, bytes + size);
}

// This form waits for statements that outlive the database object.
void Database::Disconnect::operator()(sqlite3* connection) const { sqlite3_close_v2(connection); }

Database::Database(const FilePath& path) {
  sqlite3* connection = nullptr;
  const int result = sqlite3_open_v2(ReadOnlyAddress(path).c_str(), &connection,
                                     SQLITE_OPEN_READONLY | SQLITE_OPEN_URI | SQLITE_OPEN_FULLMUTEX, nullptr);
  // Takes the connection before the result is checked: SQLite usually returns one even when
  // opening fails, and it must be closed then too.
  handle.reset(connection);
  if (result != SQLITE_OK) throw IoError(Describe("open", connection));
  for (const auto& [limit, value] : limits) sqlite3_limit(connection, limit, value);
  for (const int feature : activeSchema) sqlite3_db_config(connection, feature, 0, nullptr);
  // SQLite calls this after the given number of steps; the 1 interrupts the statement, which Next
  // reports as a DataError.
  sqlite3_progress_handler(connection, mostSteps, [](void*) { return 1; }, nullptr);
  // Comes last because it already runs SQL, which needs the handle and should be under the limits
  // set above.
  LimitMemory(*this, "main");
}

std::string Database::LibraryVersion() { return sqlite3_libversion(); }

void Database::Attach(const FilePath& path, std::string_view schema) {
  // The name is bound as a value in ATTACH, but LimitMemory puts it between quotes, and a quote
  // inside would end the name early.
  if (schema.find('"') != schema.npos) throw ArgumentError("Invalid SQLite string");
  Execute("ATTACH DATABASE ? AS ?", ReadOnlyAddress(path), schema);
  LimitMemory(*this, schema);
  Execute("PRAGMA query_only=ON");
}

Statement Database::PrepareList(std::string_view sql, std::span<const SqlValue> values) {
  const std::string text = Checked(sql);
  sqlite3_stmt* prepared = nullptr;
  const char* rest = nullptr;
  const int result = sqlite3_prepare_v2(Connection(), text.c_str(), static_cast<int>(text.size()), &prepared, &rest);
  // Owns the statement before the checks, so each throw below finishes it.
  Statement statement(prepared);
  if (result != SQLITE_OK) throw DataError(Describe("prepare", Connection()));
  // Text without a statement, such as a lone comment, prepares to null. After "SELECT 1; SELECT 2"
  // the rest is " SELECT 2", so it is refused.
  if (!prepared || !IsBlank(rest)) throw ArgumentError("SQLite text is not exactly one statement");
  // SQLite itself would treat a parameter without a value as NULL and run on.
  if (sqlite3_bind_parameter_count(prepared) != std::ssize(values))
    throw ArgumentError("SQLite parameter count differs");
  // SQLite numbers parameters from 1: of two values, the first goes to 1 and the second to 2.
  for (int parameter = 1; const SqlValue& value : values) statement.Bind(parameter++, value);
  return statement;
}

void Database::Close() {
  // Given null, sqlite3_next_stmt returns the first statement that is not yet finished. A second
  // Close finds no handle and does nothing.
  if (handle && sqlite3_next_stmt(handle.get(), nullptr)) {
    throw InvalidOperationError("SQLite connection still owns statements");
  }
  handle.reset();
}

sqlite3* Database::Connection() const {
  if (!handle) throw DisposedError("Database");
  return handle.get();
}

}  // namespace runtime
