/*
 * Checks the flexbox layout in three ways. Trees written as short strings are laid out and
 * compared with exact rectangles; random changes compare a tree that was laid out after every step
 * with one that got all the changes before its first layout, which brings out stale results; two
 * small tests cover geometry events and a failing measure. Build turns a string into elements and
 * style rules, GiveWords makes text sizes independent of fonts, and RectsBelow turns the result
 * into a string for comparing. The rectangles are read after ui.Frame(), which computes them.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <sstream>

#include "engine/ui/style_sheet.h"
#include "runtime/text_numbers.h"
#include "support/engine/panel_tester.h"

namespace engine::ui {
namespace {

// Makes the element measure like a text of this many words, each 10 by 10.
void GiveWords(const Ref<Element>& element, int words) {
  element->SetMeasure([count = static_cast<float>(words)](Vec2 available) {
    // The 0.01 keeps a width such as 39.999 from losing a word, and the lower bound of 1 still
    // places one word per line where there is no room. For 25 words in 90 units that makes 9 per
    // line and 3 lines, so 90 by 30. The clamp needs a count of at least one word.
    const float perLine = std::clamp(std::floor((available.x + 0.01f) / 10), 1.0f, count);
    return Vec2(perLine * 10, std::ceil(count / perLine) * 10);
  });
}

// Builds a tree from "[declarations [child] [child]]". A number before the declarations makes a text of so many words;
// "row" is short for the direction.
void Build(Ref<Element> at, std::string_view tree, std::string& sheet) {
  // Each round takes one bracket and the text up to the next one. An opening bracket adds a child
  // and steps into it, a closing one steps back out, and the blank between siblings is dropped
  // with the closing bracket. Names count up from n0, the outermost box.
  for (int count = 0; !tree.empty();) {
    const char bracket = tree.front();
    const std::size_t next = std::min(tree.find_first_of("[]", 1), tree.size());
    std::string_view declarations = tree.substr(1, next - 1);
    tree.remove_prefix(next);
    if (bracket == ']') {
      at = at->Parent();
      continue;
    }
    at = at->Add();
    at->SetName(Concat("n", count++));
    // digits is the place of the first character that is not a digit: 0 means that there is no
    // word count, and npos that there are digits only, as in "[5]". An empty text gives npos too,
    // so it is ruled out separately, or std::stoi would throw.
    if (const std::size_t digits = declarations.find_first_not_of("0123456789"); digits != 0 && !declarations.empty()) {
      GiveWords(at, std::stoi(std::string(declarations)));
      declarations.remove_prefix(std::min(digits, declarations.size()));
    }
    // The name is the selector that ties the declarations to this one element. "row" is matched as
    // a prefix, which also covers "row-reverse", and has to come first among the declarations.
    sheet += Concat("#", at->Name(), "{", declarations.starts_with("row") ? "flex-direction:" : "", declarations, "}");
  }
}

std::string RectsBelow(const Ref<Element>& top) {
  std::ostringstream text;
  for (const Ref<Element>& element : top->FindAll()) {
    if (element == top) continue;
    const Rect rect = element->LayoutRect();
    // Rounds to hundredths to keep small float noise out of the strings: 33.3333 becomes 33.33.
    // Adding 0.5 before the floor also turns a minus zero into 0.
    const auto tidy = [](float value) { return std::floor(value * 100 + 0.5f) / 100; };
    text << (text.tellp() > 0 ? " | " : "") << tidy(rect.x) << ' ' << tidy(rect.y) << ' ' << tidy(rect.width) << ' '
         << tidy(rect.height);
  }
  return text.str();
}

// Trees, and the rectangles of all elements below the outermost box, which is 100 by 100.
// clang-format off
constexpr std::pair<std::string_view, std::string_view> Cases[] = {
    // Directions
    {"[[height:20] [height:30]]", "0 0 100 20 | 0 20 100 30"},
    {"[row; [width:20] [width:30]]", "0 0 20 100 | 20 0 30 100"},
    {"[row-reverse; [width:20; margin-right:5] [width:30]]", "75 0 20 100 | 45 0 30 100"},
    {"[flex-direction:column-reverse; [height:20] [height:30]]", "0 80 100 20 | 0 50 100 30"},
    {"[padding:5 10; border-width:1; [height:20; margin:2 3]]", "14 8 72 20"},
    {"[[width:10; height:10; padding:8]]", "0 0 16 16"},
    // Growing
    {"[row; [flex-grow:1] [flex-grow:3]]", "0 0 25 100 | 25 0 75 100"},
    {"[row; [flex-grow:1; width:40] [flex-grow:1]]", "0 0 70 100 | 70 0 30 100"},
    {"[row; [flex-grow:1; flex-basis:0; width:80] [flex-grow:1]]", "0 0 50 100 | 50 0 50 100"},
    {"[row; [flex-grow:1; max-width:10] [flex-grow:1] [flex-grow:2]]", "0 0 10 100 | 10 0 30 100 | 40 0 60 100"},
    {"[row; [flex-grow:1; min-width:70] [flex-grow:1]]", "0 0 70 100 | 70 0 30 100"},
    {"[row; [flex-grow:0.25] [flex-grow:0.25]]", "0 0 25 100 | 25 0 25 100"},
    {"[[flex-grow:1; margin:10] [height:30]]", "10 10 80 50 | 0 70 100 30"},
    // Shrinking
    {"[row; [width:150] [width:50]]", "0 0 75 100 | 75 0 25 100"},
    {"[row; [width:100; flex-shrink:3] [width:100]]", "0 0 25 100 | 25 0 75 100"},
    {"[row; [width:80; flex-shrink:0] [width:80]]", "0 0 80 100 | 80 0 20 100"},
    {"[row; [width:100; min-width:60] [width:100]]", "0 0 60 100 | 60 0 40 100"},
    {"[row; [width:120; flex-shrink:0] [5]]", "0 0 120 100 | 120 0 0 100"},
    {"[[height:60] [[height:90; flex-shrink:0]]]", "0 0 100 40 | 0 40 100 60 | 0 0 100 90"},
    // Limits
    {"[[width:50; min-width:70; max-width:30; height:5]]", "0 0 70 5"},
    {"[[max-width:40; min-height:15]]", "0 0 40 15"},
    {"[[max-height:30; [height:40] [height:20]]]", "0 0 100 30 | 0 0 100 20 | 0 20 100 10"},
    {"[[row; min-height:40; align-items:center; [width:5; height:10]]]", "0 0 100 40 | 0 15 5 10"},
    // Along the direction
    {"[justify-content:center; [height:20] [height:20]]", "0 30 100 20 | 0 50 100 20"},
    {"[justify-content:end; [height:20]]", "0 80 100 20"},
    {"[justify-content:space-between; [height:10] [height:10] [height:20]]", "0 0 100 10 | 0 40 100 10 | 0 80 100 20"},
    {"[justify-content:space-around; [height:10] [height:10]]", "0 20 100 10 | 0 70 100 10"},
    {"[justify-content:center; [height:140; flex-shrink:0]]", "0 -20 100 140"},
    // Across it
    {"[align-items:center; [2] [2 align-self:end] [2 align-self:stretch] [2 align-self:start]]",
     "40 0 20 10 | 80 10 20 10 | 0 20 100 10 | 0 30 20 10"},
    {"[row; [1 height:30] [1]]", "0 0 10 30 | 10 0 10 100"},
    {"[align-items:start; [[3] [1]]]", "0 0 30 20 | 0 0 30 10 | 0 10 30 10"},
    {"[align-items:center; [[width:140; height:5]]]", "-20 0 140 5 | 0 0 140 5"},
    // Auto margins
    {"[row; justify-content:center; [width:20] [width:20; margin-left:auto]]", "0 0 20 100 | 80 0 20 100"},
    {"[[2 margin:auto]]", "40 45 20 10"},
    {"[align-items:end; [2 margin-right:auto]]", "0 0 20 10"},
    {"[[width:120; height:5; margin:0 auto]]", "0 0 120 5"},
    // Percentages
    {"[padding:10; [width:50%; height:25%]]", "10 10 40 20"},
    {"[[width:50; height:80; [margin:10%; padding:20%]]]", "0 0 50 80 | 5 5 40 20"},
    {"[[[1 height:50%; max-height:10%; min-height:200%]]]", "0 0 100 10 | 0 0 100 10"},
    {"[align-items:start; [row; [4 width:50%]]]", "0 0 40 10 | 0 0 40 10"},
    {"[[flex-grow:1; [height:50%]] [height:20]]", "0 0 100 80 | 0 0 100 40 | 0 80 100 20"},
    {"[row; [flex-basis:30%] [width:90; max-width:50%]]", "0 0 30 100 | 30 0 50 100"},
    // Wrapping
    {"[row; flex-wrap:wrap; [4] [4 height:20] [4]]", "0 0 40 20 | 40 0 40 20 | 0 20 40 10"},
    {"[row; flex-wrap:wrap; [5] [5] [5 flex-grow:1]]", "0 0 50 10 | 50 0 50 10 | 0 10 100 10"},
    {"[row; flex-wrap:wrap-reverse; align-items:start; [6] [3 height:20] [6]]", "0 90 60 10 | 60 80 30 20 | 0 70 60 10"},
    {"[row; flex-wrap:wrap; align-content:center; [6] [6]]", "0 40 60 10 | 0 50 60 10"},
    {"[row; flex-wrap:wrap; align-content:stretch; [6] [6]]", "0 0 60 50 | 0 50 60 50"},
    {"[flex-wrap:wrap; [2 height:60] [3 height:30] [1 height:30]]", "0 0 30 60 | 0 60 30 30 | 30 0 10 30"},
    {"[[row; flex-wrap:wrap; [6] [6]] [1]]", "0 0 100 20 | 0 0 60 10 | 0 10 60 10 | 0 20 100 10"},
    {"[row; [height:20; flex-wrap:wrap; [1] [2] [3]]]", "0 0 50 20 | 0 0 20 10 | 0 10 20 10 | 20 0 30 10"},
    // Absolute and relative
    {"[padding:10; border-width:2; [1 position:absolute; left:5; top:6] [1]]", "7 8 10 10 | 12 12 76 10"},
    {"[border-width:2; [1 position:absolute; right:5; bottom:6; margin:1]]", "82 81 10 10"},
    {"[[position:absolute; left:10; right:20; top:0; bottom:50%; margin:1]]", "11 1 68 48"},
    {"[[position:absolute; left:10; right:20; width:30; height:5]]", "10 0 30 5"},
    {"[[position:absolute; left:0; right:0; max-width:40; height:5; margin:0 auto]]", "30 0 40 5"},
    {"[padding:20 0 0 0; align-items:center; justify-content:end; [2 position:absolute]]", "40 90 20 10"},
    {"[row-reverse; padding:5; [2 position:absolute]]", "75 5 20 10"},
    {"[padding:10; [position:absolute; left:50%; top:0; width:50%; height:100%]]", "50 0 50 100"},
    {"[[[2] [position:absolute; width:20%; height:100%; top:0]]]", "0 0 100 10 | 0 0 100 10 | 0 0 20 10"},
    {"[[15 position:absolute; left:90]]", "90 0 100 20"},
    {"[[width:0; [3 position:absolute]]]", "0 0 0 0 | 0 0 30 10"},
    {"[[1 left:5; bottom:3] [1]]", "5 -3 100 10 | 0 10 100 10"},
    // Hidden
    {"[[display:none; height:30; [1]] [1]]", "0 0 0 0 | 0 0 0 0 | 0 0 100 10"},
    {"[[1 visibility:hidden] [1]]", "0 0 100 10 | 0 10 100 10"},
    // Content
    {"[[25 padding:0 5]]", "0 0 100 30"},
    {"[[row; [width:40; flex-shrink:0] [10]] [1]]", "0 0 100 20 | 0 0 40 20 | 40 0 60 20 | 0 20 100 10"},
    {"[align-items:start; [12 max-width:45]]", "0 0 40 30"},
    {"[align-items:start; [5 [1]] [5 [1 position:absolute]]]", "0 0 10 10 | 0 0 10 10 | 0 10 50 10 | 0 0 10 10"},
    {"[align-items:start; [row; [3 flex-grow:1; flex-basis:0] [1]]]", "0 0 40 10 | 0 0 30 10 | 30 0 10 10"},
};
// clang-format on

TEST(Layout, Table) {
  PanelTester ui({100, 100});
  // In "[row; [width:150] [width:50]]" the children exceed the 100 units by 100 and give way in
  // proportion to their widths: 75 and 25 are taken off, which leaves 75 and 25.
  for (const auto& [tree, expected] : Cases) {
    std::string text = "#n0 { height: 100; }";
    Build(ui.Root(), tree, text);
    ui.Get("#n0")->AddSheet(StyleSheet::Parse(text, "case"));
    ui.Frame();
    EXPECT_EQ(RectsBelow(ui.Get("#n0")), expected) << tree;
    // Names start at n0 again for the next tree, so the old one must be gone before Get looks for
    // "#n0".
    ui.Root()->Clear();
  }
}

// Random changes to a tree. The same seed makes the same changes to any tree.
class Changes {
 public:
  // The seed alone does not fix the changes: elements are picked by their place in FindAll(), so
  // both trees must start alike and get the same number of calls.
  Changes(unsigned seed, const Ref<Element>& top) : random(seed), top(top) {}

  void Make() {
    const std::vector<Ref<Element>> all = top->FindAll();
    const Ref<Element> one = all[Below(all.size())], other = all[Below(all.size())];
    // Trees under 12 elements draw from four kinds, three of which add a text, so they grow; the
    // fourth toggles a class. Larger trees draw from 24, where 0 to 2 add and 10 to 23 restyle. A
    // kind whose condition fails, such as removing the top, ends up toggling a class.
    const int kind = Below(all.size() < 12 ? 4 : 24);
    if (kind < 3) {
      GiveWords(one->Insert(Below(4), ui::Make()), 1 + Below(12));
    } else if (kind == 4) {
      GiveWords(one, 1 + Below(12));
    } else if (kind == 5 && one != top) {
      one->Remove();
    } else if (kind == 6 && !one->Contains(other)) {
      other->Insert(Below(4), one->Remove());
    } else if (kind == 7) {
      one->MoveTo(Below(4));
    } else if (kind < 10) {
      one->ToggleClass(Below(2) ? "a" : "b", Below(3));
    } else {
      Restyle(*one);
    }
  }

 private:
  int Below(std::size_t count) { return static_cast<int>(random() % count); }

  Length AnyLength(int limit) {
    const int unit = Below(4);
    // Drawn for Auto() too, where it goes unused. Units 2 and 3 both mean a plain length, which
    // makes it the likeliest result; a limit of 20 gives at most 19 * 1.1 = 20.9, or 10.45
    // percent.
    const auto value = static_cast<float>(Below(limit)) * 1.1f;
    return unit == 0 ? Auto() : unit == 1 ? Percent(value / 2) : Length(value);
  }

  void Restyle(Element& element) {
    constexpr std::array Sizes{style::Width,     style::Height,   style::FlexBasis, style::MinWidth,
                               style::MinHeight, style::MaxWidth, style::MaxHeight};
    const int side = Below(4), size = Below(Sizes.size());
    switch (Below(14)) {
      case 0: element.Set(style::FlexDirection, FlexDirection(Below(4))); break;
      case 1: element.Set(style::FlexWrap, FlexWrap(Below(3))); break;
      case 2: element.Set(style::JustifyContent, JustifyContent(Below(5))); break;
      case 3: element.Set(style::AlignItems, Align(Below(5))); break;
      case 4: element.Set(style::AlignSelf, Align(Below(5))); break;
      case 5: element.Set(side < 2 ? style::FlexGrow : style::FlexShrink, static_cast<float>(Below(3))); break;
      case 6: element.Set(style::Margin[side], AnyLength(20)); break;
      case 7: element.Set(style::Padding[side], AnyLength(20)); break;
      case 8: element.Set(style::BorderWidth[side], static_cast<float>(Below(4))); break;
      case 9: element.Set(style::Inset[side], AnyLength(30)); break;
      case 10: element.Set(style::Position, side == 0 ? Position::Absolute : Position::Relative); break;
      // The top stays shown, since a hidden one would turn the rectangles below it into zeros and
      // leave nothing to compare.
      case 11: element.Show(side > 0 || &element == top.Get()); break;
      default: element.Set(Sizes[size], AnyLength(200)); break;
    }
  }

  std::mt19937 random;
  Ref<Element> top;
};

TEST(Layout, RandomTreesAreTheSameStepByStepAndAnew) {
  constexpr int Trees = 25, Steps = 120, StepsBetweenChecks = 12;
  PanelTester ui({400, 300});
  // Opened in the same engine, so one ui.Frame() lays out both panels, and given the same sheet,
  // so that a difference can be put down to the history of the tree.
  const Owned<Panel> second = ui.GetEngine().panels.Open(1);
  second->Root()->AddSheet(
      ui.AddSheet(".a { flex-direction: row } .a > * { margin: 2 } .a .b { display: none } "
                  "* { background-color: #ffffff } .b { translate: 30% 5; overflow: hidden }"));
  for (unsigned seed = 0; seed < Trees; ++seed) {
    const Ref<Element> stepped = ui.Root()->Add();
    Changes changes(seed, stepped);
    for (int step = 1; step <= Steps; ++step) {
      changes.Make();
      ui.Frame();
      if (step % StepsBetweenChecks != 0) continue;
      const Ref<Element> anew = second->Root()->Add();
      Changes again(seed, anew);
      // No frame runs between these changes, so the new tree is laid out from scratch, while the
      // stepped one could reuse results of earlier frames.
      for (int i = 0; i < step; ++i) again.Make();
      ui.Frame();
      ASSERT_EQ(RectsBelow(stepped), RectsBelow(anew)) << "seed " << seed << ", step " << step;
      // Compares the drawn positions as well, exactly and without rounding, because translate
      // moves the picture but not the layout rectangle. The white background in the sheet gives
      // the elements something to draw.
      ASSERT_TRUE(std::ranges::equal(ui.GetPanel()->Picture().Vertices(), second->Picture().Vertices(), {},
                                     &DrawVertex::position, &DrawVertex::position))
          << "seed " << seed << ", step " << step;
      anew->Remove();
    }
    stepped->Remove();
  }
}

TEST(Layout, GeometryChangedComesParentsFirstAndOnlyForRealChanges) {
  PanelTester ui;
  const auto outer = ui.Root()->Add(), inner = outer->Add();
  inner->Set(style::Height, 10);
  std::string heard;
  // The inner element is listened to first, so the expected order cannot come from the order of
  // registration.
  for (const auto& element : {inner, outer}) {
    element->On<GeometryChanged>([&, name = element == outer ? "outer" : "inner"](GeometryChanged& event) {
      // The height is NaN before the first layout; converting that to int is undefined, so -1
      // stands for it.
      heard += Concat(name, " ", std::isnan(event.before.height) ? -1 : int(event.before.height), ">",
                      int(event.now.height), ";");
    });
  }
  const auto afterFrame = [&] { return ui.Frame(), std::exchange(heard, {}); };

  EXPECT_TRUE(std::isnan(inner->LayoutRect().width));
  EXPECT_EQ(afterFrame(), "outer -1>10;inner -1>10;");
  // A change of 0.005 is too small to be reported, and rotating or translating leaves the layout
  // as it is, so no event may come.
  inner->Set(style::Height, 10.005f).Set(style::Rotate, 30).Set(style::Translate, {5, 5});
  EXPECT_EQ(afterFrame(), "");
  outer->Show(false);
  EXPECT_EQ(afterFrame(), "outer 10>0;inner 10>0;");
}

TEST(Layout, AMeasureThatFailsCountsAsEmpty) {
  PanelTester ui;
  const auto element = ui.Root()->Add();
  element->SetMeasure([](Vec2 available) { return available; });
  ui.ExpectFailures(1);
  ui.Frame();
  // The failed measure counts as 0 high, while the width is still stretched to the 800 of the
  // panel.
  EXPECT_EQ(element->LayoutRect(), (Rect{0, 0, 800, 0}));
}

}  // namespace
}  // namespace engine::ui
