/*
 * Builds the page for managing the clan: a list of members beside a pane for the chosen member,
 * invitations, the rights of ranks and leaving. AskButton sends a query at once, and the sections
 * show its answer when the store has it. ReviewButton sends nothing: it prepares a review, which
 * Build then shows in place of the page until it is confirmed or cancelled. Presses change
 * `inputs`, `draft` and the two ranks, from which the sections are built.
 */
#include "community/clan/clan_management_page.h"

#include <array>
#include <map>

#include "community/boards/clan_board.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "ui/toolkit/back_key.h"
#include "windows/settings/settings_rows.h"
#include "windows/shared/nearby_player.h"

namespace orvessa {
namespace {

using Privilege = ClanPrivilege;

// Limits the buttons of nearby players. They are sorted by name, so the first 32 in that order are
// offered.
constexpr int VisiblePlayers = 32;

// Titles of the privileges, in the order of their bits from Invite on.
constexpr std::array<const char*, Privilege::Count> PrivilegeTitles = {
    L::N("Приглашение участников"),
    L::N("Титулы"),
    L::N("Доступ к клановому складу"),
    L::N("Назначение рангов"),
    L::N("Войны клана"),
    L::N("Исключение участников"),
    L::N("Эмблема"),
    L::N("Наставники академии"),
    L::N("Управление уровнями"),
    L::N("Вход в клан-холл"),
    L::N("Функции клан-холла"),
    L::N("Аукцион клан-холла"),
    L::N("Изгнание посторонних из клан-холла"),
    L::N("Настройка клан-холла"),
    L::N("Вход в замок"),
    L::N("Манор"),
    L::N("Осада"),
    L::N("Функции замка"),
    L::N("Изгнание посторонних из замка"),
    L::N("Налоги"),
    L::N("Наёмники"),
    L::N("Настройка замка"),
};

template <class F>
void ForEachPrivilege(F visit) {
  // The position in the table gives the bit: for i = 3 it is Invite << 3, titled «Назначение
  // рангов». Moving a title would make it name another right.
  for (int i = 0; i < Privilege::Count; ++i) visit(Privilege::Invite << i, L::T(PrivilegeTitles[i]));
}

void BuildPrivilegeLabels(ToolkitUI::Parent pane, std::int32_t mask) {
  std::vector<std::string> titles;
  ForEachPrivilege([&](std::int32_t bit, const std::string& title) {
    if (mask & bit) titles.push_back(title);
  });
  if (mask == 0) titles.push_back(L::T("Права не назначены"));
  if (mask & Privilege::Unsupported)
    titles.push_back(L::T("Есть дополнительные права, которые здесь пока не отображаются."));
  ToolkitUI::Text(pane, Join(titles, " · "), "dim board-hint");
}

std::vector<std::string> RankChoices() {
  std::vector<std::string> ranks;
  // Entry i stands for rank i + 1, so the callers convert: rank 6 is index 5.
  for (int rank = 1; rank <= ClanManagementStore::Ranks; ++rank) ranks.push_back(Concat(rank));
  return ranks;
}

std::string YesNo(bool yes) { return yes ? L::T("да") : L::T("нет"); }

}  // namespace

void ClanManagementPage::Key(ViewKey& key) const {
  management.Key(key);
  key.Add(inputs.member, inputs.targetId, inputs.unit, inputs.paging.page, inputs.sponsor, permissionRank);
}

bool ClanManagementPage::IsLeader(std::string_view name) const {
  const Clan* main = Store().MainUnit();
  // The main unit can be null; the player's own name still counts if he leads. Player() is
  // dereferenced only after Leads() holds.
  return !name.empty() && ((main && EqualsNoCase(main->leader, name)) ||
                           (Store().Leads() && EqualsNoCase(slot.client.stores.world.Player()->name, name)));
}

const ClanMember* ClanManagementPage::Chosen() const {
  try {
    // A DataError, as for a name that two members share, counts as no choice, so Build leaves out
    // the member's section.
    return Store().FindMember(inputs.member);
  } catch (const DataError&) {
    return nullptr;
  }
}

Ref<ui::Button> ClanManagementPage::AskButton(Parent parent, std::string_view text, std::string_view name,
                                              ClanQueryKind kind, std::string member, std::int32_t rank) {
  // The arguments are copied, as the press comes after this call has returned. Query checks
  // CanSend() again, because the state may have changed since the button was built.
  return slot.toolkit.Request(parent, text, [this, kind, member, rank] { return management.Query(kind, member, rank); },
                              {.name = std::string(name), .enabled = management.CanSend()});
}

Ref<ui::Button> ClanManagementPage::ReviewButton(Parent parent, std::string_view text, std::string_view name,
                                                 std::function<ClanReview()> prepare, bool enabled) {
  // `prepare` runs at the press, so it reads the inputs, the draft and the requested rank as they
  // are then.
  return slot.toolkit.Button(parent, text, [this, prepare = std::move(prepare)] { management.Review(prepare); },
                             {.name = std::string(name), .enabled = enabled && management.CanSend()});
}

void ClanManagementPage::Build(Parent body) {
  // Must come first, as the builders below read `inputs`. A choice from an earlier epoch may no
  // longer fit the store. The epoch starts at -1, which makes the first build reset as well. The
  // two ranks are not part of `inputs` and survive.
  if (std::exchange(inputs.epoch, Store().Epoch()) != Store().Epoch()) inputs = {.epoch = Store().Epoch()};
  if (!Store().Ready()) {
    slot.toolkit.Notice(body, L::T("Права клана ещё не получены"),
                        L::T("Управление станет доступно после сведений о твоём персонаже и клане."),
                        ToolkitNoticeKind::Loading);
    return;
  }
  if (management.Reviewed()) return BuildReview(body);
  const Ref<Element> columns = ToolkitUI::Box(body, "commerce-trade-columns clan-management");
  BuildMembers(ToolkitUI::Box(columns, "commerce-available clan-people"));
  const Ref<Element> pane = ToolkitUI::Scroll(ToolkitUI::Box(columns, "commerce-offers clan-acts"), "grow board-list");
  ToolkitUI::Text(pane, Store().Leads() ? L::T("Лидер клана") : L::T("Управление кланом"), "title");
  if (const ClanMember* member = Chosen()) BuildMember(pane, *member);
  if (Allows(Privilege::Invite)) BuildInvitation(pane);
  BuildRanks(pane);
  BuildLeaving(pane);
}

void ClanManagementPage::BuildReview(Parent body) {
  const ClanReview& review = *management.Reviewed();
  const Ref<Element> card = ToolkitUI::Box(body, "modal-notice clan-question");
  ToolkitUI::Text(card, L::T("Проверь действие"), "modal-notice-title");
  ToolkitUI::Text(card, review.description, "modal-notice-detail");
  if (review.kind == ClanMutation::RankPrivileges) {
    ForEachPrivilege([&](std::int32_t bit, const std::string& title) {
      // XOR keeps just the rights that change. If `before` has Invite and Invite << 1, and
      // `privileges` has Invite << 1 alone, the result is Invite: one line, «да → нет».
      if ((review.before ^ review.privileges) & bit)
        boards::Fact(card, title, Concat(YesNo(review.before & bit), " → ", YesNo(review.privileges & bit)));
    });
  }
  const Ref<Element> actions = ToolkitUI::Box(card, "row modal-notice-actions");
  slot.toolkit.Request(actions, L::T("Подтвердить"), [this] { return management.Confirm(); },
                       {.name = "clan-review-confirm", .kind = ButtonKind::Confirm, .enabled = management.CanSend()});
  // The back key cancels too. While the change is being sent the button is disabled, so the review
  // stays until Confirm removes it.
  PressOnBack(slot.toolkit.Button(actions, L::T("Отмена"), [this] { management.DropReview(); },
                                  {.name = "clan-review-cancel", .enabled = !management.Busy()}));
}

void ClanManagementPage::BuildMembers(Parent pane) {
  // The keys are views into the store's members, so the map must not outlive this build. Names are
  // compared without case and emplace keeps the first, so a shared name gives one row.
  std::map<std::string_view, const ClanMember*, OrderNoCase> members;
  for (const auto& [type, unit] : *Social().ClanUnits()) {
    if (unit->id != Store().Authority()->clanId) continue;
    for (const ClanMember& member : *unit->members) members.emplace(member.name, &member);
  }
  ToolkitUI::Text(pane, L::T("Участник"), "section");
  const Ref<Element> list = ToolkitUI::Scroll(pane, "grow board-list");
  const auto [first, last] = inputs.paging.Rows(int(members.size()));
  int index = 0;
  for (const auto& [name, member] : members) {
    // `index` also counts the rows that are not shown, so a row's name does not depend on the
    // page: when `first` is 32, the first row built is clan-manage-32.
    if (const int at = index++; at < first || at >= last) continue;
    boards::Row(slot.toolkit, list,
                {.name = Concat("clan-manage-", index - 1),
                 .title = member->name,
                 .figure = member->online ? L::T("в игре") : "",
                 .chosen = EqualsNoCase(name, inputs.member),
                 .tap = [this, chosen = member->name] {
                   inputs.member = chosen;
                   relations.ClearNotice();
                 }});
  }
  Pager(slot.toolkit, pane, inputs.paging, int(members.size()));
}

void ClanManagementPage::BuildMember(Parent pane, const ClanMember& member) {
  ToolkitUI::Text(pane, member.name, "title");
  const Ref<Element> row = ToolkitUI::Box(pane, "row wrap board-buttons");
  AskButton(row, L::T("Сведения и ранг"), "clan-member-details", ClanQueryKind::Member, member.name);
  AskButton(row, L::T("Права ранга участника"), "clan-member-power", ClanQueryKind::MemberPower, member.name);
  if (Allows(Privilege::Dismiss))
    ReviewButton(row, L::T("Исключить…"), "clan-member-expel",
                 [this, name = member.name] { return ClanManagementRequests::Expel(Store(), name); });
  BuildMemberDetails(pane, member);
  BuildMemberPower(pane, member);
  BuildMemberActions(pane, member);
}

void ClanManagementPage::BuildMemberDetails(Parent pane, const ClanMember& member) {
  const auto& details = Store().Member();
  // The store may still hold the details of a member chosen earlier; those are not shown under the
  // new name.
  if (!details || !EqualsNoCase(details->name, member.name)) return;
  const bool leader = IsLeader(member.name);
  std::string text =
      Concat(leader ? L::T("Лидер клана") : Concat(L::T("Ранг "), details->rank), " · ", details->unitName);
  if (!details->title.empty()) text += "\n" + details->title;
  if (!details->sponsor.empty()) text += Concat("\n", L::T("Наставник / ученик: "), details->sponsor);
  ToolkitUI::Text(pane, text, "dim");
  // Members of the academy and the leader get no new rank here, whatever rights the player has.
  if (!Allows(Privilege::ManageRanks) || details->unit == ClanUnitNumber::Academy || leader) return;
  const Ref<Element> row = ToolkitUI::Box(pane, "row board-buttons");
  ToolkitUI::Text(row, L::T("Новый ранг"), "dim board-label");
  boards::Choice(
      slot.toolkit, row,
      {.name = "clan-new-rank", .choices = RankChoices(), .index = requestedRank - 1, .changed = [this](int index) {
         requestedRank = index + 1;
       }});
  // `requestedRank` belongs to the page and not to the member, so it is kept when another member
  // is chosen.
  ReviewButton(row, L::T("Изменить ранг…"), "clan-change-rank",
               [this, name = member.name] { return ClanManagementRequests::MemberRank(Store(), name, requestedRank); });
}

void ClanManagementPage::BuildMemberPower(Parent pane, const ClanMember& member) const {
  const auto& power = Store().MemberPower();
  if (!power || !EqualsNoCase(power->name, member.name)) return;
  // The received mask is left out for the leader, who has full rights whatever it contains.
  if (IsLeader(member.name)) {
    ToolkitUI::Text(pane, L::T("Лидер клана · полные права"), "section");
  } else {
    ToolkitUI::Text(pane, L::F("Права ранга {0}", power->rank), "section");
    BuildPrivilegeLabels(pane, power->privileges);
  }
}

void ClanManagementPage::BuildInvitation(Parent pane) {
  ToolkitUI::Text(pane, L::T("Пригласить видимого игрока"), "section");
  std::map<std::int32_t, std::string> units;
  for (const auto& [type, unit] : *Social().ClanUnits()) {
    if (unit->id == Store().Authority()->clanId && ClanManagementStore::IsUnit(type))
      units[type] = unit->name.empty() ? L::F("Подразделение {0}", type) : unit->name;
  }
  const auto segment = [](bool selected) { return selected ? "board-segment selected" : "board-segment"; };
  Ref<Element> row = ToolkitUI::Box(pane, "row wrap board-chips");
  for (const auto& [type, name] : units)
    slot.toolkit.Button(row, name, [this, type] { inputs.unit = type; },
                        {.name = Concat("clan-invite-unit-", type), .classes = segment(type == inputs.unit)});

  // A multimap, because two visible players may have names that compare equal, and both need a
  // button. The press carries the objectId, which tells them apart.
  std::multimap<std::string_view, const WorldEntity*, OrderNoCase> players;
  for (const auto& [id, actor] : slot.client.stores.world.Entities()) {
    if (IsNearbyPlayer(slot.client.stores.world, *actor) && !actor->name.empty())
      players.emplace(actor->name, actor.get());
  }
  if (players.empty()) {
    ToolkitUI::EmptyState(pane, L::T("Рядом нет доступных игроков"), "party");
    return;
  }
  row = ToolkitUI::Box(pane, "row wrap board-chips");
  for (const auto& [name, actor] : players) {
    // The row holds nothing but these buttons, so its count is the number added so far.
    if (row->Count() == VisiblePlayers) break;
    // A player known to be in a clan cannot be chosen. While his membership is unknown, the button
    // stays enabled.
    slot.toolkit.Button(row, name, [this, id = actor->objectId] { inputs.targetId = id; },
                        {.name = Concat("clan-invite-player-", actor->objectId),
                         .classes = segment(actor->objectId == inputs.targetId),
                         .enabled = !actor->clanMembershipKnown || actor->clanId == 0});
  }
  // Zero means that no player has been chosen. Target and unit are read at the press, so the
  // latest choice of both is used.
  ReviewButton(
      ToolkitUI::Box(pane, "row board-buttons"), L::T("Пригласить…"), "clan-invite",
      [this] { return ClanManagementRequests::Invite(Store(), inputs.targetId, inputs.unit); }, inputs.targetId != 0);
}

void ClanManagementPage::BuildRanks(Parent pane) {
  ToolkitUI::Text(pane, L::T("Права рангов"), "section");
  const Ref<Element> row = ToolkitUI::Box(pane, "row wrap board-buttons");
  ToolkitUI::Text(row, L::T("Ранг"), "dim board-label");
  boards::Choice(slot.toolkit, row,
                 {.name = "clan-permission-rank",
                  .choices = RankChoices(),
                  .index = permissionRank - 1,
                  .changed = [this](int index) { permissionRank = index + 1; }});
  AskButton(row, L::T("Получить права ранга"), "clan-rank-power", ClanQueryKind::RankPower, {}, permissionRank);
  AskButton(row, L::T("Численность по рангам"), "clan-grades", ClanQueryKind::Grades);
  // The count and the rights come from earlier answers. Until the store has them for this rank,
  // their parts are left out.
  if (const auto count = Store().GradeCounts().find(permissionRank); count != Store().GradeCounts().end())
    boards::Fact(pane, L::T("Участников по полученному списку"), Concat(count->second));
  if (const auto known = Store().RankPrivileges().find(permissionRank); known != Store().RankPrivileges().end())
    BuildRankPrivileges(pane, known->second);
}

void ClanManagementPage::BuildRankPrivileges(Parent pane, std::int32_t privileges) {
  if (!Store().Leads()) return BuildPrivilegeLabels(pane, privileges);
  // Starts the draft anew when the rank, the rights from the server or the epoch differ from those
  // it began with; otherwise a rebuild keeps the edits. Editing rank 6, then looking at rank 5
  // with known rights, and returning to 6 therefore drops the edits.
  if (draft.rank != permissionRank || draft.before != privileges || draft.epoch != Store().Epoch())
    draft = {permissionRank, privileges, privileges, Store().Epoch()};
  const bool academy = permissionRank == ClanManagementStore::AcademyRank;
  ForEachPrivilege([&](std::int32_t bit, const std::string& title) {
    const auto flip = [this, bit](bool on) {
      // Touches one bit of the draft, so rights without a toggle keep the value they had. Nothing
      // is sent until the review is confirmed.
      draft.privileges = on ? draft.privileges | bit : draft.privileges & ~bit;
    };
    // For the academy's rank, only the bits in AcademyPrivileges can be switched; the other
    // toggles still show their value.
    settings_rows::SettingsToggle(pane, {.title = title,
                                         .name = Concat("clan-privilege-", bit),
                                         .value = (draft.privileges & bit) != 0,
                                         .changed = flip})
        ->SetEnabled(management.CanSend() && (!academy || (bit & ClanManagementRequests::AcademyPrivileges) != 0));
  });
  ReviewButton(ToolkitUI::Box(pane, "row board-buttons"), L::T("Изменить права…"), "clan-change-privileges",
               [this] { return ClanManagementRequests::RankPrivileges(Store(), draft.rank, draft.privileges); });
}

void ClanManagementPage::BuildLeaving(Parent pane) {
  // The leader gets a hint instead of the button. For others, leaving goes through a review like
  // the other changes prepared here.
  if (Store().Leads()) {
    ToolkitUI::Text(pane, L::T("Передача лидерства оформляется у мастера гильдии."), "dim board-hint");
    return;
  }
  ReviewButton(ToolkitUI::Box(pane, "row board-buttons"), L::T("Выйти из клана…"), "clan-leave",
               [this] { return ClanManagementRequests::Leave(Store()); });
}

}  // namespace orvessa
