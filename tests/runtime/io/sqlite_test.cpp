/*
 * Checks a read-only layer over SQLite that binds values, reads typed columns and limits what a
 * query may use. The databases are made directly through the C interface, because the tested class
 * refuses changes. One test reads good rows, one goes through a table of refusals, and one covers
 * closing. They are linked by a rule: a connection closes only when no statement is left, so a
 * successful Close proves that failed calls cleaned up.
 */
#include "runtime/sqlite.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

#include "support/await.h"
#include "support/temp_folder.h"

namespace runtime {
namespace {

using namespace testing;
using support::Thrown;

class Sqlite : public Test {
 protected:
  FilePath Make(const char* name, const char* sql) const {
    sqlite3* connection = nullptr;
    sqlite3_open((folder / name).c_str(), &connection);
    // Spares the wait for the disk; a test file need not survive a power cut.
    sqlite3_exec(connection, "PRAGMA synchronous=OFF", nullptr, nullptr, nullptr);
    EXPECT_EQ(sqlite3_exec(connection, sql, nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(connection);
    return folder / name;
  }

  // The statement is returned still standing on its first row, and columns are read from it while
  // it lives.
  Statement Row(std::string_view sql) {
    Statement statement = database.Prepare(sql);
    statement.Next();
    return statement;
  }

  support::TempFolder folder;
  // In a SQLite file URI the characters ?, # and % have meanings of their own, so such names fail
  // if they are passed on unescaped. The members are destroyed in reverse, closing the database
  // before its folder goes.
  const FilePath shared = Make("shared ?#%.db", "CREATE TABLE kinds(id); INSERT INTO kinds VALUES (2)");
  Database database{Make("main ?#%.db",
                         "CREATE TABLE items(id, name, icon);"
                         "INSERT INTO items VALUES (1, NULL, x''), (2, 'Меч', x'00ff'), (3, '', NULL)")};
};

TEST_F(Sqlite, ReadsRowsWithBoundValues) {
  database.Attach(shared, "shared");
  Statement sword = database.Prepare("SELECT name, icon, ?, ? FROM items JOIN shared.kinds USING (id) WHERE name = ?",
                                     std::int64_t{1} << 60, nullptr, std::string("Меч"));
  ASSERT_TRUE(sword.Next());
  EXPECT_EQ(sword.Text(0), "Меч");
  EXPECT_EQ(sword.Blob(1), (Bytes{0, 0xff}));
  EXPECT_EQ(sword.Integer(2), std::int64_t{1} << 60);
  // NULL reads as an empty optional for every type and is not a type error.
  EXPECT_FALSE(sword.Integer(3) || sword.Text(3) || sword.Blob(3));
  EXPECT_FALSE(sword.Next());
  // Asked again after the end, sqlite3_step would by itself start the query over; Next has to stay
  // at the end.
  EXPECT_FALSE(sword.Next());

  EXPECT_FALSE(database.Prepare("SELECT 1 FROM items WHERE name = ?", "' OR ''='").Next());
  // A default string_view has a null pointer, which SQLite would bind as NULL, and a comparison
  // with NULL matches no row. It has to arrive as empty text.
  EXPECT_TRUE(database.Prepare("SELECT 1 FROM items WHERE name = ? AND id = ?", std::string_view(), 3).Next());
  // SQLite returns a null pointer for an empty blob as well, so the column type must decide
  // between empty and NULL.
  EXPECT_EQ(Row("SELECT icon FROM items WHERE id = 1").Blob(0), Bytes());
  EXPECT_EQ(Row("SELECT zeroblob(1048576)").Blob(0)->size(), 1048576u);
  // A negative cache size counts in KiB, so this is 4 MiB, and the attached database has its own
  // setting.
  EXPECT_EQ(Row("PRAGMA main.cache_size").Integer(0), -4096);
  EXPECT_EQ(Row("PRAGMA shared.cache_size").Integer(0), -4096);
  EXPECT_EQ(Row("PRAGMA query_only").Integer(0), 1);
}

TEST_F(Sqlite, NoRefusalLeavesAStatement) {
  const auto repeat = [](std::string text, std::string_view piece, int times) {
    while (times-- > 0) text += piece;
    return text;
  };
  const char *prepare = "DataError: SQLite prepare failed: ", *step = "DataError: SQLite step failed: ";
  // Several sizes lie one past what is accepted: hex(zeroblob(524288)) is 1048576 characters, and
  // the added 'a' exceeds the text limit. Column types are not converted, so 1.0 is no integer.
  // Mistakes in the text fail at prepare, and those that show only while running fail at step.
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"ArgumentError: SQLite parameter count differs", [&] { database.Prepare("SELECT ?"); }},
      {"ArgumentError: SQLite parameter count differs", [&] { database.Prepare("SELECT ?", 1, 2); }},
      {"ArgumentError: Invalid SQLite string", [&] { database.Prepare("SELECT ?", std::string("a\0b", 3)); }},
      {"ArgumentError: Invalid SQLite string", [&] { Row(std::string("SELECT 1\0", 9)); }},
      {"ArgumentError", [&] { Row("SELECT 1; SELECT 2"); }},
      {"RangeError", [&] { Row("SELECT 1").Integer(1); }},
      {"DataError: SQLite value is not an integer", [&] { Row("SELECT 1.0").Integer(0); }},
      {"DataError: SQLite value is not text", [&] { Row("SELECT 1").Text(0); }},
      {"DataError: SQLite value is not a blob", [&] { Row("SELECT 'a'").Blob(0); }},
      {"DataError: SQLite text exceeds limit", [&] { Row("SELECT hex(zeroblob(524288)) || 'a'").Text(0); }},
      {"DataError: SQLite blob exceeds limit", [&] { Row("SELECT zeroblob(1048577)").Blob(0); }},
      {"FormatError", [&] { Row("SELECT CAST(x'ff' AS TEXT)").Text(0); }},
      {"DataError: SQLite bind failed: ", [&] { database.Prepare("SELECT ?", std::string(4194305, 'a')); }},
      {"IoError: SQLite open failed: unable", [&] { Database(folder / "none"); }},
      {prepare, [&] { Database(folder.Write("junk", std::string(999, 'x'))).Prepare("SELECT * FROM items"); }},
      {prepare, [&] { Row("SELECT * FROM nothing_here"); }},
      {prepare, [&] { Row(repeat("SELECT 1", " ", 65536)); }},
      {prepare, [&] { Row(repeat("SELECT 1", ",1", 64)); }},
      {prepare, [&] { Row(repeat("SELECT 1", "+1", 33)); }},
      {prepare, [&] { Row("SELECT ?17"); }},
      {prepare,
       [&] {
         // Hidden in a view, the endless recursion is refused at prepare; written in the query
         // itself, it is broken off at the first step, which would otherwise never return.
         Database(Make("view",
                       "CREATE VIEW items AS WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i FROM n)"
                       " SELECT i FROM n"))
             .Prepare("SELECT * FROM items");
       }},
      {step, [&] { Row("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i FROM n) SELECT max(i) FROM n"); }},
      {step, [&] { Row("SELECT zeroblob(4194305)"); }},
      {step, [&] { database.Execute("DELETE FROM items"); }},
      {step, [&] { database.Attach(folder / "none", "missing"); }},
      {step, [&] { database.Attach(shared, "one"), database.Attach(shared, "two"); }},
  };
  for (const auto& [error, call] : cases) EXPECT_THAT(Thrown(call), StartsWith(error));
  // Close would throw if a refused call had left its statement open.
  EXPECT_NO_THROW(database.Close());
  // SQLite by default creates a missing file on opening; here neither Database nor Attach may do
  // so.
  EXPECT_FALSE(InfoOf(folder / "none"));
}

TEST_F(Sqlite, StaysOpenWhileAStatementLives) {
  {
    const Statement alive = Row("SELECT 1");
    EXPECT_EQ(Thrown([&] { database.Close(); }), "InvalidOperationError: SQLite connection still owns statements");
    // The refused Close must leave the connection usable.
    EXPECT_EQ(Row("SELECT 2").Integer(0), 2);
  }
  // The block above has ended the statement. A second Close does nothing, and only then does a
  // query report a closed connection.
  database.Close();
  database.Close();
  EXPECT_THROW(Row("SELECT 1"), DisposedError);
}

}  // namespace
}  // namespace runtime
