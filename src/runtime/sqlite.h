#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "runtime/bytes.h"
#include "runtime/files.h"

struct sqlite3;
struct sqlite3_stmt;

// Read-only access to databases that came from outside. Every call blocks; the caller lets one thread in at a time.
namespace runtime {

using SqlValue = std::variant<std::nullptr_t, std::int32_t, std::int64_t, std::string_view>;

// A prepared statement, finished when it is destroyed.
class Statement {
 public:
  // Goes to the next row; false after the last.
  bool Next();
  // These read a column without conversion: NULL is empty; another type, or more than 1 MiB, is a DataError.
  std::optional<std::int64_t> Integer(int column) const;
  std::optional<std::string> Text(int column) const;
  std::optional<Bytes> Blob(int column) const;

 private:
  friend class Database;
  struct Finalize {
    void operator()(sqlite3_stmt* statement) const;
  };

  explicit Statement(sqlite3_stmt* statement) : handle(statement) {}
  void Bind(int parameter, const SqlValue& value);
  bool Holds(int column, int type, const char* otherwise) const;

  std::unique_ptr<sqlite3_stmt, Finalize> handle;
  bool ended = false;
};

class Database {
 public:
  explicit Database(const FilePath& path);
  static std::string LibraryVersion();

  // Attaches another database, also read-only. Afterwards the connection accepts only queries.
  void Attach(const FilePath& path, std::string_view schema);

  // SQL is fixed text, one statement. Values (int32, int64, text, nullptr) are always bound.
  template <class... V>
  Statement Prepare(std::string_view sql, const V&... values) {
    return PrepareList(sql, std::array<SqlValue, sizeof...(V)>{SqlValue(values)...});
  }
  Statement PrepareList(std::string_view sql, std::span<const SqlValue> values);

  template <class... V>
  void Execute(std::string_view sql, const V&... values) {
    for (Statement statement = Prepare(sql, values...); statement.Next();) {
    }
  }

  // InvalidOperationError while a statement lives. Afterwards every call but this one is a DisposedError.
  void Close();

 private:
  struct Disconnect {
    void operator()(sqlite3* connection) const;
  };
  sqlite3* Connection() const;

  std::unique_ptr<sqlite3, Disconnect> handle;
};

}  // namespace runtime
