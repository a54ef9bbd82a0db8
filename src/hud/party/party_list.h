#pragma once

#include <vector>

#include "hud/party/party_effects_popup.h"
#include "state/party/party_records.h"
#include "ui/toolkit/live_meter.h"

namespace orvessa {

class HudTargeting;

// The other members of the party, each with his meters and the count of his effects. The arrangement sizes the cells.
class PartyList {
 public:
  PartyList(const HudContext& context, HudTargeting& targeting) : c(context), targeting(targeting), popup(context) {}

  void BuildPartyHud(ToolkitUI::Parent layer);
  void Reset() { popup.Close(); }

 private:
  struct Row {
    int id = 0;
    Ref<Element> button{};
    Ref<Label> name{}, badge{};
    LiveMeter cp{}, hp{}, mp{};
    std::string lastName{};
    bool leader = false;
    int buffs = 0, debuffs = 0;
  };

  Row& Create(int id);
  void ShowDemo();
  void Refresh();
  bool RowsMatch(const PartyRoster& members) const;
  void RebuildRows(const PartyRoster& members);
  static void ShowMember(Row& row, const PartyMember& member, bool leader);
  void UpdatePartyEffectsBadge(Row& row) const;

  const HudContext& c;
  HudTargeting& targeting;
  PartyEffectsPopup popup;
  Ref<Element> root, grid;
  std::vector<Row> rows;  // by id
};

}  // namespace orvessa
