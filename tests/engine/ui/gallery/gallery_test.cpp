/*
 * Builds the gallery on offscreen panels and checks it by geometry and by pixels. The geometry
 * walk runs after a frame and looks for elements that overflow or overlap; the page is then
 * scrolled through and kept as pictures. The other tests compare single pixels with expected
 * colours, for button states, text, images and the immediate GUI. A tree has to be built and drawn
 * before its rectangles or pixels are read, so the order inside each test matters.
 */
#include "gallery.h"

#include <gtest/gtest.h>

#include "engine/draw/fonts.h"
#include "engine/gui/gui.h"
#include "engine/render/texture.h"
#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"
#include "support/engine/panel_picture.h"
#include "support/engine/panel_tester.h"

namespace engine::ui {
namespace {

constexpr float Slack = 0.02f;

// Takes Slack off on all four sides, so neighbours that share an edge or differ by rounding do not
// count as overlapping: x 10 and width 20 become 10.02 to 29.98.
Rect Shrunk(Rect rect) { return {rect.x + Slack, rect.y + Slack, rect.width - 2 * Slack, rect.height - 2 * Slack}; }
bool IsInFlow(const Element& element) {
  return element.IsVisible() && element.Resolved(style::Position) == Position::Relative;
}

// Checks that nothing sticks out of its parent or lies on a sibling, and that every text has the room that it needs.
void ExpectTidy(const Element& element) {
  if (const auto* text = dynamic_cast<const TextElement*>(&element)) {
    const Vec2 room = element.ContentRect().Size(), needed = text->Measure(text->Text(), room.x);
    const bool shortens = element.Resolved(style::TextOverflow) == TextOverflow::Ellipsis;
    EXPECT_TRUE((shortens || needed.x <= room.x + Slack) && needed.y <= room.y + Slack) << text->Text();
  }
  const Ref<Element> parent = element.Parent();
  // The content of a scroll viewport may be larger than the viewport, so it is compared with
  // neither parent nor siblings.
  if (!IsInFlow(element) || !parent || parent->HasClass("scroll-viewport")) return;
  const Rect own = Shrunk(element.LayoutRect()), around = parent->LayoutRect();
  // Rectangles are relative to the parent, hence the comparison with 0. A negative right margin
  // widens the room: with -8 in a parent 100 wide, the right edge may reach 108.
  EXPECT_TRUE(own.x >= 0 && own.y >= 0 && own.MaxX() <= around.width - std::min(0.0f, element.Margin().right) &&
              own.MaxY() <= around.height)
      << element.Path();
  // Looking at earlier siblings alone tests each pair once. A negative bottom margin pulls the
  // next sibling over the earlier one, so such an overlap is allowed.
  for (int earlier = 0; earlier < element.Index() && parent->Content() == parent; ++earlier) {
    const Ref<Element> sibling = parent->Child(earlier);
    const bool touchesOnPurpose = sibling->Margin().bottom < 0;
    EXPECT_FALSE(IsInFlow(*sibling) && !touchesOnPurpose && own.Overlaps(sibling->LayoutRect())) << element.Path();
  }
}

TEST(Gallery, IsTidyOnEveryScreen) {
  constexpr int MostPages = 6;
  for (const Vec2& size : {Vec2(800, 400), Vec2(1280, 720), Vec2(2400, 1080)}) {
    PanelTester ui(size, Graphics::Offscreen);
    for (const float scale : {1.0f, 2.5f}) {
      const std::string name = Concat("gallery-", size.x, "x", size.y, "-scale-", scale);
      SCOPED_TRACE(name);
      ui.Root()->Clear();
      ui.GetPanel()->SetScale(scale);
      const Ref<ScrollView> page = BuildGallery(*ui.Root());
      ui.Frame(1);
      for (const Ref<Element>& element : page->FindAll()) {
        if (element->IsVisible()) ExpectTidy(*element);
      }
      // The limit is in panel units and the size in pixels, hence the scale. A limit of 900 at
      // scale 2.5 and height 400 gives 5.6, rounded up to 6 and cut to 5, so six pictures are
      // spread evenly over the page.
      const int turns = std::min(MostPages - 1, int(std::ceil(page->Limit().y * scale / size.y)));
      for (int turn = 0; turn <= turns; ++turn) {
        // The divisor is at least 1, since a page that fits has no turns and would give 0 / 0.
        page->ScrollTo(page->Limit() * float(turn) / float(std::max(turns, 1)));
        PictureOf(ui.GetPanel(), Concat(name, "-page-", turn + 1));
      }
    }
  }
}

TEST(Gallery, ThePrimaryButtonHasTheColoursOfItsStates) {
  PanelTester ui({800, 400}, Graphics::Offscreen);
  ui.GetPanel()->SetScale(0.9f);
  const std::vector<Ref<Button>> buttons = BuildGallery(*ui.Root())->FindAll<Button>(".primary");
  const Bitmap picture = PictureOf(ui.GetPanel(), "gallery-buttons-in-their-states");
  // Rounds the left edge to a whole pixel and counts x from there in pixels, not panel units: an
  // edge at 33 is 29.7 after scaling and becomes 30. Offsets -1 and 0 therefore lie on either side
  // of the edge.
  const auto at = [&](int state, float x) {
    const Rect rect = buttons[state]->PanelRect();
    return PixelAt(picture, int(std::floor(rect.x * 0.9f + 0.5f) + x), int(rect.Center().y * 0.9f));
  };
  EXPECT_THAT(at(0, -1), IsAbout({0x0f, 0x18, 0x1c}));
  EXPECT_THAT(at(0, 0), IsAbout({0xf2, 0xb8, 0x67}));
  EXPECT_THAT(at(1, 8), IsAbout({0xf8, 0xcb, 0x8a}));
  EXPECT_THAT(at(2, 8), IsAbout({0xd9, 0x9f, 0x50}));
  EXPECT_THAT(at(3, 0), IsAbout({0xf1, 0xeb, 0xdf}));
  EXPECT_THAT(at(4, 8), IsAbout({24, 32, 35}));
}

class Pictures : public testing::Test {
 protected:
  PanelTester ui{{200, 100}, Graphics::Offscreen};
};

TEST_F(Pictures, TextIsUprightAndTheSameAnywhereAlsoAfterTheAtlasWasRebuilt) {
  const Ref<Label> label = ui.Root()->Add<Label>("T");
  label->Set(style::FontSize, 60);
  const Bitmap first = PictureOf(ui.GetPanel(), "letter-t");
  EXPECT_THAT(PixelAt(first, 5, 23), IsAbout({255, 255, 255}));
  EXPECT_THAT(PixelAt(first, 16, 60), IsAbout({255, 255, 255}));
  EXPECT_THAT(PixelAt(first, 5, 60), IsAbout({0, 0, 0}));

  label->Set(style::Translate, {0.3f, -0.4f});
  EXPECT_EQ(CountDifferences(first, PictureOf(ui.GetPanel(), "letter-t-moved-by-less-than-a-pixel")), 0);

  Fonts& fonts = ui.GetEngine().fonts;
  const std::uint32_t revision = fonts.Revision();
  // Ever smaller sizes of another letter are asked for until the revision has gone up by two, with
  // frames drawn in between.
  for (int size = Fonts::MaxPixelSize; fonts.Revision() < revision + 2; --size) {
    fonts.Find(*fonts.Default(), U'Ж', size);
    if (size % 4 == 0) ui.Frame();
  }
  EXPECT_EQ(CountDifferences(first, PictureOf(ui.GetPanel(), "letter-t-from-a-rebuilt-atlas")), 0);
}

TEST_F(Pictures, AnImageIsUprightCutAndTintedAndItsEndBreaksNothing) {
  // The first pixel is the lower one. The tint halves the red of 200 to 100 and leaves the blue as
  // it is.
  const Bytes blueBelowRed{0, 0, 255, 255, 200, 0, 0, 255};
  Owned<Texture> texture = Texture::Create({.width = 1, .height = 2, .sampling = {Filter::Point}}, blueBelowRed);
  ui.Root()->Set(style::BackgroundColor, {0, 1, 0});
  const Ref<Image> image = ui.Root()->Add<Image>(Sprite{texture}, Image::Fit::Stretch);
  image->Set(style::Width, 100).Set(style::Height, 100).Set(style::BorderRadius, Percent(50));
  image->SetTint({0.5f, 1, 1});
  Bitmap picture = PictureOf(ui.GetPanel(), "round-image-red-above-blue-on-green");
  EXPECT_THAT(PixelAt(picture, 50, 20), IsAbout({100, 0, 0}));
  EXPECT_THAT(PixelAt(picture, 50, 80), IsAbout({0, 0, 255}));
  // Lies 40 left of the centre and 40 above it, about 57 away and so outside the circle of radius
  // 50.
  EXPECT_THAT(PixelAt(picture, 10, 10), IsAbout({0, 255, 0}));

  texture.Reset();
  picture = PictureOf(ui.GetPanel(), "green-where-the-image-was");
  EXPECT_THAT(PixelAt(picture, 50, 20), IsAbout({0, 255, 0}));
}

class DeveloperPanel : public Component {
 public:
  void OnGui() override {
    gui::Gui& gui = Engine::Current().gui;
    gui.Box({10, 10, 300, 220}, gui.skin.box);
    const auto column = gui.Column({18, 18, 284, 204});
    gui.Text(gui.Next(), "Панель разработчика", gui.skin.label);
    {
      const auto row = gui.Row(28, {0, 0});
      gui.Button(gui.Next(), "Снимок", gui.skin.button);
      gui.Toggle(gui.Next(), grid, "Сетка", gui.skin.toggle);
    }
    gui.Field(gui.Next(28), filter, 0, gui.skin.field);
    gui.Slider(gui.Next(20), value, 0, 1);
    const auto view = gui.Scroll(gui.Next(90), {270, 200}, offset);
    for (int line = 0; line < 10; ++line)
      gui.Text({0, 20 * float(line), 270, 20}, Concat("Строка ", line), gui.skin.label);
  }

 private:
  bool grid = true;
  float value = 0.3f;
  std::string filter = "Фильтр";
  Vec2 offset{0, 30};
};

TEST(Gallery, TheImmediateGuiLiesAboveThePanels) {
  PanelTester ui({320, 240}, Graphics::Offscreen);
  ui.Root()->Set(style::BackgroundColor, {0, 0.5f, 0.5f});
  SceneObject::Create("Developer").Add<DeveloperPanel>();
  ui.Frame();
  ui.Tap({200, 85});
  ui.PressKey(Key::Left, {.shift = true});
  const Bitmap picture = KeepPicture("gallery-immediate");
  // Lies outside the box, which starts at 10, so the panel's own colour shows: 0.5 of 255 rounds
  // to 128.
  EXPECT_THAT(PixelAt(picture, 5, 5), IsAbout({0, 128, 128}));
  EXPECT_THAT(PixelAt(picture, 170, 45), IsAbout({241, 235, 223}));
}

}  // namespace
}  // namespace engine::ui
