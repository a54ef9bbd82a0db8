/*
 * Checks how a scrolling view answers drags, throws, the wheel, its thumb and rebuilds, and how a
 * list of 48,000 rows gets by with a handful of elements. The first fixture builds rows of fixed
 * height through a simulated panel, so offsets can be worked out by hand; the handlers on its
 * buttons record clicks, which tells a tap from a drag. The second one counts what the list's
 * callbacks make, bind and destroy. Most checks follow a frame, since layout and limits are
 * brought up to date there.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/ui/controls.h"
#include "support/engine/panel_tester.h"

namespace engine::ui {
namespace {

class Scrolling : public testing::Test {
 protected:
  Scrolling() {
    ui.AddSheet(R"(
      .view { width: 300px; height: 200px; }
      .view button, .view slider { height: 50px; }
      .scroll-bar { width: 8px; }
      .slider-track { height: 4px; }
      .slider-handle { width: 20px; height: 20px; })");
  }

  // Builds a window with a list that is 200 high and has rows of 50.
  void Build(int rows = 40, const char* window = "shop") {
    // The old window goes first, so a second Build replaces the view instead of standing beside
    // it; the rebuild tests depend on that.
    ui.Root()->Clear();
    const Ref<Element> frame = ui.Root()->Add();
    frame->SetName(window);
    view = frame->Add<ScrollView>();
    view->AddClass("view");
    view->KeepScroll();
    AddRows(rows);
  }
  void AddRows(int rows) {
    // The button is added before its handler's captures are evaluated, so Count() already includes
    // it and the first row reports 1.
    for (; rows > 0; --rows) view->Add<Button>()->On<Click>([this, row = view->Count()] { clicked.push_back(row); });
  }
  void BuildAt(float offset) {
    Build();
    view->ScrollTo({0, offset});
    ui.Frame();
  }

  PanelTester ui;
  Ref<ScrollView> view;
  std::vector<int> clicked;
};

TEST_F(Scrolling, ATapClicksAndADragScrollsInstead) {
  BuildAt(0);
  // Forty rows of 50 make 2000, less the 200 in view.
  EXPECT_EQ(view->Limit(), Vec2(0, 1800));
  ui.Drag({50, 140}, {90, 130});
  EXPECT_EQ(clicked.size(), 1u) << "ten units, and sideways, are no drag";
  EXPECT_EQ(view->Scroll().y, 0);

  ui.Press({50, 140});
  // Eleven units turn the press into a drag. The offset is then measured from the press itself,
  // not from here: 140 - 110 = 30.
  ui.Move({50, 129});
  ui.Move({50, 110});
  // Scrolling shifts the content without laying it out again.
  EXPECT_EQ(ui.Counts().arranged, 0);
  ui.Wait(0.2);
  ui.Release();
  ui.Wait(0.2);
  EXPECT_EQ(view->Scroll().y, 30) << "a finger that stood still throws nothing";
  EXPECT_EQ(clicked.size(), 1u);
  EXPECT_EQ(view->Child(1)->PanelRect().y, 20);
}

TEST_F(Scrolling, ThrownItRestsWithinASecondUnlessAPressStopsIt) {
  // 400 rows are 20,000 high, so the throw dies down by itself and not because it hits the end.
  Build(400);
  ui.Frame();
  ui.Drag({50, 190}, {50, -400}, 3);
  const float lifted = view->Scroll().y;
  ui.Wait(1);
  const float rested = view->Scroll().y;
  EXPECT_GT(rested, lifted + 300);
  ui.Wait(0.2);
  EXPECT_EQ(view->Scroll().y, rested);

  ui.Drag({50, 10}, {50, 190}, 4);
  // This press lands while the second throw is still running and has to stop it at once.
  ui.Press({50, 100});
  const float held = view->Scroll().y;
  ui.Wait(0.3);
  EXPECT_EQ(view->Scroll().y, held);
}

TEST_F(Scrolling, ASliderInsideKeepsItsDrag) {
  Build();
  const Ref<Slider> slider = view->Insert(2, Make<Slider>(0, 280));
  ui.Frame();
  // The handle is 20 wide on a track of 300, which leaves 280 of travel for 280 values. Its centre
  // at 150 therefore means 140. The pointer also moves far upwards, which must not scroll the
  // view.
  ui.Drag(slider->Handle(), {150, 20});
  EXPECT_NEAR(slider->Value(), 140, 0.01);
  EXPECT_EQ(view->Scroll().y, 0);
}

TEST_F(Scrolling, TheInnermostViewThatCanStillMoveTakesDragAndWheel) {
  Build();
  const Ref<ScrollView> inner = view->Insert(0, Make<ScrollView>());
  inner->Set(style::Height, 150);
  // 210 of content in 150 leaves the inner view 60 to scroll.
  inner->Add()->Set(style::Height, 210);
  ui.Frame();
  ui.Wheel({50, 100}, -1);
  EXPECT_EQ(inner->Scroll().y, 54);
  ui.Press({50, 100});
  // The finger moves 40, but after the wheel's 54 only 6 are left; the rest is not handed to the
  // outer view.
  ui.Move({50, 60});
  ui.Wait(0.2);
  ui.Release();
  EXPECT_EQ(inner->Scroll().y, 60);
  EXPECT_EQ(view->Scroll().y, 0);

  ui.Wheel({50, 100}, -1);
  EXPECT_EQ(view->Scroll().y, 54);
  // The outer view has moved up by 54, so the inner one now ends at 96 and 80 still lies on it.
  // Being at its end, it leaves the drag to the outer view: 54 + 20 = 74.
  ui.Press({50, 80});
  ui.Move({50, 60});
  EXPECT_EQ(view->Scroll().y, 74);
}

TEST_F(Scrolling, AWishComesTrueWhenRowsArriveUnlessThePlayerCameFirst) {
  for (const bool wheels : {false, true}) {
    // Without this the second pass could start from the offset kept in the first.
    ui.GetEngine().panels.ForgetScrolls();
    Build(6);
    view->ScrollTo({0, 500});
    ui.Frame();
    EXPECT_EQ(view->Scroll().y, 100);
    wheels ? ui.Wheel({50, 50}, 1) : ui.Frame();
    AddRows(30);
    ui.Frame();
    // Six rows allow only 100 of the wished 500. With 36 rows the limit is 1600 and the wish is
    // met, unless the wheel has meanwhile moved the view to 100 - 54 = 46.
    EXPECT_EQ(view->Scroll().y, wheels ? 46 : 500);
  }
}

TEST_F(Scrolling, RevealMovesLeastAndWaitsForNewElements) {
  BuildAt(300);
  // At 300 the view shows 300 to 500. Row 7 (350 to 400) needs no move, row 10 ends at 550 and
  // needs 350, and row 2 begins at 100.
  for (const auto& [row, offset] : {std::pair{7, 300}, {10, 350}, {2, 100}}) {
    view->Reveal(view->Child(row));
    ui.Frame();
    EXPECT_EQ(view->Scroll().y, offset);
  }
  // The new button has no place until the next layout, so the request has to wait for it: 41 * 50
  // - 200 = 1850.
  view->Reveal(view->Add<Button>());
  ui.Frame();
  EXPECT_EQ(view->Scroll().y, 1850);
}

TEST_F(Scrolling, TheOffsetSurvivesHidingAndFollowsShrinkingContent) {
  BuildAt(300);
  view->Parent()->Show(false);
  ui.Frame();
  view->Parent()->Show(true);
  ui.Frame();
  EXPECT_EQ(view->Scroll().y, 300);
  view->Clear();
  ui.Frame();
  EXPECT_EQ(view->Scroll().y, 0);
  // Empty content still fills the view's height.
  EXPECT_EQ(view->Content()->LayoutRect().height, 200);
  EXPECT_FALSE(view->Find(".scroll-bar")->IsVisible());
}

TEST_F(Scrolling, TheThumbCanBeDragged) {
  BuildAt(0);
  ui.Drag(".scroll-thumb", {296, 100});
  ui.Wait(0.2);
  EXPECT_NEAR(view->Scroll().y, 900, 0.01);
  // Halfway down, a thumb of 24 has covered half of its 176 of travel, hence 88. A tenth of the
  // bar would only be 20.
  EXPECT_EQ(ui.Get(".scroll-thumb")->PanelRect(), (Rect{292, 88, 8, 24}));
}

TEST_F(Scrolling, BothWaysAtOnce) {
  view = ui.Root()->Add<ScrollView>(true, true);
  view->AddClass("view");
  view->Add()->Set(style::Width, 500).Set(style::Height, 600);
  ui.Frame();
  EXPECT_EQ(view->Limit(), Vec2(200, 400));
  ui.Press({100, 100});
  ui.Move({70, 50});
  EXPECT_EQ(view->Scroll(), Vec2(30, 50));
}

TEST_F(Scrolling, ARebuiltViewGoesOnOnlyInItsPlaceAndInTime) {
  struct Case {
    const char* window;
    double away;
    bool forgets;
    float offset;
  };
  // The offset belongs to a place, here told apart by the window's name, and outlasts an absence
  // of 0.4 seconds but not one of 0.6.
  for (const Case& each : {Case{"shop", 0, false, 300}, Case{"shop", 0.4, false, 300}, Case{"shop", 0.6, false, 0},
                           Case{"mail", 0, false, 0}, Case{"shop", 0, true, 0}}) {
    BuildAt(300);
    if (each.forgets) ui.GetEngine().panels.ForgetScrolls();
    ui.Root()->Clear();
    if (each.away > 0) ui.Wait(each.away);
    Build(40, each.window);
    ui.Frame();
    EXPECT_EQ(view->Scroll().y, each.offset) << each.window << " after " << each.away;
  }
}

TEST_F(Scrolling, ARebuildEndsNeitherDragNorThrow) {
  BuildAt(300);
  ui.Press({50, 180});
  ui.Move({50, 150});
  Build();
  ui.Frame();
  ui.Move({50, 100});
  // The new view takes over the press of the old one: 300 + (180 - 100) = 380.
  EXPECT_EQ(view->Scroll().y, 380);
  ui.Release();
  const float lifted = view->Scroll().y;
  Build();
  ui.Wait(0.3);
  EXPECT_GT(view->Scroll().y, lifted + 50);
  EXPECT_TRUE(clicked.empty());
}

class Listing : public testing::Test {
 protected:
  static constexpr float RowHeight = 57.3f;
  // Seven rows of 57.3 cover a height of 400; two more may be kept in reserve.
  static constexpr int MostRows = 7 + 2;

  Listing() {
    list = ui.Root()->Add<ListView>(RowHeight, ListView::Rows{
                                                   .make = [this] { return ++made, Make<Label>(); },
                                                   .bind = [this](Element& row, int index) { Bind(row, index); },
                                                   .unbind = [this](Element& row) { EXPECT_TRUE(bound.erase(row)); },
                                                   .destroy = [this](Element&) { ++destroyed; },
                                               });
    list->SetCount(48'000);
    ui.Frame();
  }
  ~Listing() override {
    // The callbacks use the members below, so the list must go while these still exist. It also
    // has to give back each row it made, which the two checks confirm.
    Destroy(list);
    EXPECT_TRUE(bound.empty());
    EXPECT_EQ(made, destroyed);
  }

  void Bind(Element& row, int index) {
    EXPECT_TRUE(bound.emplace(row, index).second);
    EXPECT_LT(index, list->RowCount());
    ++binds;
    if (onBind) onBind();
  }
  int IndexAt(float y) { return bound.at(ui.GetPanel()->Pick({10, y})); }

  PanelTester ui;
  Ref<ListView> list;
  std::map<Ref<Element>, int> bound;
  int made = 0, destroyed = 0, binds = 0;
  std::function<void()> onBind;
};

TEST_F(Listing, JumpingToTheEndMakesNoRowAndPlacesThemExactly) {
  EXPECT_EQ(IndexAt(399), 6);
  list->Scroller()->ScrollTo(list->Scroller()->Limit());
  ui.Frame();
  EXPECT_EQ(IndexAt(399), 47'999);
  EXPECT_LE(made, MostRows);
  std::map<int, float> tops;
  for (const auto& [row, index] : bound) tops[index] = row->PanelRect().y;
  // The content is about 2.75 million high, where neighbouring floats are 0.25 apart. Rows placed
  // by subtracting such floats would miss this tolerance.
  for (int index = 47'994; index < 48'000; ++index) EXPECT_NEAR(tops[index] - tops[index - 1], RowHeight, 0.001);

  binds = 0;
  ui.Wheel({10, 10}, 3);
  EXPECT_EQ(IndexAt(399), 47'997);
  EXPECT_LE(binds, 2) << "rows that stay in view stay bound";
}

TEST_F(Listing, TheCountShrinksWhileScrolledDown) {
  list->Scroller()->ScrollTo({0, 1e6});
  ui.Frame();
  list->SetCount(20);
  ui.Frame();
  EXPECT_EQ(IndexAt(399), 19);
  list->SetCount(3);
  ui.Frame();
  EXPECT_EQ(IndexAt(1), 0);
  EXPECT_EQ(list->LayoutRect().height, 3 * RowHeight);
  EXPECT_EQ(made - destroyed, 3);
  list->SetCount(0);
  // No frame runs in between: the last rows go within SetCount itself.
  EXPECT_EQ(made, destroyed);
}

TEST_F(Listing, RebindKeepsRowsRebuildDoesNotAndCallbacksMayInterfere) {
  list->Rebind();
  EXPECT_EQ(std::pair(made, binds), std::pair(MostRows, 2 * MostRows));
  list->Rebuild();
  EXPECT_EQ(std::pair(made, destroyed), std::pair(2 * MostRows, MostRows));

  // The count drops in the middle of rebinding. Going on with the old rows would bind an index of
  // 2 or more, which Bind reports.
  onBind = [this] { list->SetCount(2); };
  list->Rebind();
  EXPECT_EQ(bound.size(), 2u);
  // Here the list itself disappears while its own loop is calling back.
  onBind = [this] { Destroy(list); };
  list->Rebind();
}

}  // namespace
}  // namespace engine::ui
