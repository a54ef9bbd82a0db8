#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// The effects of one member of the party, beside his cell.
class PartyEffectsPopup {
 public:
  explicit PartyEffectsPopup(const HudContext& context) : c(context) {}

  // 0 while it is closed.
  int OpenId() const { return memberId; }
  void Open(int id, const Ref<Element>& cell);
  // It outlives the cells, and the layer: it comes back beside the one that its member has now.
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
