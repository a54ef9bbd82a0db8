#pragma once

#include <algorithm>
#include <utility>

#include "protocol/localization.h"
#include "runtime/collections.h"
#include "windows/shared/amounts.h"

namespace orvessa {

// Goods that are bought line by line, each with a request of its own. The basket is locked meanwhile, and buys only at
// the prices that were on the screen: a new list may arrive while a finger rests on the button, or between two
// requests.
struct Basket {
  AmountRange amounts;
  OrderedMap<int, std::string> lines;  // the amount of each id, as typed
  bool running = false;
  std::string prices;  // of the whole list, as last shown; used as the subject of the button

  void Toggle(int id) {
    if (!running && !lines.Remove(id)) lines.Set(id, std::to_string(amounts.low));
  }
  bool CanStart() const {
    return !running && !lines.empty() &&
           std::ranges::all_of(lines, [this](const auto& line) { return amounts.Parse(line.second).has_value(); });
  }
  void ShowPrices(std::string now) {
    if (!running) prices = std::move(now);
  }
  bool Start(std::string_view now = {}) { return now == prices && CanStart() && (running = true); }
  // Returns whether the remaining goods cost as much as when the run began; otherwise ends the run.
  bool GoesOnAt(std::string_view now) { return running = running && now == prices; }
  static std::string PricesChanged() { return L::T("Цены изменились: остальное не куплено."); }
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
