/*
 * Shows a running or coming duel as a card on the HUD, with meters for each opponent, a clock and
 * a surrender button. BuildDuelCard creates the elements once, hidden, and a timer then polls the
 * duel store four times a second through a CardView. The view remembers the revisions that it last
 * drew: a new store revision rebuilds the rows, while a new stats revision only refills the
 * meters.
 */
#include "community/duel/duel_card.h"

#include <cmath>

#include "data/tables/class_name_catalog.h"
#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/numbers.h"
#include "ui/presses/second_press.h"
#include "ui/toolkit/live_meter.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.25, SurrenderSeconds = 3;
constexpr float TargetGap = 4;
constexpr float LowestShare = 0.5f;  // of the screen, above the upper edge of the card

std::string OpponentTitle(const DuelOpponent& opponent) {
  const std::string className = ClassNameCatalog::Name(opponent.classId);
  return Concat(opponent.name, "  ·  ",
                className.empty() ? L::F("ур. {0}", opponent.level) : L::F("ур. {0} · {1}", opponent.level, className));
}

// The state of one card, owned by its timer.
struct CardView {
  struct Row {
    LiveMeter cp, hp;
  };

  void Refresh() {
    const bool shown = card.store.Phase() != DuelPhase::None;
    // Runs only when the card appears or disappears. Replacing `surrender` drops a first press
    // left over from the previous duel, so it cannot count towards the next one.
    if (std::exchange(visible, shown) != shown) {
      box->Show(shown);
      surrender = {SurrenderSeconds};
      ShowSurrender();
    }
    if (!shown) return;
    PlaceUnderTarget();
    if (const auto now = card.store.Revision(); std::exchange(revision, now) != now) BuildRows();
    if (const auto now = card.store.StatsRevision(); std::exchange(statsRevision, now) != now) ShowPoints();
    ShowClock();
    // A first press runs out with time and without an event. `armed` is what the button currently
    // shows, so the text is reset once when the two differ.
    if (armed && surrender.Armed(clock.Now()).empty()) ShowSurrender();
  }

  // On a phone there is no room below an unfolded target: the card would cover the skills, so it is hidden meanwhile.
  void PlaceUnderTarget() const {
    const Ref<Element> target = box->Parent()->Find(".target");
    const bool there = target && target->IsVisible() && target->LayoutRect().height > 0;
    // A target that ends at 120 puts the card at 124; without a visible target it sits at 4. If
    // the parent is 400 high, the limit is 200, so a target that ends at 210 hides the card.
    const float top = (there ? target->LayoutRect().MaxY() : 0) + TargetGap;
    const bool hasRoom = top < box->Parent()->LayoutRect().height * LowestShare;
    // Uses visibility, apart from Show(), which tells whether there is a duel at all; the two
    // conditions do not overwrite each other.
    box->Set(style::Top, top).Set(style::Visibility, hasRoom ? Visibility::Visible : Visibility::Hidden);
  }

  void BuildRows() {
    const DuelStore& store = card.store;
    title->SetText(store.Phase() == DuelPhase::Preparing ? L::T("Подготовка к дуэли")
                   : store.PartyDuel()                   ? L::T("Групповая дуэль")
                                                         : L::T("Дуэль"));
    rows->Clear();
    meters.clear();
    // The new meters are still empty. Resetting the revision makes Refresh fill them in the same
    // pass, even if the points have not changed, so its check of the store revision must stay
    // before that of the stats.
    statsRevision = -1;
    if (store.Opponents().empty()) {
      const std::string& name = store.PendingOpponent();
      ToolkitUI::Text(rows, name.empty() ? L::T("Ждём соперника") : L::F("Соперник: {0}", name), "duel-hud-pending");
    }
    for (const DuelOpponent& opponent : store.Opponents()) {
      const Ref<Element> row = ToolkitUI::Box(rows, "duel-hud-row");
      ToolkitUI::Text(row, OpponentTitle(opponent), "duel-hud-name");
      meters.push_back({LiveMeter(row, "cp duel-hud-meter"), LiveMeter(row, "hp duel-hud-meter")});
    }
  }

  // Meters and opponents are paired by index. This holds as long as a change in the list of
  // opponents also raises the store's Revision, because the rows are then rebuilt first.
  void ShowPoints() {
    for (std::size_t i = 0; i < meters.size(); ++i) {
      const DuelOpponent& opponent = card.store.Opponents()[i];
      meters[i].cp.Show(opponent.cp, opponent.maxCp, "CP");
      meters[i].hp.Show(opponent.hp, opponent.maxHp, "HP");
    }
  }

  void ShowClock() {
    const std::optional<double> left = card.secondsLeft();
    // Rounds up, so 75.2 seconds left show as 1:16 in a fight. Without a time the value is -1 and
    // the text is empty. As the card refreshes several times a second, the label is only touched
    // when the whole number changes.
    const int now = left ? TruncateTo<int>(std::ceil(*left)) : -1;
    if (std::exchange(seconds, now) == now) return;
    time->SetText(now < 0 ? ""
                  : card.store.Phase() == DuelPhase::Fighting
                      ? Format(Culture::Invariant(), "{0}:{1:D2}", now / 60, now % 60)
                      : L::F("через {0} с", now));
  }

  // Returns true for the second press.
  bool PressSurrender() {
    const bool second = surrender.Press("surrender", clock.Now());
    ShowSurrender();
    return second;
  }

  void ShowSurrender() {
    armed = !surrender.Armed(clock.Now()).empty();
    button->SetText(armed ? L::T("Точно?") : L::T("Сдаться"));
    button->ToggleClass("danger", armed);
  }

  DuelCard card;
  // Held by reference, so the client that owns the clock must outlive the card.
  const Clock& clock;
  Ref<Element> box, rows;
  Ref<Label> title, time;
  Ref<ui::Button> button{};
  std::vector<Row> meters{};
  SecondPress surrender{SurrenderSeconds};
  bool visible = false, armed = false;
  std::int64_t revision = -1, statsRevision = -1;
  int seconds = -1;
};

}  // namespace

void BuildDuelCard(WindowSlot& slot, ToolkitUI::Parent hud, DuelCard card) {
  const Ref<Element> box = ToolkitUI::Box(hud, "duel-hud glass");
  box->SetName("hud-duel");
  box->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/Social"));
  ToolkitDecoration::Surface(box, "ornate");
  box->Show(false);
  const Ref<Element> head = ToolkitUI::Box(box, "row duel-hud-head");
  ToolkitUI::Ignored(head->Add<ToolkitGlyph>("attack"))->AddClass("duel-hud-icon");
  const Ref<Label> title = ToolkitUI::Ignored(ToolkitUI::Text(head, "", "duel-hud-title"));
  const Ref<Label> time = ToolkitUI::Ignored(ToolkitUI::Text(head, "", "duel-hud-clock"));
  const auto view = std::make_shared<CardView>(CardView{.card = std::move(card),
                                                        .clock = slot.client.clock,
                                                        .box = box,
                                                        .rows = ToolkitUI::Box(box, "duel-hud-rows"),
                                                        .title = title,
                                                        .time = time});
  const auto surrender = [view] { return view->PressSurrender() ? view->card.surrender() : Task<>::Done(); };
  // The handler needs the view, so the button is made after it and put in afterwards. This must
  // happen before the first Refresh, which already uses the button if a duel is on.
  view->button = slot.toolkit.HudRequest(head, L::T("Сдаться"), surrender,
                                         {.name = "hud-duel-surrender",
                                          .kind = ButtonKind::Weighty,
                                          .classes = "duel-hud-surrender",
                                          .hint = L::T("Сдаться: дуэль засчитается как поражение")});
  view->Refresh();
  // The timer and the surrender handler share ownership of the view, which keeps it alive after
  // this function returns.
  box->Every(RefreshSeconds, [view] { view->Refresh(); });
}

}  // namespace orvessa
