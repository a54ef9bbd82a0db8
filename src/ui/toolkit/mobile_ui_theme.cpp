/*
 * Draws panels, labels, meters and buttons straight into the Gui, frame by frame, from named skin
 * pictures. Pictures and the styles built from them are made on first use and kept by name in
 * Caches, while plain text styles live in one static set. Colour and fading go through the Gui's
 * tint, which is replaced for one drawing step and then put back. The button methods draw and
 * return in the same call whether they were clicked.
 */
#include "ui/toolkit/mobile_ui_theme.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <string>

#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "engine/render/texture.h"
#include "engine/resources.h"
#include "runtime/format.h"
#include "runtime/text.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/toolkit/figure_pen.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;
using GuiStyle = gui::Style;

constexpr float DisabledAlpha = 0.42f;
constexpr Color Hairline = WithAlpha(Linen, 0.1f), ControlEdge = WithAlpha(Linen, 0.16f);
constexpr Color MeterWell{0, 0, 0, 0.5f};
constexpr float ButtonFontSize = 13, SmallestButtonFont = 10;
constexpr int LongestShrunkWord = 12;

gui::Gui& Gui() { return Engine::Current().gui; }

Edges AllSides(float width) { return {width, width, width, width}; }

// The pointers lead into the given style, so they must not outlive it.
std::array<gui::Look*, 8> LooksOf(GuiStyle& style) {
  return {&style.normal,   &style.hover,   &style.active,   &style.focused,
          &style.onNormal, &style.onHover, &style.onActive, &style.onFocused};
}

GuiStyle TextStyle(float fontSize, const Color& color, bool wrap, TextAlign align = TextAlign::MiddleLeft) {
  GuiStyle style{.fontSize = fontSize, .wrap = wrap, .clip = true, .align = align};
  // The colour goes into all eight looks, so the text keeps it in every state of a control.
  for (gui::Look* look : LooksOf(style)) look->text = color;
  return style;
}

Theme::TextStyles MakeTextStyles() {
  Theme::TextStyles styles{.label = TextStyle(15, Linen, true),
                           .small = TextStyle(11, Theme::Muted, true),
                           .section = TextStyle(11, Theme::Muted, false),
                           .title = TextStyle(18, Linen, false),
                           .button = TextStyle(ButtonFontSize, Linen, true, TextAlign::MiddleCenter),
                           .badge = TextStyle(9, Linen, false, TextAlign::MiddleRight),
                           .meter = TextStyle(12, Linen, false)};
  styles.title.bold = true;
  return styles;
}

// Makes a value on the first request for its name and returns the same one afterwards. An empty
// result is kept as well, so a missing picture is searched for only once. Entries of a std::map do
// not move, so a returned reference stays valid while others are added.
template <class T>
class ByName {
 public:
  template <class F>
  const T& Get(std::string_view name, F make) {
    const auto found = values.find(name);
    return found != values.end() ? found->second : values.emplace(name, make()).first->second;
  }

 private:
  std::map<std::string, T, std::less<>> values;
};

// Stored among the resources, so that it is destroyed together with the textures that it refers to.
struct Caches : Object {
  ByName<Ref<Texture>> textures;
  // Selected controls have a map of their own, because the key holds only the kind.
  ByName<GuiStyle> surfaces, controls, selectedControls;
  // Kept beside the textures, so that a new Caches applies the skin again with new ones.
  bool formSkinApplied = false;

  static Caches& Current() {
    return *Engine::Current().resources.Load<Caches>("MobileUITheme", [] { return Owned<Caches>(new Caches); });
  }
};

// Sets the tint for one scope and restores the earlier one at its end, so scopes can nest. A copy
// would restore it a second time, hence none is allowed.
class Tinted {
 public:
  explicit Tinted(const Color& color) : before(std::exchange(Gui().tint, color)) {}
  Tinted(const Tinted&) = delete;
  ~Tinted() { Gui().tint = before; }

 private:
  Color before;
};

Ref<Texture> LoadSkinPicture(std::string_view name) {
  Resources& resources = Engine::Current().resources;
  // Buttons use the pictures of the server's pages, where there are any.
  if (name == "button" || name.starts_with("button-")) {
    // The server's pages have the selected look under the name of the pressed one. If that picture
    // is missing, the search below goes on with the unchanged name.
    const std::string_view shared = name == "button-selected" ? "button-pressed" : name;
    if (Texture* picture = resources.Picture(Concat("MobileNpcHtml/", shared))) return picture;
  }
  return resources.Picture(Concat("MobileSkin/", name));
}

Edges SliceOf(std::string_view name) { return AllSides(name == "panel" || name == "window" ? 16 : 8); }

// The tint is worked out from the current one before Tinted replaces it, and also covers the text
// of the button. The sound is played here, so callers need not do it.
bool Press(const Rect& rect, std::string_view text, const GuiStyle& style) {
  const Tinted tinted(Theme::Tint(DisabledAlpha));
  const bool clicked = Gui().Button(rect, text, style);
  if (clicked) GameAudioSettings::Click();
  return clicked;
}

}  // namespace

Ref<Texture> MobileUITheme::Texture(std::string_view name) {
  return Caches::Current().textures.Get(name, [&] { return LoadSkinPicture(name); });
}

// Fills the eight looks from the picture's name and a suffix for the state. Font, padding and
// alignment stay as they are, but the border is overwritten, so a caller with another border must
// set it afterwards.
void MobileUITheme::ConfigureStates(GuiStyle& style, std::string_view picture, bool selected) {
  const auto variant = [&](std::string_view state, const Ref<engine::Texture>& otherwise) {
    // Inside the class, Texture is the method, so the type needs its namespace.
    const Ref<engine::Texture> own = Texture(Concat(picture, state));
    return gui::Look{.picture = {own ? own : otherwise}, .text = Linen};
  };
  style.border = SliceOf(picture);
  style.normal = variant(selected ? "-selected" : "", Texture(picture));
  // Read only after normal is set: states without a picture of their own then repeat the normal
  // look, which for a selected "slot" is "slot-selected" if that exists.
  const Ref<engine::Texture> base = style.normal.picture.texture;
  style.hover = style.onHover = variant("-hover", base);
  style.active = style.onActive = variant("-pressed", base);
  style.focused = style.onFocused = style.onNormal = variant("-selected", base);
}

void MobileUITheme::ApplyFormSkin() {
  // The flag is set in the same step as it is read, so later calls return here.
  if (std::exchange(Caches::Current().formSkinApplied, true)) return;
  gui::Skin& skin = Gui().skin;
  ConfigureStates(skin.box, "panel");
  ConfigureStates(skin.button, "button");
  for (GuiStyle* field : {&skin.field, &skin.area}) {
    ConfigureStates(*field, "inset");
    field->padding = {10, 5, 10, 5};
  }
  ConfigureStates(skin.scrollBar, "inset");
  ConfigureStates(skin.scrollThumb, "button");
  for (GuiStyle* part : {&skin.scrollBar, &skin.scrollThumb}) {
    part->fixedWidth = 9;
    // Replaces the border of 8 from ConfigureStates, since two of these would not fit into a width
    // of 9.
    part->border = AllSides(3);
  }
  skin.scrollBar.margin.left = 3;
}

const MobileUITheme::TextStyles& MobileUITheme::Styles() {
  // These styles refer to no texture, so they can outlive Caches.
  static const TextStyles styles = MakeTextStyles();
  return styles;
}

// Builds on a copy of the button text style. The result is shared by all controls of this kind, so
// callers copy it before changing anything, as Slot does.
const GuiStyle& MobileUITheme::Control(std::string_view kind, bool selected) {
  Caches& caches = Caches::Current();
  return (selected ? caches.selectedControls : caches.controls).Get(kind, [&] {
    GuiStyle style = Styles().button;
    style.padding = {8, 2, 8, 2};
    ConfigureStates(style, kind, selected);
    // Has to follow ConfigureStates, which sets a border.
    if (kind == "round") style.border = {};
    return style;
  });
}

Color MobileUITheme::Tint(float disabledFactor) {
  // The factors multiply: a tint alpha of 0.5 on a disabled control with a factor of 0.42 gives
  // 0.21, before Opacity.
  return WithAlpha(Gui().tint, Gui().tint.a * Opacity * (Gui().enabled ? 1 : disabledFactor));
}

// Leaves 198 for the rest up to the limit: a width of 400 gives 202, and from 458 on it stays 260.
float MobileUITheme::HeroWidth(const Rect& safeArea) { return std::min(safeArea.width - 198, 260.0f); }

void MobileUITheme::Rounded(const Rect& rect, const Color& color, float radius, float borderWidth) {
  // The colour replaces the tint instead of mixing with it, so a caller who wants it faded must
  // pass a lower alpha.
  const Tinted tinted(color);
  Gui().Picture(rect, {}, {.borderWidth = borderWidth, .radius = radius});
}

void MobileUITheme::Fill(const Rect& rect, const Color& color) { Rounded(rect, color, 0); }

void MobileUITheme::Border(const Rect& rect, const Color& color) { Rounded(rect, color, 0, 1); }

void MobileUITheme::Skin(const Rect& rect, std::string_view name) {
  const Ref<engine::Texture> picture = Texture(name);
  // Without a picture a plain panel with a thin edge takes its place, and nothing enters the
  // surfaces.
  if (!picture) {
    Fill(rect, Panel);
    return Border(rect, ControlEdge);
  }
  const Tinted tinted(Tint(DisabledAlpha));
  Gui().Box(rect, Caches::Current().surfaces.Get(
                      name, [&] { return GuiStyle{.normal = {.picture = {picture}}, .border = SliceOf(name)}; }));
}

void MobileUITheme::Icon(const Rect& rect, std::string_view name) {
  const Ref<engine::Texture> picture = Texture(name);
  if (!picture) return;
  const Tinted tinted(Tint(DisabledAlpha));
  Gui().Picture(rect, {picture}, {.contain = true});
}

// The height only places the line: a rect at y 100 with a height of 20 has it at 110.
void MobileUITheme::Divider(const Rect& rect) { Fill({rect.x, rect.Center().y, rect.width, 1}, Hairline); }

void MobileUITheme::ShadowLabel(const Rect& rect, std::string_view text, const GuiStyle& style) {
  {
    // The shadow fades with the text: a tint alpha of 0.5 gives it 0.4. Its scope ends before the
    // text is drawn, which needs the earlier tint.
    const Tinted shadow({0, 0, 0, Gui().tint.a * 0.8f});
    Gui().Text({rect.x + 0.6f, rect.y + 0.8f, rect.width, rect.height}, text, style);
  }
  Gui().Text(rect, text, style);
}

void MobileUITheme::Text(const Rect& rect, std::string_view text, bool dim, bool heading) {
  // A heading takes precedence over dim.
  ShadowLabel(rect, text, heading ? Styles().title : dim ? Styles().small : Styles().label);
}

void MobileUITheme::Header(const Rect& rect, std::string_view text, std::string_view subtitle) {
  const auto [x, y, width, height] = rect;
  Icon({x + 10, y + 7, 25, std::min(34.0f, height - 14)}, "crest");
  // With a subtitle both rows have fixed places and end at y + 47, whatever the height. The lower
  // limit of 20 keeps the width positive in a narrow rect.
  Text({x + 44, y + 4, std::max(20.0f, width - 56), subtitle.empty() ? height - 10 : 27}, text, false, true);
  if (!subtitle.empty()) Text({x + 45, y + 29, std::max(20.0f, width - 57), 18}, subtitle, true);
  Divider({x + 12, y + height - 2, width - 24, 2});
}

void MobileUITheme::SectionHeader(const Rect& rect, std::string_view text, std::string_view detail) {
  Skin(rect, "inset");
  GuiStyle style = Styles().section;
  // The detail gets at most half the width. With 200 in all and a detail of 60 it takes 68, which
  // leaves 114 for the text on the left.
  const float detailWidth = detail.empty() ? 0 : std::min(rect.width / 2, Gui().Size(detail, style).x + 8);
  Gui().Text({rect.x + 9, rect.y, std::max(0.0f, rect.width - 18 - detailWidth), rect.height}, text, style);
  style.align = TextAlign::MiddleRight;
  Gui().Text({rect.MaxX() - detailWidth - 8, rect.y, detailWidth, rect.height}, detail, style);
}

void MobileUITheme::Badge(const Rect& rect, std::string_view text) {
  Rounded(rect, {0, 0, 0, 0.68f}, 2);
  ShadowLabel(rect, text, Styles().badge);
}

void MobileUITheme::Meter(std::string_view label, const Rect& rect, double value, double maximum, const Color& color) {
  const auto [x, y, width, height] = rect;
  Rounded(rect, MeterWell, 4);
  // An empty meter shows only its well, and a maximum of 0 is never divided by.
  if (maximum > 0 && value > 0) {
    // In a width of 102, 30 of 120 fills 25. Values above the maximum stop at the full width,
    // though the figures below show them unchanged.
    const float filled = (width - 2) * static_cast<float>(std::min(value / maximum, 1.0));
    const Tinted tinted(color);
    Gui().Picture({x + 1, y + 1, filled, height - 2}, {Texture("bar")}, {.radius = 3});
    Fill({x + 2, y + 1, std::max(0.0f, filled - 2), 1}, {1, 1, 1, 0.22f});
  }
  GuiStyle style = Styles().meter;
  // The font follows the height within limits: 14 gives 11, and 20 gives 13.
  style.fontSize = std::clamp(std::floor(height - 3), 9.0f, 13.0f);
  ShadowLabel({x + 5, y, 25, height}, label, style);
  style.align = TextAlign::MiddleCenter;
  ShadowLabel({x + 27, y, width - 31, height}, Format(Culture::Current(), "{0:0} / {1:0}", value, maximum), style);
}

// A short single word is shrunk to stay on one line; other texts keep the normal font and may
// wrap.
bool MobileUITheme::Button(const Rect& rect, std::string_view text, bool selected) {
  const GuiStyle& style = Control("button", selected);
  const bool isShortWord = Length16(text) <= LongestShrunkWord && text.find(' ') == std::string_view::npos;
  const float natural = isShortWord ? Gui().Size(text, style).x : 0;
  if (!isShortWord || natural <= rect.width - 4) return Press(rect, text, style);

  GuiStyle smaller = style;
  // The natural width was measured at ButtonFontSize, so the size scales in proportion: a word of
  // 100 in a rect of 100 gets 88 * 13 / 100, rounded down to 11.
  smaller.fontSize = std::max(SmallestButtonFont, std::floor((rect.width - 12) * ButtonFontSize / natural));
  smaller.wrap = false;
  return Press(rect, text, smaller);
}

bool MobileUITheme::IconButton(const Rect& rect, std::string_view name, bool round, bool selected) {
  // The button comes first, so that the icon lies on top of it.
  const bool clicked = Press(rect, {}, Control(round ? "round" : "button", selected));
  // A rect of 50 by 40 has an inset of 7.2 on each side.
  const float inset = 0.18f * std::min(rect.width, rect.height);
  Icon({rect.x + inset, rect.y + inset, rect.width - 2 * inset, rect.height - 2 * inset}, name);
  return clicked;
}

bool MobileUITheme::Slot(const Rect& rect, bool selected, bool equipped) {
  // A copy, because the picture may be exchanged below and the cached style serves all slots. Only
  // the normal look changes, and a selected slot keeps its own.
  GuiStyle style = Control("slot", selected);
  if (const Ref<engine::Texture> worn = Texture("slot-equipped"); worn && equipped && !selected)
    style.normal.picture = {worn};
  return Press(rect, {}, style);
}

}  // namespace orvessa
