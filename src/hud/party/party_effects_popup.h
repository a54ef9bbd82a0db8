#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Popup with the effects of one party member, beside the member's cell.
class PartyEffectsPopup {
 public:
  explicit PartyEffectsPopup(const HudContext& context) : c(context) {}

  // Returns 0 while the popup is closed.
  int OpenId() const { return memberId; }
  void Open(int id, const Ref<Element>& cell);
  // Moves the popup to the member's new cell: it outlives the cells and the layer.
  void KeepAt(const Ref<Element>& cell);
  void Close();

 private:
  std::int64_t CurrentRevision(int id) const;
  void Refresh();
  void Place() const;

  const HudContext& c;
  int memberId = 0;
  Ref<Element> popup, anchor, grid;
  Ref<Label> title;
  std::optional<std::int64_t> listed;
};

}  // namespace orvessa
