/*
 * Shows a bar below the target's card while the player watches, or fights in a match with a known
 * fighter. The update for each frame first decides whether the bar exists, then places it, then
 * rewrites the header and the fighters separately, each only when its remembered key differs from
 * the status. Building clears those keys, so a new bar is filled in the same frame.
 */
#include "hud/observation/observation_bar.h"

#include "hud/arrangement/hud_geometry.h"
#include "protocol/localization.h"
#include "state/lobby/character_lobby.h"
#include "ui/shell/combat_world_bar.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

using Status = ObservationStatus;

constexpr float Gap = 8;

Ref<Element> Part(ToolkitUI::Parent parent, std::string_view classes) {
  return ToolkitUI::Ignored(ToolkitUI::Box(parent, classes));
}

Ref<Label> Line(ToolkitUI::Parent parent, std::string_view classes) {
  return ToolkitUI::Ignored(ToolkitUI::Text(parent, {}, classes));
}

// Returns the fill of the meter.
Ref<Element> ObservationMeter(ToolkitUI::Parent card, std::string_view kind) {
  return Part(Part(card, Concat("cw-meter ", kind)), "cw-meter-fill");
}

// A maximum below 1 gives an empty meter instead of a division by zero. Otherwise the share is
// clamped: 450 of 600 fills 75 percent, and 700 of 600 fills 100.
void SetObservationMeter(const Ref<Element>& fill, int value, int maximum) {
  fill->Set(style::Width, Percent(maximum < 1 ? 0 : 100 * Clamp(float(value) / float(maximum), 0, 1)));
}

// Arenas count from 0, so arena 0 is shown as 1, while -1 gives the title without a number.
std::string TitleOf(const Status& status) {
  if (!status.Watching()) return L::T("Бой Олимпиады");
  if (status.kind == Status::Kind::Tower) return L::T("Наблюдение");
  return status.arena < 0 ? L::T("Наблюдение · Олимпиада") : L::F("Наблюдение · арена {0}", status.arena + 1);
}

// The state of the exit outranks the camera hint. With no exit asked for, a player who only fights
// gets an empty text, and WriteHeader then hides the line.
std::string HintOf(const Status& status) {
  if (status.exit == Status::Exit::Failed) return L::T("Сервер не ответил. Можно повторить или скрыть панель.");
  if (status.exit == Status::Exit::Pending) return L::T("Возвращаемся…");
  return status.Watching() ? L::T("Джойстик двигает камеру, щипок меняет масштаб") : "";
}

}  // namespace

void ObservationBar::UpdateObservationBar(const Status* status) {
  const auto known = [](const Status::Fighter& fighter) { return fighter.objectId != 0; };
  if (!status || !(status->Watching() || (status->inMatch && std::ranges::any_of(status->fighters, known))))
    return bar.reset();
  // The labels of the buttons are set only while building, so a new language needs a new bar.
  if (std::exchange(language, L::Revision()) != L::Revision()) bar.reset();
  if (!bar) BuildObservationBar();
  PlaceUnderTarget();
  // The exit and the arena are part of the key because the revision counts only the changes of
  // `kind` and `inMatch`.
  const auto header = std::tuple(status->revision, status->exit, status->arena);
  if (std::exchange(shownHeader, header) != header) WriteHeader(*status);
  if (std::exchange(shownFighters, status->fighterRevision) != status->fighterRevision) WriteFighters(*status);
}

// The target's card above grows with its options.
void ObservationBar::PlaceUnderTarget() {
  const float top = SeenIn((*bar)->Parent(), c.document.hud->Find("#hud-target")).MaxY() + Gap;
  if (std::exchange(shownTop, top) != top) (*bar)->Set(style::Top, top);
}

void ObservationBar::BuildObservationBar() {
  shownTop.reset();
  shownHeader.reset();
  shownFighters.reset();
  const HudElement& root = bar.emplace(ToolkitUI::Ignored(CombatWorldBar(c.engine, c.document, "observation-bar")));
  root->Show(true);
  const Ref<Element> head = Part(root, "cw-bar-head");
  ToolkitUI::Ignored(head->Add<ToolkitGlyph>("star"))->AddClass("cw-bar-icon");
  const Ref<Element> copy = Part(head, "cw-bar-copy");
  title = Line(copy, "cw-bar-title");
  hint = Line(copy, "cw-bar-hint");
  // The hook is captured by reference, so one that is set after the bar was built still takes
  // effect.
  const auto calling = [](const std::function<void()>& hook) {
    return [&hook] {
      if (hook) hook();
    };
  };
  leave = ToolkitUI::HudButton(head, L::T("Выйти"), calling(leaveObservation),
                               {.name = "observation-leave", .kind = ButtonKind::Primary, .classes = "cw-bar-button"});
  dismiss = ToolkitUI::HudButton(head, L::T("Скрыть"), calling(dismissObservation),
                                 {.name = "observation-dismiss", .classes = "cw-bar-button"});
  fighters = Part(root, "cw-fighters");
  for (Card& card : cards) {
    card.root = Part(fighters, &card == &cards[0] ? "cw-fighter cw-fighter-blue" : "cw-fighter cw-fighter-red");
    card.name = Line(card.root, "cw-fighter-name");
    card.cp = ObservationMeter(card.root, "cw-meter-cp");
    card.hp = ObservationMeter(card.root, "cw-meter-hp");
  }
}

void ObservationBar::WriteHeader(const Status& status) {
  title->SetText(TitleOf(status));
  hint->SetText(HintOf(status));
  hint->Show(!hint->Text().empty());
  leave->Show(status.Watching());
  // A failed exit enables the button again for another try, and the button that hides the bar then
  // appears beside it.
  leave->SetEnabled(status.exit != Status::Exit::Pending);
  dismiss->Show(status.exit == Status::Exit::Failed);
}

void ObservationBar::WriteFighters(const Status& status) {
  bool any = false;
  for (std::size_t side = 0; side < cards.size(); ++side) {
    const Status::Fighter& fighter = status.fighters[side];
    const Card& card = cards[side];
    // The player's own card stays hidden, so his own match lists only the opponent. With neither
    // card shown, the whole row is hidden.
    const bool shown = fighter.objectId != 0 && fighter.objectId != c.Stores().world.PlayerId();
    card.root->Show(shown);
    any |= shown;
    card.name->SetText(fighter.classId > 0 ? Concat(fighter.name, " · ", CharacterLobby::ClassName(fighter.classId))
                                           : fighter.name);
    SetObservationMeter(card.cp, fighter.cp, fighter.maxCp);
    SetObservationMeter(card.hp, fighter.hp, fighter.maxHp);
  }
  fighters->Show(any);
}

}  // namespace orvessa
