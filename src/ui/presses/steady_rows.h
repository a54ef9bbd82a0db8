#pragma once

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "ui/base.h"

namespace orvessa {

// The rows of a list whose buttons act at once. A row that has gone keeps its place until the list is opened anew, so
// that the next row does not move under the finger; new rows are added at the end.
template <typename Row, auto Key = std::identity{}>
class SteadyRows {
 public:
  // Calls `add(row)`, which returns the row's element.
  void Build(const std::vector<Row>& now, const auto& add) {
    for (const Row& row : Follow(now)) Mark(add(row), Has(now, row));
  }
  // Does the same in two steps, for a list that builds only the rows in sight.
  const std::vector<Row>& Follow(const std::vector<Row>& now) {
    const bool someHaveGone = std::ranges::any_of(rows, [&](const Row& row) { return !Has(now, row); });
    if (!someHaveGone) rows.clear();
    for (const Row& row : now) {
      const auto known = std::ranges::find(rows, std::invoke(Key, row), Key);
      known != rows.end() ? void(*known = row) : rows.push_back(row);
    }
    return rows;
  }
  static bool Has(const std::vector<Row>& list, const Row& row) {
    return std::ranges::find(list, std::invoke(Key, row), Key) != list.end();
  }
  static void Mark(const Ref<Element>& row, bool isThere) {
    row->SetEnabled(isThere);
    row->ToggleClass("gone", !isThere);
  }
  bool IsEmpty() const { return rows.empty(); }
  void Forget() { rows.clear(); }

 private:
  std::vector<Row> rows;
};

}  // namespace orvessa
