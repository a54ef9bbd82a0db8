/*
 * Draws the window of the player's clan and asks the server for the data behind it. Opening resets
 * the view and sends a request only if no clan data has been received; the refresh button runs the
 * same chain of roster, pledge info and relations. Build then picks between a page for a player
 * without a clan and five tabs, some drawn here and the others by page objects. Those pages share
 * the management and relations state, so resets and tab changes have to reach that state as well.
 */
#include "community/clan/clan_window.h"

#include "community/clan_development/clan_development_window.h"
#include "community/clan_search/clan_search_window.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "session/senders/social_senders.h"
#include "windows/frame/social_records.h"

namespace orvessa {
namespace {

// Opcode of the packet that told the own character's clan.
constexpr int MembershipOpcode = 0x32;

}  // namespace

// Both subscriptions only write trace lines; neither handler changes what is displayed. The pages
// get the same slot, management and relations objects as the window, so a change made through one
// is seen by the others.
ClanWindow::ClanWindow(WindowSlot& slot, SocialRecords& records, ClanManagement& management, ClanRelations& relations,
                       ClanSearchWindow& search, ClanDevelopmentWindow& development)
    : ClanBoard(slot),
      records(records),
      management(management),
      relations(relations),
      search(search),
      development(development),
      members(slot),
      managementPage(slot, management, relations),
      relationsPage(slot, management, relations),
      received(records.Received.Subscribe([this](ByteSpan packet) {
        const int opcode = PacketKey(packet);
        if (opcode == SocialOpcode::NoClan || opcode == SocialOpcode::ClanRoster) Trace("reply", opcode, packet.size());
      })),
      membership(records.MembershipChanged.Subscribe([this] { Trace("membership", MembershipOpcode, 0); })) {}

// ---- Asking

void ClanWindow::Open() {
  // The view is cleared before the request starts, so nothing left from an earlier opening shows
  // while the answer is awaited.
  ResetView();
  if (!records.clanReceived) Refresh().Detach();
}

// Runs on opening, leaving and closing, and as part of Reset. It assigns tab directly instead of
// going through Choose, so no relation request is sent. It leaves traced alone: reopening the
// window must not renew the trace allowance.
void ClanWindow::ResetView() {
  tab = Tab::Details;
  press = {ConfirmSeconds};
  members.Reset();
  management.ResetView();
  relations.ResetView();
  relationsPage.Reset();
}

// Running management tasks are stopped before the view state is cleared. Only here does traced
// return to zero.
void ClanWindow::Reset() {
  managementPage.StopTasks();
  ResetView();
  traced = 0;
}

Task<> ClanWindow::Refresh() {
  // An unknown membership does not count as clanless, so the first request still goes out. A
  // pending slot returns at once, which keeps a second press from starting a parallel request.
  if (Clanless() || slot.Pending() || !Online()) return Task<>::Done();
  Trace("request", SocialRequest::Clan, 1);
  return slot.Run([this] { return RequestOverview(); });
}

// The requests go out one after another, with the state checked again after the first wait. The
// clan id is read before that wait: if it was 0 then, pledge info is skipped in this run, even if
// the id becomes 7 meanwhile.
Task<> ClanWindow::RequestOverview() {
  const std::int32_t clan = Social().ClanId();
  co_await AsyncAction([this] { return senders::RequestClan(Session()); })();
  // The player may have switched windows during the wait, in which case the remaining requests are
  // not sent.
  if (slot.Window() != GameWindowKind::Clan) co_return;
  // Pledge info is asked only if the id is still the one read at the start. A changed id skips
  // just this step; the relations are refreshed either way.
  if (clan > 0 && Online() && Social().ClanId() == clan)
    co_await AsyncAction([this, clan] { return senders::RequestPledgeInfo(Session(), clan); })();
  co_await relations.Refresh();
}

// The base handler runs first, so the text assigned here is the last one written to the slot. It
// is used only when older clan units exist to be shown.
void ClanWindow::Unanswered() {
  GameWindow::Unanswered();
  if (!Social().ClanUnits()->empty())
    slot.notice = L::T("Сервер не ответил на обновление. Показаны последние данные клана.");
  Trace("timeout", SocialRequest::Clan, 0);
}

// Stops after LongestTrace lines, so the thirteenth call in a row without a Reset writes nothing.
// For replies bytes is the packet size, while Refresh passes 1 and a timeout passes 0.
void ClanWindow::Trace(std::string_view phase, int opcode, std::size_t bytes) {
  if (traced >= LongestTrace) return;
  ++traced;
  LogInfo(Format(Culture::Invariant(), "[OVClan] phase={0} opcode=0x{1:X2} bytes={2} known={3} clanId={4} units={5}",
                 phase, opcode, int(bytes), int(Social().ClanMembershipKnown()), Social().ClanId(),
                 int(Social().ClanUnits()->size())));
}

// ---- The view

WindowFrame ClanWindow::Frame() const {
  return {.title = L::T("Клан"),
          .sheet = "MobileInterface/ClanBoard",
          .name = "clan-window",
          .maxWidth = 960,
          .heightPercent = 92};
}

// Management keeps its own notice and busy state; on that tab its notice replaces the slot's,
// while a pending slot still counts as busy.
std::string ClanWindow::Notice() const { return tab == Tab::Management ? management.Notice() : slot.notice; }
bool ClanWindow::Busy() const { return slot.Pending() || (tab == Tab::Management && management.Busy()); }

// Collects the values the drawn view depends on. The keys of the management and relations pages
// are added only while their tabs are chosen, so changes in a hidden page do not alter the result.
void ClanWindow::Key(ViewKey& key) const {
  key.Add(Social().Revision(), tab);
  members.Key(key);
  relations.Key(key);
  if (tab == Tab::Management) managementPage.Key(key);
  if (tab == Tab::Wars || tab == Tab::Alliance) relationsPage.Key(key);
}

// The exchange stores the new tab and compares the old one, so choosing the current tab again has
// no effect. A question or notice from the previous tab is dropped, or it would turn up on the
// next one.
void ClanWindow::Choose(Tab next) {
  if (std::exchange(tab, next) == next) return;
  relations.DropQuestion();
  relations.ClearNotice();
  // Computed from the tab just stored and set before Refresh, so the relations already know which
  // list is on view when they are asked to update.
  relations.shown = {.wars = tab == Tab::Wars, .alliance = tab == Tab::Alliance};
  if (relations.shown.wars || relations.shown.alliance) relations.Refresh().Detach();
}

// The refresh button goes in the header ahead of the clanless check, so it is present in both
// views but disabled without a clan.
void ClanWindow::Build(const ToolkitWindow& window) {
  window.PutBeforeCross(slot.toolkit.Request(window.header, "", [this] { return Refresh(); },
                                             {.name = "clan-refresh",
                                              .classes = "commerce-add",
                                              .enabled = !slot.Pending() && !Clanless(),
                                              .glyph = "refresh",
                                              .hint = L::T("Обновить")}));
  // Placed before the clanless return, so the members page is also released when the player loses
  // the clan.
  if (tab != Tab::Members) members.Release();
  if (Clanless()) return BuildClanless(window.body);
  // The labels must stay in the order of Tab, because the index is cast straight to it: index 3
  // opens Wars.
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      window.body, {L::T("Сведения"), L::T("Участники"), L::T("Управление##clan"), L::T("Войны"), L::T("Альянс")},
      int(tab), [this](int index) { Choose(Tab(index)); });
  for (int i = 0; i <= int(Tab::Alliance); ++i) tabs->Header(i)->SetName(Concat("clan-tab-", i));
  const Ref<Element> page = ToolkitUI::Box(window.body, "grow board-page");
  switch (tab) {
    case Tab::Details: return BuildDetails(page);
    case Tab::Members: return members.Build(page);
    case Tab::Management: return managementPage.Build(page);
    case Tab::Wars: return relationsPage.BuildWars(page);
    case Tab::Alliance: return relationsPage.BuildAlliance(page);
  }
}

void ClanWindow::BuildClanless(Parent body) {
  slot.toolkit.Notice(body, L::T("Персонаж не состоит в клане"), L::T("Вступить можно по приглашению участника клана."),
                      ToolkitNoticeKind::Empty);
  const Ref<Element> row = ToolkitUI::Box(body, "row wrap board-buttons board-middle");
  // The returned handler copies the tab it opens, since it runs long after this function has
  // ended.
  const auto open = [this](ClanSearchTab at) { return [this, at] { search.OpenAt(at); }; };
  slot.toolkit.Button(row, L::T("Найти клан"), open(ClanSearchTab::Clans),
                      {.name = "clan-open-search", .kind = ButtonKind::Primary});
  slot.toolkit.Button(row, L::T("Моя заявка"), open(ClanSearchTab::Status), {.name = "clan-open-application"});
}

// Combines three sources that may be present independently: identity, overview and the main unit.
// Each fact takes the first source that has it, and falls back to a text saying the data has not
// arrived.
void ClanWindow::BuildDetails(Parent body) {
  const auto& identity = Social().ClanIdentity();
  const auto& overview = Social().ClanOverview();
  const Snapshot<Clan>* unit = Social().ClanUnits()->Find(Clan::MainUnit);
  const Clan* main = unit ? unit->get() : nullptr;
  const Ref<Element> columns = ToolkitUI::Box(body, "commerce-trade-columns board-columns");
  const Ref<Element> pane =
      ToolkitUI::Scroll(ToolkitUI::Box(columns, "commerce-available board-pane"), "grow board-list");
  // Built before the check for missing data, so the links in the right column are available even
  // when the left one has only a notice.
  BuildBoards(ToolkitUI::Scroll(ToolkitUI::Box(columns, "commerce-offers board-pane"), "grow board-list"));
  if (!identity && !overview && !main) {
    slot.toolkit.Notice(pane, ClanEmptyText(slot),
                        slot.Pending() ? L::T("Сведения появятся после ответа сервера.")
                                       : L::T("Нажми «Обновить», чтобы повторить запрос."),
                        slot.Pending() ? ToolkitNoticeKind::Loading : ToolkitNoticeKind::Info);
    return;
  }
  ToolkitUI::Text(pane,
                  identity ? identity->name
                  : main   ? main->name
                           : L::T("Название клана пока не получено"),
                  "title");
  const std::string missing = L::T("Данные пока не получены");
  boards::Fact(pane, L::T("Лидер"), main ? main->leader : missing);
  boards::Fact(pane, L::T("Уровень"), overview ? Concat(overview->level) : main ? Concat(main->level) : missing);
  boards::Fact(pane, L::T("Репутация"),
               overview ? ServiceAmount(overview->reputation)
               : main   ? ServiceAmount(main->reputation)
                        : missing);
  // An overview with allyId 0 proves there is no alliance; with allyId 5 and an empty name, only
  // the name is missing. Identity alone has no id to consult here, so its empty name is reported
  // as not specified.
  std::string alliance = missing;
  if (overview) {
    alliance = overview->allyId == 0        ? L::T("Нет альянса")
               : overview->allyName.empty() ? L::T("Название пока не получено")
                                            : overview->allyName;
  } else if (identity) {
    alliance = identity->allyName.empty() ? L::T("Не указан") : identity->allyName;
  }
  boards::Fact(pane, L::T("Альянс"), alliance);
  boards::Fact(pane, L::T("Война"),
               !overview         ? missing
               : overview->atWar ? L::T("Есть активная война")
                                 : L::T("Нет активных войн"));
  BuildCrests(pane);
}

void ClanWindow::BuildCrests(Parent pane) {
  const auto& overview = Social().ClanOverview();
  // The missing overview is tested first. Otherwise the 0 passed in its place would read as a
  // crest that is not set.
  const auto state = [&](std::int32_t crest) {
    return !overview ? L::T("Данные пока не получены") : crest != 0 ? L::T("установлена") : L::T("не установлена");
  };
  // True only with an overview present, which is what allows overview to be dereferenced for the
  // alliance crest below.
  const bool allied = overview && overview->allyId != 0;
  ToolkitUI::Text(pane, L::T("Эмблемы"), "section");
  boards::Fact(pane, L::T("Эмблема клана"), state(overview ? overview->crestId : 0));
  if (allied) boards::Fact(pane, L::T("Эмблема альянса"), state(overview->allyCrestId));
  // editCrest is assigned from outside; while it is empty the crest buttons are left out, as
  // calling an empty std::function throws.
  if (!editCrest) return;
  const Ref<Element> row = ToolkitUI::Box(pane, "row wrap board-buttons");
  slot.toolkit.Button(row, L::T("Эмблема клана…"), [this] { editCrest(false); }, {.name = "clan-crest-edit"});
  if (allied)
    slot.toolkit.Button(row, L::T("Эмблема альянса…"), [this] { editCrest(true); }, {.name = "ally-crest-edit"});
}

void ClanWindow::BuildBoards(Parent pane) {
  // This helper captures by reference because it is used only during the build, but the button's
  // handler copies at and this, as it outlives the call.
  const auto open = [&](std::string_view text, std::string name, ClanDevelopmentTab at) {
    slot.toolkit.Button(pane, text, [this, at] { development.OpenAt(at); },
                        {.name = std::move(name), .classes = "board-entry"});
  };
  open(L::T("Развитие клана"), "clan-open-development", ClanDevelopmentTab::Overview);
  open(L::T("Задания"), "clan-open-missions", ClanDevelopmentTab::Missions);
  open(L::T("Магазин клана"), "clan-open-shop", ClanDevelopmentTab::Shop);
  // The right to invite takes precedence and opens the applicants; the right to manage ranks alone
  // opens the advert. With neither, the same button becomes a plain clan search.
  const bool invites = Allows(ClanPrivilege::Invite), recruits = invites || Allows(ClanPrivilege::ManageRanks);
  const ClanSearchTab at = invites    ? ClanSearchTab::Applicants
                           : recruits ? ClanSearchTab::Advert
                                      : ClanSearchTab::Clans;
  slot.toolkit.Button(pane, recruits ? L::T("Набор в клан") : L::T("Поиск кланов"), [this, at] { search.OpenAt(at); },
                      {.name = "clan-open-recruit", .classes = "board-entry"});
}

}  // namespace orvessa
