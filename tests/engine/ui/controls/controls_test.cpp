/*
 * Drives labels, images, toggles, sliders, tabs and drop-downs through a test panel with simulated
 * taps, drags and keys, then checks values, layout and the change events heard. Controls sit in a
 * window 222 wide under the default theme, and the exact coordinates below depend on both. Layout
 * happens in Frame(), so tests call it after building or restyling and before they measure or tap.
 * The drop-down tests extend the same fixture, as their list opens outside the window.
 */
#include "engine/ui/controls.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/render/texture.h"
#include "support/engine/panel_tester.h"

namespace engine::ui {
namespace {

using testing::ElementsAre;

class Controls : public testing::Test {
 protected:
  Controls() {
    ui.Root()->AddSheet(ui.GetEngine().panels.LoadSheet("MobileInterface/DefaultRuntimeTheme"));
    window->Set(style::Width, 222);
  }

  // Must stand before window, which is created from it.
  PanelTester ui;
  Ref<Element> window = ui.Root()->Add();
};

TEST_F(Controls, ALabelShowsWhatWasMeasuredAtAnyScaleAndPlace) {
  const std::string text = "Все предметы в сделке";
  const Ref<Label> label = window->Add<Label>(text);
  label->Set(style::AlignSelf, Align::Start).Set(style::MarginLeft, 0.37f);
  for (const float scale : {1.0f, 1.37f, 2.5f}) {
    ui.GetPanel()->SetScale(scale);
    // The last round left a fixed width, which would hide the natural size to be measured.
    label->Unset(style::Width);
    ui.Frame();
    EXPECT_EQ(label->ShownText(), text);
    const Vec2 size = label->LayoutRect().Size();
    EXPECT_LT(glm::distance(size, label->Measure(text)), 0.001f);
    EXPECT_LE(ui.GetPanel()->Picture().Extent().height, size.y * scale);

    // One unit too narrow for the whole text, so it has to break at its last space and become two
    // lines high.
    label->Set(style::Width, size.x - 1);
    ui.Frame();
    EXPECT_EQ(label->ShownText(), "Все предметы в\nсделке");
    EXPECT_NEAR(label->LayoutRect().height, 2 * size.y, 0.001);
  }
}

TEST_F(Controls, ALabelIsPlainUnlessAskedAndEndsWithAnEllipsis) {
  const Ref<Label> label = window->Add<Label>("<b>1</b>");
  ui.Frame();
  EXPECT_EQ(label->ShownText(), "<b>1</b>");
  label->SetMarkup(true);
  EXPECT_EQ(label->ShownText(), "1");

  label->SetText(std::string(200, '8'));
  label->Set(style::TextOverflow, TextOverflow::Ellipsis).Set(style::MaxHeight, 60);
  ui.Frame();
  EXPECT_THAT(label->ShownText(), testing::MatchesRegex("8+\n8+\n8+…"));
  label->Set(style::WhiteSpace, WhiteSpace::NoWrap);
  ui.Frame();
  EXPECT_THAT(label->ShownText(), testing::MatchesRegex("8+…"));
}

TEST_F(Controls, AnImageIsAsLargeAsItsPictureAndOutlivesIt) {
  Owned<Texture> texture = Texture::Create({.width = 64, .height = 32});
  // Half of 64 is 32, and the full height, turned over by the minus sign, is 32 as well. With a
  // padding of 4 on both sides the image measures 40 by 40.
  const Ref<Image> image = window->Add<Image>(Sprite{texture, {0, 1, 0.5f, -1}});
  image->Set(style::AlignSelf, Align::Start).Set(style::Padding, 4);
  ui.Frame();
  EXPECT_EQ(image->LayoutRect().Size(), Vec2(40, 40));
  EXPECT_EQ(ui.GetPanel()->Picture().Extent(), (Rect{4, 4, 32, 32}));
  texture.Reset();
  ui.Frame();
  EXPECT_FALSE(image->HasPicture());
}

TEST_F(Controls, AToggleFlipsByTapAndKeyAndAThrowingHandlerStopsNoOther) {
  const Ref<Toggle> toggle = window->Add<Toggle>("Звук");
  std::vector<bool> heard;
  // Throws only when the toggle goes on, which happens once by an announced change, hence the one
  // expected failure. The second handler must hear that change all the same. Setting the value it
  // already has and setting it silently are not heard.
  toggle->OnChange([](bool now, bool) {
    if (now) throw InvalidOperationError("no sound");
  });
  toggle->OnChange([&](bool now, bool) { heard.push_back(now); });
  ui.ExpectFailures(1);
  ui.Frame();
  ui.Tap(".toggle-label");
  EXPECT_TRUE(toggle->IsChecked());
  ui.PressKey(Key::Enter);
  toggle->SetValue(false);
  toggle->SetSilently(true);
  EXPECT_THAT(heard, ElementsAre(true, false));
}

TEST_F(Controls, ASliderJumpsByItsTrackAndMovesByItsHandle) {
  const auto build = [&](float value) {
    window->Clear();
    const Ref<Slider> slider = window->Add<Slider>(0, 100);
    slider->SetName("volume");
    slider->SetSilently(value);
    ui.Frame();
    return slider;
  };
  // 500 is cut to the maximum of 100. The handle is 22 wide and travels 200, so a tap at x = 61
  // means (61 - 11) / 200, or 25.
  Ref<Slider> slider = build(500);
  EXPECT_EQ(slider->Handle()->PanelRect(), (Rect{200, 11, 22, 22}));
  ui.Tap({61, 5});
  EXPECT_NEAR(slider->Value(), 25, 0.01);

  // From here the track ignores taps but the handle still answers. Its middle is at 61, so the
  // press at 66 holds it 5 off, and moving by 20 adds 10 to the value. The height of the pointer
  // does not matter.
  slider->SetPickable(false);
  ui.Tap({200, 22});
  ui.Press({66, 22});
  EXPECT_NEAR(slider->Value(), 25, 0.01) << "held off its middle, the handle does not jump";
  ui.Move({86, 300});
  EXPECT_NEAR(slider->Value(), 35, 0.01);

  // The press from before is still held, and the new slider has to take it over: without that it
  // would stay at 35.
  slider = build(35);
  ui.Move({-50, 22});
  EXPECT_EQ(slider->Value(), 0) << "rebuilt in mid-drag";
}

TEST_F(Controls, ADragThatBeginsBesideAHandleSetsTheSliderOnlySideways) {
  const Ref<ScrollView> view = window->Add<ScrollView>();
  view->Set(style::Height, 100);
  const Ref<Slider> slider = view->Add<Slider>(0, 100);
  view->Add()->Set(style::Height, 300).Set(style::FlexShrink, 0);
  ui.Frame();
  const Vec2 middle = slider->PanelRect().Center();
  ui.Drag(middle, middle - Vec2(5, 60));
  EXPECT_EQ(slider->Value(), 0);
  EXPECT_GT(view->Scroll().y, 40);

  view->ScrollTo({0, 0});
  ui.Wait(1);
  // The middle of the slider stands for 50, and 50 further right for 75. The value follows the
  // pointer's place; counted from the old value of 0 it would be only 25.
  ui.Drag(middle, middle + Vec2(50, 20));
  EXPECT_NEAR(slider->Value(), 75, 1);
  EXPECT_EQ(view->Scroll().y, 0);
}

TEST_F(Controls, TabsOpenByTapAndScrollByDrag) {
  const Ref<TabBar> tabs = window->Add<TabBar>(std::vector<std::string>(8, "Навыки"));
  ui.Frame();
  ui.Tap(tabs->Header(1));
  EXPECT_EQ(tabs->Value(), 1);
  EXPECT_TRUE(tabs->Header(1)->IsChecked() && !tabs->Header(0)->IsChecked());
  // A drag that starts on a header scrolls the bar and must not choose that tab.
  ui.Drag(tabs->Header(2), {100, 20});
  EXPECT_EQ(tabs->Value(), 1);
  EXPECT_LT(tabs->Header(0)->PanelRect().x, -50);
  tabs->SetValue(7);
  ui.Frame();
  EXPECT_NEAR(tabs->Header(7)->PanelRect().MaxX(), 222, 0.01);
  EXPECT_EQ(tabs->Header(7)->LayoutRect().height, 44);
}

class DropDowns : public Controls {
 protected:
  Ref<Element> Open() {
    ui.Frame();
    ui.Tap(field);
    return List();
  }
  // Looks below the root, because the list is no child of the field or the window. The result is
  // empty while the list is closed.
  Ref<Element> List() { return ui.Root()->Find(".drop-down-list"); }

  Ref<DropDown> field = window->Add<DropDown>(std::vector<std::string>{"Русский", "English", "Deutsch"});
};

TEST_F(DropDowns, AChoiceClosesTheListAndNewChoicesKeepWhatTheyCan) {
  std::vector<int> heard;
  field->OnChange([&](int now, int) { heard.push_back(now); });
  const Ref<Element> list = Open();
  // The last child of the root is drawn over the others, so the list covers what lies below the
  // field.
  EXPECT_EQ(list->Index(), ui.Root()->Count() - 1);
  EXPECT_EQ(list->PanelRect(), (Rect{0, 48, 222, 142}));
  EXPECT_TRUE(ui.GetPanel()->IsBusy(window));
  ui.Tap(list->Child(1));
  EXPECT_FALSE(list);
  EXPECT_FALSE(ui.GetPanel()->IsBusy(window));
  EXPECT_EQ(field->InnerText()->Text(), "English");

  // The chosen index survives new choices as long as it exists: 1 now means "b", and with a single
  // choice it falls to -1. Neither change is announced.
  field->SetChoices({"a", "b"});
  EXPECT_EQ(field->InnerText()->Text(), "b");
  field->SetChoices({"a"});
  EXPECT_EQ(field->Value(), -1);
  EXPECT_THAT(heard, ElementsAre(1));
}

TEST_F(DropDowns, WithoutRoomBelowItOpensAboveAndScrolls) {
  field->Set(style::MarginTop, 300);
  EXPECT_EQ(Open()->PanelRect(), (Rect{0, 154, 222, 142}));
  field->SetChoices(std::vector<std::string>(40, "Мир"));
  field->SetValue(39);
  // Tapping the field closes an open list, so the one opened above must be gone by now. The new
  // one spans from 4 to 296, just above the field at 300, and is scrolled so that the chosen last
  // entry shows at its bottom.
  const Ref<Element> list = Open();
  EXPECT_EQ(list->PanelRect(), (Rect{0, 4, 222, 292}));
  EXPECT_EQ(list->Child(39)->PanelRect().MaxY(), 291);
}

TEST_F(DropDowns, EveryOtherWayToClose) {
  int presses = 0;
  const Ref<Button> beside = ui.Root()->Add<Button>("Рядом");
  beside->Set(style::MarginTop, 300);
  beside->On<PointerDown>([&] { ++presses; });
  beside->On<Click>([&] { ++presses; });
  // Clearing the window destroys the field, so that way has to stay last; the others leave
  // something that the loop can show and enable again.
  const std::function<void()> ways[] = {[&] { ui.Tap(beside); },
                                        [&] { ui.Tap(field); },
                                        [&] { ui.PressKey(Key::Escape); },
                                        [&] { window->Show(false); },
                                        [&] { window->SetEnabled(false); },
                                        [&] { window->Clear(); }};
  for (const auto& close : ways) {
    window->Show(true);
    window->SetEnabled(true);
    ASSERT_TRUE(Open());
    close();
    ui.Frame();
    // Only the window and the button may remain below the root. The number printed on failure is
    // the index of the way that failed.
    EXPECT_EQ(ui.Root()->Count(), 2) << &close - ways;
  }
  // The tap that closed the list lay on the button, which must not have noticed it.
  EXPECT_EQ(presses, 0);

  field = window->Add<DropDown>(std::vector<std::string>{"open when the panel ends"});
  // The list stays open on purpose, so that the fixture takes the panel down around it.
  EXPECT_TRUE(Open());
}

}  // namespace
}  // namespace engine::ui
