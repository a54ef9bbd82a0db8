#pragma once

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "ui/base.h"

namespace orvessa {

// The rows of a list whose buttons act at once. What has gone keeps its place, so that the next row does not come to
// lie under the finger, until the list is opened anew; what comes meanwhile stands at the end.
template <typename Row, auto Key = std::identity{}>
class SteadyRows {
 public:
  // Calls `add(row)`, which returns the row's element.
  void Build(const std::vector<Row>& now, const auto& add) {
    const auto in = [](const std::vector<Row>& list, const Row& row) {
      return std::ranges::find(list, std::invoke(Key, row), Key);
    };
    const bool someHaveGone = std::ranges::any_of(rows, [&](const Row& row) { return in(now, row) == now.end(); });
    if (!someHaveGone) rows.clear();
    for (const Row& row : now) {
      if (in(rows, row) == rows.end()) rows.push_back(row);
    }
    for (Row& row : rows) {
      const auto found = in(now, row);
      if (found != now.end()) row = *found;
      const Ref<Element> element = add(std::as_const(row));
      element->SetEnabled(found != now.end());
      element->ToggleClass("gone", found == now.end());
    }
  }
  bool IsEmpty() const { return rows.empty(); }
  void Forget() { rows.clear(); }

 private:
  std::vector<Row> rows;
};

}  // namespace orvessa
