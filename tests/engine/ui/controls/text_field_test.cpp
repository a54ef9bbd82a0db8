#include "engine/ui/controls/text_field.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "engine/device/device.h"
#include "engine/draw/fonts.h"
#include "engine/ui/controls/scroll_view.h"
#include "support/engine/panel_tester.h"
#include "support/engine/scripted_services.h"

namespace engine::ui {
namespace {

using testing::ElementsAre;
using Modifiers = PanelTester::Modifiers;
constexpr Modifiers Shift{.shift = true}, Control{.control = true}, Both{.shift = true, .control = true};

class TextFields : public testing::Test {
 protected:
  TextFields() {
    ui.AddSheet("text-field { width: 200px; height: 44px; padding: 0 10px; }");
    // Gives copy and paste a clipboard that the tests can set and read.
    ui.GetEngine().device.screen = screen;
  }

  Ref<TextField> Add(TextFieldOptions options = {}, std::string text = {}) {
    const Ref<TextField> added = ui.Root()->Add<TextField>(std::move(options));
    added->SetName("amount");
    added->SetSilently(std::move(text));
    return added;
  }
  void Start(TextFieldOptions options = {}, std::string text = {}) {
    ui.Root()->Clear();
    field = Add(std::move(options), std::move(text));
    field->Focus();
    ui.Frame();
  }
  // Replaces the field, now and after every edit, like a window that is rebuilt.
  void Rebuild(std::string text) {
    // The text comes by value because the handler below passes on a string from the field that
    // Clear is about to destroy. Each call also hooks up the new field, so the chain goes on with
    // the next edit.
    ui.Root()->Clear();
    field = Add({}, std::move(text));
    field->OnChange([this](const std::string& now, const std::string&) { Rebuild(now); });
  }
  // Returns the text with "|" at the caret, and "[" at the anchor if that is elsewhere.
  std::string State() const {
    std::string text = field->Value();
    text.insert(field->Caret(), "|");
    // The caret's mark is already in the text and pushes a later anchor on by one. With "abcd",
    // caret 1 and anchor 3, "a|bcd" gets its "[" at 4 and becomes "a|bc[d".
    if (field->Anchor() != field->Caret()) text.insert(field->Anchor() + (field->Anchor() > field->Caret()), "[");
    return text;
  }
  void Inject(InputEvent::Kind kind, std::string text) {
    // Only queues the event; the field sees it in the next frame, so several can arrive together.
    ui.GetEngine().input.Inject({.kind = kind, .text = std::move(text)});
  }
  // Without this call a test runs with no scripted soft keyboard. It comes before the field gets
  // its focus.
  void PlugInKeyboard() { ui.GetEngine().device.keyboard = keyboard; }
  auto KeyboardCalls(const char* name) const { return std::ranges::count(keyboard->Calls(), name); }

  PanelTester ui;
  std::shared_ptr<ScriptedScreen> screen = std::make_shared<ScriptedScreen>();
  std::shared_ptr<ScriptedKeyboard> keyboard = std::make_shared<ScriptedKeyboard>();
  Ref<TextField> field;
};

TEST_F(TextFields, KeysMoveSelectAndDelete) {
  Start({}, "два 😀 слова");
  // Each step starts from the state the one before it left, and the paste relies on what Control+X
  // cut, so the first mismatch ends the test.
  const std::tuple<Key, Modifiers, const char*> steps[] = {
      {Key::Right, {}, "два 😀 слова|"},    {Key::Left, Control, "два 😀 |слова"}, {Key::Left, Shift, "два 😀| [слова"},
      {Key::Left, Shift, "два |😀 [слова"}, {Key::X, Control, "два |слова"},       {Key::Home, {}, "|два слова"},
      {Key::Backspace, {}, "|два слова"},   {Key::V, Control, "😀 |два слова"},    {Key::Right, Both, "😀 [два |слова"},
      {Key::Left, {}, "😀 |два слова"},     {Key::Delete, {}, "😀 |ва слова"},     {Key::Delete, Control, "😀 |слова"},
      {Key::Backspace, {}, "😀|слова"},     {Key::Backspace, {}, "|слова"},        {Key::End, Shift, "[слова|"},
      {Key::Right, {}, "слова|"},           {Key::A, Control, "[слова|"},          {Key::Backspace, {}, "|"},
  };
  for (const auto& [key, modifiers, state] : steps) {
    ui.PressKey(key, modifiers);
    ASSERT_EQ(State(), state) << KeyName(key);
  }
}

TEST_F(TextFields, AnEditBeyondTheLimitIsCutBetweenSigns) {
  // The limit counts UTF-16 units, so an emoji takes two of the six.
  Start({.maxLength = 6});
  std::vector<std::string> heard;
  field->OnChange([&](const std::string& now, const std::string&) { heard.push_back(now); });
  ui.Type("Ёж");
  field->Select(3, 3);  // in the middle of a letter
  screen->clipboard = "я😀😀";
  // The caret was moved back to the start of the letter. "Ёж" has two units, "я" and one emoji
  // make five, and the second emoji would make seven, so it is dropped whole.
  ui.PressKey(Key::V, Control);
  EXPECT_EQ(State(), "Ёя😀|ж");
  // Signs arrive one by one: the emoji needs two units where one is left, the first "ю" fits, the
  // second does not. Refused signs report no change.
  ui.Type("😀юю");
  EXPECT_EQ(State(), "Ёя😀ю|ж");
  // -5 becomes 0, and four bytes are the first two letters. Replacing them frees two units, just
  // enough for the emoji.
  field->Select(-5, 4);
  ui.Type("😀");
  EXPECT_THAT(heard, ElementsAre("Ё", "Ёж", "Ёя😀ж", "Ёя😀юж", "😀😀юж"));
}

TEST_F(TextFields, ARefusedEditKeepsTextAndCaretAlsoOnTheSoftKeyboard) {
  PlugInKeyboard();
  Start({}, "13");
  field->Select(1, 1);
  field->OnChange([this](const std::string& now, const std::string& before) {
    if (now.find('x') == now.npos) return;
    // The caret already stands behind the insertion, so the added length is taken off again: for
    // "1x3" after "13" it goes from 2 back to 1.
    const int caret = field->Caret() - int(now.size() - before.size());
    field->SetSilently(before);
    field->Select(caret, caret);
  });
  // Both signs come in the same frame, so the second one must meet the text and caret that the
  // handler restored.
  for (const char* sign : {"x", "2"}) Inject(InputEvent::Kind::Text, sign);
  ui.Frame();
  EXPECT_EQ(State(), "12|3");
  keyboard->Type("x");
  ui.Frame();
  EXPECT_EQ(State(), "12|3");
  // The keyboard keeps a text of its own, which must lose the refused sign too.
  EXPECT_EQ(keyboard->Text(), "123");
}

TEST_F(TextFields, OnlyAFieldOfSeveralLinesHoldsABreak) {
  int submits = 0;
  ui.Root()->On<Submit>([&] { ++submits; });
  screen->clipboard = "а\r\nб\a\xFF";
  for (const bool multiline : {false, true}) {
    Start({.multiline = multiline});
    ui.PressKey(Key::V, Control);
    ui.PressKey(Key::Enter);
    // A carriage return with its line feed counts as one break, which a single line turns into a
    // space. The bell is dropped and the invalid byte replaced.
    EXPECT_EQ(State(), multiline ? "а\nб\uFFFD\n|" : "а б\uFFFD|");
  }
  EXPECT_EQ(submits, 1);
  ui.PressKey(Key::Up);
  ui.PressKey(Key::End);
  ui.PressKey(Key::Up, Shift);
  // The caret came from the end of a longer line, so it stops at the end of the shorter one, while
  // the anchor stays.
  EXPECT_EQ(State(), "а|\nб\uFFFD[\n");
  field->Configure({});
  // Default options mean a single line, so the breaks already in the text turn into spaces.
  EXPECT_EQ(field->Value(), "а б\uFFFD ");
}

TEST_F(TextFields, APasswordIsNeitherShownNorCopiedAndReadOnlyTextNotChanged) {
  Start({.password = true}, "iiii");
  // Leaves just the four signs to draw.
  field->Blur();
  ui.Frame();
  std::set<std::pair<float, float>> corners;
  for (const DrawVertex& vertex : ui.GetPanel()->Picture().Vertices()) corners.emplace(vertex.uv.x, vertex.uv.y);
  const Rect dot = ui.GetEngine().fonts.Find(*ui.GetEngine().fonts.Default(), U'●', 14)->uv;
  // Four equal letters would also share four corners, so the next check makes sure that they are
  // those of the dot.
  EXPECT_EQ(corners.size(), 4u);
  EXPECT_TRUE(corners.contains({dot.x, dot.y}));

  // The password comes first, because the read-only field fills the clipboard they share.
  for (const bool password : {true, false}) {
    Start({.password = password, .readOnly = !password}, "тайна");
    for (const Key key : {Key::A, Key::C, Key::X}) ui.PressKey(key, Control);
    EXPECT_EQ(screen->clipboard, password ? "" : "тайна");
    EXPECT_EQ(State(), "[тайна|");
  }
  ui.Type("x");
  ui.PressKey(Key::Backspace);
  EXPECT_EQ(field->Value(), "тайна");
}

TEST_F(TextFields, ThePointerSetsTheCaretAndTheTextFollowsIt) {
  Start({}, "0123456789");  // eight units a digit
  ui.Inject(InputEvent::Kind::Press, MousePointer, {10 + 15, 20});
  ui.Inject(InputEvent::Kind::Move, MousePointer, {10 + 42, 90});
  ui.Inject(InputEvent::Kind::Release, MousePointer, {10 + 42, 90});
  ui.Frame();
  // The text begins at 10 and carets go to the nearest gap: 15 / 8 is close to 2 and 42 / 8 close
  // to 5. The drag goes on although the pointer has left the field below.
  EXPECT_EQ(State(), "01[234|56789");

  field->SetSilently(std::string(100, '0'));
  ui.PressKey(Key::End);
  EXPECT_EQ(ui.GetPanel()->Picture().Commands()[0].clip, (Rect{9, 0, 182, 44}));
  // After End the text's last digit touches the right edge at 190, so 16 units to the left of it
  // are two digits.
  ui.Tap({190 - 16, 20});
  EXPECT_EQ(field->Caret(), 98);
  ui.PressKey(Key::Home);
  ui.Tap({10 + 16, 20});
  EXPECT_EQ(field->Caret(), 2);
}

TEST_F(TextFields, TheKeyboardStaysUpFromFieldToField) {
  PlugInKeyboard();
  const Ref<TextField> login = Add({.maxLength = 4}, "ма"), password = Add({.password = true});
  ui.Frame();
  ui.Tap(login);
  field = login;
  field->Select(2, 2);
  ui.Frame();
  keyboard->Type("иртт");
  ui.Frame();
  // Two more letters reach the limit of four, so "тт" is cut and the keyboard's own text
  // corrected.
  EXPECT_EQ(State(), "мир|а");
  EXPECT_EQ(keyboard->Text(), "мира");

  ui.Tap(password);
  EXPECT_EQ(keyboard->kind, KeyboardKind::Password);
  EXPECT_TRUE(password->Keyboard() && !login->Keyboard());
  keyboard->Type("1");
  // The player puts the keyboard away just after typing: the "1" must still arrive, and the field
  // must not open the keyboard again until it is tapped.
  keyboard->state = KeyboardState::Done;
  ui.Wait(0.1);
  EXPECT_EQ(password->Value(), "1");
  EXPECT_EQ(keyboard->state, KeyboardState::Done) << "put away, it stays away";
  EXPECT_EQ(KeyboardCalls("Close"), 0);

  ui.Tap(password);
  EXPECT_EQ(keyboard->state, KeyboardState::Open);
  ui.Tap({500, 300});
  EXPECT_EQ(keyboard->state, KeyboardState::Closed);
  EXPECT_FALSE(password->Keyboard());
}

TEST_F(TextFields, AFingerThatScrollsOpensNoKeyboardAndLeavesTheCaretAlone) {
  PlugInKeyboard();
  const Ref<ScrollView> page = ui.Root()->Add<ScrollView>();
  page->Set(style::Height, 100);
  field = page->Add<TextField>();
  page->Add<Element>()->Set(style::Height, 400);
  field->SetSilently("0123456789");
  ui.Frame();
  const auto scroll = [&] {
    ui.Drag(field, field->PanelRect().Center() - Vec2(0, 60));
    EXPECT_GT(page->Scroll().y, 0);
    // Back to the top, so that the field lies where the next tap expects it.
    page->ScrollTo({0, 0});
    ui.Frame();
  };
  scroll();
  EXPECT_FALSE(field->HasFocus());
  EXPECT_EQ(KeyboardCalls("Open"), 0);

  ui.Tap({10 + 16, 20});
  EXPECT_EQ(State(), "01|23456789");
  EXPECT_EQ(keyboard->state, KeyboardState::Open);
  scroll();
  EXPECT_EQ(State(), "01|23456789");
  EXPECT_TRUE(field->HasFocus() && keyboard->state == KeyboardState::Open);
}

TEST_F(TextFields, ATypedNumberReplacesTheOneThatStandsThere) {
  PlugInKeyboard();
  for (const int pointer : {MousePointer, FirstTouchPointer}) {
    ui.Root()->Clear();
    // A frame without a field separates the passes; a field replaced within one frame would carry
    // on the old one's typing, as TypingGoesOnThroughRebuilds shows.
    ui.Frame();
    field = Add({.numberPad = true}, "12");
    ui.Frame();
    const auto press = [&] {
      for (const auto kind : {InputEvent::Kind::Press, InputEvent::Kind::Move, InputEvent::Kind::Release}) {
        // The pointer slips by one unit, which must not count as selecting by dragging.
        ui.Inject(kind, pointer, {kind == InputEvent::Kind::Press ? 11.f : 12.f, 20});
        ui.Frame();
      }
    };
    for (const char* presses : {"one", "a double one"}) {
      press();
      EXPECT_EQ(State(), "[12|") << presses;
    }
    for (const char* digit : {"5", "0"}) {
      pointer == MousePointer ? Inject(InputEvent::Kind::Text, digit) : keyboard->Type(digit);
      ui.Frame();
    }
    EXPECT_EQ(State(), "50|");
    ui.Wait(0.5);
    press();
    EXPECT_EQ(State(), "|50") << "a later press sets the caret";
  }
}

TEST_F(TextFields, APressBelowTheLastLineGoesOnThere) {
  Start({.multiline = true}, "0123\n4567");
  field->Set(style::Height, 200.f);
  ui.Frame();
  ui.Tap({11, 8});
  EXPECT_EQ(State(), "|0123\n4567");
  ui.Tap({11, 180});
  // By its x alone the tap would land before the 4; below the last line it goes to the end of the
  // text.
  EXPECT_EQ(State(), "0123\n4567|");
}

TEST_F(TextFields, TheMouseSelectsInALongTextOnlyWhereItIsDragged) {
  // 320 units of text in a box of 180: if focusing scrolled it, a pointer at rest would lie over
  // another digit and select.
  field = Add({}, std::string(40, '0'));
  ui.Frame();
  ui.Inject(InputEvent::Kind::Press, MousePointer, {10 + 16, 20});
  ui.Frame();
  ui.MoveMouse({10 + 17, 20});
  EXPECT_EQ(field->Anchor(), field->Caret()) << "a hand that trembles selects nothing";
  ui.MoveMouse({10 + 32, 20});
  ui.Inject(InputEvent::Kind::Release, MousePointer, {10 + 32, 20});
  ui.Frame();
  EXPECT_EQ(field->Caret() - field->Anchor(), 2);
}

TEST_F(TextFields, TypingGoesOnThroughRebuilds) {
  PlugInKeyboard();
  Rebuild("0");
  ui.Frame();
  ui.Tap({11, 20});
  for (const char* sign : {"1", "2"}) {
    keyboard->Type(sign);
    ui.Frame();
  }
  EXPECT_EQ(State(), "12|0");
  EXPECT_EQ(KeyboardCalls("Open"), 1) << "its own text is not told back to it";
  EXPECT_EQ(field->Keyboard(), keyboard.get());

  // The "3" already replaces the field, so the "4" and the composition from the same frame must
  // reach its successors.
  for (const char* sign : {"3", "4"}) Inject(InputEvent::Kind::Text, sign);
  Inject(InputEvent::Kind::Composing, "ni");
  ui.Frame();
  Rebuild(field->Value());
  // While a sign is being composed, Backspace belongs to the composition and leaves the text
  // alone.
  ui.PressKey(Key::Backspace);
  EXPECT_TRUE(field->IsComposing() && ui.GetPanel()->IsBusy(ui.Root()));
  Inject(InputEvent::Kind::Text, "に");
  ui.Frame();
  EXPECT_EQ(State(), "1234に|0");
  EXPECT_FALSE(ui.GetPanel()->IsBusy(ui.Root()));
  EXPECT_EQ(KeyboardCalls("Close"), 0);
}

}  // namespace
}  // namespace engine::ui
