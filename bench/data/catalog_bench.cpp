// Measures a shard of 50,000 items: the cost of opening it, and look-ups compared to the same statements on plain
// SQLite.
#include <benchmark/benchmark.h>
#include <sqlite3.h>
#include <zlib.h>

#include "data/catalog/catalog_queries.h"
#include "data/catalog/sharded_catalog.h"
#include "game_data/catalog_writer.h"
#include "runtime/json.h"
#include "runtime/text_numbers.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

// The ids run from 0 to 49,999, and NextId wraps at the same number, so each look-up asks for an
// id that was written.
constexpr int RowCount = 50'000;

// Writes all rows to a temporary folder and reads the descriptor back from there, so the
// benchmarks open the files just as the writer left them.
struct Catalog {
  Catalog() {
    std::vector<modelling::CatalogRow> rows;
    // Ten items share each icon: ids 7, 5007, 10007 and so on all get "icon.item_7".
    for (int id = 0; id < RowCount; ++id)
      rows.push_back({"item", "ru", id, 0, Concat("Предмет ", id),
                      Concat("Описание вещи, какое обычно пишут, номер ", id), "", Concat("icon.item_", id % 5000)});
    modelling::WriteCatalogRole(folder.Path(), rows);
    descriptor = FromJson<CatalogDescriptor>(AsText(ReadFile(folder / "descriptor.json", 1 << 20)));
  }
  // The first caller builds the catalog and later ones get the same object. Each benchmark calls
  // this before its timed loop, so writing 50,000 rows is not measured.
  static const Catalog& Shared() {
    static const Catalog catalog;
    return catalog;
  }

  // Declared before the descriptor because the constructor writes here first. The folder lives as
  // long as the static catalog, which lets later benchmarks open the files again.
  const support::TempFolder folder;
  CatalogDescriptor descriptor;
};

// 7919 shares no factor with 50,000, so the walk visits every id once before it repeats: 0, 7919,
// 15838 and, after 47514, 5433. Neighbouring look-ups therefore ask for rows far apart.
int NextId(int id) { return (id + 7919) % RowCount; }

// With argument 0 it hashes both files; with 1 a ledger confirms them, as during a session.
void OpenShard(benchmark::State& state) {
  const Catalog& source = Catalog::Shared();
  ShardedCatalog::Verifier verifier;
  if (state.range()) verifier = [](auto&...) { return true; };
  for (auto _ : state) {
    // Built anew in each iteration, so closing is timed along with opening. The one look-up adds
    // whatever work is left until the first query.
    ShardedCatalog catalog(source.folder.Path(), source.descriptor, verifier);
    benchmark::DoNotOptimize(catalog.LookupDisplay({"item", "ru", 1}));
  }
}
BENCHMARK(OpenShard)->ArgName("vouched")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void LookupDisplay(benchmark::State& state) {
  ShardedCatalog catalog(Catalog::Shared().folder.Path(), Catalog::Shared().descriptor);
  // One look-up before the loop keeps the work of a first query out of the timing.
  catalog.Lookup({"item", "ru", 0});
  for (int id = 0; auto _ : state)
    benchmark::DoNotOptimize(catalog.LookupDisplay({"item", "ru", id = NextId(id)}).at(0));
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(LookupDisplay);

// Owns one read-only connection with the shared file attached. Run prepares and finalizes its
// statement on each call, so the measured time includes compiling the SQL.
class PlainSqlite {
 public:
  explicit PlainSqlite(const Catalog& source) {
    sqlite3_open_v2((source.folder / source.descriptor.shards[0].file.path).c_str(), &database, SQLITE_OPEN_READONLY,
                    nullptr);
    const std::string setUp = Concat("ATTACH '", (source.folder / "shared.sqlite").native(),
                                     "' AS shared; PRAGMA cache_size=-4096; PRAGMA shared.cache_size=-4096");
    sqlite3_exec(database, setUp.c_str(), nullptr, nullptr, nullptr);
  }
  ~PlainSqlite() { sqlite3_close(database); }

  // Touches every column, and inflates the blobs. Gives the number of rows.
  int Run(std::string_view sql, std::initializer_list<const char*> texts, std::initializer_list<int> numbers) {
    sqlite3_stmt* statement = nullptr;
    // If this fails, the statement stays null, stepping it gives no row, and Run returns 0.
    sqlite3_prepare_v2(database, sql.data(), int(sql.size()), &statement, nullptr);
    int parameter = 0, rows = 0;
    // SQLite numbers parameters from 1, and texts come before numbers: {"item", "ru"} and {id, 0,
    // 0} fill parameters 1 to 5. SQLITE_STATIC makes no copy, so the texts must live until the
    // statement is finalized.
    for (const char* text : texts) sqlite3_bind_text(statement, ++parameter, text, -1, SQLITE_STATIC);
    for (const int number : numbers) sqlite3_bind_int(statement, ++parameter, number);
    for (; sqlite3_step(statement) == SQLITE_ROW; ++rows)
      for (int column = 0; column < sqlite3_column_count(statement); ++column) Read(statement, column);
    sqlite3_finalize(statement);
    return rows;
  }

 private:
  static void Read(sqlite3_stmt* row, int column) {
    // Asked before the value is fetched, because SQLite may convert a value on fetching and its
    // type is undefined after that.
    const int type = sqlite3_column_type(row, column);
    if (type == SQLITE_INTEGER) return benchmark::DoNotOptimize(sqlite3_column_int64(row, column));
    const auto* bytes = static_cast<const Bytef*>(sqlite3_column_blob(row, column));
    Bytef text[4096];
    // Goes in as the room in the buffer and comes back as the inflated length. A text over 4096
    // bytes makes uncompress return an error code instead of writing past the end.
    uLongf size = sizeof text;
    if (type == SQLITE_BLOB)
      benchmark::DoNotOptimize(uncompress(text, &size, bytes, sqlite3_column_bytes(row, column)));
  }

  sqlite3* database = nullptr;
};

void SameOnPlainSqlite(benchmark::State& state) {
  namespace sql = catalog_queries;
  PlainSqlite plain(Catalog::Shared());
  for (int id = 0; auto _ : state) {
    id = NextId(id);
    // Each of the four statements should find one row. Item ids start at 0, but the second and
    // third statements are asked for id + 1, so item 0 asks them for 1.
    const int rows = plain.Run(sql::Entities, {"item", "ru"}, {id, 0, 0}) +
                     plain.Run(sql::Resources, {"items"}, {id + 1}) + plain.Run(sql::Parameters, {"items"}, {id + 1}) +
                     plain.Run(sql::Localization, {"item", "ru"}, {id, 0, 0});
    if (rows != 4) state.SkipWithError("A statement found no row");
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(SameOnPlainSqlite);

}  // namespace
}  // namespace orvessa
