/*
 * Draws the clan search window: a bar with the tabs the character may use, and below it the page
 * of the current one. Each build reads the answers held in the store and the window's own fields,
 * such as filters, typed texts and selected ids. Controls write back into those fields and call
 * the request methods in clan_search_window.cpp. An answer that has not arrived is a null or unset
 * value in the store and is drawn as loading or as not yet received, while an arrived but empty
 * one gets its own text.
 */
#include <algorithm>

#include "community/clan_search/clan_search_senders.h"
#include "community/clan_search/clan_search_window.h"
#include "protocol/localization.h"
#include "state/lobby/character_lobby.h"

namespace orvessa {
namespace {

using Requests = ClanRecruitRequests;

// The level filter offers 0 to 15 inclusive, so sixteen levels. LevelDigits limits how many
// characters fit in a level field of the waiters' tab.
constexpr int HighestClanLevel = 15, LevelDigits = 3;

// The position of a name is the karma value that is stored and sent, from 0 to 3. Reordering the
// list would change what existing adverts and requests mean, so a new style can only go at the
// end.
const L::Strings& StyleNames() {
  static const L::Strings names = {L::N("Без предпочтений"), L::N("Дружеский"), L::N("Боевой"), L::N("Охота и рейды")};
  return names;
}

// The karma can come from the server, so it is checked before it is used as an index. A value of 2
// gives the third name, while -1 or 4 falls back to the numbered text instead of reading outside
// the list.
std::string StyleName(std::int32_t karma) {
  return karma >= 0 && karma < StyleNames().Count() ? StyleNames()[karma] : L::F("Стиль {0}", karma);
}

// Puts the "any" entry at index 0, which moves each real choice up by one. BuildFilters undoes
// this shift when it turns an index into a filter value.
std::vector<std::string> WithAny(std::string any, const std::vector<std::string>& choices) {
  std::vector<std::string> all{std::move(any)};
  all.insert(all.end(), choices.begin(), choices.end());
  return all;
}

struct Panes {
  Ref<Element> list, detail;
};

// The initializers in the braces run from left to right, so the list pane is added to the columns
// before the detail pane. Callers unpack the pair in the same order.
Panes TwoPanes(ToolkitUI::Parent page) {
  const Ref<Element> columns = ToolkitUI::Box(page, "commerce-trade-columns board-columns");
  return {ToolkitUI::Box(columns, "commerce-available board-pane"),
          ToolkitUI::Box(columns, "commerce-offers board-pane")};
}

}  // namespace

WindowFrame ClanSearchWindow::Frame() const {
  return {.title = L::T("Поиск клана"),
          .sheet = "MobileInterface/ClanBoard",
          .name = "clan-search-window",
          .maxWidth = 1100};
}

// Gathers the state the page is drawn from, so that a change in it can be noticed. The optional
// waiting needs two entries: unset gives false and false, known absence gives true and false, and
// presence gives true and true. With value_or alone, unset and absent would look the same.
void ClanSearchWindow::Key(ViewKey& key) const {
  ClanKey(key);
  key.Add(store.Revision(), wait.current, notice, tab, selectedClan, selectedApplicant, waiting.has_value(),
          waiting.value_or(false), appliedAskedAt.has_value(), waiters.page, filter.descending, draft.descending);
}

void ClanSearchWindow::Build(const ToolkitWindow& window) {
  // Rights and clan membership can change while the window is open, so the current tab is tested
  // again here. The clans tab is available to everyone and is therefore a sure fallback.
  if (!Available(tab)) tab = Tab::Clans;
  const std::pair<Tab, std::string> all[] = {{Tab::Clans, L::T("Кланы")},
                                             {Tab::Status, L::T("Моя заявка")},
                                             {Tab::Advert, L::T("Объявление")},
                                             {Tab::Applicants, L::T("Заявки") + (store.Alarm() ? " •" : "")},
                                             {Tab::Waiters, L::T("Ищут клан")}};
  std::vector<Tab> kinds;
  std::vector<std::string> titles;
  // The two vectors grow together, so a position in the tab bar is also a position in kinds. If
  // just the clans, applicants and waiters tabs are available, index 1 means the applicants,
  // whatever the enum value is.
  for (const auto& [kind, title] : all) {
    if (!Available(kind)) continue;
    kinds.push_back(kind);
    titles.push_back(title);
  }
  if (kinds.size() > 1) {
    // The search for tab cannot fail, because tab was made available above and so is in kinds. The
    // callback copies kinds, since the local vector is gone by the time a tab is pressed.
    const Ref<TabBar> tabs = slot.toolkit.Tabs(window.body, titles, int(std::ranges::find(kinds, tab) - kinds.begin()),
                                               [this, kinds](int index) { Enter(kinds[index]); });
    // Headers are named after the tab's enum value and not its position, so a tab keeps its name
    // when others before it are hidden.
    for (int i = 0; i < std::ssize(kinds); ++i) tabs->Header(i)->SetName(Concat("clan-search-tab-", int(kinds[i])));
  }
  const Ref<Element> page = ToolkitUI::Box(window.body, "grow board-page");
  switch (tab) {
    case Tab::Clans: return BuildClans(page);
    case Tab::Status: return BuildStatus(ToolkitUI::Scroll(page, "grow board-list"));
    case Tab::Advert: return BuildAdvert(ToolkitUI::Scroll(page, "grow board-list"));
    case Tab::Applicants: return BuildApplicants(page);
    case Tab::Waiters: return BuildWaiters(page);
  }
}

// Adds the choice of the order. A change searches at once, even while an answer is outstanding.
void ClanSearchWindow::Order(Parent parent, std::vector<std::string> choices, std::int32_t& sort, bool& descending,
                             std::function<Task<>()> search) {
  // Sort values start at 1 and indexes at 0, so sort 3 shows index 2 and picking index 0 stores 1.
  // The callbacks keep references to sort and descending beyond this call, so callers must pass
  // fields that live as long as the window, never locals.
  boards::Choice(slot.toolkit, parent,
                 {.name = "clan-search-sort",
                  .choices = std::move(choices),
                  .index = sort - 1,
                  .changed =
                      [&sort, search](int index) {
                        sort = index + 1;
                        search().Detach();
                      },
                  .hint = L::T("Порядок списка")});
  boards::GlyphButton(
      slot.toolkit, parent, descending ? "chevron-down" : "chevron-up",
      descending ? L::T("По убыванию") : L::T("По возрастанию"),
      [&descending, search] {
        descending = !descending;
        search().Detach();
      },
      Ready());
}

// ---- The board

void ClanSearchWindow::BuildClans(Parent page) {
  const auto [left, right] = TwoPanes(page);
  const Ref<Element> head = ToolkitUI::Box(left, "row clan-filter");
  // Typing changes only query. SearchClans copies it into the filter when it sends, so a
  // half-typed name does not start a search.
  ToolkitUI::Field(
      head, "", query, [this](const std::string& typed) { query = typed; },
      {.name = "clan-search-query",
       .classes = "grow board-field",
       .maxLength = Requests::SearchLength,
       .placeholder = filter.searchType == ClanBoardFilter::Leader ? L::T("Имя лидера") : L::T("Название клана")});
  // A new search starts at page 1, as the changed filter may leave fewer pages than the one now
  // shown.
  slot.toolkit.Request(head, L::T("Найти"), [this] { return SearchClans(1); },
                       {.name = "clan-search-find", .enabled = Ready()});

  const Ref<Element> list = ToolkitUI::Scroll(left, "grow board-list");
  BuildFilters(list);
  // Loading is shown only while there is no board at all. Once one has arrived, it stays on screen
  // during later searches until the store changes it.
  const auto& board = store.Clans();
  if (!board && wait.Pending()) {
    ToolkitUI::Loading(list);
  } else if (!board) {
    ToolkitUI::EmptyState(list, L::T("Список ещё не получен"), "search", L::T("Нажмите «Найти»."));
  } else if (board->clans.empty()) {
    ToolkitUI::EmptyState(list, L::T("Кланы не найдены"), "search",
                          L::T("Измените фильтры: здесь видны только кланы, которые объявили набор."));
  } else {
    for (const ClanRecruitEntry& clan : board->clans) {
      // The tap handler copies the id, because clan refers to an entry of the store's board and a
      // later answer can replace that board before the tap.
      const Ref<Element> row =
          boards::Row(slot.toolkit, list,
                      {.name = Concat("clan-board-", clan.clanId),
                       .title = clan.clanName,
                       .detail = L::F("{0} · {1} чел. · {2}", clan.leaderName, clan.members, StyleName(clan.karma)),
                       .figure = L::F("Ур. {0}", clan.level),
                       .chosen = clan.clanId == selectedClan,
                       .tap = [this, id = clan.clanId] { SelectClan(id).Detach(); }});
      if (!clan.information.empty()) ToolkitUI::Text(boards::TextOf(row), clan.information, "board-row-detail");
      if (clan.OpenJoin()) ToolkitUI::Text(boards::TextOf(row), L::T("свободный вход"), "gain board-row-detail");
    }
    // Pages are counted from 1 and fetched from the server one at a time. On page 2 of 5 the
    // buttons ask for 1 and 3; on page 1 the back button is disabled, so page 0 is not requested.
    if (board->pageCount > 1) {
      const Ref<Element> pager = ToolkitUI::Box(left, "row list-pager");
      const auto turn = [this](std::int32_t to) { return [this, to] { SearchClans(to).Detach(); }; };
      boards::GlyphButton(slot.toolkit, pager, "back", L::T("Предыдущая страница"), turn(board->page - 1),
                          Ready() && board->page > 1);
      ToolkitUI::Text(pager, Concat(board->page, " / ", board->pageCount), "grow list-pager-page");
      boards::GlyphButton(slot.toolkit, pager, "next", L::T("Следующая страница"), turn(board->page + 1),
                          Ready() && board->page < board->pageCount);
    }
  }
  // The selection is kept as an id and looked up again in each build. If the store no longer finds
  // that clan, for example after another search, the pane returns to the hint instead of using an
  // old pointer.
  if (const ClanRecruitEntry* clan = store.FindClan(selectedClan)) return BuildClan(right, *clan);
  ToolkitUI::EmptyState(right, L::T("Выберите клан"), "search",
                        L::T("Нажмите на клан в списке, чтобы прочитать объявление."));
}

void ClanSearchWindow::BuildFilters(Parent list) {
  const Ref<Element> row = ToolkitUI::Box(list, "row wrap board-filters");
  // Choosing between clan and leader only stores 1 or 2. Unlike the level, style and order choices
  // it does not search, since the typed text usually has to change with it.
  boards::Choice(slot.toolkit, row,
                 {.name = "clan-search-by",
                  .choices = {L::T("Клан"), L::T("Лидер")},
                  .index = filter.searchType - 1,
                  .changed = [this](int index) { filter.searchType = index + 1; },
                  .hint = L::T("Искать по названию клана или по имени лидера")});
  std::vector<std::string> levels;
  for (int level = 0; level <= HighestClanLevel; ++level) levels.push_back(L::F("Уровень {0}", level));
  // Here -1 stands for "any" and sits at index 0. Level 3 is shown at index 4, and picking index 4
  // stores 3 again. The callback holds a reference to value, which is safe to keep because both
  // calls below pass fields of filter.
  const auto add = [&](std::string name, std::vector<std::string> choices, std::int32_t& value, std::string hint) {
    boards::Choice(slot.toolkit, row,
                   {.name = std::move(name),
                    .choices = std::move(choices),
                    .index = value + 1,
                    .changed =
                        [this, &value](int index) {
                          value = index - 1;
                          SearchClans(1).Detach();
                        },
                    .hint = std::move(hint)});
  };
  add("clan-search-level", WithAny(L::T("Любой уровень"), levels), filter.clanLevel, L::T("Уровень клана"));
  add("clan-search-style", WithAny(L::T("Любой стиль"), StyleNames().Current()), filter.karma, L::T("Стиль клана"));
  Order(row, {L::T("По названию"), L::T("По лидеру"), L::T("По уровню"), L::T("По стилю")}, filter.sort,
        filter.descending, [this] { return SearchClans(1); });
}

void ClanSearchWindow::BuildClan(Parent pane, const ClanRecruitEntry& clan) {
  const Ref<Element> text = ToolkitUI::Scroll(pane, "grow board-list");
  ToolkitUI::Text(text, clan.clanName, "title");
  boards::Fact(text, L::T("Лидер"), clan.leaderName);
  boards::Fact(text, L::T("Уровень"), Concat(clan.level));
  boards::Fact(text, L::T("Участников"), Concat(clan.members));
  boards::Fact(text, L::T("Стиль"), StyleName(clan.karma));
  boards::Fact(text, L::T("Вступление"), clan.OpenJoin() ? L::T("свободное, без заявки") : L::T("по заявке"));
  if (!clan.information.empty()) ToolkitUI::Text(text, clan.information, "board-quote");
  // The long text is not part of the board entry. SelectClan asks for it once when a clan is
  // chosen, and the facts above are already readable until it arrives.
  if (const ClanRecruitDetail* detail = store.FindDetail(clan.clanId)) {
    if (!detail->detailedInformation.empty()) ToolkitUI::Text(text, detail->detailedInformation, "board-text");
  } else {
    ToolkitUI::Loading(text);
  }

  const Ref<Element> actions = ToolkitUI::Box(pane, "board-actions");
  // A clan member can read the advert but gets no way to apply. ApplyTo and JoinOpen repeat the
  // test, because the character may join a clan after these buttons were drawn.
  if (ClanId() != 0) return boards::Hint(actions, L::T("Персонаж уже состоит в клане."));
  ToolkitUI::Field(actions, "", applyMessage, [this](const std::string& typed) { applyMessage = typed; },
                   {.name = "clan-apply-message",
                    .multiline = true,
                    .maxLength = Requests::MessageLength,
                    .placeholder = L::T("Сообщение лидеру (необязательно)")});
  // An application to this very clan turns the button into an update. One to another clan adds a
  // warning first, because applying here replaces it.
  const auto& held = store.Application();
  const bool same = held && held->clanId == clan.clanId;
  if (held && !same) boards::Hint(actions, L::F("Новая заявка заменит заявку в клан «{0}».", held->clanName));
  const Ref<Element> row = ToolkitUI::Box(actions, "row wrap board-buttons");
  const bool open = clan.OpenJoin();
  // A clan with open entry offers both ways in. Joining directly is then the primary button and
  // applying becomes a plain one, so there is one primary action in either case.
  if (open)
    slot.toolkit.Request(row, L::T("Вступить сразу"),
                         [this, id = clan.clanId, type = clan.recruitType] { return JoinOpen(id, type); },
                         {.name = "clan-open-join", .kind = ButtonKind::Primary, .enabled = Ready()});
  slot.toolkit.Request(
      row, same ? L::T("Обновить заявку") : L::T("Подать заявку"), [this, id = clan.clanId] { return ApplyTo(id); },
      {.name = "clan-apply", .kind = open ? ButtonKind::Plain : ButtonKind::Primary, .enabled = Ready()});
}

// ---- The player's own application

void ClanSearchWindow::BuildStatus(Parent page) {
  ToolkitUI::Text(page, L::T("Заявка в клан"), "section");
  // Three cases are told apart: an application is known, the answer is still outstanding, or there
  // is none. appliedAskedAt keeps the loading state up after a question, until Applied arrives or
  // Observe gives up on it.
  if (const auto& own = store.Application()) {
    const Ref<Element> card = ToolkitUI::Box(page, "modal-notice");
    ToolkitUI::Text(card, own->clanName, "modal-notice-title");
    ToolkitUI::Text(card,
                    L::F("Лидер {0} · уровень {1} · {2} чел. · {3}", own->leaderName, own->level, own->members,
                         StyleName(own->karma)),
                    "modal-notice-detail");
    if (!own->information.empty()) ToolkitUI::Text(card, own->information, "board-quote");
    boards::Fact(card, L::T("Ваше сообщение"), own->message.empty() ? L::T("без сообщения") : own->message);
    boards::Hint(card, L::T("Заявка ждёт ответа лидера. Новая заявка в другой клан заменит эту."));
  } else if (store.ApplyStatus() == ClanRecruitStore::StatusUnknown || appliedAskedAt) {
    ToolkitUI::Loading(page);
  } else {
    ToolkitUI::EmptyState(page, L::T("Заявок нет"), "search",
                          L::T("Выберите клан во вкладке «Кланы» и отправьте заявку."));
  }
  ToolkitUI::Text(page, L::T("Список ожидания"), "section");
  boards::Hint(page, L::T("Кланы, которые набирают участников, видят этот список и могут пригласить персонажа."));
  ToolkitUI::Text(page, !waiting   ? L::T("Состояние списка уточняется.")
                        : *waiting ? L::T("Персонаж в списке ожидания.")
                                   : L::T("Персонажа нет в списке ожидания."));
  const Ref<Element> row = ToolkitUI::Box(page, "row wrap board-buttons");
  // The chosen style is used twice: SetWaiting sends it for the waiting list, and ApplyTo sends it
  // with an application from the clans tab.
  boards::Choice(slot.toolkit, row,
                 {.name = "clan-waiting-style",
                  .choices = StyleNames().Current(),
                  .index = style,
                  .changed = [this](int index) { style = index; },
                  .hint = L::T("Какой клан вы ищете")});
  // The two defaults differ on purpose. While the state is unknown, value_or(false) and
  // value_or(true) both let their button through, so the player can join or leave. Once it is
  // known, exactly one of the two remains.
  if (!waiting.value_or(false))
    slot.toolkit.Request(row, L::T("Встать в список"), [this] { return SetWaiting(true); },
                         {.name = "clan-waiting-join", .kind = ButtonKind::Primary, .enabled = Ready()});
  if (waiting.value_or(true))
    ArmedButton(row, L::T("Покинуть список"), "leave-waiting", [this] { return SetWaiting(false); },
                {.name = "clan-waiting-leave", .enabled = Ready()});
  boards::Hint(page,
               L::F("После выхода из списка вернуться в него или подать заявку можно через {0} мин.", LockMinutes));
}

// ---- The clan's advert

void ClanSearchWindow::BuildAdvert(Parent page) {
  const ClanRecruitDetail* detail = store.FindDetail(ClanId());
  // The stored detail proves the advert exists. Before it arrives, the registered status is
  // accepted as proof as well, but only for the character that leads the clan.
  const bool placed = detail || (Leads() && store.ApplyStatus() == ClanRecruitStore::StatusRegistered);
  // Copies the server's advert into the editable one a single time. The flag is set only when a
  // detail is there, because && stops earlier otherwise. Without it each rebuild would overwrite
  // what the player has typed; entering the tab clears it, so the form is filled afresh.
  if (detail && !std::exchange(advertLoaded, true)) advert = *detail;
  ToolkitUI::Text(page,
                  placed ? L::T("Объявление размещено: клан виден в поиске.")
                         : L::T("Объявление не размещено: клан не виден в поиске."),
                  placed ? "gain board-status" : "board-status");
  // Makes a callback that stores the new value in one field of advert. It serves strings and
  // numbers alike because it is generic, and it keeps a reference, so the part must belong to the
  // window and not to this function.
  const auto into = [](auto& part) { return [&part](const auto& chosen) { part = chosen; }; };
  ToolkitUI::Field(page, L::F("Кратко · до {0} символов", Requests::InformationLength), advert.information,
                   into(advert.information), {.name = "clan-advert-info", .maxLength = Requests::InformationLength});
  ToolkitUI::Field(page, L::F("Подробно · до {0} символов", Requests::DetailedLength), advert.detailedInformation,
                   into(advert.detailedInformation),
                   {.name = "clan-advert-detail", .multiline = true, .maxLength = Requests::DetailedLength});
  const Ref<Element> choices = ToolkitUI::Box(page, "row wrap board-buttons");
  // A negative karma has no entry in the list, so the choice then shows index 0.
  boards::Choice(slot.toolkit, choices,
                 {.name = "clan-advert-style",
                  .choices = StyleNames().Current(),
                  .index = std::max(0, advert.karma),
                  .changed = into(advert.karma),
                  .hint = L::T("Стиль клана")});
  boards::Choice(slot.toolkit, choices,
                 {.name = "clan-advert-join",
                  .choices = {L::T("Вступление по заявке"), L::T("Свободное вступление")},
                  .index = advert.applicationType == ClanRecruitEntry::OpenApplication,
                  .changed = into(advert.applicationType),
                  .hint = L::T("Как вступают в клан")});
  const Ref<Element> row = ToolkitUI::Box(page, "row wrap board-buttons");
  const ClanAdvertAction save = detail ? ClanAdvertAction::Edit : ClanAdvertAction::Register;
  slot.toolkit.Request(row, placed ? L::T("Сохранить") : L::T("Разместить"), [this, save] { return SaveAdvert(save); },
                       {.name = "clan-advert-save", .kind = ButtonKind::Primary, .enabled = Ready()});
  // Removal goes through ArmedButton, as the advert cannot be placed again until the lock time has
  // passed.
  if (placed)
    ArmedButton(row, L::T("Снять объявление"), "advert-remove", [this] { return SaveAdvert(ClanAdvertAction::Remove); },
                {.name = "clan-advert-remove", .enabled = Ready()});
  boards::Hint(page, L::F("Снятое объявление можно разместить снова через {0} мин.", LockMinutes));
}

// ---- Applicants

void ClanSearchWindow::BuildApplicants(Parent page) {
  const auto [left, right] = TwoPanes(page);
  const auto& applicants = store.Applicants();
  const Ref<Element> head = ToolkitUI::Box(left, "row commerce-pane-heading");
  ToolkitUI::Text(head, L::F("Заявок: {0}", applicants ? int(applicants->size()) : 0), "grow commerce-heading");
  boards::GlyphButton(slot.toolkit, head, "refresh", L::T("Обновить"), [this] { AskApplicants().Detach(); }, Ready());
  const Ref<Element> list = ToolkitUI::Scroll(left, "grow board-list");
  // Points into the store's list and is used only within this build. It stays null when the
  // selected applicant is no longer listed, for instance after being accepted, and the right pane
  // then shows the hint.
  const ClanRecruitPlayer* chosen = nullptr;
  if (!applicants) {
    ToolkitUI::Loading(list);
  } else if (applicants->empty()) {
    ToolkitUI::EmptyState(list, L::T("Заявок нет"), "party",
                          L::T("Разместите объявление, чтобы клан было видно в поиске."));
  } else {
    // The loop draws the rows and finds the selected applicant in the same pass, so the list is
    // not searched a second time.
    for (const ClanRecruitPlayer& player : *applicants) {
      if (player.playerId == selectedApplicant) chosen = &player;
      boards::Row(slot.toolkit, list,
                  {.name = Concat("clan-applicant-", player.playerId),
                   .title = player.name,
                   .detail = CharacterLobby::ClassName(player.classId),
                   .figure = L::F("Ур. {0}", player.level),
                   .chosen = player.playerId == selectedApplicant,
                   .tap = [this, id = player.playerId] { SelectApplicant(id).Detach(); }});
    }
  }
  if (chosen) return BuildApplicant(right, *chosen);
  ToolkitUI::EmptyState(right, L::T("Выберите заявку"), "party",
                        L::T("Нажмите на персонажа, чтобы прочитать его сообщение."));
}

void ClanSearchWindow::BuildApplicant(Parent pane, const ClanRecruitPlayer& player) {
  const Ref<Element> text = ToolkitUI::Scroll(pane, "grow board-list");
  ToolkitUI::Text(text, player.name, "title");
  boards::Fact(text, L::T("Класс"), CharacterLobby::ClassName(player.classId));
  boards::Fact(text, L::T("Уровень"), Concat(player.level));
  // A null pointer means the message has not arrived yet, while an empty string means the
  // applicant wrote none. Treating them alike would leave a silent applicant loading forever.
  if (const std::string* message = store.FindMessage(player.playerId)) {
    if (message->empty()) {
      boards::Hint(text, L::T("Без сообщения."));
    } else {
      ToolkitUI::Text(text, *message, "board-quote");
    }
  } else {
    ToolkitUI::Loading(text);
  }
  const Ref<Element> actions = ToolkitUI::Box(pane, "board-actions");
  boards::Hint(actions, L::T("Принять можно персонажа, который сейчас в игре."));
  const Ref<Element> row = ToolkitUI::Box(actions, "row wrap board-buttons");
  // Copied so that the callbacks do not hold on to player, which belongs to the store's list.
  const std::int32_t id = player.playerId;
  // When armed, "Отклонить" must fit beside "Принять": below it, a repeated press could hit what returns there.
  slot.toolkit.Request(row, L::T("Принять"), [this, id] { return AnswerApplicant(id, true); },
                       {.name = "clan-applicant-accept", .kind = ButtonKind::Primary, .enabled = Ready()});
  // The key contains the player id, so a press that armed the button for one applicant is not
  // taken as confirmation for another.
  ArmedButton(
      row, L::T("Отклонить"), Concat("reject-", id), [this, id] { return AnswerApplicant(id, false); },
      {.name = "clan-applicant-reject", .enabled = Ready()}, L::T("Точно?"));
}

// ---- Characters that look for a clan

void ClanSearchWindow::BuildWaiters(Parent page) {
  const Ref<Element> head = ToolkitUI::Box(page, "row wrap clan-filter");
  ToolkitUI::Field(head, "", draftQuery, [this](const std::string& typed) { draftQuery = typed; },
                   {.name = "clan-waiter-name",
                    .classes = "grow board-field",
                    .maxLength = Requests::SearchLength,
                    .placeholder = L::T("Имя персонажа")});
  // The level is kept as typed text, so a field can be empty while it is edited. SearchWaiters
  // turns it into a number when the search starts.
  const auto level = [&](std::string name, std::string& value, std::string hint) {
    ToolkitUI::NumericField(head, "", value, [&value](const std::string& typed) { value = typed; },
                            {.name = std::move(name), .classes = "board-level", .maxLength = LevelDigits})
        ->tooltip = std::move(hint);
  };
  level("clan-waiter-from", draftMinimum, L::T("Уровень от"));
  ToolkitUI::Text(head, "–", "dim board-label");
  level("clan-waiter-to", draftMaximum, L::T("Уровень до"));
  Order(head, {L::T("По имени"), L::T("По стилю"), L::T("По уровню"), L::T("По классу")}, draft.sort, draft.descending,
        [this] { return SearchWaiters(); });
  slot.toolkit.Request(head, L::T("Найти"), [this] { return SearchWaiters(); },
                       {.name = "clan-waiter-find", .enabled = Ready()});

  const Ref<Element> list = ToolkitUI::Scroll(page, "grow board-list");
  const auto& all = store.Waiters();
  // Loading is right even though no wait is checked, because Enter starts a search whenever this
  // tab opens without a list.
  if (!all) {
    ToolkitUI::Loading(list);
    return;
  }
  if (all->empty()) {
    ToolkitUI::EmptyState(list, L::T("Никто не ищет клан"), "party", L::T("Измените уровень или имя в фильтре."));
    return;
  }
  // The whole list is in the store and is cut into pages here, unlike the clan board, where
  // turning a page is a new request. Rows gives a half-open range, so last itself is not drawn.
  const auto [first, last] = waiters.Rows(int(all->size()));
  for (int i = first; i < last; ++i) {
    const ClanRecruitPlayer& player = (*all)[i];
    const Ref<Element> row =
        boards::Row(slot.toolkit, list,
                    {.name = Concat("clan-waiter-", player.playerId),
                     .title = player.name,
                     .detail = Concat(CharacterLobby::ClassName(player.classId), " · ", StyleName(player.karma)),
                     .figure = L::F("Ур. {0}", player.level)});
    // Invites go by name and not by id. The name is copied because the player entry may be
    // replaced before the button is pressed.
    const auto invite = [this, name = player.name] {
      return Track(Action::Invite, [this, name] { return senders::InviteToClanByName(Session(), name); });
    };
    slot.toolkit.Request(
        row, L::T("Пригласить"), invite,
        {.name = Concat("clan-waiter-invite-", player.playerId), .kind = ButtonKind::Weighty, .enabled = Ready()});
  }
  // Must get the same count as Rows above, or the page numbers would not match the rows shown.
  Pager(slot.toolkit, page, waiters, int(all->size()));
}

}  // namespace orvessa
