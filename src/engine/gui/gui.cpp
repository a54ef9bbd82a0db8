/*
 * Turns the calls of one frame into input areas and stored painting. Scopes push levels that carry
 * an id, a transform and a clip, and a control goes through the innermost level to be identified
 * and placed in pixels. BeginFrame clears the drawing and the repeat counts, each component then
 * starts at the root level, and EndFrame resets once more, closes the input's frame and composes
 * the drawing. Events arrive through a hook on the panels.
 */
#include "engine/gui/gui.h"

#include <algorithm>
#include <bit>
#include <numeric>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/gui/gui_state.h"
#include "engine/render/drawing.h"
#include "engine/render/pass.h"
#include "engine/scene/scene.h"
#include "engine/ui/controls/text_style.h"
#include "engine/ui/element.h"
#include "engine/ui/panels.h"
#include "runtime/errors.h"

// This file holds the frame, the scopes and the controls that only draw.
namespace engine::gui {
namespace {

ControlId Mix(ControlId id, std::uint64_t value) {
  id = (id ^ value) * 0x9E3779B97F4A7C15;
  return (id ^ id >> 29) + 1;
}

void RequireFinite(const Rect& rect) {
  if (!std::isfinite(rect.x + rect.y + rect.width + rect.height))
    throw ArgumentError("A rectangle of the GUI is not finite");
}

Vec2 FromTop(const Engine& engine, Vec2 screen) { return {screen.x, float(engine.device.facts.height) - screen.y}; }

}  // namespace

Rect Fixed(Rect rect, const Style& style) {
  if (style.fixedWidth > 0) rect.width = style.fixedWidth;
  if (style.fixedHeight > 0) rect.height = style.fixedHeight;
  return rect;
}

// Nothing is clamped: padding an empty rectangle gives minus the padding as its size, which Size
// and Height use to add the padding to a text.
Rect Padded(const Rect& rect, const Style& style) {
  const auto [left, top, right, bottom] = style.padding;
  return {rect.x + left, rect.y + top, rect.width - left - right, rect.height - top - bottom};
}

// The one level made here is the root. It is never removed, so that levels.back() is valid outside
// of scopes.
Gui::State::State(Gui& gui, Engine& engine) : gui(gui), engine(engine), canvas(engine.fonts), levels(1) {
  drawPass = engine.drawing.AddPass(PassPoint::Screen, GuiOrder, [this](Pass& pass) {
    if (const DrawList& list = canvas.Composed(); !list.IsEmpty()) pass.Draw(list);
  });
}

Gui::Gui(Engine& engine) : state(std::make_unique<State>(*this, engine)) {
  engine.panels.intercept = [this, &engine](const InputEvent& event) {
    const bool taken = state->input.Take(event, FromTop(engine, event.position));
    // Once a field here has the focus, an element of the panels loses its own, so that keys do not
    // go to both.
    if (const Ref<ui::Element> focused = engine.panels.Focused(); focused && IsTyping()) focused->Blur();
    return taken;
  };
  engine.scene.beforeOnGui = [this] { BeginComponent(); };
}

// Both hooks hold a pointer to this object and must be gone before it is.
Gui::~Gui() {
  state->engine.scene.beforeOnGui = {};
  state->engine.panels.intercept = {};
}

void Gui::BeginFrame() {
  state->canvas.Clear();
  state->texts.clear();
  // Counting starts at 0 again, so controls called with the same rectangles in the same order get
  // the ids of the last frame.
  if (!state->repeats.empty()) state->repeats.clear();
}

void Gui::BeginComponent() {
  tint = {1, 1, 1, 1};
  enabled = true;
  scale = 1;
  state->levels.resize(1);
}

void Gui::EndFrame() {
  BeginComponent();
  state->input.EndFrame();
  // Now, so that the panels learn before they are drawn whether this has moved the font atlas.
  state->canvas.Composed();
}

bool Gui::Covers(Vec2 screenPixels) const { return state->input.AreaAt(FromTop(state->engine, screenPixels)); }
bool Gui::Holds(int pointer) const { return state->input.Holds(pointer); }
std::optional<Vec2> Gui::PlaceOf(std::string_view text) const {
  // Goes in drawing order and returns the first match, at the centre of its visible part. Texts
  // that are clipped away were recorded too and are passed over here.
  for (const auto& [shown, place] : state->texts) {
    if (place.width > 0 && place.height > 0 && shown.find(text) != shown.npos)
      return FromTop(state->engine, place.Center());
  }
  return std::nullopt;
}
bool Gui::IsTyping() const { return state->input.focus != 0; }
const DrawList& Gui::Drawn() const { return state->canvas.Composed(); }

// ---- Positions and ids

GuiCanvas::Place Gui::State::Here() const {
  // Written as a negation so that NaN is refused too.
  if (!(gui.scale > 0) || !std::isfinite(gui.scale)) throw ArgumentError("The scale of the GUI must be above 0");
  Affine toPixels = Affine{{gui.scale, 0}, {0, gui.scale}} * levels.back().place;
  // Without a tilt the origin goes to a whole pixel: 5 units at scale 1.5 are 7.5 and become 8.
  // Tilted places keep their fractions.
  if (toPixels.x.y == 0) toPixels.origin = glm::floor(toPixels.origin + 0.5f);
  return {toPixels, gui.scale, levels.back().clip};
}

Rect Gui::State::ClipTo(const Rect& rect) const {
  RequireFinite(rect);
  return CommonRect(Here().toPixels.Apply(rect), levels.back().clip);
}

// Equal things in one place are told apart by their order. Tap and Drag on one rectangle are one control.
ControlId Gui::State::Identify(Kind kind, const Rect& rect) {
  ControlId place = levels.back().id;
  // Adding 0.0f turns -0 into +0; the two are equal but differ in their bits.
  for (const float number : {rect.x, rect.y, rect.width, rect.height})
    place = Mix(place, std::bit_cast<std::uint32_t>(number + 0.0f));
  // Repeats are counted per kind, before Drag is folded into Tap: the first Tap and the first Drag
  // on a rectangle both count 0 and share an id, while a second Tap counts 1 and gets its own.
  const std::uint32_t repeat = repeats[Mix(place, std::uint64_t(kind))]++;
  return Mix(Mix(place, std::uint64_t(kind == Kind::Drag ? Kind::Tap : kind)), repeat);
}

GuiInput::Area Gui::State::Register(Kind kind, const Rect& rect) {
  RequireFinite(rect);
  // Blockers and disabled controls get the id 0, for no control, and are not counted among the
  // repeats. Their area is added all the same.
  const bool answers = kind != Kind::Blocker && gui.enabled;
  const ControlId id = answers ? Identify(kind, rect) : 0;
  const GuiInput::Area area{id,
                            rect,
                            Here().toPixels.Inverse(),
                            levels.back().clip,
                            kind == Kind::Scroller ? id : levels.back().scroller,
                            answers && kind == Kind::Field};
  input.Add(area);
  return area;
}

// ---- Scopes

Gui::Scope::~Scope() {
  // The depth is the index of the level that this scope opened. Cutting back to it also drops
  // levels opened later, and does nothing if BeginComponent has already removed them.
  std::vector<State::Level>& levels = gui.state->levels;
  if (levels.size() > depth) levels.resize(depth);
}

Gui::Scope Gui::State::Open(Level level) {
  levels.push_back(std::move(level));
  return Scope(gui, levels.size() - 1);
}

// A scope is known by its size, not by its place: a window that is dragged keeps its controls.
Gui::State::Level Gui::State::Inner(Vec2 size) {
  // The flow and room of an outer column are not carried over, unlike in Column and Row, which
  // copy the whole level, id included.
  const Level& outer = levels.back();
  return {Identify(Kind::Scope, {0, 0, size.x, size.y}), outer.scroller, outer.place, outer.clip};
}

Gui::Scope Gui::Clip(Rect rect) {
  State::Level level = state->Inner(rect.Size());
  level.clip = state->ClipTo(rect);
  level.place = level.place * Affine{.origin = rect.Position()};
  return state->Open(std::move(level));
}

Gui::Scope Gui::Turn(Vec2 pivot, float degrees) {
  RequireFinite({pivot.x, pivot.y, degrees, 0});
  State::Level level = state->Inner({0, 0});
  // Read from the right: the pivot moves to the origin, the turn happens, the pivot moves back.
  // The clip stays as it was, in unturned pixels.
  level.place = level.place * Affine{.origin = pivot} * Affine::Rotation(degrees) * Affine{.origin = -pivot};
  return state->Open(std::move(level));
}

Gui::Scope Gui::Column(Rect rect) {
  RequireFinite(rect);
  State::Level level = state->levels.back();
  level.flows = true;
  level.isRow = false;
  level.room = rect;
  return state->Open(std::move(level));
}

Gui::Scope Gui::Row(float height, std::initializer_list<float> widths) {
  // Takes the line from the outer level before that level is copied, so that the outer column goes
  // on below the row.
  const Rect line = Next(height);
  State::Level level = state->levels.back();
  level.isRow = true;
  level.room = line;
  // Reversed, so that Next can take cells from the back. Zero widths share the rest: a line of 300
  // with gaps of 4 and widths 100, 0, 0 leaves 300 - 8 - 100 = 192, so 96 for each.
  level.widths.assign(std::rbegin(widths), std::rend(widths));
  const float gaps = (skin.label.margin.left + skin.label.margin.right) * (float(widths.size()) - 1);
  const float rest = std::max(0.0f, line.width - gaps - std::accumulate(widths.begin(), widths.end(), 0.0f));
  const auto sharing = float(std::ranges::count(widths, 0.0f));
  if (sharing > 0) std::ranges::replace(level.widths, 0.0f, rest / sharing);
  return state->Open(std::move(level));
}

Rect Gui::Next(float height) {
  State::Level& level = state->levels.back();
  if (!level.flows) throw InvalidOperationError("Next needs a column");
  const ui::Edges& margin = skin.label.margin;
  Rect given = level.room;
  if (level.isRow) {
    if (level.widths.empty()) throw InvalidOperationError("The row has no cell left");
    given.width = level.widths.back();
    level.widths.pop_back();
    level.room.x += given.width + margin.left + margin.right;
  } else {
    // The height of the room sets no limit: the next place simply moves further down.
    given.height = height > 0 ? height : Size({}, skin.label).y;
    level.room.y += given.height + margin.top + margin.bottom;
  }
  return given;
}

// ---- Drawing

TextFormat Gui::State::FormatOf(const Style& style) const {
  return {.font = gui.skin.font.get(),
          .size = style.fontSize,
          .pixelsPerUnit = Here().scale,
          .bold = style.bold,
          .wrap = style.wrap,
          .markup = style.markup,
          .align = ui::AlignmentOf(style.align)};
}

void Gui::State::DrawBack(const Rect& rect, const Style& style, const Look& look) {
  // A look with neither picture nor ground falls back to the normal one, so a style need not fill
  // in each state.
  const Look& back = look.picture.texture || look.ground.a > 0 ? look : style.normal;
  if ((!back.picture.texture && back.ground.a <= 0) || ClipTo(rect).IsEmpty()) return;
  // The painting runs later and perhaps more than once, so it holds copies of what the caller may
  // change until then.
  canvas.Add(Here(), [rect, back, slices = style.border, tint = gui.tint](Painter& painter) {
    PaintLook(painter, rect, back, slices, tint);
  });
}

void Gui::State::DrawText(const Rect& rect, std::string_view text, const Style& style, const Look& look) {
  RequireFinite(rect);
  if (text.empty()) return;
  if (gui.enabled) texts.emplace_back(text, ClipTo(rect));
  GuiCanvas::Place place = Here();
  if (style.clip) place.clip = ClipTo(rect);
  // The font is captured only to keep it alive.
  canvas.Add(place, [&fonts = engine.fonts, font = gui.skin.font, format = FormatOf(style), text = std::string(text),
                     box = Padded(rect, style), color = Tinted(look.text, gui.tint)](Painter& painter) {
    TextBlock& block = TextBlock::Scratch();
    block.LayOut(fonts, text, format, {box.width, INFINITY});
    block.Place(box);
    block.Paint(painter, {color});
  });
}

void Gui::Picture(Rect rect, const Sprite& sprite, const PictureStyle& style) {
  RequireFinite(rect);
  state->canvas.Add(state->Here(), [rect, sprite, style, color = tint](Painter& painter) {
    const float width = style.borderWidth;
    // With a border width above 0 the sprite is not drawn, even if it has a texture.
    if (width > 0)
      painter.Border(rect, style.radius, {width, width, width, width}, color);
    else if (sprite.texture.WasSet())
      painter.Picture(rect, sprite, style.radius, color, style.contain);
    else
      painter.Box(rect, style.radius, color);
  });
}

void Gui::Box(Rect rect, const Style& style) {
  rect = Fixed(rect, style);
  state->Register(State::Kind::Blocker, rect);
  state->DrawBack(rect, style, style.normal);
}

void Gui::Text(Rect rect, std::string_view text, const Style& style) {
  rect = Fixed(rect, style);
  state->DrawBack(rect, style, style.normal);
  state->DrawText(rect, text, style, style.normal);
}

Vec2 Gui::Size(std::string_view text, const Style& style) const {
  TextBlock& block = TextBlock::Scratch();
  block.LayOut(state->engine.fonts, text, state->FormatOf(style));
  // Padded gives a negative size here, so subtracting it adds the padding: a text 50 wide with 4
  // on both sides becomes 58.
  const Vec2 size = block.Size() - Padded({}, style).Size();
  return Fixed({0, 0, size.x, size.y}, style).Size();
}

float Gui::Height(std::string_view text, const Style& style, float width) const {
  TextBlock& block = TextBlock::Scratch();
  const Rect room = Padded({0, 0, width, 0}, style);
  block.LayOut(state->engine.fonts, text, state->FormatOf(style), {room.width, INFINITY});
  return style.fixedHeight > 0 ? style.fixedHeight : block.Size().y - room.height;
}

}  // namespace engine::gui
