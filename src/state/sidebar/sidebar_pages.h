#pragma once

#include <cstddef>
#include <optional>
#include <utility>
#include <vector>

#include "state/packet_checks.h"

namespace orvessa {

// A list that arrives in several packets, which are numbered from 1.
template <class Row>
class SidebarPages {
 public:
  static constexpr std::size_t MaximumRows = 20000;

  // Returns the whole list with its last page. A page out of order cancels the assembly.
  std::optional<std::vector<Row>> Add(int page, int count, std::vector<Row> added) {
    Demand(page >= 1 && page <= count, "Invalid sidebar page");
    if (page == 1) *this = {.next = 1, .total = count};
    const bool follows = page == next && count == total && rows.size() + added.size() <= MaximumRows;
    if (!follows) *this = {};
    Demand(follows, "Incomplete sidebar pages");
    rows.insert(rows.end(), std::make_move_iterator(added.begin()), std::make_move_iterator(added.end()));
    ++next;
    if (page < total) return std::nullopt;
    return std::exchange(*this, {}).rows;
  }

  bool operator==(const SidebarPages&) const = default;

  int next = 0, total = 0;  // 0: no assembly is under way
  std::vector<Row> rows{};
};

}  // namespace orvessa
