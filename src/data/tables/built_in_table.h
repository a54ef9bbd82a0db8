#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "measure/base.h"
#include "runtime/culture.h"
#include "runtime/json.h"
#include "runtime/reset.h"
#include "runtime/resources.h"

// Functions shared by the game's small tables, which are resources of the program. Main thread.
namespace orvessa {

// Returns nothing when there is no such resource. Throws FormatError when its text is not such a record.
template <class Record>
std::optional<Record> ReadTable(std::string_view path) {
  const std::optional<std::string> text = ReadTextResource(path);
  return text ? std::optional(FromJson<Record>(*text)) : std::nullopt;
}

// Returns an empty record for a resource that is missing or malformed.
template <class Record>
Record ReadTableOrEmpty(std::string_view path) {
  try {
    return ReadTable<Record>(path).value_or(Record{});
  } catch (const FormatError&) {
    return {};
  }
}

// Returns the file name of a shard, such as "Mobile/Labels/item-0008". Long tables are divided by ids.
inline std::string ShardName(std::string_view folder, std::string_view kind, int shard) {
  return Concat(folder, kind, "-", Culture::Invariant().Number(shard, "D4"));
}

// Returns null when the map has no such key.
template <class Map, class Key>
const typename Map::mapped_type* FindRow(const Map& rows, const Key& key) {
  const auto found = rows.find(key);
  return found == rows.end() ? nullptr : &found->second;
}

// Returns the rows of a table that is stored as one flat list. An incomplete last row is ignored.
template <std::size_t Stride, class T>
std::vector<std::span<const T, Stride>> RowsOf(const std::vector<T>& cells) {
  std::vector<std::span<const T, Stride>> rows;
  for (std::size_t at = 0; at + Stride <= cells.size(); at += Stride) rows.emplace_back(&cells[at], Stride);
  return rows;
}

// A table that is loaded on first use, and only then: a failure reaches that caller, and the table stays empty.
template <class Table>
class LazyTable {
 public:
  explicit LazyTable(Table (*load)()) : load(load) {}

  const Table& Get() {
    if (!std::exchange(tried, true)) table = load();
    return table;
  }

 private:
  Table (*load)();
  Table table{};
  bool tried = false;
};

// Returns the process-wide result of `Load`, called on first use. After a failure the next call tries again.
template <auto Load>
const auto& SharedTable() {
  static std::optional<decltype(Load())> table;
  [[maybe_unused]] static const bool resets = (AddRuntimeReset([] { table.reset(); }), true);
  if (!table) table.emplace(Load());
  return *table;
}

}  // namespace orvessa
