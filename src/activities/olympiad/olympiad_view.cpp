/*
 * Draws the arena window from state that the window and the combat world already hold; drawing
 * itself sends nothing. Build puts three blocks into the body from top to bottom: what the player
 * is doing now, the arenas with their fighters, and the general actions. The buttons hand their
 * work to the coroutines of the window or the world, and their enabled flags mirror the conditions
 * under which those have something to do.
 */
#include "activities/olympiad/olympiad_window.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// The texts by the server's numbers.
constexpr CodedText ArenaStates[] = {
    {829, L::N("Идёт бой")}, {906, L::N("Ожидание")}, {907, L::N("Отсчёт")}, {908, L::N("Завершается")}};

}  // namespace

WindowFrame OlympiadWindow::Frame() const {
  return {.title = L::T("Олимпиада"), .sheet = "MobileInterface/CombatWorld", .classes = "cw-window", .maxWidth = 720};
}

void OlympiadWindow::Key(ViewKey& key) const {
  // The arena list and the remembered NPC numbers are not added themselves: the methods that
  // change them also raise revision. The other values change without it.
  key.Add(revision, world.Observation().Revision(), world.arena, watch.current.arena, request.Pending(),
          world.ExitPending());
}

void OlympiadWindow::Build(const ToolkitWindow& window) {
  window.body->AddClass("cw-body");
  BuildStatus(window.body);
  BuildArenas(window.body);
  BuildActions(window.body);
}

void OlympiadWindow::BuildStatus(Parent body) {
  const ObservationStore& observation = world.Observation();
  std::string text = observation.InMatch() ? L::T("Идёт ваш бой на Олимпиаде") : L::T("Бои Большой Олимпиады");
  if (observation.Kind() == ObservationKind::Tower) text = L::T("Вы в режиме наблюдения");
  // The later checks override the earlier text. Arena numbers start at 0, so arena 0 is shown as
  // 1, and -1 gives the text without a number.
  if (observation.Kind() == ObservationKind::Olympiad)
    text = world.arena < 0 ? L::T("Вы наблюдаете за ареной") : L::F("Вы наблюдаете за ареной {0}", world.arena + 1);
  const Ref<Element> row = ToolkitUI::Box(body, "row cw-status");
  row->Add<ToolkitGlyph>("star")->AddClass("cw-status-icon");
  ToolkitUI::Text(row, text, "grow cw-status-text");
  // Offered for the tower as well as for an arena. It is disabled while an exit is pending, so
  // that a second press does not ask again.
  if (observation.Watching())
    slot.toolkit.Request(
        row, world.ExitPending() ? L::T("Выходим…") : L::T("Выйти"), [this] { return world.LeaveObservation(); },
        {.name = "olympiad-leave", .classes = "cw-small cw-danger", .enabled = Online() && !world.ExitPending()});
}

void OlympiadWindow::BuildArenas(Parent body) {
  const Ref<Element> rows = ToolkitUI::Scroll(body, "commerce-scroll cw-scroll");
  rows->SetName("olympiad-arenas");
  for (const OlympiadArena& arena : arenas) BuildArena(rows, arena);
  // An empty list has three meanings, told apart below: the server sent a list without arenas, the
  // answer is still awaited, or no list was received and the player must first talk to the NPC.
  if (!arenas.empty()) return;
  if (listKnown) {
    ToolkitUI::EmptyState(rows, L::T("Сейчас арены не готовы"), "star", L::T("Бои идут только в часы Олимпиады."));
  } else if (request.Pending()) {
    ToolkitUI::Loading(rows);
  } else {
    ToolkitUI::EmptyState(
        rows, L::T("Список боёв выдаёт Распорядитель Олимпиады"), "star",
        L::T("Поговорите с ним в любом городе и выберите наблюдение за играми — арены откроются здесь."));
  }
}

void OlympiadWindow::BuildArena(Parent rows, const OlympiadArena& arena) {
  const bool watching = world.Observation().Kind() == ObservationKind::Olympiad;
  // While the watched arena is not known, world.arena is -1 and the player may be watching with no
  // row marked.
  const bool here = watching && world.arena == arena.id;
  const Ref<Element> row = ToolkitUI::Box(rows, "row commerce-item-row cw-arena");
  row->SetName(Concat("olympiad-arena-", arena.id));
  row->ToggleClass("cw-current commerce-chosen", here);
  ToolkitUI::Text(row, L::F("Арена {0}", arena.id + 1), "cw-arena-number");
  // A state without an entry in ArenaStates gets no chip. State 829, for example, gives "Идёт бой"
  // with the class cw-state-829.
  if (const auto state = AnswerText(ArenaStates, arena.state))
    ToolkitUI::Text(row, *state, Concat("cw-chip cw-state-", arena.state));
  ToolkitUI::Text(row, arena.HasPlayers() ? Concat(arena.first, "  —  ", arena.second) : L::T("бой не начат"),
                  arena.HasPlayers() ? "grow cw-arena-players" : "grow cw-arena-players dim");
  if (here) {
    ToolkitUI::Text(row, L::T("Вы здесь"), "cw-chip cw-here");
    return;
  }
  // Watching needs a list that came from an NPC or an observation already going on. A pending
  // choice disables the buttons of all rows, as one arena is awaited at a time.
  const bool possible = Online() && !watch.Pending() && (listNpc != 0 || watching);
  // The press handler copies the id because the next list replaces the vector that arena refers
  // to.
  slot.toolkit.Request(
      row, watch.current.arena == arena.id ? L::T("Переход…") : L::T("Смотреть"),
      [this, id = arena.id] { return WatchArena(id); },
      {.name = Concat("olympiad-watch-", arena.id), .classes = "cw-small cw-watch", .enabled = possible});
}

void OlympiadWindow::BuildActions(Parent body) {
  const Ref<Element> row = ToolkitUI::Box(body, "row wrap cw-actions");
  const auto options = [](std::string name, bool enabled) {
    return ButtonOptions{.name = std::move(name), .classes = "cw-small", .enabled = enabled};
  };
  // Without a route to the list, as CanRefresh finds it, the button stays visible but disabled.
  slot.toolkit.Request(
      row, L::T("Обновить"), [this] { return Refresh(); },
      options("olympiad-refresh", Online() && CanRefresh() && !request.Pending()));
  slot.toolkit.Request(
      row, L::T("Сезон и мои очки"), [this] { return AskSeason(); }, options("olympiad-season", Online()));
  if (slot.Has(GameWindowKind::Ranking))
    slot.toolkit.Button(
        row, L::T("Рейтинг"), [this] { slot.Open(GameWindowKind::Ranking); }, options("olympiad-ranking", Online()));
  // Hidden during a list request: a silent refresh waits for the same page of the same NPC, and
  // TakePage would use it up instead of letting the player see it.
  if (backNpc != 0 && !request.Pending())
    slot.toolkit.Request(
        row, L::T("К распорядителю"), [this, npc = backNpc] { return TalkToManager(npc); },
        options("olympiad-manager", Online()));
}

}  // namespace orvessa
