/*
 * Checks how style sheets, inline values, inheritance, transitions and templates end up in
 * elements. The tests parse sheet or template text, attach it to a small element tree, run frames
 * on a simulated panel and then read resolved styles, layout or work counters. A change to a
 * sheet, class or inline value is read only after a frame, since that is when it takes effect. The
 * later tests feed broken text to the parsers, and load sheets and templates by path from a
 * resource folder.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/ui/controls/button.h"
#include "engine/ui/controls/image.h"
#include "engine/ui/controls/label.h"
#include "engine/ui/style_sheet.h"
#include "engine/ui/template.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"
#include "support/engine/panel_tester.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace engine::ui {
namespace {

constexpr Color Red{1, 0, 0}, Green{0, 1, 0}, Blue{0, 0, 1};

std::string Repeated(std::string_view text, int times) {
  std::string all;
  for (int i = 0; i < times; ++i) all += text;
  return all;
}

// Parses under the name "file", which the line tests expect at the start of the message. Only a
// FormatError becomes text; any other exception escapes and fails the calling test.
template <class T>
std::string ProblemWith(std::string_view text) {
  try {
    T::Parse(text, "file");
  } catch (const FormatError& error) {
    return error.Message();
  }
  return "none";
}

class Styles : public testing::Test {
 protected:
  PanelTester ui;
  Ref<Element> top = Template::Parse(R"(<box name="top" class="window wide">
                                          <box class="row"><label name="price" class="a b"/></box>
                                        </box>)",
                                     "tree")
                         ->CloneInto(ui.Root());
  // Members are initialised in the order of their declaration: the panel, the clone of the tree in
  // it, and last these two, which are looked up in that clone.
  Ref<Element> row = ui.Get(".row"), price = ui.Get("#price");
};

TEST_F(Styles, InlineValuesCoverTheSheetsAndEqualOnesCostNothing) {
  const auto sheet = ui.AddSheet("#price { width: 50% }");
  price->Set(style::Width, Auto());
  ui.Frame();
  EXPECT_EQ(price->Inline(style::Width), Auto());
  EXPECT_EQ(price->Resolved(style::Width), Auto());
  // Neither call changes anything, as Width is already Auto and Height was never set, so the frame
  // must do no round of styling.
  price->Set(style::Width, Auto()).Unset(style::Height);
  ui.Frame();
  EXPECT_EQ(ui.Counts().rounds, 0);

  // Without the inline value the sheet's 50% shows again: 400 is half of the 800 that the label
  // fills once the sheet is gone too.
  price->Unset(style::Width);
  ui.Frame();
  EXPECT_EQ(price->Inline(style::Width), std::nullopt);
  EXPECT_EQ(price->LayoutRect().width, 400);
  ui.Root()->RemoveSheet(sheet);
  ui.Frame();
  EXPECT_EQ(price->LayoutRect().width, 800);

  // Numbers that are not finite are refused when they are set, even if only one part of a pair is
  // bad.
  EXPECT_THROW(price->Set(style::Left, NAN), ArgumentError);
  EXPECT_THROW(price->Set(style::Scale, {1, INFINITY}), ArgumentError);
}

// The colour comes down from top through row to the label, while the background does not. An
// inline value on top beats the sheet there, but a rule on row is nearer to the label and cuts off
// what top hands down.
TEST_F(Styles, AColourIsInheritedUntilARuleBreaksIt) {
  ui.AddSheet(".window { text-color: #0000ff; background-color: #0000ff } .marked { text-color: #00ff00 }");
  // The comma runs the frame before the colour is read, so each check sees the change made just
  // before it.
  const auto colorAfterFrame = [&] { return ui.Frame(), price->Resolved(style::TextColor); };
  EXPECT_EQ(colorAfterFrame(), Blue);
  EXPECT_EQ(price->Resolved(style::BackgroundColor), Transparent);
  top->Set(style::TextColor, Red);
  EXPECT_EQ(colorAfterFrame(), Red);
  row->AddClass("marked");
  EXPECT_EQ(colorAfterFrame(), Green);
  row->RemoveClass("marked");
  EXPECT_EQ(colorAfterFrame(), Red);
  top->Unset(style::TextColor);
  EXPECT_EQ(colorAfterFrame(), Blue);
}

// Disabling row also makes the label match :disabled, but not .window above it. A higher kind of
// selector wins whatever the count of lower ones: one name beats five classes and states, and one
// class beats three types.
TEST_F(Styles, SelectorsMatchAndWinByTheirWeight) {
  row->SetEnabled(false);
  price->SetChecked(true);
  // The first selector, the second, and which of them wins: 0 for neither.
  const std::tuple<std::string_view, std::string_view, int> cases[] = {
      {".a", ".b", 2},
      {".a.b", ".b", 1},
      {"#price", ".window .row .a.b:checked", 1},
      {".a", "box box label", 1},
      {"label", "*", 1},
      {"label:checked", ".a", 1},
      {":disabled", "label", 1},
      {".window .a", ".window > .a", 1},
      {".window > * > .a", ".row .window .a", 1},
      {"box > box .a", ".wide > .wide .a", 1},
      {"image, #top #price", "#price", 1},
      {".a.c", "box.a", 0},
      {".a:hover", ".window:disabled .a", 0},
      {".a .a", "#top.a", 0},
  };
  for (const auto& [first, second, winner] : cases) {
    // Both rules stand in one sheet in this order, so the second wins a tie, as ".a" against ".b"
    // shows. If neither matches, flex-grow stays 0. The sheet is removed after each case, or its
    // rules would compete in the next one.
    const auto sheet = ui.AddSheet(Concat(first, "{ flex-grow: 1 }", second, "{ flex-grow: 2 }"));
    ui.Frame();
    EXPECT_EQ(price->Resolved(style::FlexGrow), winner) << first << " against " << second;
    ui.Root()->RemoveSheet(sheet);
  }
}

// Weight is compared first, then the depth of the sheet, then the order of adding. For left both
// selectors have two classes, so the sheet on row wins with 1. For right its single class loses to
// two, giving 2. For top the later of two equal sheets gives 3. The sheet on row may name
// ancestors such as .wide, and styles row itself but not top.
TEST_F(Styles, DeeperAndLaterSheetsWinAndHoldBelowTheirElementOnly) {
  row->AddSheet(StyleSheet::Parse(".wide .a { left: 1 } * { bottom: 1 } .a { right: 1 }", "deep"));
  ui.AddSheet(".row .a { left: 2; top: 2; right: 2 }");
  ui.AddSheet(".row .b { top: 3 }");
  ui.Frame();
  EXPECT_EQ(price->Resolved(style::Left), Length(1));
  EXPECT_EQ(price->Resolved(style::Right), Length(2));
  EXPECT_EQ(price->Resolved(style::Top), Length(3));
  EXPECT_EQ(row->Resolved(style::Bottom), Length(1));
  EXPECT_EQ(top->Resolved(style::Bottom), Auto());
}

// A bare number means pixels, and the brace inside the comment must not end the rule. An image
// that does not exist does not keep the sheet from loading.
TEST_F(Styles, EveryFormOfValueIsRead) {
  ui.AddSheet(R"(.a { margin: 1px auto -3%; padding: 1 2; border-width: 1px 2px 3px 4px; /* } */ max-width: none;
                      background-color: rgba(255, 0, 0, 0.5); border-color: #00ff0000; text-align: lower-center;
                      translate: 50% -2px; scale: -1 2; rotate: 45; bold: true; background-image: url("no/such");
                      text-outline: 1px #ff0000; text-shadow: 0 1px #0000ff; --tint: #00ff00; --width: -2.5 })");
  ui.Frame();
  const Style& s = price->ResolvedStyle();
  // Three values are top, both sides and bottom.
  EXPECT_EQ((std::array{s.marginTop, s.marginRight, s.marginBottom, s.marginLeft}),
            (std::array{Length(1), Auto(), Percent(-3), Auto()}));
  // Edges lists left, top, right, bottom, while the sheet starts at the top and goes clockwise. So
  // "1 2" becomes 2, 1, 2, 1, and the border's "1 2 3 4" becomes 4, 1, 2, 3.
  EXPECT_EQ(price->Padding(), (Edges{2, 1, 2, 1}));
  EXPECT_EQ(price->Border(), (Edges{4, 1, 2, 3}));
  EXPECT_EQ(s.backgroundColor, (Color{1, 0, 0, 0.5f}));
  // With eight digits the last two are the alpha, here 0.
  EXPECT_EQ(s.borderColor, (Color{0, 1, 0, 0}));
  EXPECT_EQ(s.textAlign, TextAlign::LowerCenter);
  EXPECT_EQ(s.translate, (Offset{Percent(50), -2}));
  EXPECT_EQ(s.scale, Vec2(-1, 2));
  EXPECT_EQ(s.textOutline, (Outline{1, Red}));
  EXPECT_EQ(s.textShadow, (Shadow{{0, 1}, Blue}));
  EXPECT_EQ(price->CustomColor("--tint"), Green);
  EXPECT_EQ(price->CustomNumber("--width"), -2.5f);
  // A custom value is given out only as the kind it was written in, so a colour is no number.
  EXPECT_EQ(price->CustomNumber("--tint"), std::nullopt);
}

// A class, name or state restyles nothing unless a rule could match because of it. Top may be
// checked for free, as the only :checked rule also wants .a.
TEST_F(Styles, OnlyWhatRulesMentionRestyles) {
  ui.AddSheet(".lit > .row { --glow: 1 } .a:checked { opacity: 0.5 }");
  std::vector<float> glows;
  // Adds an entry each time the row's styles are resolved, so exactly two entries show that
  // nothing but the first frame and the class "lit" resolved them.
  row->On<StylesResolved>([&] { glows.push_back(row->CustomNumber("--glow").value_or(0)); });
  ui.Frame();
  top->AddClass("unheard-of");
  top->SetName("other");
  top->SetChecked(true);
  ui.MoveMouse(price);
  EXPECT_EQ(ui.Counts().restyled, 0);
  top->AddClass("lit");
  ui.Frame();
  EXPECT_EQ(glows, (std::vector<float>{0, 1}));
  // Unlike the text colour, a custom value stays on the element that the rule matches.
  EXPECT_EQ(price->CustomNumber("--glow"), std::nullopt);
}

// The rows begin with the same class, so results shared between them must part once a class, an
// inline value or an ancestor differs. Each of the five ends with the height of its own heaviest
// matching rule.
TEST_F(Styles, ElementsThatWereAlikeGoTheirOwnWaysWhenAnAncestorChanges) {
  ui.AddSheet(".dense .row { height: 10px; } .dense .wide .row { height: 20px; } .dense .row.big { height: 30px; }");
  const auto list = ui.Root()->Add(), other = ui.Root()->Add();
  std::vector<Ref<Element>> rows{list->Add(), list->Add(), list->Add(), list->Add(), other->Add()};
  for (const auto& row : rows) row->AddClass("row");
  rows[2]->AddClass("late");
  rows[3]->Set(style::Height, 5);
  const auto heights = [&] {
    ui.Frame();
    std::vector<float> found;
    for (const auto& row : rows) found.push_back(row->LayoutRect().height);
    return found;
  };
  EXPECT_EQ(heights(), (std::vector<float>{0, 0, 0, 5, 0}));

  ui.Root()->AddClass("dense");
  rows[1]->AddClass("big");
  rows[3]->Unset(style::Height);
  other->AddClass("wide");
  // The plain rows get 10, the big one 30 through its third class, and the one under .wide 20. The
  // fourth falls back to 10 because its inline 5 was unset.
  EXPECT_EQ(heights(), (std::vector<float>{10, 30, 10, 10, 20}));
  // This selector weighs as much as ".dense .row" and wins for the third row by coming later.
  ui.AddSheet(".dense .late { height: 40px; }");
  EXPECT_EQ(heights(), (std::vector<float>{10, 30, 40, 10, 20}));
}

// The progress is eased as 3t² - 2t³: at a quarter of the second it is 0.1875 - 0.03125 = 0.15625,
// and at half of it 0.5. Turned round there, the opacity runs from 0.5 to 0 in a full second of
// its own, so half a second later it is 0.25.
TEST_F(Styles, ATransitionTurnedRoundStartsWhereItIs) {
  ui.AddSheet(".a { opacity: 0; width: 0; transition: opacity 1s, width 1s } .a.on { opacity: 1; width: 50% }");
  // Setting a style while styles are being resolved must not start over endlessly. After the first
  // time the value is equal and costs nothing, which the last check of rounds confirms.
  price->On<StylesResolved>([this] { price->Set(style::Left, 5); });
  // First styles apply without a transition, so with the class added before the first frame the
  // opacity would be 1 at once.
  price->Next([this] { price->AddClass("on"); });
  ui.Frame();
  EXPECT_EQ(price->Resolved(style::Opacity), 0);
  // The width goes from pixels to percent, and between units there is nothing to blend.
  EXPECT_EQ(price->Resolved(style::Width), Percent(50)) << "another unit jumps";
  ui.Wait(0.25);
  EXPECT_NEAR(price->Resolved(style::Opacity), 0.15625f, 1e-4f);
  ui.Wait(0.25);
  price->RemoveClass("on");
  // A frame of no duration resolves the removed class without moving the new transition on.
  ui.Frame(0);
  EXPECT_NEAR(price->Resolved(style::Opacity), 0.5f, 1e-4f);
  ui.Wait(0.5);
  EXPECT_NEAR(price->Resolved(style::Opacity), 0.25f, 1e-4f);
  ui.Wait(0.6);
  EXPECT_EQ(price->Resolved(style::Opacity), 0);
  EXPECT_EQ(ui.Counts().rounds, 0);
}

// The first opacity applies at once despite "transition: all", and so does the rotation set while
// those first styles are being resolved.
TEST_F(Styles, FirstStylesNeverRunAndHiddenElementsCostNothing) {
  ui.AddSheet(".a { opacity: 0.5; transition: all 1s }");
  price->On<StylesResolved>([this] { price->Set(style::Rotate, 90); });
  ui.Frame();
  EXPECT_EQ(price->Resolved(style::Opacity), 0.5f);
  EXPECT_EQ(price->Resolved(style::Rotate), 90);

  price->Set(style::Opacity, 1);
  ui.Wait(0.1);
  EXPECT_EQ(ui.Counts().transitions, 1);
  // Hiding an ancestor ends the running transition, and the opacity is then its target, 1.
  top->Show(false);
  ui.Frame();
  ui.Frame();
  EXPECT_EQ(ui.Counts().transitions, 0);
  EXPECT_EQ(price->Resolved(style::Opacity), 1);
}

// Covers a comment before the root, both kinds of quotes, and entities in a text. Clones are
// appended in order, so the second stands directly after the first.
TEST_F(Styles, ATemplateIsClonedWithItsAttributes) {
  const auto tree = Template::Parse(R"(<!-- a slot --><button name="slot" class="x y" focus="false" tooltip='Hi'>
      <image name="icon" pick="false"/> <label text="&lt;Да&gt; &amp;"></label></button>)",
                                    "slot");
  const auto first = tree->CloneInto(top), second = tree->CloneInto(top);
  EXPECT_EQ(top->FindAll<Button>("#slot.y").size(), 2u);
  EXPECT_EQ(second->Index(), first->Index() + 1);
  EXPECT_FALSE(first->IsFocusable());
  EXPECT_EQ(first->tooltip, "Hi");
  EXPECT_FALSE(first->Find<Image>("#icon")->IsPickable());
  EXPECT_EQ(first->Find<Label>()->Text(), "<Да> &");
}

TEST(Sheets, BrokenTextNamesItsLine) {
  const std::string broken[] = {".a { colour: #ffffff }",
                                ".a { width: wide }",
                                ".a { width: 1em }",
                                ".a { width: nan }",
                                ".a { padding: -1px }",
                                ".a { padding: auto }",
                                ".a { margin: 1 2 3 4 5 }",
                                ".a { text-color: #fff }",
                                ".a { --x: rgba(0, 0, 300, 1) }",
                                ".a { display: block }",
                                ".a { width: 1 !important }",
                                ".a { transition: size 1s }",
                                ".a { width: 1",
                                ".a { width: 1 height: 1 }",
                                "div { }",
                                ".a:visited { }",
                                ".a + .b { }",
                                ".a, { }",
                                "@import url(\"x\");",
                                "/* open",
                                Repeated(".a ", 9) + "{}",
                                Repeated("*{}", 10'000)};
  for (const std::string& text : broken) {
    const std::string problem = ProblemWith<StyleSheet>(".ok { }\n/* two\nlines */ " + text);
    EXPECT_TRUE(problem.starts_with("file, line 3: ")) << text.substr(0, 40) << " gives " << problem;
  }
  // The largest accepted sizes: a selector of eight parts, and 10,000 rules counting that one.
  // Above, nine parts fail, and so do 10,000 rules after ".ok".
  EXPECT_EQ(ProblemWith<StyleSheet>(Repeated(".a ", 8) + "{}" + Repeated("*{}", 9'999)), "none");
  EXPECT_NE(ProblemWith<StyleSheet>(std::string(1024 * 1024 + 1, ' ')), "none");
}

TEST(Templates, BrokenTextNamesItsLine) {
  const std::string broken[] = {"<div/>",
                                "<box id=\"a\"/>",
                                "<box text=\"a\"/>",
                                "<box pick=\"no\"/>",
                                "<box name=a/>",
                                "<box></label>",
                                "words",
                                "<label text=\"&x;\"/>",
                                "<box name='a' name='b'/>",
                                Repeated("<box>", 32) + Repeated("</box>", 32),
                                Repeated("<box/>", 4096)};
  for (const std::string& text : broken) {
    const std::string problem = ProblemWith<Template>("<box>\n" + text + "</box>");
    EXPECT_TRUE(problem.starts_with("file, line 2: ")) << text.substr(0, 40) << " gives " << problem;
  }
  // Without the outer box the same nesting is exactly 32 deep and is accepted.
  EXPECT_EQ(ProblemWith<Template>(Repeated("<box>", 32) + Repeated("</box>", 32)), "none");
}

// A failed load is remembered, so the second turn adds no lines to the log. The sheet and the
// template called Shop fail separately, which with Garbled makes three lines. Missing files give
// an empty result without a word.
TEST(Sheets, ABrokenFileIsLoggedOnceAndAMissingOneNever) {
  PanelTester ui;
  Panels& panels = ui.GetEngine().panels;
  const support::TempFolder folder;
  folder.Write("Shop.css", ".row { height: 54px; }\n.row { colour: red; }");
  folder.Write("Shop.xml", "<box>\n\n<table/></box>");
  // This byte never occurs in UTF-8, and the file is refused although the byte is inside a
  // comment.
  folder.Write("Garbled.css", "/* \xFF */");
  SetResourceFolder(folder.Path());
  const support::LogLines log;
  for (int turn = 0; turn < 2; ++turn) {
    for (const char* path : {"Shop", "Garbled", "Missing"}) EXPECT_FALSE(panels.LoadSheet(path)) << path;
    EXPECT_FALSE(panels.LoadTemplate("Shop"));
  }
  for (const char* part : {"Shop.css, line 2", "Shop.xml, line 3", "Garbled"}) EXPECT_EQ(log.Count(part), 1) << part;
  EXPECT_EQ(log.All().size(), 3u);
}

// A palette entry may build on an earlier one, and the number after the slash becomes the alpha:
// $lamp/0.5 is red at half strength. An unknown name makes the whole sheet fail to load.
TEST(Sheets, ColoursHaveTheNamesOfTheirFoldersPalette) {
  PanelTester ui;
  const support::TempFolder folder;
  folder.Write("Palette.colors", "lamp: #ff0000; glow: $lamp/0.5;");
  folder.Write("Shop.css", "box { text-color: $glow; border-color: $lamp/0.25; }");
  folder.Write("Inn.css", "box { text-color: $lantern; }");
  SetResourceFolder(folder.Path());
  const support::LogLines log;
  ui.Root()->AddSheet(ui.GetEngine().panels.LoadSheet("Shop"));
  const Ref<Element> box = ui.Root()->Add();
  ui.Frame();
  EXPECT_EQ(box->Resolved(style::TextColor), (Color{1, 0, 0, 0.5f}));
  EXPECT_EQ(box->Resolved(style::BorderColor), (Color{1, 0, 0, 0.25f}));
  EXPECT_FALSE(ui.GetEngine().panels.LoadSheet("Inn"));
  EXPECT_EQ(log.Count("unknown colour '$lantern'"), 1);
}

TEST(Sheets, AllSheetsAndTreesAmongTheResourcesLoad) {
  PanelTester ui;
  Panels& panels = ui.GetEngine().panels;
  int sheets = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(ResourceFolder())) {
    const std::string path = file.path().lexically_relative(ResourceFolder()).replace_extension();
    if (file.path().extension() == ".xml") EXPECT_TRUE(panels.LoadTemplate(path)) << path;
    // A skin's sheet is not loaded by its path: the skin parses it, with the palette of the folder above.
    if (file.path().extension() != ".css" || file.path().stem() == "HudSkin") continue;
    ++sheets;
    EXPECT_TRUE(panels.LoadSheet(path)) << path;
    // Loading a path twice must give the same sheet object, not an equal copy.
    EXPECT_EQ(panels.LoadSheet(path), panels.LoadSheet(path));
  }
  // Without this, a wrong or empty resource folder would pass the test unnoticed.
  EXPECT_GT(sheets, 0);
  EXPECT_FALSE(panels.LoadSheet("no/such"));
}

}  // namespace
}  // namespace engine::ui
