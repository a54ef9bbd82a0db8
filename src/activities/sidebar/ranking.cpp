/*
 * Shows four tabs of rankings: characters, olympiad, heroes and the player's own history. The tab
 * and filter fields determine the request in Question, and the answers are read back from the
 * shared sidebar store when the content is built. Search, by contrast, works on the lists already
 * received and changes no request. The characters and olympiad tabs share `rankGroup` and
 * `rankScope`, so a change to how these are numbered affects both.
 */
#include "activities/sidebar/ranking.h"

#include <algorithm>

#include "runtime/format.h"
#include "state/lobby/character_lobby.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

// The values used in the request.
enum RankGroup { OnServer, OwnRace, OwnClan, OwnFriends, OwnClass };

std::string DateOf(std::int32_t unixSeconds) { return FormatTime(FromUnix(unixSeconds), "dd.MM.yyyy HH:mm"); }

}  // namespace

SidebarExchange RankingWindow::Question() const {
  using Requests = SidebarRequests;
  // There may be no player entity in the world, in which case race and class are sent as 0.
  const WorldEntity* player = Stores().world.Player();
  const std::int32_t race = player ? player->race : 0, classId = player ? player->classId : 0;
  switch (view.tab) {
    case Characters:
      return {.packets = {Requests::RankingInfo(), Requests::Rankers(rankGroup, rankScope, race, classId)},
              .answers = {SidebarOpcode::MyRanks, SidebarOpcode::Rankers}};
    case Olympiad:
      // The olympiad distinguishes just between one class and all of them, so any group other than
      // OwnClass, such as OwnClan, asks for all classes.
      return {.packets = {Requests::OlympiadMine(),
                          Requests::Olympiad(rankGroup == OwnClass, rankScope, olympiadCurrent, classId, /*world=*/0)},
              .answers = {SidebarOpcode::MyOlympiad, SidebarOpcode::OlympiadRankers}};
    case Heroes: return {.packets = {Requests::Heroes()}, .answers = {SidebarOpcode::Heroes}};
    default: return {.packets = {Requests::RankingHistory()}, .answers = {SidebarOpcode::RankingHistory}};
  }
}

void RankingWindow::Reset() {
  SidebarWindow::Reset();
  // Zero stands for the first tab of each filter: the whole server and the leaders.
  rankGroup = rankScope = 0;
  olympiadCurrent = true;
}

void RankingWindow::BuildContent(Parent list) {
  AskingTabs(list, "sidebar-ranking-tab", {L::T("Персонажи"), L::T("Олимпиада"), L::T("Герои"), L::T("Моя история")},
             view.tab, [this](int tab) {
               // `rankGroup` is kept on purpose of neither tab's own: a clan filter set under
               // characters shows as all classes under the olympiad and is a clan filter again on
               // return.
               view.tab = tab;
               view.search.clear();
             });
  // The history has neither filters nor a list of rankers, so it leaves before both.
  if (view.tab == History) return BuildHistory(list);
  const std::vector<std::int32_t>& ranks = sidebar.store.myRanks;
  // The size test guards the fixed positions read below, up to index 4; a list that hasn't arrived
  // yet shows no line.
  if (view.tab == Characters && ranks.size() == SidebarStore::MyRankCount)
    ToolkitUI::Text(
        list,
        L::F("Моё место: {0} · раса: {1} · класс: {2}", RankValue(ranks[0]), RankValue(ranks[1]), RankValue(ranks[4])),
        "sidebar-heading")
        ->SetName("sidebar-own-places");
  if (view.filters) BuildFilters(list);
  if (view.tab == Olympiad) BuildOwnOlympiad(list);
  BuildRankers(list);
}

void RankingWindow::BuildFilters(Parent list) {
  const Ref<Element> row = ToolkitUI::Box(list, "row wrap sidebar-filters");
  if (view.tab == Characters) {
    // The tab index is stored as the group itself, so the captions must stay in the order of
    // RankGroup, from OnServer at 0 to OwnClass at 4.
    AskingTabs(row, "sidebar-rank-group",
               {L::T("Сервер"), L::T("Моя раса"), L::T("Мой клан"), L::T("Друзья"), L::T("Мой класс")}, rankGroup,
               [this](int group) { rankGroup = group; });
  }
  if (view.tab == Olympiad) {
    // Tab 0 is the current season, so the flag is inverted in both directions: true selects tab 0,
    // and picking tab 1 stores false.
    AskingTabs(row, "sidebar-season", {L::T("Текущий сезон"), L::T("Прошлый сезон")}, !olympiadCurrent,
               [this](int season) { olympiadCurrent = season == 0; });
    // The two tabs map to group values that aren't adjacent: index 0 becomes OnServer and index 1
    // becomes OwnClass, which is 4.
    AskingTabs(row, "sidebar-rank-class", {L::T("Все классы"), L::T("Мой класс")}, rankGroup == OwnClass,
               [this](int own) { rankGroup = own ? OwnClass : OnServer; });
  }
  if (view.tab != Heroes)
    AskingTabs(row, "sidebar-rank-scope", {L::T("Лидеры"), L::T("Рядом со мной")}, rankScope,
               [this](int scope) { rankScope = scope; });
  SidebarSearch(list);
}

void RankingWindow::BuildOwnOlympiad(Parent list) const {
  const std::vector<std::int32_t>& own = sidebar.store.myOlympiad;
  // The fields are read by position up to index 13, so a list of another size is skipped. The
  // participant line below doesn't depend on it and is still drawn.
  if (own.size() == SidebarStore::MyOlympiadCount) {
    ToolkitUI::Text(list, L::F("Моя Олимпиада · место {0}", RankValue(own[3])), "sidebar-heading");
    ToolkitUI::Text(list,
                    L::F("Очки: {0} · победы: {1} · поражения: {2} · ничьи: {3}", own[8], own[4], own[5], own[6]));
    ToolkitUI::Text(list,
                    L::F("Прошлый сезон: место {0}, победы {1}, поражения {2}, очки {3} · герой: {4} раз",
                         RankValue(own[9]), own[10], own[11], own[12], own[13]),
                    "dim");
  }
  ToolkitUI::Text(list,
                  L::F("Участников: {0} · боёв для квалификации: {1}", sidebar.store.olympiadUsers,
                       sidebar.store.olympiadQualifying),
                  "dim")
      ->SetName("sidebar-olympiad-users");
}

void RankingWindow::BuildHistory(Parent list) {
  // Sorts a copy, newest first, so that the store keeps the order in which it holds the rows.
  std::vector<SidebarRankHistory> rows = sidebar.store.rankingHistory;
  std::ranges::stable_sort(rows, std::greater(), &SidebarRankHistory::timestamp);
  for (const SidebarRankHistory& day : SidebarPage(rows)) {
    const Ref<Element> row = ToolkitUI::Box(list, "row sidebar-rank-row");
    ToolkitUI::Text(row, DateOf(day.timestamp), "grow");
    ToolkitUI::Text(row, L::F("Место: {0} · опыт: {1}", RankValue(day.rank), ServiceAmount(day.experience)), "dim");
  }
  if (rows.empty()) SidebarEmpty(list, sidebar.store.rankHistoryReceived, L::T("История рейтинга пока пуста"));
  SidebarPager(list, int(rows.size()));
}

void RankingWindow::BuildRankers(Parent list) {
  const SidebarStore& store = sidebar.store;
  // std::tie yields a pair of references, so `all` and `received` name the store's own members and
  // no list is copied. The three branches must have the same type, so the lists need a common
  // element type.
  const auto& [all, received] = view.tab == Characters ? std::tie(store.rankers, store.rankersReceived)
                                : view.tab == Olympiad ? std::tie(store.olympiadRankers, store.olympiadReceived)
                                                       : std::tie(store.heroes, store.heroesReceived);
  std::vector<const SidebarRanker*> kept;
  for (const SidebarRanker& ranker : all) {
    // Name and clan are joined into one text, so a search can hit either of them.
    if (SidebarMatches(Concat(ranker.name, ' ', ranker.clan))) kept.push_back(&ranker);
  }
  const WorldEntity* player = Stores().world.Player();
  for (const SidebarRanker* ranker : SidebarPage(kept)) {
    const Ref<Element> row = ToolkitUI::Box(list, "row sidebar-rank-row");
    // The player's own row is recognised by name, after the test that a player entity exists.
    row->ToggleClass("commerce-chosen", player && player->name == ranker->name);
    ToolkitUI::Text(row, view.tab == Heroes ? "★" : RankValue(ranker->rank), "sidebar-rank-number");
    const Ref<Element> text = ToolkitUI::Box(row, "grow sidebar-rank-text");
    ToolkitUI::Text(text, ranker->name, "sidebar-rank-name");
    ToolkitUI::Text(text,
                    L::F("{0} · ур. {1} · {2}", ranker->clan.empty() ? L::T("Без клана") : ranker->clan, ranker->level,
                         CharacterLobby::ClassName(ranker->classId)),
                    "dim");
    ToolkitUI::Text(row, DetailsOf(*ranker), "dim sidebar-rank-figures");
  }
  // Reached both when no rankers are there and when the search removes them all; `received` tells
  // the helper whether the answer has arrived.
  if (kept.empty()) SidebarEmpty(list, received, L::T("Список рейтинга пуст"));
  SidebarPager(list, int(kept.size()));
}

std::string RankingWindow::DetailsOf(const SidebarRanker& ranker) const {
  if (view.tab != Characters)
    return L::F("Очки: {0} · {1} побед / {2} поражений / {3} ничьих · герой: {4}", ranker.points, ranker.wins,
                ranker.losses, ranker.draws, ranker.heroCount);
  // The previous place has to come from the same ranking as the current one, so race and class use
  // their own fields. The server, clan and friends groups share the general one.
  const std::int32_t previous = rankGroup == OwnRace    ? ranker.previousRace
                                : rankGroup == OwnClass ? ranker.previousClass
                                                        : ranker.previous;
  return L::F("{0} · предыдущее место: {1} · сервер {2}", CharacterLobby::RaceName(ranker.race), RankValue(previous),
              ranker.world);
}

}  // namespace orvessa
