// The actions that the management page offers for the chosen member without a review: title, unit and academy.
#include <algorithm>

#include "community/boards/clan_board.h"
#include "community/clan/clan_management_page.h"
#include "community/clan/clan_senders.h"
#include "protocol/localization.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// Clan levels from which BuildTitle offers titles and BuildUnit offers a place in the elite. Both
// compare them with ClanLevel(), which is 0 while the level is unknown.
constexpr int TitleLevel = 3, EliteLevel = 5;

// A null unit counts as one without the member, so callers can pass the result of Find directly.
bool HasMember(const Snapshot<Clan>* unit, std::string_view name) {
  return unit &&
         std::ranges::any_of(*(*unit)->members, [&](const ClanMember& each) { return EqualsNoCase(each.name, name); });
}

}  // namespace

// Sends one change and then asks for the member's details again. The name is taken by value
// because the coroutine still needs it after the first wait, when the button's caller may be gone.
Task<> ClanManagementPage::SendChange(AsyncAction send, std::string member) {
  co_await relations.SendRelation(send);
  // The roster may have changed during the wait, so the member is looked up again and no query
  // goes out for someone who has left.
  if (Store().Ready() && Store().FindMember(member)) co_await management.Query(ClanQueryKind::Member, member);
}

Ref<ui::Button> ClanManagementPage::ChangeButton(Parent parent, std::string_view text, ButtonOptions options,
                                                 AsyncAction send, std::string member) {
  // Narrows what the caller asked for: a button disabled for its own reason stays disabled even
  // when changes are possible.
  options.enabled &= CanChange();
  // The action holds its own copies of the sender and the name, since it runs on a press, after
  // the page has been built.
  return slot.toolkit.Request(parent, text, [this, send, member] { return SendChange(send, member); }, options);
}

// Returns 0 until the level is known.
std::int32_t ClanManagementPage::ClanLevel() const {
  // The overview's level wins; the main unit is the fallback when there is no overview.
  if (const auto& overview = Social().ClanOverview()) return overview->level;
  return Store().MainUnit() ? Store().MainUnit()->level : 0;
}

void ClanManagementPage::BuildMemberActions(Parent pane, const ClanMember& member) {
  const auto& known = Store().Member();
  // The stored details may belong to a member chosen earlier. They count only if the names match
  // without regard to case; otherwise the details are null, as if they had not been received.
  const ClanMemberDetails* details = known && EqualsNoCase(known->name, member.name) ? &*known : nullptr;
  const bool titles = Allows(Privilege::Titles), academy = Allows(Privilege::MasterRights);
  // The leader can't be moved between units, but the title and academy actions don't exclude the
  // leader.
  const bool units = Allows(Privilege::ManageRanks) && !IsLeader(member.name);
  if (!titles && !units && !academy) return;
  if (!relations.Notice().empty()) ToolkitUI::Text(pane, relations.Notice(), "clan-answer");
  if (titles) BuildTitle(pane, member, details);
  // A title needs just the name, so it was offered above. Moving and sponsoring depend on the unit
  // and sponsor in the details and have to wait for them.
  if (!details) {
    if (units || academy)
      boards::Hint(
          pane,
          L::T("Нажми «Сведения и ранг», чтобы перевести участника в другое подразделение или назначить наставника."));
    return;
  }
  // A member of the academy gets no unit buttons, only the sponsor part.
  if (units && details->unit != ClanUnitNumber::Academy) BuildUnit(pane, *details);
  if (academy) BuildAcademy(pane, *details);
}

void ClanManagementPage::BuildTitle(Parent pane, const ClanMember& member, const ClanMemberDetails* details) {
  ToolkitUI::Text(pane, L::T("Титул"), "section");
  // An unknown level must not block titles: 0 shows the field, 1 and 2 show the hint, and 3 or
  // more shows the field again.
  if (ClanLevel() > 0 && ClanLevel() < TitleLevel)
    return boards::Hint(pane, L::F("Титулы выдаются с {0}-го уровня клана.", TitleLevel));
  // The title field belongs to one member, and shows the server's title until the player types.
  if (!EqualsNoCase(std::exchange(inputs.titleMember, member.name), member.name)) {
    inputs.titleEdited = false;
    inputs.title.clear();
  }
  // Runs on every build until the player types, so details that arrive later still fill the field,
  // while typed text survives a rebuild.
  if (!inputs.titleEdited) inputs.title = details ? details->title : "";
  const Ref<Element> row = ToolkitUI::Box(pane, "row clan-filter");
  const auto typed = [this](const std::string& text) {
    inputs.title = text;
    inputs.titleEdited = true;
  };
  ToolkitUI::Field(row, "", inputs.title, typed,
                   {.name = "clan-title",
                    .classes = "grow board-field",
                    .maxLength = ClanRelationRequests::TitleLength,
                    .placeholder = L::T("Без титула")});
  // The name is fixed when the button is built, but the title is read at the press and so includes
  // the latest typing. An empty title is sent as well.
  const auto give = [this, name = member.name] {
    return senders::GiveClanTitle(*slot.client.session, name, Trim(inputs.title));
  };
  ChangeButton(row, L::T("Выдать"), {.name = "clan-title-give", .kind = ButtonKind::Primary, .enabled = member.online},
               give, member.name);
  if (!member.online) boards::Hint(pane, L::T("Титул можно выдать только участнику в игре."));
}

void ClanManagementPage::BuildUnit(Parent pane, const ClanMemberDetails& details) {
  ToolkitUI::Text(pane, L::T("Подразделение"), "section");
  const Ref<Element> row = ToolkitUI::Box(pane, "row wrap board-chips");
  const auto add = [&](std::string_view text, std::int32_t unit, bool allowed) {
    // The member's present unit is shown as selected and can't be pressed, which keeps a move to
    // the same unit from being sent.
    const bool current = details.unit == unit;
    ChangeButton(
        row, text,
        {.name = Concat("clan-unit-", unit),
         .classes = current ? "board-segment selected" : "board-segment",
         .enabled = allowed && !current},
        [this, name = details.name, unit] { return senders::MoveClanMember(*slot.client.session, name, unit); },
        details.name);
  };
  add(L::T("Основной состав"), ClanUnitNumber::Main, true);
  // Unlike titles, the elite stays closed while the level is unknown: 0 is below 5, so the button
  // is disabled and the hint below appears.
  add(L::T("Элита"), ClanUnitNumber::Elite, ClanLevel() >= EliteLevel);
  if (ClanLevel() < EliteLevel) boards::Hint(pane, L::F("Места в элите появляются с {0}-го уровня клана.", EliteLevel));
}

void ClanManagementPage::BuildAcademy(Parent pane, const ClanMemberDetails& details) {
  // The unit decides how the sponsor field reads: for an academy member it names the mentor, for
  // anyone else the apprentice.
  const bool apprentice = details.unit == ClanUnitNumber::Academy;
  // A pair is assigned from the apprentice's side, so a full member without an apprentice has
  // nothing to show here.
  if (!apprentice && details.sponsor.empty()) return;
  ToolkitUI::Text(pane, apprentice ? L::T("Наставник") : L::T("Ученик академии"), "section");
  // Makes the action for a button. An empty other name means that inputs.sponsor is read at the
  // press, so a choice made after the build still counts.
  const auto link = [this, name = details.name](bool set, std::string other) {
    return [this, name, set, other] {
      return senders::SetAcademySponsor(*slot.client.session, set, name, other.empty() ? inputs.sponsor : other);
    };
  };
  if (!details.sponsor.empty()) {
    const Ref<Element> row = ToolkitUI::Box(pane, "row board-buttons");
    ToolkitUI::Text(row, details.sponsor, "grow board-row-title");
    ChangeButton(row, apprentice ? L::T("Снять наставника") : L::T("Снять ученика"), {.name = "clan-sponsor-remove"},
                 link(false, details.sponsor), details.name);
    return;
  }
  const std::vector<std::string> candidates = SponsorCandidates(details.name);
  if (candidates.empty()) return boards::Hint(pane, L::T("Нет участников основного состава без ученика."));
  // The choice is kept between builds, but that member may no longer be a candidate. The first one
  // then takes over and is written back, so that the name shown is the name sent.
  auto chosen = std::ranges::find(candidates, inputs.sponsor);
  if (chosen == candidates.end()) chosen = candidates.begin();
  inputs.sponsor = *chosen;
  const Ref<Element> row = ToolkitUI::Box(pane, "row board-buttons");
  // The callback keeps its own copy of the candidates, so an index still refers to the list that
  // was displayed.
  boards::Choice(slot.toolkit, row,
                 {.name = "clan-sponsor",
                  .choices = candidates,
                  .index = int(chosen - candidates.begin()),
                  .changed = [this, candidates](int index) { inputs.sponsor = candidates[index]; }});
  ChangeButton(row, L::T("Назначить"), {.name = "clan-sponsor-set", .kind = ButtonKind::Primary}, link(true, ""),
               details.name);
}

// Returns the sorted names that can mentor the apprentice; empty if the main unit is missing.
std::vector<std::string> ClanManagementPage::SponsorCandidates(std::string_view apprentice) const {
  const ClanUnitMap& units = *Social().ClanUnits();
  const Snapshot<Clan>* main = units.Find(ClanUnitNumber::Main);
  std::vector<std::string> names;
  // A main unit with another clan's id is ignored, so its members are not offered.
  if (!main || (*main)->id != Social().ClanId()) return names;
  for (const ClanMember& member : *(*main)->members) {
    // Leaves out those who already have a pair, the apprentice, and names that the academy unit
    // lists too.
    if (!member.sponsored && !EqualsNoCase(member.name, apprentice) &&
        !HasMember(units.Find(ClanUnitNumber::Academy), member.name))
      names.push_back(member.name);
  }
  std::ranges::sort(names, OrderNoCase());
  return names;
}

}  // namespace orvessa
