#pragma once

#include <algorithm>
#include <utility>

#include "runtime/collections.h"
#include "windows/shared/amounts.h"

namespace orvessa {

// Goods that are bought line by line, each with a request of its own. The basket is locked meanwhile.
struct Basket {
  AmountRange amounts;
  OrderedMap<int, std::string> lines;  // the amount of each id, as typed
  bool running = false;

  void Toggle(int id) {
    if (!running && !lines.Remove(id)) lines.Set(id, std::to_string(amounts.low));
  }
  bool CanStart() const {
    return !running && !lines.empty() &&
           std::ranges::all_of(lines, [this](const auto& line) { return amounts.Parse(line.second).has_value(); });
  }
  bool Start() { return CanStart() && (running = true); }
  // Returns the id and the amount to buy next.
  std::optional<std::pair<int, std::int64_t>> Head() const {
    if (!running) return std::nullopt;
    return std::pair(lines.begin()->first, amounts.Parse(lines.begin()->second).value());
  }
  // Call with the answer to the request for the first line. A line that was not bought stays, and ends the run.
  void Settle(bool bought) {
    if (running && bought) lines.Remove(int(lines.begin()->first));
    running = running && bought && !lines.empty();
  }
};

}  // namespace orvessa
