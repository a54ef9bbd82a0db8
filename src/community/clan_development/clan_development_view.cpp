/*
 * Draws the clan development window from the social store and from the records this window has
 * received. Build chooses the page by the current tab, and each page treats absent records as
 * still loading and empty ones as a real answer. Buttons don't change the records: they pass an
 * action to Send, and are enabled only when Ready allows it. Typed text lives in draft and
 * enemyName, outside the records, so a rebuild does not lose it.
 */
#include "community/clan_development/clan_development_window.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/clan_development/clan_progression_catalog.h"
#include "state/friends/social_store.h"
#include "windows/settings/settings_rows.h"

namespace orvessa {
namespace {

using Catalog = ClanProgressionCatalog;

// Only views of the texts. The temporary strings passed in a TableRow call live until that whole
// call ends, so a Column must not be kept longer.
struct Column {
  std::string_view text, classes;
};

Ref<Element> TableRow(ToolkitUI::Parent parent, std::string_view classes, std::initializer_list<Column> columns) {
  const Ref<Element> row = ToolkitUI::Box(parent, Concat("row board-table-row ", classes));
  for (const Column& column : columns) ToolkitUI::Text(row, column.text, column.classes);
  return row;
}

// A heading and its data rows use the same class for the same column; change them together or the
// columns no longer match.
constexpr std::string_view Rank = "board-col-rank", Name = "board-col-name", Small = "board-col-small",
                           Number = "board-col-number";

}  // namespace

WindowFrame ClanDevelopmentWindow::Frame() const {
  return {.title = L::T("Развитие клана"),
          .sheet = "MobileInterface/ClanBoard",
          .name = "clan-development-window",
          .maxWidth = 1100};
}

// Collects the values that the drawn pages depend on, including level, reputation, tab, week and
// ranking page.
void ClanDevelopmentWindow::Key(ViewKey& key) const {
  ClanKey(key);
  key.Add(store.Revision(), Level(), Reputation(), wait.current, notice, tab, thisWeek, ranking.page, Buying(), bought);
  // Only the ids of the basket lines are added. Adding or removing a line changes the key, while
  // editing the typed amount in a line does not.
  for (const auto& [id, typed] : basket.lines) key.Add(id);
}

void ClanDevelopmentWindow::Build(const ToolkitWindow& window) {
  // Without a clan only the ranking can be shown, so tab itself is overwritten, not just the page
  // drawn. It keeps that value after this build.
  if (ClanId() < 1) {
    tab = Tab::Ranking;
    const Ref<Element> row = ToolkitUI::Box(window.body, "row clan-filter");
    ToolkitUI::Text(row, L::T("Персонаж не состоит в клане: доступен только рейтинг кланов."), "dim grow board-hint");
    slot.toolkit.Button(row, L::T("Поиск клана"), [this] { search.OpenAt(ClanSearchTab::Clans); },
                        {.name = "clan-ranking-search", .kind = ButtonKind::Primary});
  } else {
    // The labels must follow the order of Tab, since the index is cast to it in Enter: index 4 is
    // the shop.
    const Ref<TabBar> tabs = slot.toolkit.Tabs(window.body,
                                               {L::T("Обзор"), L::T("Задания"), L::T("Вклад"), L::T("Мастерство"),
                                                L::T("Магазин"), L::T("Рейтинг"), L::T("Враги")},
                                               int(tab), [this](int index) { Enter(Tab(index)); });
    for (int i = 0; i <= int(Tab::Enemies); ++i) tabs->Header(i)->SetName(Concat("clan-development-tab-", i));
  }
  const Ref<Element> page = ToolkitUI::Box(window.body, "grow board-page");
  switch (tab) {
    case Tab::Overview: return BuildOverview(page);
    case Tab::Missions: return BuildMissions(page);
    // This page adds its parts directly to the parent, so it needs the scroll around it. The
    // ranking and the enemies create their own, which keeps their heading or input row fixed above
    // the list.
    case Tab::Contribution: return BuildContribution(ToolkitUI::Scroll(page, "grow board-list"));
    case Tab::Mastery: return BuildMastery(page);
    case Tab::Shop: return BuildShop(page);
    case Tab::Ranking: return BuildRanking(page);
    case Tab::Enemies: return BuildEnemies(page);
  }
}

void ClanDevelopmentWindow::BuildOverview(Parent page) {
  const SocialStore& social = Stores().social;
  const Ref<Element> columns = ToolkitUI::Box(page, "commerce-trade-columns board-columns");
  const Ref<Element> left =
      ToolkitUI::Scroll(ToolkitUI::Box(columns, "commerce-available board-pane"), "grow board-list");
  ToolkitUI::Text(left,
                  social.Clan()           ? social.Clan()->name
                  : social.ClanIdentity() ? social.ClanIdentity()->name
                                          : L::T("Клан"),
                  "title");
  // A negative level means it is not known; level 0 is a real value and is shown.
  if (Level() >= 0) boards::Fact(left, L::T("Уровень"), Concat(Level()));
  boards::Fact(left, L::T("Репутация"), ServiceAmount(Reputation()));
  // The standing from this window's records is preferred to the overview of the social store. With
  // neither the rank is 0, which is displayed as no place, like any rank below 1.
  const std::int32_t rank = Records().standing      ? Records().standing->rank
                            : social.ClanOverview() ? social.ClanOverview()->rank
                                                    : 0;
  boards::Fact(left, L::T("Место в рейтинге"), rank < 1 ? L::T("нет") : Concat(rank));
  if (const auto& info = Records().info) {
    boards::Fact(left, L::T("Участников"), L::F("до {0}", info->maxMembers));
    if (info->elite > 0) boards::Fact(left, L::T("Элитный состав"), L::F("до {0}", info->elite));
  }
  BuildLevel(left);
  BuildNotice(ToolkitUI::Scroll(ToolkitUI::Box(columns, "commerce-offers board-pane"), "grow board-list"));
}

// Shows the price and the gain of the next level, with a button for the leader alone. An unknown
// level draws nothing, and the maximum level ends early so that the catalogue is never asked about
// a level beyond it.
void ClanDevelopmentWindow::BuildLevel(Parent pane) {
  const std::int32_t level = Level(), next = level + 1;
  if (level < 0) return;
  ToolkitUI::Text(pane, L::T("Уровень клана"), "section");
  if (level >= Catalog::MaximumLevel) {
    ToolkitUI::Text(pane, L::T("Клан достиг максимального уровня."), "gain");
    return;
  }
  // The cost in the received info wins over the catalogue. The catalogue is indexed by the current
  // level, but the hint below by the next one: at level 3 the price is LevelCost(3) and the limits
  // are those of level 4.
  const std::int32_t cost = Records().info ? Records().info->levelCost : Catalog::LevelCost(level);
  ToolkitUI::Meter(pane, L::T("Репутация"), double(Reputation()), cost);
  boards::Hint(pane, L::F("Уровень {0}: до {1} участников, элитный состав до {2}. Повышение тратит репутацию клана.",
                          next, Catalog::LevelMembers(next), Catalog::LevelElite(next)));
  if (!Leads()) return boards::Hint(pane, L::T("Повышать уровень клана может только лидер."));
  // The handler sends the level the button was built for, not one read at the click. The cost > 0
  // test matters because a cost of 0 would otherwise pass the reputation check even with no
  // reputation.
  ArmedButton(
      ToolkitUI::Box(pane, "row board-buttons"), L::F("Повысить до {0} · {1} репутации", next, ServiceAmount(cost)),
      "level-up", [this, level] { return Send(Action::LevelUp, Requests::LevelUp, 0, level); },
      {.name = "clan-level-up", .kind = ButtonKind::Primary, .enabled = Ready() && cost > 0 && Reputation() >= cost});
}

void ClanDevelopmentWindow::BuildNotice(Parent pane) {
  ToolkitUI::Text(pane, L::T("Объявление клана"), "section");
  const auto& known = Records().notice;
  if (!known) {
    ToolkitUI::Loading(pane);
    return;
  }
  // Members without this right get the text to read and never reach the editor or its draft.
  if (!Allows(ClanPrivilege::ManageRanks)) {
    if (known->text.empty()) return boards::Hint(pane, L::T("Объявления нет."));
    ToolkitUI::Text(pane, known->text, "board-text");
    return;
  }
  // The received notice is copied into the draft only on the first build with the editor. Without
  // the flag, each rebuild would replace what the player is typing with the stored text.
  if (!std::exchange(noticeLoaded, true)) draft = *known;
  ToolkitUI::Field(pane, "", draft.text, [this](const std::string& typed) { draft.text = typed; },
                   {.name = "clan-notice-text",
                    .classes = "board-notice",
                    .multiline = true,
                    .maxLength = Requests::NoticeLength,
                    .placeholder = L::T("Текст, который участники увидят при входе в игру")});
  settings_rows::SettingsToggle(pane, {.title = L::T("Показывать при входе"),
                                       .name = "clan-notice-enabled",
                                       .value = draft.enabled,
                                       .changed = [this](bool on) { draft.enabled = on; }});
  slot.toolkit.Request(
      ToolkitUI::Box(pane, "row board-buttons"), L::T("Сохранить"),
      [this] { return Send(Action::Notice, [this] { return Requests::SetNotice(draft.text, draft.enabled); }); },
      {.name = "clan-notice-save", .enabled = Ready()});
}

// Has two independent parts: the player's own contribution with its next reward, and the table of
// contributors for the chosen week. Either may still be loading while the other is shown.
void ClanDevelopmentWindow::BuildContribution(Parent page) {
  const Ref<Element> card = ToolkitUI::Box(page, "modal-notice");
  if (const auto& own = Records().contribution) {
    ToolkitUI::Text(card, Concat(L::F("Ваш вклад за неделю: {0}", ServiceAmount(own->current)), "   ·   ",
                                 L::F("Всего: {0}", ServiceAmount(own->total))));
    // A requirement below 1 stands for no reward left, so neither the meter nor the claim button
    // is drawn.
    if (own->required < 1) {
      ToolkitUI::Text(card, L::T("Все награды за вклад получены."), "gain");
    } else {
      // Progress counts the total, not the week: with 40 this week, 900 in total and 1000
      // required, the meter stands at 900 of 1000 and the claim stays disabled until the total
      // reaches 1000.
      ToolkitUI::Meter(card, "", own->total, own->required, "board-meter");
      const Ref<Element> row = ToolkitUI::Box(card, "row board-buttons");
      ToolkitUI::Text(row, L::F("Следующая награда: {0} славы клана", ServiceAmount(own->reward)),
                      "dim grow board-hint");
      slot.toolkit.Request(row, L::T("Получить"),
                           [this, required = own->required] {
                             return Send(Action::ContributionClaim, Requests::ContributionReward, 0, required);
                           },
                           {.name = "clan-contribution-claim",
                            .kind = ButtonKind::Primary,
                            .enabled = Ready() && own->total >= own->required});
    }
    boards::Hint(card, L::T("Вклад растёт с репутацией, которую клану приносят ваши задания."));
  } else {
    ToolkitUI::Loading(card);
  }

  const Ref<Element> head = ToolkitUI::Box(page, "row commerce-pane-heading");
  ToolkitUI::Text(head, L::T("Участники"), "grow commerce-heading");
  // Builds both week buttons. The one whose value equals thisWeek is marked as selected; the
  // handler copies current, as it runs after the page is built.
  const auto week = [&](std::string_view text, bool current) {
    slot.toolkit.Request(head, text, [this, current] { return ShowContribution(current); },
                         {.name = current ? "clan-this-week" : "clan-last-week",
                          .classes = current == thisWeek ? "board-segment selected" : "board-segment",
                          .enabled = Ready()});
  };
  week(L::T("Эта неделя"), true);
  week(L::T("Прошлая неделя"), false);

  const auto& rows = Records().contributors;
  if (!rows) {
    ToolkitUI::Loading(page);
    return;
  }
  if (rows->empty()) {
    ToolkitUI::EmptyState(page, L::T("Вклада пока нет"), "party");
    return;
  }
  TableRow(page, "board-table-head",
           {{"#", Rank},
            {L::T("Участник"), Name},
            {thisWeek ? L::T("Неделя") : L::T("Прошлая"), Number},
            {L::T("Всего"), Number}});
  // The player may be absent from the world, and then no row is highlighted. Otherwise the own row
  // is found by name, ignoring case.
  const WorldEntity* player = Stores().world.Player();
  for (const ClanContributor& row : *rows) {
    const bool own = player && EqualsNoCase(row.name, player->name);
    TableRow(page, own ? "commerce-chosen" : "",
             {{Concat(row.rank), Rank},
              {row.name, Name},
              {ServiceAmount(row.current), Number},
              {ServiceAmount(row.total), Number}});
  }
}

void ClanDevelopmentWindow::BuildRanking(Parent page) {
  // The heading depends on three cases: the plain title without a clan or its ranking record, the
  // points alone when the rank is below 1, and otherwise both place and points.
  const auto& own = Records().ranked;
  ToolkitUI::Text(page,
                  ClanId() < 1 || !own ? L::T("Рейтинг кланов")
                  : own->rank < 1      ? L::F("Ваш клан вне рейтинга · {0} репутации", ServiceAmount(own->points))
                                  : L::F("Ваш клан: {0} место · {1} репутации", own->rank, ServiceAmount(own->points)),
                  "commerce-heading board-heading");
  const Ref<Element> list = ToolkitUI::Scroll(page, "grow board-list");
  const auto& rows = Records().ranking;
  if (!rows) {
    ToolkitUI::Loading(list);
    return;
  }
  if (rows->empty()) {
    ToolkitUI::EmptyState(list, L::T("Рейтинг пуст"), "star");
    return;
  }
  TableRow(list, "board-table-head",
           {{"#", Rank},
            {L::T("Клан"), Name},
            {L::T("Ур."), Small},
            {L::T("Лидер"), Name},
            {L::T("Чел."), Small},
            {L::T("Репутация"), Number}});
  const Snapshot<Clan>& clan = Stores().social.Clan();
  // The range is half open: a result of 20 and 25 draws the rows with indices 20 to 24. It is
  // computed from the current row count, the same number the pager gets.
  const auto [first, last] = ranking.Rows(int(rows->size()));
  for (int i = first; i < last; ++i) {
    const ClanRankingRow& row = (*rows)[i];
    // The own clan is recognised by name without regard to case, and only if the store has a clan.
    // A rank below 1 appears as a dash.
    TableRow(list, clan && EqualsNoCase(row.name, clan->name) ? "commerce-chosen" : "",
             {{row.rank < 1 ? "—" : Concat(row.rank), Rank},
              {row.name, Name},
              {Concat(row.level), Small},
              {row.leader, Name},
              {Concat(row.members), Small},
              {ServiceAmount(row.points), Number}});
  }
  // Added to the page and not to the list, so it stays in place while the rows scroll. Loading and
  // empty rankings return earlier and have no pager.
  Pager(slot.toolkit, page, ranking, int(rows->size()));
}

void ClanDevelopmentWindow::BuildEnemies(Parent page) {
  const bool manages = Allows(ClanPrivilege::War);
  if (manages) {
    const Ref<Element> row = ToolkitUI::Box(page, "row clan-filter");
    ToolkitUI::Field(row, "", enemyName, [this](const std::string& typed) { enemyName = typed; },
                     {.name = "clan-enemy-name",
                      .classes = "grow board-field",
                      .maxLength = Requests::EnemyNameLength,
                      .placeholder = L::T("Название клана")});
    // The name is read when the request is built, not when the button is drawn, so the latest
    // typed text is sent without a rebuild.
    const auto add = [this] { return Send(Action::EnemyAdd, [this] { return Requests::EnemyRegister(enemyName); }); };
    ArmedButton(row, L::T("Объявить врагом"), "enemy-add", add,
                {.name = "clan-enemy-add", .kind = ButtonKind::Primary, .enabled = Ready()});
    boards::Hint(page, L::T("Объявление врагом начинает войну кланов. Нужен клан 3 уровня и достаточно участников."));
  }
  const Ref<Element> list = ToolkitUI::Scroll(page, "grow board-list");
  const auto& enemies = Records().enemies;
  if (!enemies) {
    ToolkitUI::Loading(list);
    return;
  }
  // There is no return here, unlike in the ranking: the loop below simply has nothing to go
  // through.
  if (enemies->empty())
    ToolkitUI::EmptyState(list, L::T("Врагов нет"), "attack", manages ? L::T("Введите название клана выше.") : "");
  for (const ClanEnemy& enemy : *enemies) {
    std::string detail = L::F("Лидер {0}", enemy.leader);
    if (enemy.rank >= 1) detail += " · " + L::F("{0} место в рейтинге", enemy.rank);
    // Copied because the handlers below can run after the enemy records have been replaced, when a
    // reference to enemy would no longer be valid.
    const std::int32_t id = enemy.clanId;
    const Ref<Element> row =
        boards::Row(slot.toolkit, list, {.name = Concat("clan-enemy-", id), .title = enemy.name, .detail = detail});
    // The key includes the id, for example enemy-12, so that each row's button is told apart from
    // the others.
    if (manages)
      ArmedButton(row, L::T("Прекратить войну"), Concat("enemy-", id),
                  [this, id] { return Send(Action::EnemyRemove, [id] { return Requests::EnemyDelete(id); }, id); },
                  {.name = Concat("clan-enemy-remove-", id), .enabled = Ready()});
  }
}

}  // namespace orvessa
