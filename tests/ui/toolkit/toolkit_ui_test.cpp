/*
 * Drives the toolkit's widgets with simulated fingers, mouse, keys and passing time, and checks
 * what their callbacks hear and where the elements lie. The fixture puts a screen layer and a
 * tooltip layer above it into one guarded panel; tests build widgets in the first, and cards and
 * messages appear in the second. Many tests are about when a press on a weighty button counts,
 * which depends on how long the player could see that button in that place. The waits and frames
 * between building, moving and tapping are therefore part of what is tested, and changing one can
 * change the expected result.
 */
#include "ui/toolkit/toolkit_ui.h"

#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "engine/ui/subject.h"
#include "runtime/text.h"
#include "settings/sound/game_audio_settings.h"
#include "support/engine/panel_tester.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/hover_hint.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"

namespace orvessa {
namespace {

// Describes the elements as "class[children]", with the text of a label in place of its children.
std::string Outline(const Ref<Element>& parent) {
  std::vector<std::string> children;
  for (int i = 0; i < parent->Count(); ++i) {
    const Ref<Element> child = parent->Child(i);
    const Ref<Label> label = RefAs<Label>(child);
    // A label ends the recursion with its text, and another element without children gives empty
    // brackets. A "stat" element with the labels "a:" and "1" becomes "stat[a:|1]". The prefix
    // "tooltip-" is cut from the classes to keep the expected texts short.
    children.push_back(label ? label->Text()
                             : Concat(Replace(child->Classes(), "tooltip-", ""), '[', Outline(child), ']'));
  }
  return Join(children, "|");
}

class Toolkit : public testing::Test {
 protected:
  Toolkit() {
    player.Root()->AddSheet(player.GetEngine().panels.LoadSheet("MobileInterface/DefaultRuntimeTheme"));
    // The tooltip layer lies over the screen layer, and the tests tap through it, so the layers
    // themselves must not take presses.
    for (const auto& layer : {screen, tooltips}) ToolkitUI::Ignored(layer)->AddClass("layer");
    GuardPresses(player.GetPanel());
  }

  PanelTester player;
  // The order of the two matters: the tooltips are added later and so lie above the screen.
  Ref<Element> screen = player.Root()->Add(), tooltips = player.Root()->Add();
  int rebuilds = 0;
  // Declared last because it is built from the tooltip layer and its callback writes to the
  // counter. Here a rebuild is only counted; tests that need one build their elements again
  // themselves.
  ToolkitUI toolkit{tooltips, [this] { ++rebuilds; }};
};

TEST_F(Toolkit, ARequestThatFailsShowsWhyAndAsksForTwoRebuilds) {
  int sounds = 0;
  const Subscription sound = GameAudioSettings::InterfaceClicked().Subscribe([&] { ++sounds; });
  const auto button = toolkit.Request(screen, "Принять", []() -> Task<> { throw DataError("<b>нет</b>"); },
                                      {.kind = ButtonKind::Accept});
  EXPECT_EQ(button->Classes(), "dialog-action answer-accept");
  // Classes given by the caller stand alone, without the usual class of a button.
  EXPECT_EQ(toolkit.Button(screen, "", [] {}, {.classes = "item-cell"})->Classes(), "item-cell");
  // An accepting button is weighty and ignores presses while it is new, so the tap has to wait.
  player.Wait(0.5);
  player.Tap(button);
  player.Frame();
  EXPECT_EQ(std::tie(sounds, rebuilds), std::tuple(1, 2));
  // The message of the error is shown letter for letter, and its tags are not taken for markup.
  EXPECT_EQ(player.Get<Label>(".tooltip-text")->ShownText(), "<b>нет</b>");

  // While the message is open, a tap on the button leaves it open, and a tap elsewhere closes it.
  // The sound count stays at 1, so neither of them was a click.
  player.Tap(button);
  EXPECT_GT(tooltips->Count(), 0) << "that press was meant for the button again";
  player.Tap(Vec2(790, 20));
  EXPECT_EQ(tooltips->Count(), 0);
  EXPECT_EQ(sounds, 1);
}

TEST_F(Toolkit, AWeightyButtonHearsNothingWhileItsListMoves) {
  int heard = 0;
  const Ref<ScrollView> list = ToolkitUI::Scroll(screen);
  for (int row = 0; row < 60; ++row)
    toolkit.Button(list, Concat("Принять ", row), [&] { ++heard; },
                   {.name = Concat("row-", row), .kind = ButtonKind::Weighty});
  player.Wait(1);
  // The wheel sets the list moving, and a tenth of a second later it is still on its way. A tap
  // now could hit a row the player did not aim at.
  player.Wheel("#row-5", -3);
  player.Wait(0.1);
  ASSERT_GT(list->Scroll().y, 20);
  player.Tap("#row-9");
  EXPECT_EQ(heard, 0);
  const float before = list->Scroll().y;
  player.Press("#row-9");
  EXPECT_EQ(player.Get("#row-9")->Resolved(style::Translate), Offset()) << "it looks pressed";
  player.Move("#row-7");
  // The finger rests for a second before it lifts, so the list has come to a stop and the tap that
  // follows counts.
  player.Wait(1);
  player.Release();
  EXPECT_GT(list->Scroll().y, before + 20) << "a second swipe scrolls on";
  player.Tap("#row-9");
  EXPECT_EQ(heard, 1);
}

// Hiding and showing the element above moves the button away and back, and then a growing number
// of slow frames passes. CountsPresses makes a promise: if it says yes, the very next press has to
// be heard.
TEST_F(Toolkit, AWeightyButtonThatCountsPressesCountsTheNextThoughFramesAreSlow) {
  constexpr double LongFrame = 0.3;
  const Ref<Element> above = ToolkitUI::Box(screen);
  above->Set(style::Height, 60);
  int heard = 0;
  const Ref<ui::Button> buy = toolkit.Button(screen, "Купить", [&] { ++heard; }, {.kind = ButtonKind::Primary});
  for (int frames = 0; frames < 5; ++frames) {
    player.Wait(2);
    player.Tap(buy);
    for (const bool shown : {false, true}) {
      above->Show(shown);
      player.Frame(LongFrame);
    }
    for (int frame = 0; frame < frames; ++frame) player.Frame(LongFrame);
    heard = 0;
    const bool counts = CountsPresses(buy);
    // Press and release arrive without a frame between them, as they do when a whole tap fits into
    // one slow frame.
    for (const auto kind : {InputEvent::Kind::Press, InputEvent::Kind::Release})
      player.Inject(kind, FirstTouchPointer, buy);
    player.Frame(LongFrame);
    // The button may still refuse, but then CountsPresses has to have said so.
    EXPECT_TRUE(heard == 1 || !counts) << frames;
  }
  // After four more frames, 1.2 seconds, the press has to count. Without this check the loop would
  // also pass with a button that is always deaf.
  EXPECT_EQ(heard, 1);
}

TEST_F(Toolkit, ADoubleTapSpendsOnce) {
  int steps = 0, purchases = 0;
  const Ref<ui::Button> more = toolkit.Button(screen, "+", [&] { ++steps; }),
                        buy = toolkit.Button(screen, "Купить", [&] { ++purchases; }, {.kind = ButtonKind::Primary});
  player.Wait(1);
  // The plain button takes both taps as two steps. The weighty one takes the first alone and
  // listens again after half a second.
  for (const Ref<ui::Button>& button : {more, more, buy, buy}) player.Tap(button);
  EXPECT_EQ(std::pair(steps, purchases), std::pair(2, 1));
  player.Wait(0.5);
  player.Tap(buy);
  EXPECT_EQ(purchases, 2);
}

TEST_F(Toolkit, TheSecondHalfOfADoubleTapDoesNotPressAWeightyButtonThatLayBelow) {
  std::string heard;
  const auto put = [&](std::string_view name, ButtonKind kind, float left) {
    const Ref<ui::Button> button = toolkit.Button(screen, name, [&heard, name] { heard += name; }, {.kind = kind});
    button->Set(style::Position, Position::Absolute).Set(style::Left, left).Set(style::Top, 100);
    button->Set(style::Width, 200).Set(style::Height, 60);
    return button;
  };
  put("below", ButtonKind::Primary, 250);
  // The lower button spans x 250 to 450 and the upper one 100 to 300, so a finger at 280 hits the
  // upper one first and the lower one once the upper is gone.
  const Vec2 finger(280, 130);
  const struct {
    const char* above;
    ButtonKind kind;
    double held;
  } cases[] = {{"question", ButtonKind::Danger, 0},
               {"question, after a long press", ButtonKind::Danger, 0.6},
               {"button of a card", ButtonKind::Plain, 0}};
  for (const auto& [name, kind, held] : cases) {
    const Ref<ui::Button> above = put(name, kind, 100);
    player.Wait(1);
    player.Press(finger);
    player.Wait(held);
    player.Release();
    above->Remove();
    player.Frame();
    // This is the second tap of the pair. It lands on the lower button, and what was heard still
    // has to be the name of the upper one alone.
    player.Tap(finger);
    EXPECT_EQ(std::exchange(heard, ""), name);
    player.Wait(1);
    player.Tap(finger);
    EXPECT_EQ(std::exchange(heard, ""), "below");
  }
}

TEST_F(Toolkit, APressCountsWhereThePlayerHasMadeRoomForAnotherElementHimself) {
  std::string heard;
  const Ref<ScrollView> list = ToolkitUI::Scroll(screen);
  for (int row = 0; row < 60; ++row)
    toolkit.Button(list, "", [&heard, row] { heard += Concat(row, ' '); }, {.name = Concat("row-", row)});
  player.Frame();
  const Rect row = player.Get("#row-5")->PanelRect();
  // The finger is 2 units above the lower edge of its row, so even a short scroll brings another
  // row under it.
  const Vec2 finger(row.Center().x, row.MaxY() - 2);
  Ref<Element> card;
  const std::function<void()> ways[] = {
      [&] { player.Drag(finger, finger - Vec2(0, 20), /*steps=*/4); },
      [&] { player.Drag(finger, finger - Vec2(0, 100), /*steps=*/4); },
      [&] { player.Wheel(finger, -3); },
      [&] {
        // The shade takes a tap and removes itself, so the next tap at that place reaches the list
        // again.
        card = tooltips->Add<Shade>([&card] { card->Remove(); });
        player.Wait(1);
        player.Tap(finger);
      },
  };
  for (const auto& makeRoom : ways) {
    player.Tap(finger);
    makeRoom();
    // Whatever the first tap and the way itself set off is dropped, so the check speaks of the
    // last tap alone.
    heard.clear();
    player.Tap(finger);
    // The difference of the two addresses is the index of the way that failed.
    EXPECT_NE(heard, "") << &makeRoom - ways;
    player.Wait(1);
  }
}

TEST_F(Toolkit, AnIgnoredPressDoesNotStandForTheNextOne) {
  const Ref<Element> button = toolkit.Button(screen, "Принять", [] {}, {.kind = ButtonKind::Primary});
  // After a single frame the weighty button is still too new, so the tap below is ignored.
  player.Frame();
  player.Tap(button);
  EXPECT_TRUE(PressIsIgnored());
  // While this button is held, the panel takes the left one for a part of the same press.
  player.Inject(InputEvent::Kind::Press, MousePointer, Vec2(500, 500), /*button=*/1);
  player.Frame();
  EXPECT_FALSE(PressIsIgnored());
}

TEST_F(Toolkit, AClickOfTheRightButtonDoesNotProlongThePressBefore) {
  int heard = 0;
  const Ref<ui::Button> above = toolkit.Button(screen, "Закрыть", [] {});
  toolkit.Button(screen, "Открыть", [&] { ++heard; });
  player.Frame();
  const Vec2 place = above->PanelRect().Center();
  const auto click = [&](int button) {
    for (const auto kind : {InputEvent::Kind::Press, InputEvent::Kind::Release}) {
      player.Inject(kind, MousePointer, place, button);
      player.Frame();
    }
  };
  click(0);
  // The second button moves up into the place of the first. The right click there comes after a
  // second of rest and must not make the left click after it look like the second half of a double
  // one.
  above->Remove();
  player.Wait(1);
  click(1);
  click(0);
  EXPECT_EQ(heard, 1);
}

TEST_F(Toolkit, AWeightyButtonThatAWindowHasCoveredHasToBeReadAnew) {
  int heard = 0;
  const Ref<ui::Button> button = toolkit.Button(screen, "Принять", [&] { ++heard; }, {.kind = ButtonKind::Primary});
  for (const bool seenThrough : {false, true}) {
    for (const bool tapped : {false, true}) {
      player.Wait(1);
      // A modal frame hides the button, while a shade leaves it in sight. So of the four cases one
      // counts at once: the shade that was not tapped. A tap on the shade starts the waiting anew.
      const Ref<Element> cover =
          seenThrough ? Ref<Element>(tooltips->Add<Shade>([] {})) : ToolkitUI::Box(tooltips, "modal-frame");
      cover->Set(style::FlexGrow, 1);
      player.Wait(1);
      if (tapped) player.Tap(button);
      cover->Remove();
      player.Frame();
      player.Tap(button);
      EXPECT_EQ(std::exchange(heard, 0), seenThrough && !tapped);
    }
  }
}

TEST_F(Toolkit, AWeightyButtonHasToBeReadAnewWhereItDidNotLie) {
  const Ref<Element> above = ToolkitUI::Box(screen);
  int heard = 0;
  const Ref<ui::Button> button = toolkit.Button(screen, "Создать", [&] { ++heard; }, {.kind = ButtonKind::Primary});
  // The button lies right below the other element, so the first number is its top. Each case
  // starts from the place of the case before. Moving from 60 to 70 is forgiven, from 70 to 90 is
  // not. Shrinking from 90–170 to 90–150 stays within the old place and counts, but going from
  // 110–150 to 90–150 covers new ground, although the button lay there two cases earlier.
  const struct {
    float above, height;
    int heard;
    const char* change;
  } cases[] = {
      {60, 60, 1, "it stands still"},
      {70, 60, 1, "it has hardly moved"},
      {90, 60, 0, "moved"},
      {90, 80, 0, "grown"},
      {90, 60, 1, "shrunk"},
      {110, 40, 1, "shrunk at one side"},
      {90, 60, 0, "back where it was"},
  };
  above->Set(style::Height, 60);
  button->Set(style::Height, 60);
  for (const auto& [height, own, expected, change] : cases) {
    player.Wait(2);
    above->Set(style::Height, height);
    button->Set(style::Height, own);
    player.Frame();
    player.Tap(button);
    EXPECT_EQ(std::exchange(heard, 0), expected) << change;
  }
  player.Wait(2);
  // Enter goes to the focused button, so it counts even right after the button has moved by 60.
  button->Focus();
  above->Set(style::Height, 150);
  player.Frame();
  player.PressKey(Key::Enter);
  EXPECT_EQ(heard, 1) << "a key aims at no place";
}

TEST_F(Toolkit, AWeightyButtonHearsOnlyAPressThatBeganWhenItCouldBeRead) {
  std::string heard;
  // Puts one button named "go" on an empty screen. The subject says what the button asks about,
  // and it is also the text that a press adds to what was heard.
  const auto build = [&](std::string_view subject, ButtonOptions options = {.kind = ButtonKind::Primary}) {
    screen->Clear();
    options.name = "go";
    SetSubject(toolkit.Button(screen, "", [&heard, subject] { heard += Concat(subject, ' '); }, options), subject);
    player.Frame();
  };
  const auto after = [&](double seconds) {
    player.Wait(seconds);
    player.Tap("#go");
    return std::exchange(heard, "");
  };
  // The loop takes Decline for the last kind, so a kind added after it would not be tested here.
  for (int kind = 0; kind <= int(ButtonKind::Decline); ++kind) {
    SCOPED_TRACE(kind);
    build("new", {.kind = ButtonKind(kind)});
    const bool light = WeightOf(*player.Get("#go")) == Weight::None;
    // A weighty button is deaf at 0.12 seconds. It is still deaf 0.3 seconds later, as the ignored
    // tap made the wait start again, and it listens after 0.45 seconds without a tap.
    EXPECT_EQ(after(0.12), light ? "new " : "");
    EXPECT_EQ(after(0.3), light ? "new " : "") << "one of a series of taps";
    EXPECT_EQ(after(0.45), "new ");
    // A frame with an empty screen ends the sight of this button, so the next kind, with the same
    // subject, starts as a new one.
    screen->Clear();
    player.Frame();
  }
  // A button that is styled as a weighty one without being of such a kind is refused.
  EXPECT_THROW(build("looks weighty", {.classes = "wide primary"}), ArgumentError);

  player.Wait(1);
  build("a");
  player.Wait(0.3);
  // The rebuilt button has the same subject, so the time before it counts too: 0.3 and 0.12
  // seconds are enough together. With another subject the count starts at zero.
  build("a");
  EXPECT_EQ(after(0.12), "a ") << "it was in sight before it was rebuilt";
  build("b");
  EXPECT_EQ(after(0.12), "") << "this is another question";
  player.Wait(0.3);
  screen->Show(false);
  player.Frame();
  screen->Show(true);
  player.Frame();
  EXPECT_EQ(after(0.12), "") << "it was hidden";
  player.Wait(0.5);
  const Ref<ui::Button> above =
      toolkit.Button(screen, "выше", [&] { heard += "above "; }, {.kind = ButtonKind::Danger});
  above->MoveTo(0);
  player.Wait(0.5);
  // What this tap adds is read by the next check, which expects "above " alone. The button below
  // has just moved up and must not add its own subject.
  player.Tap(above);
  above->Remove();
  player.Frame();
  EXPECT_EQ(after(0.12), "above ") << "the next one has taken its place";
  EXPECT_EQ(after(1), "b ");
  build("c");
  player.Frame(0.6);
  EXPECT_EQ(after(0), "") << "its first picture took that long";
  EXPECT_EQ(after(0.45), "c ");
  build("b");
  player.Inject(InputEvent::Kind::Press, FirstTouchPointer, "#go");
  player.Frame(0.6);
  player.Release();
  EXPECT_EQ(std::exchange(heard, ""), "") << "the first picture with it had not come yet";

  player.Wait(0.5);
  // The finger goes down on one button and comes up on its successor. The press counts if the
  // subject is still b, and is lost once b has become c.
  for (const auto& [next, expected] : {std::pair("b", "b "), {"c", ""}}) {
    player.Press("#go");
    build(next);
    player.Wait(0.5);
    player.Release();
    EXPECT_EQ(std::exchange(heard, ""), expected) << "a finger rested on the first";
  }
  player.Get("#go")->Focus();
  // Enter still works after a rebuild with the same subject, without a wait. After a rebuild with
  // another subject it presses nothing.
  build("c");
  player.PressKey(Key::Enter);
  EXPECT_EQ(std::exchange(heard, ""), "c ");
  build("d");
  player.PressKey(Key::Enter);
  EXPECT_EQ(heard, "");
}

TEST_F(Toolkit, ARequestWhoseBytesDidNotLeaveHasFailed) {
  // Success comes first, since the message of a failure stays in the layer and would spoil the
  // check after it.
  for (const bool left : {true, false}) {
    toolkit.Run([left] { return Task<bool>::Done(left); }, false).Detach();
    EXPECT_EQ(bool(tooltips->Find(".tooltip-text")), !left);
  }
}

TEST_F(Toolkit, ANumericFieldRefusesLettersWithoutTellingItsOwner) {
  std::vector<std::string> heard;
  const auto field = ToolkitUI::NumericField(screen, "Цена", "", [&](const std::string& now) { heard.push_back(now); });
  player.Frame();
  player.Tap("#field-Цена-1");
  player.Type("1я2");
  // The refused letter causes no call at all, so the owner hears of 1 and then of 12.
  EXPECT_THAT(heard, testing::ElementsAre("1", "12"));
  EXPECT_EQ(field->Caret(), 2);
  // Entering the field again selects its text, so the 5 replaces the 12 rather than joining it.
  field->Blur();
  player.Tap("#field-Цена-1");
  player.Type("-5");
  EXPECT_EQ(field->Value(), "5") << "the refused sign leaves the number selected";
}

TEST_F(Toolkit, AWindowCoversThePanelClosesOnceAndHidesAnEmptyFooter) {
  // The screen is inset on two sides, and the backdrop still has to cover the whole panel of 800
  // by 400.
  screen->Set(style::Left, 40).Set(style::Bottom, 30);
  int closes = 0;
  std::string status;
  const ToolkitWindow window = toolkit.Window(screen, "Окно", [&] { ++closes; });
  ToolkitUI::FooterStatus(window.footer, [&] { return status; });
  player.Frame();
  EXPECT_EQ(player.Get(".modal-backdrop")->PanelRect(), (Rect{0, 0, 800, 400}));

  const std::tuple<const char*, bool, bool> table[] = {
      {"Мало места", true, false}, {"Считаем... ", false, true}, {"Запрос отправлен", false, false}};
  // The window decides where a status goes: the first text appears in the footer, the second turns
  // into a spinner in the header, and the third shows neither. The wait gives the window time to
  // ask for the status again.
  for (const auto& [text, footer, spinner] : table) {
    status = text;
    player.Wait(0.3);
    EXPECT_EQ(window.footer->IsVisible(), footer) << text;
    EXPECT_EQ(player.Get(".header-spinner")->IsVisible(), spinner) << text;
  }
  // The callback does not remove the window, so the tap still finds the close button, and it must
  // not close a second time.
  player.PressKey(Key::Escape);
  player.Tap(".modal-close");
  EXPECT_EQ(closes, 1);
}

TEST_F(Toolkit, WhatAWindowSaysMovesNothingAndTakesNoPress) {
  std::string status;
  int heard = 0;
  const ToolkitWindow window = toolkit.Window(screen, "Окно", [] {});
  window.shell->Set(style::Height, 300);
  ToolkitUI::FooterStatus(window.footer, [&] { return status; });
  const Ref<ui::Button> button = toolkit.Button(window.body, "Купить", [&] { ++heard; });
  button->Set(style::MarginTop, Auto());
  window.KeepStatusLine();
  player.Frame();
  const Rect place = button->PanelRect();
  // One word fits below the button. Sixty words grow upwards and over it, yet stay inside the
  // shell, and the button keeps its place.
  for (const int words : {1, 60}) {
    status.clear();
    for (int word = 0; word < words; ++word) status += "отказано ";
    player.Wait(0.5);
    const Rect text = window.footer->Child(0)->PanelRect();
    EXPECT_EQ(text.y < place.MaxY(), words > 1);
    EXPECT_LE(text.MaxY(), window.shell->PanelRect().MaxY());
    EXPECT_EQ(button->PanelRect(), place);
    // The tap is 1 unit above the lower edge of the button, where the long text lies over it, and
    // it has to reach the button all the same.
    player.Tap(place.Center() + Vec2(0, place.height / 2 - 1));
    EXPECT_EQ(std::exchange(heard, 0), 1);
  }
}

TEST_F(Toolkit, AScrollViewComesBackAtItsOffset) {
  const auto build = [&] {
    screen->Clear();
    const auto view = ToolkitUI::Scroll(screen, "grow list");
    ToolkitUI::Box(view)->Set(style::Height, 2000);
    player.Frame();
    return view;
  };
  // The content is 2000 high in a panel of 400, so there is room for an offset of 300. The view
  // built next is a new element and takes the offset over, until the positions are forgotten.
  build()->ScrollTo({0, 300});
  player.Frame();
  EXPECT_EQ(build()->Scroll().y, 300);
  ToolkitUI::ForgetScrollPositions();
  EXPECT_EQ(build()->Scroll().y, 0);
}

TEST_F(Toolkit, AFieldThatGrowsUnderTheHandsStaysInView) {
  const auto view = ToolkitUI::Scroll(screen, "grow");
  ToolkitUI::Box(view)->Set(style::Height, 300);
  const auto field = ToolkitUI::Field(view, "Письмо", "", [](const std::string&) {}, {.multiline = true});
  player.Frame();
  player.Tap(field);
  // The box above leaves about 100 units of the panel, so ten new lines push the end of the field
  // out of view unless the list scrolls after it.
  for (int line = 0; line < 10; ++line) player.PressKey(Key::Enter);
  player.Frame();
  EXPECT_GT(view->Scroll().y, 0);
  EXPECT_LE(field->PanelRect().MaxY(), view->PanelRect().MaxY());
}

TEST_F(Toolkit, TabsMetersPairsAndDropDowns) {
  int changed = -1;
  // Index 7 is beyond the three tabs and becomes 2, the last one. The owner is not told, so
  // changed stays at -1 until a tab is tapped.
  const auto tabs = toolkit.Tabs(screen, {"a", "b", "c"}, 7, [&](int index) { changed = index; });
  const auto meter = ToolkitUI::Meter(screen, "HP", 1250.4, 1000);
  const auto row = ToolkitUI::Box(screen, "row");
  const auto choice = row->Add<DropDown>(std::vector<std::string>{"a", "очень длинный вариант выбора"});
  ToolkitUI::FitDropdown(choice);
  player.Frame();
  EXPECT_EQ(std::tuple(tabs->Value(), changed), std::tuple(2, -1));
  player.Tap(tabs->Header(1));
  EXPECT_EQ(std::tie(changed, rebuilds), std::tuple(1, 1));
  EXPECT_EQ(player.Text("#value"), "HP   1250 / 1000");
  // The text shows the true value without its fraction, while the bar stops at 100 percent.
  EXPECT_EQ(meter->Find("#fill")->Inline(style::Width), Percent(100));
  EXPECT_GT(choice->LayoutRect().width, 200);

  // Three slots need two pairs: the second pair is opened by the third slot and stays half empty.
  for (int i = 0; i < 3; ++i) ToolkitUI::Box(ToolkitUI::PairSlot(screen));
  EXPECT_EQ(screen->FindAll(".settings-pair").size(), 2u);
}

TEST_F(Toolkit, ATipOpensAfterAStillHoldAndStaysInsideTheLayer) {
  const auto cell = ToolkitUI::Box(screen);
  cell->Set(style::Position, Position::Absolute).Set(style::Right, 0).Set(style::Bottom, 0);
  cell->Set(style::Width, 50).Set(style::Height, 50);
  toolkit.Tip(cell, [] { return TooltipText{"Меч", "острый"}; });
  player.Wait(0.5);
  // A short tap opens nothing. Neither does a long press that wanders: the cell's centre is at
  // (775, 375), and the finger moves 11 units down from there.
  player.Tap(cell);
  player.Press(cell);
  player.Move({775, 386});
  player.Wait(0.5);
  player.Release();
  EXPECT_EQ(tooltips->Count(), 0);

  int clicks = 0;
  cell->On<Click>([&clicks] { ++clicks; });
  player.Press(cell);
  player.Wait(0.5);
  player.Release();
  // The hold that opened the card does not count as a click as well.
  EXPECT_EQ(clicks, 0);
  const Rect card = player.Get(".tooltip")->PanelRect();
  // The card keeps 4 units from the right edge of the panel, 800 - 4, and its lower edge is 7
  // units above the cell, which starts at 350.
  EXPECT_NEAR(card.x + card.width, 796, 0.01);
  EXPECT_NEAR(card.y + card.height, 343, 0.01);
}

TEST_F(Toolkit, ACardDoesNotLieOnItsThing) {
  const Ref<Element> thing = ToolkitUI::Box(screen);
  thing->Set(style::Position, Position::Absolute).Set(style::Width, 200).Set(style::Height, 60);
  std::string text;
  for (const int lines : {3, 40}) {
    for (int line = 0; line < lines; ++line) text += "острый и тяжёлый меч\n";
    // The places include the corners: at 600 and 340 the thing, 200 by 60, touches the right and
    // lower edges of the panel.
    for (const float left : {0, 100, 300, 600}) {
      for (const float top : {0, 170, 340}) {
        SCOPED_TRACE(Concat(lines, " lines, at ", left, ", ", top));
        thing->Set(style::Left, left).Set(style::Top, top);
        player.Frame();
        toolkit.ShowTooltip("Меч", text, thing);
        player.Frame();
        const Rect card = player.Get(".tooltip")->PanelRect(), place = thing->PanelRect();
        // The two do not overlap if the card lies wholly to the left, to the right, above or
        // below.
        EXPECT_TRUE(card.MaxX() <= place.x || card.x >= place.MaxX() || card.MaxY() <= place.y ||
                    card.y >= place.MaxY());
        EXPECT_TRUE(card.x >= 4 && card.y >= 4 && card.MaxX() <= 796 && card.MaxY() <= 396);
        EXPECT_GT(card.width, 240);
      }
    }
  }
}

TEST_F(Toolkit, AMouseThatRestsOnAnElementIsToldWhatItDoes) {
  constexpr auto Sell = "Выставить на продажу";
  ShowHoverHints(player.GetPanel());
  const auto build = [&] {
    screen->Clear();
    toolkit.Button(screen, "Закрыть", [] {}, {.name = "close", .hint = "Закрыть"});
    // The button is disabled and has no caption, so the hint is the one thing that can explain it.
    toolkit.Button(screen, "", [] {}, {.name = "sell", .enabled = false, .glyph = "trade", .hint = Sell});
  };
  const auto shown = [&] {
    const Ref<Label> hint = player.Root()->Find<Label>(".hover-hint");
    return hint ? hint->Text() : "";
  };
  build();
  player.Frame();
  player.Tap("#sell");
  player.Wait(1);
  EXPECT_EQ(shown(), "") << "a finger does not hover";
  player.MoveMouse("#close");
  player.Wait(1);
  EXPECT_EQ(shown(), "") << "its caption says the same";

  const Vec2 mouse = player.Get("#sell")->PanelRect().Center();
  const std::function<void()> endings[] = {
      [&] {
        player.Inject(InputEvent::Kind::Press, MousePointer, mouse);
        player.Inject(InputEvent::Kind::Release, MousePointer, mouse);
      },
      [&] { player.Wheel(mouse, 1); },
      [&] { player.PressKey(Key::LeftShift); },
      [&] { player.Get("#sell")->tooltip = "Снять с продажи"; },
      [&] { player.Inject(InputEvent::Kind::Cancel, MousePointer, mouse); },  // it has left the window
      [&] { player.MoveMouse({790, 390}); },
  };
  for (const auto& end : endings) {
    SCOPED_TRACE(&end - endings);
    player.MoveMouse(mouse);
    // The hint comes between 0.4 and 0.6 seconds after the mouse has come to rest.
    player.Wait(0.4);
    EXPECT_EQ(shown(), "");
    player.Wait(0.2);
    ASSERT_EQ(shown(), Sell);
    const Ref<Element> hint = player.Get(".hover-hint");
    EXPECT_FALSE(hint->PanelRect().Contains(mouse));
    // The rebuild replaces the button under the resting mouse, and the hint has to survive that
    // before the ending is tried.
    screen->Next(build);
    player.Wait(0.1);
    EXPECT_TRUE(hint) << "a rebuild does not disturb it";
    end();
    player.Frame();
    EXPECT_EQ(shown(), "");
    // One of the endings gives the button another text, so it is built again with the first one
    // for the next round.
    build();
    player.Frame();
  }
}

TEST_F(Toolkit, ItemTextsBecomeProseGridsAndRows) {
  // Short pairs fill the two columns in turn, so a and c share the left one, and a blank line
  // between pairs does not split the grid. A value of 25 letters stays prose. Of the lines that
  // start with \1, an unknown one and the set lines with a bad number or without a text vanish.
  // The 0 in "set:5:0" marks the piece as missing.
  const std::pair<std::string, std::string> table[] = {
      {"a: 1\n\nКрит. удар: 2\nc: 3\nprose\n\nmore\nd: 4",
       "stat-grid[stat-column[stat[a:|1]|stat[c:|3]]|stat-column[stat[Крит.:|2]]]|prose\n\nmore|"
       "stat-grid[stat-column[stat[d:|4]]|stat-column[]]"},
      {"a: " + std::string(25, 'x'), "a: " + std::string(25, 'x')},
      {"\1hr\n\1other\n\1set:5:0:Шлем\tx2\n\1set:x:1:no\n\1set:5:1",
       "divider[]|row set-piece missing[set-icon[]|Шлем|x2]"},
  };
  for (const auto& [text, outline] : table) {
    screen->Clear();
    toolkit.StatGridText(screen, text);
    EXPECT_EQ(Outline(screen), outline);
  }
  // "R95" is shown with the badge r-plus, and an unknown grade falls back to d.
  for (const auto& [grade, badge] : {std::pair{"a", "a"}, {"R95", "r-plus"}, {"s", "s"}, {"Я", "d"}}) {
    toolkit.ShowTooltip("Меч", Concat("\1grade:", grade), screen);
    EXPECT_EQ(player.Get(".item-grade-badge")->Classes(), Concat("item-grade-badge item-grade-", badge));
  }
}

TEST_F(Toolkit, EnterSubmitsOnceForEachFocus) {
  int submits = 0;
  const auto field = ToolkitUI::Field(screen, "", "", [](const std::string&) {});
  ToolkitKeyboardSubmit::Bind(field, [&] { ++submits; });
  player.Frame();
  for (int round = 1; round <= 2; ++round) {
    player.Tap(field);
    player.PressKey(Key::Enter);
    // The second Enter does nothing. Tapping the field again in the next round makes it ready to
    // submit once more.
    player.PressKey(Key::Enter);
    EXPECT_EQ(submits, round);
  }
}

}  // namespace
}  // namespace orvessa
