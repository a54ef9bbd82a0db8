// Saves pictures for people to look at, and checks what only pixels can tell.
#include <gmock/gmock.h>

#include "engine/gui/gui.h"
#include "engine/render/texture.h"
#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"
#include "settings/sound/game_audio_settings.h"
#include "support/engine/panel_tester.h"
#include "support/engine/pictures.h"
#include "ui/auth/auth_lobby_glyph.h"
#include "ui/toolkit/mobile_ui_theme.h"
#include "ui/toolkit/overlays/exp_ring.h"
#include "ui/toolkit/overlays/toolkit_auto_use_effect.h"
#include "ui/toolkit/overlays/toolkit_cooldown_clock.h"
#include "ui/toolkit/overlays/toolkit_toggle_sheen.h"
#include "ui/toolkit/toolkit_check_mark.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_notice.h"
#include "ui/toolkit/toolkit_spinner.h"
#include "ui/toolkit/toolkit_supply_placeholder.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

// Ground and CellColor repeat the colours of .page (#0f181c) and .cell (#8c4636) from the
// fixture's sheet, so both places have to change together. ShadedCell is CellColor at about 38
// percent of its brightness, 140 becoming 53, as under the veil of a clock.
constexpr Pixel Ground{15, 24, 28}, CellColor{140, 70, 54}, ShadedCell{53, 27, 21}, Moss{142, 209, 165};

// Hands the OnGui call of a scene component to a function, so that a test can draw in immediate
// mode with its own local variables. What the function captures by reference has to outlive the
// drawing.
class Drawer : public Component {
 public:
  explicit Drawer(std::function<void()> draw) : draw(std::move(draw)) {}
  void OnGui() override { draw(); }

 private:
  std::function<void()> draw;
};

// The tests build elements in the page, call Keep to draw and store a picture, and then read
// single pixels of it through PixelOf. The elements have to keep the layout they had when the
// picture was taken, as PixelOf asks them for their place afterwards.
class Gallery : public testing::Test {
 protected:
  Gallery() {
    for (const char* sheet : {"MobileInterface/DefaultRuntimeTheme", "MobileInterface/Tavrin"})
      player.Root()->AddSheet(player.GetEngine().panels.LoadSheet(sheet));
    player.AddSheet(R"(
      .page { background-color: #0f181c; text-color: #f1ebdf; padding: 12px; }
      .specimen { width: 96px; height: 68px; align-items: center; justify-content: center; font-size: 11px; }
      .cell { width: 52px; height: 52px; margin: 8px; background-color: #8c4636; }
      .disc { border-radius: 50%; })");
  }

  Ref<Element> Row() const { return ToolkitUI::Box(page, "row wrap"); }
  // Returns a pixel of the last picture. The place is a share of the element's size.
  Pixel PixelOf(const Ref<Element>& element, Vec2 place) const {
    // PanelRect is in panel units, and the scale turns these into pixels of the picture. In a cell
    // 52 units wide at scale 2, a share of .02 is about 2 pixels from the edge. A share of 1 would
    // already hit the first pixel outside.
    const Vec2 at = (element->PanelRect().Position() + element->PanelRect().Size() * place) * scale;
    return PixelAt(picture, int(at.x), int(at.y));
  }
  // The scale reaches the panel here, before the frame that is drawn, so a test may set it at any
  // time before this call. PixelOf multiplies by the same field, so it should not change between
  // the picture and the checks.
  void Keep(std::string_view name) {
    player.GetPanel()->SetScale(scale);
    player.Frame();
    picture = KeepPicture(name);
  }

  PanelTester player{{1280, 720}, Graphics::Offscreen};
  // Members are initialised in the order of their declaration, so the page has to stand below the
  // player whose root it is put into.
  Ref<Element> page = ToolkitUI::Box(player.Root(), "layer page");
  float scale = 1;
  Bitmap picture;
};

TEST_F(Gallery, Glyphs) {
  std::vector<std::string_view> kinds{"list", "grid", "Bag"};
  // The supported kinds go before the three extra ones. The two iterators come from two calls, so
  // SupportedKinds() has to return the same container both times.
  kinds.insert(kinds.begin(), ToolkitGlyph::SupportedKinds().begin(), ToolkitGlyph::SupportedKinds().end());
  const Ref<Element> row = Row();
  const auto specimen = [&](std::string_view kind) {
    const Ref<Element> box = ToolkitUI::Box(row, "specimen");
    ToolkitUI::Text(box, kind, "dim");
    return box;
  };
  // Index 0 puts the glyph before its caption. The name is what the # rules of the sheet below and
  // the lookup of "#stop" go by.
  for (const std::string_view kind : kinds) specimen(kind)->Insert(0, Make<ToolkitGlyph>(kind))->SetName(kind);
  for (const char* kind : {"eye", "eye-off", "rotate-left", "rotate-right", "delete", "account", "chevron", "sliders"})
    specimen(kind)->Insert(0, Make<AuthLobbyGlyph>(kind))->Set(style::Margin, 12);
  // The heavy glyphs are made for small places, where their line weighs as much as that of the others.
  player.AddSheet(
      "#trash, #weight, #search, #gauge, #page-back, #page-next { width: 28px; height: 28px; margin: 8px; }");
  Keep("glyphs");
  // The middle of the sign has the page's text colour, #f1ebdf. A fifth of the way in from the
  // left the background still shows, so the shape does not fill its box.
  EXPECT_THAT(PixelOf(player.Get("#stop"), {.5f, .5f}), IsAbout({241, 235, 223}));
  EXPECT_THAT(PixelOf(player.Get("#stop"), {.2f, .5f}), IsAbout(Ground));

  // The same elements are drawn once more at a larger size. This second picture has no checks and
  // is there to be looked at.
  player.AddSheet(".specimen { width: 104px; height: 116px; } .glyph { width: 100px; height: 100px; }");
  Keep("glyphs-large");
}

TEST_F(Gallery, Overlays) {
  Ref<Element> row = Row();
  // The lambda holds the variable row by reference, so giving row a new value sends the cells that
  // follow into the new row.
  const auto cell = [&](bool round = false) { return ToolkitUI::Box(row, round ? "cell disc" : "cell"); };
  std::vector<Ref<ToolkitCooldownClock>> threeQuarters, ended;
  for (const bool round : {false, true}) {
    for (const float left : {1.f, .9f, .75f, .4f, .1f, .01f}) {
      const auto clock = cell(round)->Add<ToolkitCooldownClock>(round);
      clock->Show(left);
      // Comparing floats for equality works here because both sides are the same literal. The loop
      // runs for square and for round cells, so both lists end up with two clocks, the square one
      // first.
      if (left == .75f) threeQuarters.push_back(clock);
      if (left == .01f) ended.push_back(clock);
    }
    row = Row();
  }
  std::vector<Ref<ExpRing>> rings;
  for (const float share : {0.f, .3f, .8f, 1.f}) rings.emplace_back(cell()->Add<ExpRing>())->SetValue(share);
  cell()->Add<ToolkitToggleSheen>([] { return true; });
  cell()->Add<ToolkitAutoUseEffect>([] { return true; });
  // This effect is told that it is off, so its cell has to look like a bare one in the picture.
  const auto stopped = cell()->Add<ToolkitAutoUseEffect>([] { return false; });
  row = Row();
  row->Add<ToolkitSpinner>()->Set(style::Margin, 12);
  for (const bool on : {true, false}) {
    const Ref<Toggle> toggle = row->Add<Toggle>("Звук");
    ToolkitCheckMark::Attach(toggle);
    toggle->Set(style::Margin, 12);
    // The toggle goes through a frame with its mark attached before its value is set, so the
    // picture shows whether the mark follows a later change.
    player.Frame();
    toggle->SetSilently(on);
  }
  for (const char* kind : {"round", "attack", "ornate"}) {
    // Only "ornate" starts with an o and gets a plain cell, while "round" and "attack" get the
    // attack class.
    const Ref<Element> surface = ToolkitUI::Box(row, kind[0] == 'o' ? "cell" : "attack");
    ToolkitDecoration::Surface(surface, kind);
  }
  row->Find(".attack")->Add<ToolkitGlyph>("chat");
  player.Frame(0.5);
  // These clocks go from .01 to 0 after half a second of running, and the picture follows a
  // quarter of a second later. That catches what a clock shows just after it has run out.
  for (const auto& clock : ended) clock->Show(0);
  player.Frame(0.25);
  scale = 2;
  Keep("overlays");

  // With three quarters left, the quarter already gone is the upper right one, so the veil
  // withdraws clockwise from the top. The other three quarters are still dark.
  for (const auto& clock : threeQuarters) {
    EXPECT_THAT(PixelOf(clock, {.7f, .3f}), IsAbout(CellColor));
    for (const Vec2& place : {Vec2(.7f, .7f), Vec2(.3f, .7f), Vec2(.3f, .3f)})
      EXPECT_THAT(PixelOf(clock, place), IsAbout(ShadedCell));
  }
  // The cell's own green is 70, so a value above 150 at its top edge has to come from the clock.
  EXPECT_GT(PixelOf(ended[0], {.5f, .02f}).g, 150);
  // A share of .3 is 108 degrees clockwise from the top: past the right edge at 90, but short of
  // the bottom at 180. The full ring is checked just left of the top, where its turn ends.
  EXPECT_THAT(PixelOf(rings[1], {.98f, .5f}), IsAbout(Moss));
  EXPECT_THAT(PixelOf(rings[1], {.5f, .98f}), testing::Not(IsAbout(Moss, 30)));
  EXPECT_THAT(PixelOf(rings[3], {.48f, .02f}), IsAbout(Moss));
  EXPECT_THAT(PixelOf(stopped, {.5f, .04f}), IsAbout(CellColor));
  EXPECT_THAT(PixelOf(player.Get(".check-mark"), {.25f, .25f}), IsAbout({241, 235, 223}));
}

TEST_F(Gallery, AWindowWithATooltipAndTheNotice) {
  // The page is light so that the dark surfaces, made partly transparent further down, stand out
  // against it.
  page->Set(style::BackgroundColor, Color{0.62f, 0.55f, 0.45f});
  ToolkitUI toolkit(ToolkitUI::Ignored(ToolkitUI::Box(player.Root(), "layer")), [] {});
  const ToolkitWindow window = toolkit.Window(page, "Инвентарь", [] {});
  toolkit.Tabs(window.body, {"Все", "Снаряжение", "Припасы"}, 0, [](int) {});
  const Ref<Element> columns = ToolkitUI::Box(window.body, "settings-pair");
  const Ref<Element> left = ToolkitUI::Box(columns), middle = ToolkitUI::Box(columns), right = ToolkitUI::Box(columns);
  columns->Set(style::MarginTop, 12);
  ToolkitUI::Meter(left, "", 4820, 5100, "hp");
  ToolkitUI::Meter(left, "MP", 1940, 2260, "mp")->Set(style::MarginTop, 6);
  ToolkitUI::SliderBlock(left, "Громкость музыки", 0, 1, .6f, [](float) { return "60%"; }, [](float) {});
  ToolkitUI::Field(left, "Имя", "Мирта", [](const std::string&) {});
  toolkit.Notice(left, "Не удалось войти в мир", "Сервер не ответил за 10 секунд.", ToolkitNoticeKind::Error,
                 []() -> Task<> { co_return; });
  ToolkitUI::EmptyState(middle, "Все предметы в сделке", "bag", "Уберите что-нибудь справа");
  const Ref<Element> anchor = ToolkitUI::Box(right, "item-cell selected");
  ToolkitUI::FooterStatus(window.footer, [] { return "Выбрано: 2"; });
  toolkit.Button(window.footer, "Отмена", [] {});
  toolkit.Button(window.footer, "Купить", [] {}, {.kind = ButtonKind::Primary});
  ToolkitDecoration::SetSurfaceOpacity(player.Root(), 0.6f, true);
  // The anchor needs a laid out place before a card can be set beside it.
  player.Frame();
  toolkit.ShowTooltip("Клинок прилива +5",
                      "\1grade:A\nЛёгкий клинок гаванских мастеров. В тумане лезвие чуть светится.\n\1hr\n"
                      "Физическая атака: 281\nМагическая атака: 132\nСкорость атаки: 379\nКрит. удар: 8\n\1hr\n"
                      "При крит. ударе — Прилив · ур. 2",
                      anchor, {.footer = [&](Ref<Element> box) {
                        const Ref<Element> buttons = ToolkitUI::Box(box, "row item-detail-buttons");
                        toolkit.Button(buttons, "Надеть", [] {}, {.kind = ButtonKind::Primary});
                        toolkit.Button(buttons, "На панель", [] {});
                      }});
  player.Root()->Add<ToolkitNotice>()->Show("Неверный пароль. Проверь раскладку и регистр букв.");
  player.Frame(1);
  player.Frame(3);
  Keep("window");
  // The page alone would be about {158, 140, 115}, so a pixel this dark near the left edge shows
  // that the card covers what lies behind it.
  EXPECT_THAT(PixelOf(player.Get(".tooltip"), {.02f, .46f}), IsAbout({28, 40, 45}));
}

TEST_F(Gallery, ASupplyPlaceholderIsItsSectionOfTheAtlasInGrey) {
  // Red below and nothing above in the left half, green in the right one.
  const Bytes pixels{255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 0, 0, 0, 255, 0, 255};
  const Owned<Texture> atlas = Texture::Create({.width = 2, .height = 2, .sampling = {Filter::Point}}, pixels);
  const auto source = page->Add<ui::Image>();
  const auto first = page->Add<ToolkitSupplyPlaceholder>(source, 7),
             second = page->Add<ToolkitSupplyPlaceholder>(source, 7);
  player.Frame(0.1);
  EXPECT_FALSE(first->HasPicture());
  // The sprite is the left half of the atlas, so no green may get into the placeholder.
  source->SetSprite({atlas, {0, 0, 0.5f, 1}});
  player.Frame(0.1);
  ASSERT_TRUE(first->HasPicture());
  // Two placeholders with the same source and number share one grey picture.
  EXPECT_EQ(first->GetSprite(), second->GetSprite());
  const Bitmap grey = BitmapOf(*first->GetSprite().texture);
  // Red weighs 0.299 in the usual formula for brightness, and 0.299 × 255 gives 76. The green half
  // would have given about 150. The transparent upper part has to stay transparent.
  EXPECT_EQ(PixelAt(grey, 28, 28), (Pixel{76, 76, 76, 255}));
  EXPECT_EQ(PixelAt(grey, 4, 4).a, 0);
}

TEST_F(Gallery, TheImmediateModeSkin) {
  using Theme = MobileUITheme;
  page->Set(style::BackgroundColor, Color{0.62f, 0.55f, 0.45f});
  int clicks = 0, sounds = 0;
  const Subscription sound = GameAudioSettings::InterfaceClicked().Subscribe([&] { ++sounds; });
  std::string name = "Мирта";
  SceneObject::Create("Panel").Add<Drawer>([&] {
    gui::Gui& gui = player.GetEngine().gui;
    // The rectangles below are in units of two pixels, while the checks and taps use pixels: a
    // button at x 40 starts at pixel 80.
    gui.scale = 2;
    Theme::ApplyFormSkin();
    Theme::WindowBackdrop({20, 20, 440, 320});
    Theme::Header({20, 20, 440, 52}, "Персонажи", "Первый мир");
    Theme::SectionHeader({40, 84, 400, 26}, "Состояние", "3 / 7");
    Theme::Meter("HP", {40, 120, 190, 16}, 4820, 5100, {0.706f, 0.282f, 0.227f});
    // A maximum of 0 must not break the division or fill the bar. The check on blue further down
    // looks into this meter.
    Theme::Meter("MP", {250, 120, 190, 16}, 5, 0, {0.227f, 0.435f, 0.62f});
    clicks += Theme::Button({40, 148, 96, 44}, "Войти");
    Theme::Button({144, 148, 96, 44}, "Выбран", true);
    Theme::Button({248, 148, 88, 44}, "Восстановить");
    Theme::Button({344, 148, 96, 44}, "Отменить удаление");
    Theme::Slot({40, 204, 52, 52}, false, false);
    Theme::Slot({100, 204, 52, 52}, false, true);
    Theme::Slot({160, 204, 52, 52}, true, true);
    Theme::Badge({68, 240, 20, 12}, "24");
    Theme::IconButton({220, 204, 52, 52}, "missing", true, true);
    gui.Field({284, 208, 156, 44}, name, 16, gui.skin.field);
    Theme::Text({148, 272, 290, 44}, "Подпись", true);
    Theme::Skin({480, 20, 140, 80}, "missing");
    // This applies to what is drawn after it, so the button below is the one that has to ignore
    // its tap.
    gui.enabled = false;
    clicks += Theme::Button({40, 272, 96, 44}, "Недоступно");
  });
  Keep("immediate-skin");
  // Pixel (90, 268) is the point (45, 134), near the left end of the HP meter, in its fill colour.
  // The same spot of the MP meter has hardly any blue, though its fill would have 158.
  EXPECT_THAT(PixelAt(picture, 90, 268), IsAbout({180, 72, 58}, 12));
  EXPECT_LT(PixelAt(picture, 510, 268).b, 30);
  EXPECT_THAT(PixelAt(picture, 321, 460), IsAbout({242, 184, 103}, 40));
  // The taps land at (85, 170) and (85, 295) in units of the skin: on the first button and on the
  // disabled one. One click and one sound mean that the second tap did nothing.
  player.Tap({170, 340});
  player.Tap({170, 590});
  EXPECT_EQ(std::tie(clicks, sounds), std::tuple(1, 1));
}

}  // namespace
}  // namespace orvessa
