/*
 * Drives simulated touches, a mouse, keys and text through a few nested boxes and checks which
 * elements hear which events, and in what order. Handlers registered through Note append to one
 * shared string; Heard hands it over and empties it, so an expectation covers what came since the
 * last one. Order matters in the expected strings: they spell out the road an event takes. Several
 * tests rebuild, hide or remove elements in the middle of a press or a focus, and run a frame so
 * that the panel notices.
 */
#include <gtest/gtest.h>

#include "engine/ui/back.h"
#include "runtime/text_numbers.h"
#include "support/engine/panel_tester.h"

namespace engine::ui {
namespace {

using Kind = InputEvent::Kind;

// Carries a number from one focused element to its successor, as a text field does with its caret.
class Counter : public Element {
 public:
  Counter() {
    SetFocusable(true);
    On<TextInput>([this] { ++typed; });
  }
  int typed = 0;

 protected:
  std::any SaveFocusState() const override { return typed; }
  // std::any_cast throws when the state holds another type, so this must name the type that
  // SaveFocusState puts in.
  void RestoreFocusState(const std::any& state) override { typed = std::any_cast<int>(state); }
};

// A window of 300 by 300, in it a row of 200 by 100, in that a cell of 100 by 100.
class Events : public testing::Test {
 protected:
  // The boxes below are built by their initializers before this body runs, so the first frame
  // already lays them out.
  Events() { ui.Frame(); }

  template <class T = Element>
  static Ref<T> Box(const Ref<Element>& parent, std::string_view name, float width = 100, float height = 100) {
    const Ref<T> box = parent->Add<T>();
    box->SetName(name);
    box->Set(style::Width, width).Set(style::Height, height);
    return box;
  }
  // The text is put together here, not when the event comes: an element named "cell" with ":up"
  // appends "cell:up ", even if its name changes later.
  template <class E>
  void Note(std::initializer_list<Ref<Element>> elements, std::string what, Phase phase = Phase::BubbleUp) {
    for (const auto& element : elements) {
      element->On<E>([this, text = Concat(element->Name(), what, " ")] { heard += text; }, phase);
    }
  }
  std::string Heard() { return std::exchange(heard, {}); }

  // Rebuilds the cell as a button with a caption that fills it.
  void RebuildCell(std::string_view name, std::string what) {
    row->Clear();
    cell = Box(row, name);
    Box(cell, "");
    Note<Click>({cell}, std::move(what));
  }

  // The order of these fields matters. The handlers write to heard, so it is built before the
  // panel and outlives it, and each box needs the parent declared before it.
  std::string heard;
  PanelTester ui;
  Ref<Element> window = Box(ui.Root(), "window", 300, 300), row = Box(window, "row", 200), cell = Box(row, "cell");
};

TEST_F(Events, TravelDownAndUpUntilStopped) {
  // One run of the table: the handler of "at" for this phase stops the event, with StopNow if
  // "now" is set and with Stop otherwise. An empty "at" matches no element, so the event runs its
  // whole road.
  struct Case {
    Ref<Element> at;
    Phase phase;
    bool now;
    std::string_view expected;
  };
  // Stop still lets the other handlers of the same element hear: stopped at the row on the way
  // down, the event gives "window> row> ". StopNow cuts those off too and leaves "window> ".
  // Stopped at the cell on the way down, it is still heard there as "cell<", as the target's two
  // phases belong to one stop.
  const Case cases[] = {
      {{}, Phase::BubbleUp, false, "window> row> cell> cell< row< window< "},
      {row, Phase::TrickleDown, false, "window> row> "},
      {row, Phase::TrickleDown, true, "window> "},
      {cell, Phase::TrickleDown, false, "window> row> cell> cell< "},
      {row, Phase::BubbleUp, false, "window> row> cell> cell< row< "},
      {row, Phase::BubbleUp, true, "window> row> cell> cell< "},
  };
  const Case* current = nullptr;
  for (const auto& element : {window, row, cell}) {
    for (Phase phase : {Phase::BubbleUp, Phase::TrickleDown}) {
      // The stopping handler is registered before the noting one. The other way round, the note
      // would be taken before StopNow could silence it. The loop's phase is captured by value,
      // while current is captured by reference, so that each case can switch it.
      element->On<PointerDown>(
          [&, phase](PointerDown& event) {
            EXPECT_EQ(event.target, cell);
            if (event.current == current->at && phase == current->phase) current->now ? event.StopNow() : event.Stop();
          },
          phase);
      Note<PointerDown>({element}, phase == Phase::BubbleUp ? "<" : ">", phase);
    }
  }
  for (const Case& one : cases) {
    current = &one;
    ui.Tap(cell);
    EXPECT_EQ(Heard(), one.expected);
  }
}

TEST_F(Events, APressStaysWithItsElementAndClicksOnlyInsideTheClickArea) {
  // Both rules match the same id with one state, and the hover rule comes second. The 0.5 expected
  // under the press thus also shows that a touch does not count as hovering.
  ui.AddSheet("#row:active { opacity: 0.5 } #row:hover { opacity: 0.1 }");
  Note<PointerMove>({cell}, ":move");
  Note<PointerUp>({cell}, ":up");
  Note<PointerLeave>({cell}, ":leave");
  Note<Click>({row, window}, ":click");
  ui.Press(cell);
  EXPECT_EQ(row->Resolved(style::Opacity), 0.5f);
  EXPECT_TRUE(ui.GetPanel()->IsBusy(window));
  // This point is beyond the row, which is 200 wide, but still in the window. The cell goes on
  // hearing the move and the release, and nobody hears a click, not even the window.
  ui.Move({250, 50});
  EXPECT_EQ(row->Resolved(style::Opacity), 1);
  ui.Release();
  EXPECT_EQ(Heard(), "cell:leave cell:move cell:up ");
  EXPECT_FALSE(ui.GetPanel()->IsBusy(window));

  // Now the finger ends outside the cell but inside the row, so the click goes to the row and
  // bubbles on to the window.
  ui.Drag(cell, {150, 50}, 1);
  EXPECT_EQ(Heard(), "cell:leave cell:move cell:up row:click window:click ");

  // Stopping the press itself takes away the click; the release and the leave are still heard.
  cell->On<PointerDown>([](PointerDown& event) { event.Stop(); });
  ui.Tap(cell);
  EXPECT_EQ(Heard(), "cell:up cell:leave ");
}

TEST_F(Events, TheMouseHoversAndOnlyItsPrimaryButtonClicks) {
  ui.AddSheet("#row:hover { opacity: 0.5 }");
  Note<PointerMove>({cell}, ":move");
  Note<PointerLeave>({cell, row}, ":leave");
  Note<Click>({cell}, ":click");
  Note<Wheel>({window}, ":wheel");
  ui.MoveMouse(cell);
  EXPECT_EQ(row->Resolved(style::Opacity), 0.5f);
  // Both buttons are pressed and released on the cell, yet just one click is expected, that of
  // button 0.
  for (int button : {1, 0}) {
    ui.Inject(Kind::Press, MousePointer, cell, button);
    ui.Inject(Kind::Release, MousePointer, cell, button);
  }
  ui.Wheel(cell, 1);
  EXPECT_EQ(Heard(), "cell:move cell:click window:wheel ");
  // The mouse stays where it is and the row slides out from under it: 150 is more than its height
  // of 100. The next frame has to find that out without any mouse event.
  row->Set(style::Translate, {0, 150});
  ui.Frame();
  EXPECT_EQ(Heard(), "cell:leave row:leave ");
  EXPECT_EQ(row->Resolved(style::Opacity), 1);
}

TEST_F(Events, WhoTakesAPressOverCancelsItForThoseBelowOnly) {
  Note<PointerCancel>({window, row, cell}, ":cancel");
  Note<PointerUp>({window, row, cell}, ":up");
  Note<Click>({window, cell}, ":click");
  // The row takes the pointer on the first move and asks again on the second. Only one cancel is
  // expected, at the cell, so capturing what one already holds must change nothing.
  row->On<PointerMove>([this](PointerMove& event) { row->CapturePointer(event.pointer); });
  ui.Press(cell);
  ui.Move({50, 60});
  ui.Move({50, 70});
  EXPECT_TRUE(row->HasPointer(FirstTouchPointer));
  ui.Release();
  EXPECT_EQ(Heard(), "cell:cancel row:up window:up ");
}

TEST_F(Events, APressThatEndsEarlyIsCancelledAlongItsRoadAndHeardNoMore) {
  Note<PointerCancel>({window, cell}, ":cancel");
  Note<PointerMove>({window}, ":move");
  Note<PointerUp>({window}, ":up");
  Note<Click>({window}, ":click");
  // Four ways to lose a press: the panel lets go of it, the input cancels it, an ancestor is
  // hidden, or an ancestor is disabled.
  const std::function<void()> endings[] = {
      [&] { ui.GetPanel()->ReleasePointer(FirstTouchPointer); },
      [&] { ui.Inject(Kind::Cancel, FirstTouchPointer, cell); },
      [&] { row->Show(false); },
      [&] { row->SetEnabled(false); },
  };
  for (const auto& end : endings) {
    ui.Press(cell);
    end();
    // The frame comes while the row is still hidden or disabled. The row is then restored, so that
    // silence on the later move and release comes from the ended press and not from the row's
    // state.
    ui.Frame();
    row->Show(true);
    row->SetEnabled(true);
    ui.Move({50, 60});
    ui.Release();
    EXPECT_EQ(Heard(), "cell:cancel window:cancel ");
  }
}

TEST_F(Events, ADisabledElementIsStillTheTargetButOnlyItsAncestorsHear) {
  cell->SetEnabled(false);
  Note<Click>({cell}, ":click");
  row->On<Click>([this](Click& event) { heard += Concat("row, for ", event.target->Name()); });
  ui.Tap(cell);
  EXPECT_EQ(heard, "row, for cell");
}

TEST_F(Events, APressOnSomethingDisabledDoesNotComeToLife) {
  Note<Click>({row, cell}, " clicked");
  Note<PointerUp>({cell}, " up");
  cell->SetEnabled(false);
  // The press begins on a disabled cell. Enabling it before the release brings it neither the
  // release nor the click; the row above gets the click.
  ui.Press(cell);
  cell->SetEnabled(true);
  ui.Release();
  EXPECT_EQ(Heard(), "row clicked ");

  cell->SetEnabled(false);
  ui.Press(cell);
  // The new cell is enabled and bears the same name, but inherits nothing from a press on a
  // disabled one. Here the row hears no click either.
  RebuildCell("cell", " clicked");
  ui.Release();
  EXPECT_EQ(Heard(), "");
}

TEST_F(Events, TwoFingersClickTwoButtons) {
  const auto other = Box(window, "other");
  Note<Click>({cell, other}, "");
  ui.Frame();
  ui.Press(cell, 0);
  ui.Press(other, 1);
  EXPECT_EQ(ui.GetPanel()->PointerHolder(FirstTouchPointer + 1), other);
  ui.Release(1);
  ui.Release(0);
  EXPECT_EQ(heard, "other cell ");
}

TEST_F(Events, HandlersMayChangeTheRoadAndEachOther) {
  Subscription once, doomed;
  // The handler drops its own subscription and then still writes to heard, so its closure has to
  // live until the call returns. The handler added to the window meanwhile waits for the next
  // event, and the dropped one on the row is skipped at once.
  once = cell->Listen<PointerDown>([&] {
    Note<PointerDown>({window}, ":late");
    once = {};
    doomed = {};
    heard += "once ";
  });
  doomed = row->Listen<PointerDown>([&] { heard += "doomed "; });
  Note<PointerDown>({cell, row, window}, "");
  ui.Tap(cell);
  EXPECT_EQ(Heard(), "once cell row window ");

  Owned<Element> kept;
  // The cell leaves the tree while the event is on its way down, but kept holds it alive, so it
  // still hears the event, as do its former ancestors.
  once = window->Listen<PointerDown>([&] { kept = cell->Remove(); }, Phase::TrickleDown);
  ui.Tap(cell);
  EXPECT_EQ(Heard(), "cell row window window:late ");

  row->Insert(0, std::move(kept));
  ui.Frame();
  // Here the removed row is not kept, so it and the cell are gone before their turn, and the road
  // goes on with the window alone.
  once = window->Listen<PointerDown>([&] { row->Remove(); }, Phase::TrickleDown);
  ui.Tap(cell);
  EXPECT_EQ(Heard(), "window window:late ");
}

TEST_F(Events, TheFocusFollowsPressesAndTab) {
  const auto hidden = Box(window, "hidden"), skipped = Box(window, "skipped"), last = Box(window, "last");
  for (const auto& element : {row, hidden, last}) element->SetFocusable(true);
  // The second argument takes the element out of the Tab order, while Focus() still reaches it.
  skipped->SetFocusable(true, false);
  hidden->Show(false);
  Note<FocusIn>({row, hidden, skipped, last}, "+");
  Note<FocusOut>({row, skipped, last}, "-");
  Note<Submit>({window}, ":submit");
  // The cell cannot take the focus, so the tap gives it to the row. Down changes nothing, the
  // first Tab passes over the hidden and the skipped box, and the second wraps round to the row.
  ui.Tap(cell);
  ui.PressKey(Key::Enter);
  ui.PressKey(Key::Down);
  ui.PressKey(Key::Tab);
  ui.PressKey(Key::Tab);
  EXPECT_EQ(Heard(), "row+ window:submit row- last+ last- row+ ");
  skipped->Focus();
  ui.PressKey(Key::Tab, {.shift = true});
  EXPECT_EQ(Heard(), "row- skipped+ skipped- row+ ");
  ui.Tap({700, 50});
  EXPECT_EQ(Heard(), "row- ");

  last->Focus();
  // Disabling an ancestor takes the focus away, and with no focus the key goes to the root.
  window->SetEnabled(false);
  ui.Root()->On<KeyDown>([this](KeyDown& event) { heard += event.target == ui.Root() ? "root" : "other"; });
  ui.PressKey(Key::Enter);
  EXPECT_EQ(Heard(), "last+ last- root");
}

TEST_F(Events, BackGoesDownFromTheTopmostWhereverTheFocusIs) {
  // The card is added to the root after the window and so lies above it. While shown, it hears
  // Back first and stops it, whether or not the window has the focus.
  const auto question = Box(window, "question"), card = Box(ui.Root(), "card");
  window->SetFocusable(true);
  Note<Back>({window, question, card}, "");
  card->On<Back>([](Back& event) { event.Stop(); });
  ui.PressKey(Key::Escape);
  window->Focus();
  ui.PressKey(Key::Escape);
  EXPECT_EQ(Heard(), "card card ");
  card->Show(false);
  ui.PressKey(Key::Escape);
  EXPECT_EQ(Heard(), "question window ");
}

TEST_F(Events, APressGoesOverToTheRebuiltButtonOfTheSameNameOnly) {
  ui.AddSheet(":active { opacity: 0.5 }");
  Note<PointerCancel>({window}, ":cancel");
  // Each case gives the name before, the name after, whether a second element shares the new name,
  // and what is heard. Only one same, unique, non-empty name carries the press over; otherwise the
  // window hears a cancel.
  const std::tuple<std::string_view, std::string_view, bool, std::string_view> cases[] = {
      {"buy", "buy", false, "buy:new "},
      {"", "", false, "window:cancel "},
      {"buy-1", "buy-2", false, "window:cancel "},
      {"buy", "buy", true, "window:cancel "},
  };
  for (const auto& [before, after, twice, expected] : cases) {
    RebuildCell(before, ":old");
    ui.Frame();
    ui.Press(cell);
    RebuildCell(after, ":new");
    // The twin is 0 high, so it takes no room and can only matter by its name.
    if (twice) Box(row, after, 100, 0);
    ui.Frame();
    EXPECT_EQ(cell->Resolved(style::Opacity) < 1, expected.ends_with("new ")) << before;
    ui.Release();
    EXPECT_EQ(Heard(), expected) << before;
  }
}

TEST_F(Events, ATapWithinOneFrameSurvivesARebuildByItsOwnPress) {
  RebuildCell("buy", ":old");
  // The press replaces the very button it landed on, while it is still being delivered. The
  // release must then click the new one.
  window->On<PointerDown>([this] { RebuildCell("buy", ":new"); });
  ui.Frame();
  ui.Inject(Kind::Press, FirstTouchPointer, cell);
  ui.Release();
  EXPECT_EQ(heard, "buy:new ");
}

TEST_F(Events, TheFocusGoesOverToTheRebuiltElementWithItsState) {
  std::function<void()> rebuild = [&] {
    row->Clear();
    // Each text first raises the counter's own number, then replaces the counter. Reaching 3 takes
    // a handover of the state after every sign, even though "2" and "3" are injected together.
    Box<Counter>(row, "amount")->On<TextInput>(rebuild);
  };
  rebuild();
  ui.Get("#amount")->Focus();
  ui.Type("1");
  for (const char* sign : {"2", "3"}) ui.GetEngine().input.Inject({.kind = Kind::Text, .text = sign});
  ui.GetEngine().input.Inject({.kind = Kind::Composing, .text = "ni"});
  window->Next(rebuild);
  ui.Frame();
  EXPECT_TRUE(ui.Get("#amount")->HasFocus());
  EXPECT_EQ(ui.Get<Counter>("#amount")->typed, 3);
  EXPECT_TRUE(ui.GetPanel()->IsBusy(row));

  // A plain element of the same name ends the focus. A Counter that comes back a frame later does
  // not regain it.
  row->Clear();
  Box(row, "amount")->SetFocusable(true);
  ui.Frame();
  rebuild();
  ui.Frame();
  EXPECT_FALSE(ui.GetPanel()->Focused()) << "another type is no successor, and then the focus has ended";
  EXPECT_FALSE(ui.GetPanel()->IsBusy(row));
}

}  // namespace
}  // namespace engine::ui
