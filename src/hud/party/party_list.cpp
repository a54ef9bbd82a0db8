/*
 * Draws the other party members as a grid of cells with meters and an effects badge, polling the
 * party store five times a second instead of reacting to changes. Each pass makes the rows match
 * the roster, writes members, selection and badges into them, then moves or closes the effects
 * popup. Cells are rebuilt only when the set of ids changes. In the HUD editor with an empty
 * party, fixed sample members are shown and no polling starts.
 */
#include "hud/party/party_list.h"

#include <algorithm>

#include "data/tables/skill_tables.h"
#include "hud/hud_targeting.h"
#include "protocol/localization.h"
#include "state/combat/player_effects.h"
#include "state/party/party_store.h"
#include "ui/toolkit/toolkit_decoration.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.2;

}  // namespace

void PartyList::BuildPartyHud(ToolkitUI::Parent layer) {
  root = ToolkitUI::Box(layer, "hud-party-list glass");
  root->SetName("hud-party-list");
  ToolkitDecoration::Surface(root, "ornate");
  grid = ToolkitUI::Box(root, "hud-party-grid");
  grid->SetName("hud-party-grid");
  // The rows of an earlier build point at that build's cells; emptying them makes the first
  // refresh create cells in the new grid.
  rows.clear();
  if (c.hud.Editing() && c.Stores().party.Members()->empty()) return ShowDemo();
  root->Every(RefreshSeconds, [this] { Refresh(); });
  Refresh();
}

PartyList::Row& PartyList::Create(int id) {
  // The reference holds only until the next Create, which may move the rows in memory, so the
  // handlers keep the id and the button instead of the row.
  Row& row = rows.emplace_back(Row{id});
  const Ref<Element> button = row.button =
      ToolkitUI::HudButton(grid, "", [this, id] { targeting.SelectHudTarget(id).Detach(); },
                           {.name = Concat("party-member-", id), .classes = "party-member"});
  button->RemoveClass("dialog-action");
  const Ref<Element> header = ToolkitUI::Box(button, "row party-member-header");
  row.name = ToolkitUI::Text(header, "", "grow party-member-name");
  row.badge = ToolkitUI::RichText(header, "", "party-effects-badge");
  row.badge->SetName(Concat("party-effects-", id));
  row.badge->Show(false);
  row.cp = LiveMeter(header, "cp");
  row.hp = LiveMeter(button, "hp");
  row.mp = LiveMeter(button, "mp");

  // A press on the badge does not select the member below it.
  row.badge->On<PointerDown>([this, id, button](PointerDown& press) {
    press.Stop();
    if (press.button == 0) popup.OpenId() == id ? popup.Close() : popup.Open(id, button);
  });
  row.badge->On<Click>([](Click& click) { click.Stop(); });
  return row;
}

void PartyList::ShowDemo() {
  root->AddClass("hud-demo");
  for (const auto& [name, hp] : {std::pair(L::T("Участник группы"), 820), std::pair(L::T("Второй участник"), 450),
                                 std::pair(L::T("Третий участник"), 820)}) {
    // The first sample is the leader. The ids run -1, -2, -3, because the size is read before
    // Create adds the row.
    const bool leader = rows.empty();
    ShowMember(
        Create(-1 - int(rows.size())),
        {.cp = 600, .maxCp = 1000, .hp = hp, .maxHp = 1000, .mp = 700, .maxMp = 1000, .name = name, .position = {}},
        leader);
  }
}

void PartyList::Refresh() {
  const PartyStore& party = c.Stores().party;
  const PartyRoster& members = *party.Members();
  root->Show(!members.empty());
  // After this each row's id is in the roster, which the unchecked Find below relies on.
  if (!RowsMatch(members)) RebuildRows(members);
  c.Stores().partyEffects.Retain([&](std::int32_t id) { return members.Contains(id); });
  for (Row& row : rows) {
    ShowMember(row, *members.Find(row.id), row.id == party.LeaderId());
    row.button->ToggleClass("selected", row.id == c.Stores().TargetId());
    UpdatePartyEffectsBadge(row);
  }
  // After a rebuild the popup has to be given the new button. When its member has left, no row is
  // found and it closes.
  const auto open = std::ranges::find(rows, popup.OpenId(), &Row::id);
  open == rows.end() ? popup.Close() : popup.KeepAt(open->button);
}

// Equal sizes and every row found mean the same set, because the ids within each side are unique.
bool PartyList::RowsMatch(const PartyRoster& members) const {
  return rows.size() == members.size() &&
         std::ranges::all_of(rows, [&](const Row& row) { return members.Contains(row.id); });
}

void PartyList::RebuildRows(const PartyRoster& members) {
  std::vector<int> ids;
  for (const auto& [id, member] : members) ids.push_back(id);
  std::ranges::sort(ids);
  grid->Clear();
  rows.clear();
  for (const int id : ids) Create(id);
  c.hud.Arrange();
}

void PartyList::ShowMember(Row& row, const PartyMember& member, bool leader) {
  if (row.lastName != member.name || row.leader != leader) {
    row.lastName = member.name;
    row.leader = leader;
    row.name->SetText(leader ? "★ " + member.name : member.name);
  }
  row.cp.Show(member.cp, member.maxCp);
  row.hp.Show(member.hp, member.maxHp);
  row.mp.Show(member.mp, member.maxMp);
}

void PartyList::UpdatePartyEffectsBadge(Row& row) const {
  int buffs = 0, debuffs = 0;
  if (const PartyEffectsStore::Member* member = c.Stores().partyEffects.TryGet(row.id)) {
    for (const PlayerEffect& effect : *member->effects) {
      if (effect.RemainingSeconds(c.Now()) != 0) ++(DebuffSkillCatalog::IsDebuff(effect.skillId) ? debuffs : buffs);
    }
  }
  // This comes before the early return because the popup can open or close without a change in the
  // counts.
  row.badge->ToggleClass("party-effects-badge-open", popup.OpenId() == row.id);
  // A new row starts with 0 and 0 and a hidden badge, so a member without effects stops here and
  // the badge stays hidden.
  if (row.buffs == buffs && row.debuffs == debuffs) return;
  row.buffs = buffs;
  row.debuffs = debuffs;
  row.badge->SetText(debuffs > 0 ? Concat(buffs, " <color=#ff6b5a>", debuffs, "</color>") : Concat(buffs));
  row.badge->Show(buffs + debuffs > 0);
}

}  // namespace orvessa
