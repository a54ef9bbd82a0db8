#pragma once

#include "state/multisell/multisell_store.h"
#include "windows/shared/window_controls.h"

namespace orvessa {

class MultiSellPanel;

// The exchange window in immediate mode: the list, an offer, and the number of exchanges.
class MultiSellFallback {
 public:
  explicit MultiSellFallback(MultiSellPanel& panel) : panel(panel) {}

  void Draw(const Rect& body);

 private:
  void DrawList(const Rect& body);
  void DrawOffer(const Rect& body);
  void DrawAmount(const Rect& body);
  void DrawLines(const Rect& view, const ExchangeLines& lines, std::int64_t amount, bool ingredients);

  MultiSellPanel& panel;
  GameWindowControls controls;
  Snapshot<ExchangeEntry> open;  // null: the list is shown
  std::string search;
  bool costs = false, editingAmount = false;
};

}  // namespace orvessa
