/*
 * Plays seeded random games with real controls on two panels and looks for wrong states, logged
 * errors and leaks. Each frame may build a tree, change a part and inject input before the engine
 * runs, and the engine's callbacks then change the tree again from within. What elements and list
 * rows have heard is noted on the way and compared with their real state once the input has been
 * let go. In the end all parts are destroyed, and the count of live objects must be that of the
 * start.
 */
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "engine/device/device.h"
#include "engine/draw/signs.h"
#include "engine/ui/controls.h"
#include "runtime/text_numbers.h"
#include "support/engine/panel_tester.h"
#include "support/engine/scripted_services.h"
#include "support/log_lines.h"

namespace engine::ui {
namespace {

using Kind = InputEvent::Kind;

// Hover, press and focus change padding, font size or scale, so that mere input leads to new
// layouts. Parts draw a look from 0 to 19 but rules exist for 0 to 5, so about seven in ten start
// without one.
constexpr std::string_view Sheet = R"(
  .part { min-height: 24px; min-width: 30px; transition: all 0.05s; }
  .part:hover { padding: 3px; background-color: #203040; }
  .part:active > .part, .part:focus { font-size: 18px; scale: 0.9; }
  .part:disabled { opacity: 0.5; }
  .look-0 { flex-direction: row; flex-wrap: wrap; }
  .look-1 { position: absolute; left: 20%; top: 10%; width: 50%; height: 60%; }
  .look-2 { rotate: 20; overflow: hidden; border-radius: 8px; }
  .look-3 { flex-grow: 1; text-overflow: ellipsis; }
  .look-4 { visibility: hidden; }
  .look-5 { scale: 0 1; }
  scroll-view.part, list-view.part { height: 120px; }
  scroll-view .part { flex-shrink: 0; }
)";

// Plays with random windows of real controls, while every kind of callback rebuilds, moves and destroys them.
class Monkey {
 public:
  explicit Monkey(unsigned seed) : random(seed) {
    ui.Root()->AddSheet(ui.GetEngine().panels.LoadSheet("MobileInterface/DefaultRuntimeTheme"));
    sheet = ui.AddSheet(Sheet);
    upper->Root()->AddSheet(sheet);
  }

  void Play(int frames) {
    for (int frame = 0; frame < frames && !testing::Test::HasFailure(); ++frame) {
      // Limits what callbacks may do in one frame. Without it, a rebuild that sets off callbacks
      // that rebuild again might not come to an end. The direct call of Meddle below does not
      // count against it.
      mischiefLeft = 4;
      if (Parts().size() < 25) Build(OneIn(6) ? upper->Root() : ui.Root(), random());
      if (OneIn(4)) Meddle(AnyPart());
      for (int events = Below(4); events > 0; --events) Inject();
      ui.Frame();
      CheckFrame();
    }
    LetGo();
    CheckRest();
    CheckEnd();
  }

 private:
  // Events of which an element has heard the beginning, but not yet the end.
  struct Heard {
    bool attached = false, focused = false;
    std::set<int> presses;
  };

  int Below(int count) { return int(random() % unsigned(count)); }
  bool OneIn(int count) { return Below(count) == 0; }
  // Includes signs of several bytes, a line break and a first byte that lacks the rest of its
  // sign, so that fields meet broken UTF-8 too.
  std::string AnyText() { return std::array{"", "я", "два слова", "🙂", "a\nb", "\xD0", "12345678"}[Below(7)]; }

  std::vector<Ref<Element>> Parts() const {
    std::vector<Ref<Element>> parts = ui.Root()->FindAll(".part");
    std::ranges::copy(upper->Root()->FindAll(".part"), std::back_inserter(parts));
    return parts;
  }
  Ref<Element> AnyPart() {
    const std::vector<Ref<Element>> parts = Parts();
    return parts.empty() ? nullptr : parts[Below(int(parts.size()))];
  }

  // ---- Building. The same plan gives the same tree, with the same names.

  void Build(const Ref<Element>& parent, unsigned plan) {
    Owned<Element> tree = MakeTree(plan, 0);
    if (parent) parent->Insert(Below(4), std::move(tree));
  }

  Owned<Element> MakeTree(unsigned plan, int depth) {
    // The kinds, classes, names and number of children come from plan and depth alone, so Rebuild
    // can make the same tree again from the pair kept in data. Field options and listeners draw
    // from the game's own generator and may differ.
    std::mt19937 planned(plan);
    Owned<Element> element = MakeControl(planned() % (depth == 0 ? 3 : 11));
    element->data = std::pair(plan, depth);
    element->AddClass(Concat("part look-", planned() % 20));
    if (planned() % 3 != 0) element->SetName(Concat("part-", plan));
    Watch(element);
    const std::string_view type = element->TypeName();
    // Depth ends at 2, so a tree has at most three levels. With 2 to 7 children for each
    // container, that is up to 1 + 7 + 49 = 57 parts.
    if (depth < 2 && (type == "box" || type == "scroll-view")) {
      for (int left = 2 + planned() % 6; left > 0; --left) element->Insert(0, MakeTree(planned(), depth + 1));
    }
    return element;
  }

  Owned<Element> MakeControl(unsigned kind) {
    switch (kind) {
      case 0: return Make();
      case 1:
      case 2: return MakeScrollView(kind == 2);
      case 3: return Make<Button>("Купить");
      case 4: return MakeValue<Toggle>("Звук");
      case 5: return MakeValue<Slider>(0.0f, 10.0f);
      case 6: return MakeValue<DropDown>(std::vector<std::string>(20, "выбор"));
      case 7: return MakeValue<TabBar>(std::vector<std::string>(12, "вкладка"));
      case 8: return MakeValue<TextField>(TextFieldOptions{OneIn(4), OneIn(3), OneIn(8), Below(12)});
      case 9: return MakeList();
      default: return MakeCustom();
    }
  }

  template <class T, class... Args>
  Owned<Element> MakeValue(Args... args) {
    Owned<T> control = Make<T>(args...);
    control->OnChange([meddle = Meddler(control, 3)](const auto&, const auto&) { meddle(); });
    return control;
  }

  Owned<Element> MakeScrollView(bool sideways) {
    Owned<ScrollView> view = Make<ScrollView>(true, sideways);
    view->KeepScroll();
    view->OnScroll([meddle = Meddler(view, 8)](Vec2) { meddle(); });
    return view;
  }

  Owned<Element> MakeCustom() {
    Owned<Element> custom = Make();
    // Called while the picture is made, as the measure below is during the layout, so the tree may
    // change in the middle of either.
    custom->SetPainter([meddle = Meddler(custom, 8)](Painter&) { meddle(); });
    custom->SetMeasure([meddle = Meddler(custom, 20)](Vec2) { return meddle(), Vec2(40, 30); });
    return custom;
  }

  Owned<Element> MakeList() {
    // The row callbacks exist before the list does, so they share a reference that is filled in
    // after Make and before SetCount. Until then it is null, which Meddler allows for.
    const auto self = std::make_shared<Ref<Element>>();
    const auto meddle = [this, self] { Meddler(*self, 30)(); };
    const auto make = [this, meddle]() -> Owned<Element> {
      meddle();
      Owned<Button> row = Make<Button>("ряд");
      row->On<Attached>(meddle);
      // Follows the life of a row: false when made, true from bind to unbind, and taken out by
      // destroy, which expects it unbound. Those later callbacks update the entry before they
      // meddle, since meddling may lead back to them.
      rows[row.Id()] = false;
      return row;
    };
    const auto bind = [this, meddle](Element& row, int) {
      EXPECT_FALSE(std::exchange(rows.at(row.Id()), true));
      meddle();
    };
    const auto unbind = [this, meddle](Element& row) {
      EXPECT_TRUE(std::exchange(rows.at(row.Id()), false));
      meddle();
    };
    const auto destroy = [this, meddle](Element& row) {
      EXPECT_FALSE(rows.extract(row.Id()).mapped());
      meddle();
    };
    Owned<ListView> list = Make<ListView>(20.0f, ListView::Rows{make, bind, unbind, destroy});
    *self = list;
    list->SetCount(500);
    return list;
  }

  template <class... E>
  void MeddleOn(const Ref<Element>& element, int rarity) {
    (element->On<E>(Meddler(element, rarity), OneIn(2) ? Phase::TrickleDown : Phase::BubbleUp), ...);
  }

  void Watch(const Ref<Element>& element) {
    const auto told = heard[element] = std::make_shared<Heard>();
    // These listeners are added before the meddling ones and trickle down, so the note is made
    // before a callback can destroy the element. They hold the shared record and not the element.
    const Phase first = Phase::TrickleDown;
    element->On<Attached>([told] { EXPECT_FALSE(std::exchange(told->attached, true)); }, first);
    element->On<Detached>([told] { EXPECT_TRUE(std::exchange(told->attached, false)); }, first);
    element->On<FocusIn>([told] { EXPECT_FALSE(std::exchange(told->focused, true)); }, first);
    element->On<FocusOut>([told] { told->focused = false; }, first);
    element->On<PointerDown>(
        [told](PointerDown& event) {
          if (event.button == 0) told->presses.insert(event.pointer);
        },
        first);
    element->On<PointerUp>([told](PointerUp& event) { told->presses.erase(event.pointer); }, first);
    element->On<PointerCancel>([told](PointerCancel& event) { told->presses.erase(event.pointer); }, first);

    MeddleOn<PointerDown, PointerUp, PointerCancel, Click, Wheel, KeyDown, Submit, FocusIn, FocusOut>(element, 8);
    MeddleOn<PointerMove, PointerLeave, Attached, Detached, GeometryChanged, StylesResolved>(element, 40);
    if (OneIn(4)) element->Every(0.05, Meddler(element, 20));
  }

  // ---- Mischief

  std::function<void()> Meddler(Ref<Element> element, int rarity) {
    return [this, element, rarity] {
      // An act happens one time in rarity, while the budget lasts. The budget is lowered before
      // the act, so callbacks set off by it find less left, and nesting ends after four.
      if (mischiefLeft <= 0 || !OneIn(rarity)) return;
      --mischiefLeft;
      const Ref<Element> around = element && element->Parent() ? element->Parent()->Closest(".part") : nullptr;
      Meddle(std::array{element, around, AnyPart()}[Below(3)]);
    };
  }

  void Meddle(const Ref<Element>& victim) {
    if (!victim || victim->IsDying()) return;
    const Ref<Element> parent = victim->Parent();
    switch (Below(18)) {
      case 0: return Destroy(victim);
      case 1:
      case 2:
      case 3: return Rebuild(victim);
      case 4: pooled = victim->Remove(); return;
      case 5:
        // Taken out of the pool before the insertion, whose callbacks may use the pool themselves.
        // The parent must not lie in the branch, or the branch would hang in itself. If a
        // condition fails, the branch ends with its owner.
        if (Owned<Element> again = std::move(pooled); again && !again->IsDying() && parent && !again->Contains(parent))
          parent->Insert(Below(4), std::move(again));
        return;
      case 6:
        if (Owned<Element> moved = victim->Remove()) ui.Root()->Insert(Below(4), std::move(moved));
        return;
      case 7: return victim->MoveTo(Below(4));
      case 8: return victim->Show(!OneIn(3));
      case 9: return victim->SetEnabled(!OneIn(3));
      case 10: return victim->Focus();
      case 11: return victim->CapturePointer(Below(3));
      case 12: return ui.GetPanel()->ReleasePointer(Below(3));
      case 13: return victim->ToggleClass(Concat("look-", Below(6)), OneIn(3));
      case 14: return OneIn(2) ? victim->AddSheet(sheet) : victim->RemoveSheet(sheet);
      case 15: return OneIn(8) ? ReopenUpperPanel() : ui.GetPanel()->SetScale(OneIn(2) ? 1 : 1.3f);
      default: return Operate(victim);
    }
  }

  void Rebuild(const Ref<Element>& old) {
    // Plan, parent and index are read first, as old may be gone after the next step. Callbacks may
    // destroy the parent too, hence the test of parent before the insertion.
    const auto [plan, depth] = std::any_cast<std::pair<unsigned, int>>(old->data);
    const Ref<Element> parent = old->Parent();
    const int index = old->Index();
    OneIn(4) ? void(pooled = old->Remove()) : Destroy(old);
    Owned<Element> anew = MakeTree(plan, depth);
    if (parent) parent->Insert(index, std::move(anew));
  }

  void ReopenUpperPanel() {
    Owned<Panel> next = ui.GetEngine().panels.Open(1);
    next->Root()->AddSheet(sheet);
    // After the swap, next holds the old panel and lets go of it on return, so callbacks during
    // its end already find the new one in upper.
    std::swap(upper, next);
  }

  void Operate(const Ref<Element>& control) {
    if (const auto view = RefAs<ScrollView>(control))
      OneIn(2) ? view->ScrollTo({Below(300), Below(300)}) : view->Reveal(view->Child(Below(5)));
    if (const auto list = RefAs<ListView>(control)) OneIn(2) ? list->SetCount(Below(40)) : list->Rebuild();
    if (const auto field = RefAs<TextField>(control)) field->SetValue(AnyText());
    if (const auto tabs = RefAs<TabBar>(control)) tabs->SetValue(Below(14));
    if (const auto choice = RefAs<DropDown>(control))
      OneIn(2) ? choice->SetChoices(std::vector<std::string>(Below(9), "иное")) : choice->Send<Click>();
  }

  // ---- The player

  void Inject() {
    static constexpr std::array Keys{Key::Tab,       Key::Tab, Key::Enter, Key::Escape, Key::Left, Key::Up,    Key::End,
                                     Key::Backspace, Key::A,   Key::X,     Key::V,      Key::Down, Key::Delete};
    InputEvent event{.pointer = Below(3)};
    Vec2& position = positions[event.pointer];
    switch (Below(10)) {
      case 0:
        event = {.kind = Kind::KeyDown, .key = Keys[Below(Keys.size())], .shift = OneIn(3), .control = OneIn(2)};
        break;
      case 1: event = {.kind = OneIn(4) ? Kind::Composing : Kind::Text, .text = AnyText()}; break;
      case 2: event = {.kind = Kind::Wheel, .position = positions[MousePointer], .wheel = {0, Below(5) - 2}}; break;
      case 3:
        if (keyboard.state == KeyboardState::Open) keyboard.Type(AnyText());
        return;
      case 4:
      case 5: event.position = position += Vec2(Below(61) - 30, Below(61) - 30); break;
      default:
        // A pointer that is up jumps to a random place and presses; one that is down ends its
        // press where it is, by a cancel one time in ten. So presses and their ends alternate for
        // each pointer.
        if (!down[event.pointer]) position = Vec2(Below(800), Below(400));
        event.kind = !down[event.pointer] ? Kind::Press : OneIn(10) ? Kind::Cancel : Kind::Release;
        event.position = position;
        down[event.pointer] = event.kind == Kind::Press;
    }
    ui.GetEngine().input.Inject(event);
  }

  void LetGo() {
    // Stops the callbacks from meddling, or the panels might never come to rest. The eight frames
    // of 0.25 then add up to 2, far longer than the transitions and timers of 0.05.
    mischiefLeft = 0;
    for (int pointer = 0; pointer < int(down.size()); ++pointer) ui.Inject(Kind::Release, pointer, {-1, -1});
    ui.Inject(Kind::Move, MousePointer, {-1, -1});
    for (int frame = 0; frame < 8; ++frame) ui.Frame(0.25);
  }

  // ---- Invariants

  void CheckFrame() const {
    for (const Ref<TextField>& field : ui.Root()->FindAll<TextField>()) {
      // Caret and anchor must not split a sign: in "я", which has two bytes, 0 and 2 are allowed
      // and 1 is not.
      for (const std::size_t place : {field->Caret(), field->Anchor()})
        EXPECT_EQ(StartOfSign(field->Value(), place), place);
    }
    EXPECT_TRUE(std::ranges::all_of(ui.GetPanel()->Picture().Vertices(), [](const DrawVertex& vertex) {
      return std::isfinite(vertex.position.x + vertex.position.y);
    }));
    EXPECT_EQ(log.All(LogLevel::Error), std::vector<std::string>());
  }

  void CheckRest() {
    EXPECT_EQ(ui.Counts().rounds, 0);
    const Ref<Element> focused = ui.GetEngine().panels.Focused();
    EXPECT_TRUE(!focused || (focused->IsVisible() && focused->IsEnabledInTree()));
    for (const auto& [element, told] : heard) {
      // The map does not keep its elements alive, so the references of destroyed ones are null and
      // have nothing left to compare.
      if (!element) continue;
      EXPECT_EQ(told->attached, bool(element->GetPanel())) << element->Path();
      EXPECT_EQ(told->focused, element == focused) << element->Path();
      EXPECT_EQ(told->presses, std::set<int>()) << element->Path();
    }
    for (const Ref<ScrollView>& view : ui.Root()->FindAll<ScrollView>())
      EXPECT_EQ(glm::clamp(view->Scroll(), Vec2(0), view->Limit()), view->Scroll());
  }

  void CheckEnd() {
    // Parts() searches the two panels and would miss the pooled branch, which would then be
    // counted as left over.
    pooled.Reset();
    for (const Ref<Element>& part : Parts()) Destroy(part);
    ui.Frame();
    EXPECT_EQ(ui.Root()->Count() + upper->Root()->Count(), 0) << "a drop-down's list is left over";
    EXPECT_EQ(LiveObjectCount(), objectsAtFirst);
    EXPECT_EQ(rows.size(), 0u);
    EXPECT_EQ(keyboard.state, KeyboardState::Closed);
  }

  // The order of the members matters. The generator and the notes come before ui and so outlive
  // it, since callbacks that use them may run while the panels end; keyboard and upper need the
  // engine of ui; objectsAtFirst comes last, to count with the panels and services in place.
  std::mt19937 random;
  int mischiefLeft = 0;
  std::map<ObjectId, bool> rows;  // whether a row is bound, for the rows of all lists
  std::map<Ref<Element>, std::shared_ptr<Heard>> heard;
  std::array<Vec2, 3> positions{};
  std::array<bool, 3> down{};
  const support::LogLines log;
  PanelTester ui;
  ScriptedKeyboard& keyboard = PutScripted<ScriptedKeyboard>(ui.GetEngine().device.keyboard);
  const ScriptedScreen& clipboard = PutScripted<ScriptedScreen>(ui.GetEngine().device.screen);
  std::shared_ptr<const StyleSheet> sheet;
  Owned<Panel> upper = ui.GetEngine().panels.Open(1);
  Owned<Element> pooled;
  const int objectsAtFirst = LiveObjectCount();
};

// For a longer hunt: --gtest_shuffle --gtest_repeat=1000, which gives each run other seeds.
TEST(Monkey, BreaksNothingAndLeavesNothingHanging) {
  constexpr unsigned Games = 4;
  // Spaces the seeds so that runs with different random seeds share none: 7 plays 28 to 31, and 8
  // plays 32 to 35. Without shuffling, the games are 0 to 3.
  const unsigned first = GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() * Games : 0;
  for (unsigned seed = first; seed < first + Games && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    Monkey(seed).Play(250);
  }
}

}  // namespace
}  // namespace engine::ui
