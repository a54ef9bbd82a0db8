/*
 * Checks the element tree and the life of a panel's frame: ownership and events, look-ups, the
 * order of steps, timers, transforms, picking and painting. Most tests place named boxes at fixed
 * spots, let handlers append to one string and compare it, so both the calls and their order
 * count. Several handlers destroy or move the very elements that are calling them. Log lines are
 * collected too, since failures in callbacks are reported there.
 */
#include <gtest/gtest.h>

#include "engine/device/device.h"
#include "runtime/log.h"
#include "runtime/text_numbers.h"
#include "support/engine/panel_tester.h"

namespace engine::ui {
namespace {

class Framed : public Element {
 public:
  Framed() : inner(AddInner()) { inner->AddClass("inner"); }
  // Children added to the frame land in the inner box, although callers only deal with the frame.
  Ref<Element> Content() override { return inner; }

 private:
  Ref<Element> inner;
};

class Elements : public testing::Test {
 protected:
  static Ref<Element> Box(const Ref<Element>& parent, std::string_view name, Rect rect = {0, 0, 100, 100}) {
    const auto box = parent->Add();
    box->SetName(name);
    // Absolute boxes do not push one another around, so a test can rely on the coordinates it
    // gives.
    box->Set(style::Position, Position::Absolute).Set(style::Left, rect.x).Set(style::Top, rect.y);
    box->Set(style::Width, rect.width).Set(style::Height, rect.height);
    return box;
  }
  auto Note(std::string text) {
    return [this, text] { heard += text; };
  }
  // Empties the record as it returns it, so each check sees only what happened since the last one.
  std::string Heard() { return std::exchange(heard, {}); }
  std::string NameAt(float x, float y) {
    const auto hit = ui.GetPanel()->Pick({x, y});
    return hit ? hit->Name() : "nothing";
  }

  // Declared before the sink and the panel and so destroyed after them: handlers and log lines may
  // still write here during tear-down.
  std::string heard, log;
  Subscription sink = AddLogSink([this](const LogLine& line) { log += Concat(line.message, "\n"); });
  PanelTester ui;
};

TEST_F(Elements, AClickHandlerClearsItsOwnWindow) {
  const auto window = Box(ui.Root(), "window"), button = Box(window, "button");
  // A hundred characters do not fit into a string's own buffer. Reading them after Clear shows
  // that the running handler is kept alive although its button is gone.
  button->On<Click>([this, window, text = std::string(100, 'x')] {
    window->Clear();
    heard = text;
  });
  ui.Frame();
  ui.Tap(button);
  EXPECT_FALSE(button);
  EXPECT_EQ(window->Count(), 0);
  EXPECT_EQ(heard.size(), 100u);
}

TEST_F(Elements, ReparentingDetachesAndAttachesTheSubtreeAndMovingDoesNot) {
  const auto left = Box(ui.Root(), "left"), right = Box(ui.Root(), "right"), a = Box(left, "a"), b = Box(a, "b");
  // The child is hooked up first, so the parent-first order heard below comes from the tree and
  // not from the order of registration.
  for (const auto& element : {b, a}) {
    element->On<Attached>(Note("+" + element->Name()));
    // By the time this event comes the element must have lost its panel, or a "?" is noted.
    element->On<Detached>([this, element] { heard += Concat(element->GetPanel() ? "?" : "-", element->Name()); });
  }
  Box(right, "first");
  // An index beyond the end means the end, here 1.
  right->Insert(99, a->Remove());
  EXPECT_EQ(Heard(), "-a-b+a+b");
  EXPECT_EQ(a->Index(), 1);
  a->MoveTo(-5);
  EXPECT_EQ(Heard(), "");
  EXPECT_EQ(right->Child(0), a);
  EXPECT_EQ(right->Child(1)->Index(), 1);
  Destroy(a);
  EXPECT_EQ(Heard(), "-a-b");
  EXPECT_FALSE(b);
  EXPECT_EQ(right->Count(), 1);

  const auto below = Box(left, "below");
  // The branch would be put into its own descendant and form a ring.
  EXPECT_THROW(below->Insert(0, left->Remove()), ArgumentError);
}

TEST_F(Elements, WhatIsBeingDestroyedCannotComeBack) {
  const auto window = ui.Root()->Add();
  // The handler runs while its parent is being destroyed and tries to take ownership of it once
  // more.
  window->Add()->On<Detached>([&] { EXPECT_THROW(ui.Root()->Insert(0, Owned<Element>(window)), ArgumentError); });
  Destroy(window);
  EXPECT_EQ(ui.Root()->Count(), 0);
}

TEST_F(Elements, LookUpsSeeInnerBoxesAndKeepDocumentOrder) {
  const auto frame = ui.Root()->Add<Framed>();
  for (int i = 0; i < 10; ++i) frame->Add();
  const auto last = Box(ui.Root(), "x"), outer = Box(frame, "x"), deep = Box(outer, "x");
  deep->AddClass("red  big");
  using List = std::vector<Ref<Element>>;
  // Document order, not order of creation: "last" was made before the other two.
  EXPECT_EQ(ui.Root()->FindAll("#x"), (List{outer, deep, last}));
  EXPECT_EQ(ui.Root()->Find("#x"), outer);
  EXPECT_EQ(frame->FindAll("#x"), (List{outer, deep}));
  EXPECT_EQ(ui.Root()->Find("#x.big.red"), deep);
  EXPECT_FALSE(ui.Root()->Find(".bi"));
  EXPECT_EQ(ui.Root()->Find(".inner"), outer->Parent());
  EXPECT_EQ(deep->Closest<Framed>(), frame);
  // Each part is the name if there is one, else the class, else the type.
  EXPECT_EQ(deep->Path(), "box/.inner/#x/#x");

  deep->RemoveClass("red");
  EXPECT_EQ(deep->Classes(), "big");
  last->MoveTo(0);
  outer->SetName("y");
  EXPECT_EQ(ui.Root()->FindAll("#x"), (List{last, deep}));
  const Owned<Element> away = frame->Remove();
  EXPECT_EQ(ui.Root()->FindAll("#x"), List{last});
  // A branch that was taken off the panel can still be searched by itself.
  EXPECT_EQ(away->Find("#x"), deep);
}

TEST_F(Elements, TheStepsOfAFrameComeInTheirOrder) {
  const auto button = Box(ui.Root(), "button");
  button->On<PointerDown>([this] {
    heard += "input ";
    const auto box = Box(ui.Root(), "new");
    box->SetPainter([this](Painter&) { heard += "paint"; });
    box->On<StylesResolved>(Note("styles "));
    box->On<GeometryChanged>(Note("geometry "));
    box->Next([this, box] {
      heard += Concat("next at ", int(box->LayoutRect().width), " ");
      box->Set(style::Width, 50);
    });
  });
  ui.Frame();
  ui.Press(button);
  // The callback of Next sees the finished layout. Its change brings another round of styles and
  // geometry in the same frame, and painting waits until that is over.
  EXPECT_EQ(heard, "input styles geometry next at 100 styles geometry paint");
}

TEST_F(Elements, AHandlerThatNeverRestsCostsEightRoundsAndOneWarning) {
  const auto box = Box(ui.Root(), "restless"), bystander = Box(box, "bystander");
  // Its width follows the parent's and it has a handler too, yet the warning must name the box
  // that causes the changes.
  bystander->Set(style::Width, Percent(50)).On<GeometryChanged>([] {});
  box->On<GeometryChanged>(
      [box](GeometryChanged& event) { box->Set(style::Width, event.now.width == 100 ? 50 : 100); });
  for (int frame = 0; frame < 3; ++frame) {
    ui.Frame();
    EXPECT_EQ(ui.Counts().rounds, 8);
  }
  EXPECT_EQ(log, "[UI] The layout does not settle: a handler of #restless keeps changing it\n");
}

TEST_F(Elements, TheUpperPanelTakesAPressOnlyWhereItHasSomething) {
  Owned<Panel> upper = ui.GetEngine().panels.Open(5);
  upper->SetScale(2);
  Box(upper->Root(), "upper", {0, 0, 25, 25})->On<PointerDown>(Note("upper "));
  upper->Root()->On<PointerDown>(Note("root "));
  Box(ui.Root(), "lower")->On<PointerDown>(Note("lower "));
  ui.Frame();
  // At scale 2 the upper box covers 50 units of the screen. 45 hits it and bubbles to its root, 55
  // falls through to the lower box, and 200 hits no box and goes to the upper root.
  for (float at : {45, 55, 200}) ui.Tap({at, at});
  EXPECT_EQ(Heard(), "upper root lower root ");

  // The panel is destroyed on the way down to its box. That press is then lost for both panels;
  // only the next one reaches the lower box.
  upper->Root()->On<PointerDown>([&] { upper.Reset(); }, Phase::TrickleDown);
  ui.Tap({45, 45});
  ui.Tap({45, 45});
  EXPECT_EQ(Heard(), "lower ");
}

TEST_F(Elements, ACallbackThatThrowsIsLoggedAndTheOthersGoOn) {
  const auto window = ui.Root()->Add(), buy = Box(window, "buy");
  window->AddClass("window wide");
  buy->On<Click>([] { throw DataError("no money"); });
  buy->On<Click>(Note("next"));
  ui.Frame();
  ui.Tap(buy);
  EXPECT_EQ(heard, "next");
  EXPECT_NE(log.find(".window/#buy"), std::string::npos);

  buy->Every(0, [] { throw 1; });
  buy->SetPainter([](Painter&) { throw DataError("no paint"); });
  ui.Frame();
  ui.Frame();
  // One from the click, two from the timer, which is due in both frames, and one from the painter,
  // which does not run again unasked.
  ui.ExpectFailures(4);
}

TEST_F(Elements, TimeAwayFromThePanelDoesNotCount) {
  const auto box = Box(ui.Root(), "box");
  box->After(0.5, Note("x"));
  ui.Wait(0.3);
  Owned<Element> away = box->Remove();
  ui.Wait(1);
  ui.Root()->Insert(0, std::move(away));
  // 0.3 seconds passed before the removal, so 0.49 are counted here and the second away adds
  // nothing.
  ui.Wait(0.19);
  EXPECT_EQ(heard, "");
  ui.Wait(0.01);
  EXPECT_EQ(heard, "x");
}

TEST_F(Elements, TimersArePausedAndRestartedFromInside) {
  Timer every, once;
  every = ui.Root()->Every(0.1, [&] { heard += "e", every.Pause(); });
  ui.Wait(1);
  EXPECT_EQ(Heard(), "e");
  EXPECT_FALSE(every.IsRunning());
  // Resuming starts a full period: nothing after 0.05 seconds, a run after 0.1.
  every.Resume();
  ui.Wait(0.05);
  EXPECT_EQ(Heard(), "");
  ui.Wait(0.05);
  EXPECT_EQ(Heard(), "e");

  once = ui.Root()->Next([&] {
    // A restart from inside is due in the next frame at the earliest, so the first frame notes a
    // single "o".
    if ((heard += "o").size() < 2) once.Restart();
  });
  ui.Frame();
  EXPECT_EQ(heard, "o");
  ui.Wait(0.1);
  // The timer has finished, not paused, so Resume does nothing; Restart does run it again.
  once.Resume();
  ui.Wait(0.1);
  EXPECT_EQ(heard, "oo");
  once.Restart(0.1);
  ui.Wait(0.1);
  EXPECT_EQ(heard, "ooo");
}

TEST_F(Elements, LateTimersRunOnceInTheOrderInWhichTheyFellDue) {
  const auto box = Box(ui.Root(), "box");
  // The first run is due after 0.3 seconds, later ones every 0.1.
  ui.Root()->Every(0.1, Note("every "), 0.3);
  Timer last = box->After(0.4, Note("never "));
  box->After(0.2, [this, box, text = std::string(50, '.')] {
    // The result is dropped, which destroys the box together with its timers: the one due at 0.4
    // never runs, while this callback must still be able to read its text.
    box->Remove();
    heard += text.substr(49);
    ui.Root()->Next(Note("later"));
  });
  ui.Frame(10);
  // Ten seconds cover many periods, but the repeating timer runs once. What Next was given inside
  // the frame waits for the following one.
  EXPECT_EQ(Heard(), ".every ");
  last.Restart();
  EXPECT_FALSE(last.IsRunning());
  ui.Frame();
  EXPECT_EQ(Heard(), "later");
  EXPECT_THROW(ui.Root()->After(NAN, [] {}), ArgumentError);
}

TEST_F(Elements, PointsGoThereAndBackThroughThreeTransforms) {
  const auto a = Box(ui.Root(), "a", {100, 50, 100, 100}), b = Box(a, "b", {10, 0, 40, 20}),
             c = Box(b, "c", {0, 0, 10, 10});
  a->Set(style::Rotate, 90).Set(style::Scale, {2, 1}).Set(style::TransformOrigin, {0, 0});
  b->Set(style::Scale, {-1, 1});
  c->Set(style::Translate, {Percent(50), 3});
  ui.Frame();
  // (1, 2) is (6, 5) in b, (44, 5) in a, stretched to (88, 5), turned to (-5, 88).
  EXPECT_LT(glm::distance(c->ToPanel(Vec2(1, 2)), Vec2(95, 138)), 1e-3f);
  EXPECT_LT(glm::distance(c->FromPanel(Vec2(95, 138)), Vec2(1, 2)), 1e-3f);
  EXPECT_LT(glm::distance(c->PanelRect().Size(), Vec2(10, 20)), 1e-3f);
  EXPECT_EQ(NameAt(95, 138), "c");
  b->Set(style::Scale, {0, 1});
  ui.Frame();
  EXPECT_TRUE(std::isnan(c->FromPanel(Vec2(95, 138)).y));
  // This point is (30, 5) in a, where b would lie if it still had a width.
  EXPECT_EQ(NameAt(95, 110), "a");
}

TEST_F(Elements, PickingFollowsTurnsClipsAndEdges) {
  Box(ui.Root(), "turned", {0, 40, 100, 20})->Set(style::Rotate, 90).Set(style::Opacity, 0);
  const auto clip = Box(ui.Root(), "clip", {200, 0, 100, 100}), open = Box(ui.Root(), "open", {400, 0, 10, 10});
  clip->Set(style::Overflow, Overflow::Hidden).Set(style::BorderWidth, 5);
  Box(clip, "cut", {50, 0, 100, 50});
  open->SetPickable(false);
  Box(open, "under", {50, 0, 50, 50});
  Box(open, "over", {75, 0, 50, 50});
  Box(open, "unseen", {0, 0, 200, 50})->Set(style::Visibility, Visibility::Hidden);
  const auto mirror = Box(ui.Root(), "mirror", {0, 200, 100, 50});
  mirror->Set(style::Scale, {-1, 1});
  Box(mirror, "mirrored", {0, 0, 20, 50});
  ui.Frame();
  const std::tuple<float, float, std::string_view> points[] = {
      {90, 220, "mirrored"}, {10, 220, "mirror"}, {50, 5, "turned"},    {5, 50, "nothing"},
      {294, 20, "cut"},      {297, 20, "clip"},   {310, 20, "nothing"}, {405, 5, "nothing"},
      {450, 0, "under"},     {475, 49.9, "over"}, {475, 50, "nothing"}, {525, 10, "nothing"}};
  for (const auto& [x, y, name] : points) EXPECT_EQ(NameAt(x, y), name) << x << ", " << y;
}

TEST_F(Elements, PaintersRunInViewOnResizingAndOnRequestOnly) {
  const auto box = Box(ui.Root(), "box", {0, 500, 50, 50});
  box->SetPainter([this](Painter&) { heard += "p"; });
  const auto afterFrame = [&] { return ui.Frame(), Heard(); };
  // At y 500 the box lies below a screen that is 400 high.
  EXPECT_EQ(afterFrame(), "");
  box->Set(style::Translate, {0, -200});
  EXPECT_EQ(afterFrame(), "p");
  box->Set(style::Left, 20).Set(style::Opacity, 0.5f).Set(style::BackgroundColor, {1, 0, 0});
  // Position, opacity and colour reuse what the painter drew before.
  EXPECT_EQ(afterFrame(), "");
  box->Set(style::Width, 60);
  EXPECT_EQ(afterFrame(), "p");
  box->Repaint();
  EXPECT_EQ(afterFrame(), "p");
  ui.GetPanel()->SetScale(1.25f);
  EXPECT_EQ(afterFrame(), "p");
  ui.GetEngine().device.facts.width = 1000;
  ui.Frame();
  EXPECT_EQ(ui.Root()->LayoutRect(), (Rect{0, 0, 800, 320}));
}

TEST_F(Elements, BoxesAreComposedOnWholePixelsWithOpacityAndClip) {
  ui.GetPanel()->SetScale(2.5f);
  const auto outer = Box(ui.Root(), "outer", {10.1f, 10.1f, 20, 20}), inner = Box(outer, "inner", {5.1f, 0, 30.1f, 10});
  outer->Set(style::Opacity, 0.5f).Set(style::Overflow, Overflow::Hidden).Set(style::Translate, {0.3f, 0});
  inner->Set(style::Opacity, 0.5f).Set(style::BackgroundColor, {1, 0, 0});
  ui.Frame();
  const DrawList& picture = ui.GetPanel()->Picture();
  ASSERT_EQ(picture.Commands().size(), 1u);
  // At scale 2.5 the left edge is 10.4 * 2.5 = 26, and the top of 25.25 is rounded to 25.
  EXPECT_EQ(picture.Commands()[0].clip, (Rect{26, 25, 50, 50}));
  // 15.5 * 2.5 = 38.75 becomes 39. The size stays a full 75, because the clip and not the vertices
  // cut the box off.
  EXPECT_LT(glm::distance(picture.Extent().Position(), Vec2(39, 25)), 1e-3f);
  EXPECT_LT(glm::distance(picture.Extent().Size(), Vec2(75, 25)), 1e-3f);
  // Half of a half is a quarter of 255, kept in the topmost byte.
  EXPECT_NEAR(picture.Vertices()[0].color >> 24, 64, 1);

  outer->Set(style::Visibility, Visibility::Hidden);
  ui.Frame();
  EXPECT_TRUE(picture.IsEmpty());
}

}  // namespace
}  // namespace engine::ui
