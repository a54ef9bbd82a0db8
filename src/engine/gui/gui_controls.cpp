/*
 * Runs the controls that answer input. A control registers its area, asks the input for the click,
 * press or wheel of the id it got, changes the caller's value and draws itself with the look of
 * that state, so the answer shows in the same frame. Between frames the State keeps one grip for a
 * dragged thumb and one typing record for the field with the focus; the values themselves stay
 * with the caller.
 */
#include <algorithm>

#include "engine/device/device.h"
#include "engine/draw/signs.h"
#include "engine/engine.h"
#include "engine/gui/gui_state.h"
#include "engine/ui/controls/keyboard_link.h"
#include "engine/ui/controls/text_edit.h"

// This file holds the controls that react to presses, wheel and keys.
namespace engine::gui {
namespace {

constexpr int X = 0, Y = 1;
constexpr float WheelNotch = 54, ShortestThumb = 24, SliderThumb = 14, StandardBar = 10;

// The piece of a track that a thumb of this length covers.
Rect ThumbIn(Rect track, int axis, float length, float share) {
  (axis == X ? track.x : track.y) += (track.Size()[axis] - length) * share;
  (axis == X ? track.width : track.height) = length;
  return track;
}

}  // namespace

const Look& Gui::State::LookOf(const Style& style, ControlId id, bool on) const {
  const GuiInput::Press* press = input.PressOf(id);
  // The order decides: focus wins over a press, a press over hovering. Disabled controls have the
  // id 0 and a focus of 0 means none, so without the first test a disabled control would look
  // focused.
  if (id != 0 && input.focus == id) return on ? style.onFocused : style.focused;
  if (press && !press->released) {
    const GuiInput::Area* under = input.AreaAt(press->position);
    if (under && under->id == id) return on ? style.onActive : style.active;
  }
  if (input.IsHovered(id)) return on ? style.onHover : style.hover;
  return on ? style.onNormal : style.normal;
}

bool Gui::Button(Rect rect, std::string_view text, const Style& style) {
  return state->Clicked(Fixed(rect, style), text, style, std::nullopt);
}

bool Gui::Toggle(Rect rect, bool& on, std::string_view text, const Style& style) {
  const bool clicked = state->Clicked(Fixed(rect, style), text, style, on);
  on ^= clicked;
  return clicked;
}

bool Gui::State::Clicked(const Rect& rect, std::string_view text, const Style& style, std::optional<bool> on) {
  const GuiInput::Area area = Register(Kind::Button, rect);
  const bool clicked = input.ClickOf(area).has_value();
  // A toggle shows the state after this click, though the caller's flag is flipped only once this
  // returns.
  const Look& look = LookOf(style, area.id, on && *on != clicked);
  DrawBack(rect, style, look);
  DrawText(rect, text, style, look);
  return clicked;
}

std::optional<Vec2> Gui::Tap(Rect rect) {
  const std::optional<Vec2> at = enabled ? state->input.ClickOf(state->Register(State::Kind::Tap, rect)) : std::nullopt;
  return at ? std::optional(*at - rect.Position()) : std::nullopt;
}

std::optional<Vec2> Gui::Drag(Rect rect) {
  if (!enabled) return std::nullopt;
  const GuiInput::Area area = state->Register(State::Kind::Drag, rect);
  const GuiInput::Press* press = state->input.PressOf(area.id);
  if (!press) return std::nullopt;
  // Both ends are mapped before the difference is taken, so the shift cancels out and the result
  // is in units of the scope: 10 pixels at scale 2 are 5. A still press gives zero, not an empty
  // result.
  return area.fromPixels.Apply(press->position) - area.fromPixels.Apply(press->before);
}

// ---- Thumbs

// Moves a thumb with a press. A press beside the thumb grabs it by its middle.
bool Gui::State::DragThumb(const GuiInput::Area& area, int axis, float length, float& share) {
  const GuiInput::Press* press = input.PressOf(area.id);
  // With no room to travel the thumb fills its track, and the division below could be by zero.
  const float travel = area.rect.Size()[axis] - length;
  if (!press || travel <= 0) return false;
  const auto along = [&](Vec2 pixels) { return (area.fromPixels.Apply(pixels) - area.rect.Position())[axis]; };
  if (press->began) {
    const float inThumb = along(press->before) - travel * share;
    const bool onThumb = inThumb >= 0 && inThumb <= length;
    // The grip is the distance from the start of the thumb to the pointer, set once per press so
    // that the thumb does not jump. On a track of 114 with a thumb of 14, a press at 57 beside the
    // thumb grips at 7 and gives the share (57 - 7) / 100 = 0.5.
    grip = onThumb ? inThumb : length / 2;
    if (onThumb && press->position == press->before) return false;
  } else if (press->position == press->before) {
    return false;
  }
  share = std::clamp((along(press->position) - grip) / travel, 0.0f, 1.0f);
  return true;
}

bool Gui::Slider(Rect rect, float& value, float low, float high) {
  const GuiInput::Area area = state->Register(State::Kind::Slider, rect);
  const float before = value, ratio = (value - low) / (high - low), length = std::min(SliderThumb, rect.width);
  // Also turns NaN into 0, which 0 / 0 gives when low, high and value are equal. The clamped share
  // does not touch the caller's value, which is written just when dragged.
  float share = ratio > 0 ? std::min(ratio, 1.0f) : 0;
  const bool dragged = state->DragThumb(area, X, length, share);
  if (dragged) value = std::lerp(low, high, share);

  Rect track = Fixed(rect, skin.slider);
  track.y += (rect.height - track.height) / 2;
  state->DrawBack(track, skin.slider, skin.slider.normal);
  state->DrawBack(ThumbIn(rect, X, length, share), skin.scrollThumb, state->LookOf(skin.scrollThumb, area.id));
  return dragged && value != before;
}

void Gui::State::ScrollBar(const Rect& bar, int axis, float shown, float whole, float& offset) {
  const GuiInput::Area area = Register(Kind::Bar, bar);
  // The thumb shows the visible part: a room of 200 with 200 of 800 shown gives 50, while 200 of
  // 4000 would give 10 and is raised to 24. Scroll calls this just for content larger than what is
  // shown, so the division below is not by zero.
  const float room = bar.Size()[axis], length = std::min(room, std::max(ShortestThumb, room * shown / whole));
  float share = offset / (whole - shown);
  if (DragThumb(area, axis, length, share)) offset = share * (whole - shown);
  DrawBack(bar, gui.skin.scrollBar, gui.skin.scrollBar.normal);
  DrawBack(ThumbIn(bar, axis, length, share), gui.skin.scrollThumb, LookOf(gui.skin.scrollThumb, area.id));
}

Gui::Scope Gui::Scroll(Rect view, Vec2 content, Vec2& offset) {
  const ControlId id = state->Register(State::Kind::Scroller, view).id;
  const float bar = skin.scrollBar.fixedWidth > 0 ? skin.scrollBar.fixedWidth : StandardBar;
  // The room of one bar may make the other one necessary.
  Vec2 shown = view.Size();
  // With a view of 100 by 100, bars of 10 and content of 95 by 120, the first round cuts the width
  // to 90; the second finds 95 too wide and cuts the height to 90.
  for (int round = 0; round < 2; ++round)
    shown = glm::max(view.Size() - Vec2(content.y > shown.y, content.x > shown.x) * bar, Vec2(0));

  const Vec2 wheel = state->input.WheelOf(id) * Vec2(1, -1) * WheelNotch;
  for (const int axis : {X, Y}) {
    const float wanted = offset[axis] + wheel[axis], limit = content[axis] - shown[axis];
    // An offset left too large after the content has shrunk is pulled back as well.
    offset[axis] = wanted > 0 && limit > 0 ? std::min(wanted, limit) : 0;
  }

  State::Level level = state->Inner(view.Size());
  level.scroller = id;
  // While the bars register, the outer level names this view as its scroller, so that the wheel
  // over a bar belongs to this view.
  const ControlId outer = std::exchange(state->levels.back().scroller, id);
  if (content.y > shown.y) state->ScrollBar({view.x + shown.x, view.y, bar, shown.y}, Y, shown.y, content.y, offset.y);
  if (content.x > shown.x) state->ScrollBar({view.x, view.y + shown.y, shown.x, bar}, X, shown.x, content.x, offset.x);
  state->levels.back().scroller = outer;

  level.clip = state->ClipTo({view.x, view.y, shown.x, shown.y});
  // Comes after the bars, which may have changed the offset in this frame.
  level.place = level.place * Affine{.origin = view.Position() - offset};
  return state->Open(std::move(level));
}

// ---- Fields

bool Gui::Field(Rect rect, std::string& text, int maxLength, const Style& style) {
  rect = Fixed(rect, style);
  const GuiInput::Area area = state->Register(State::Kind::Field, rect);
  const Look& look = state->LookOf(style, area.id);
  state->DrawBack(rect, style, look);
  Style plain = style;
  plain.markup = false;
  plain.clip = true;
  if (area.id == 0 || state->input.focus != area.id) {
    state->DrawText(rect, text, plain, look);
    return false;
  }

  State::Typing& typing = state->typing;
  // A field that has just got the focus starts with the caret at the end of its text.
  if (typing.id != area.id) typing = {area.id, text.size(), text.size()};
  const Rect box = Padded(rect, style);
  const GuiInput::Press* press = state->input.PressOf(area.id);
  if (press) {
    // Laid out with the last scroll, so that the press hits what was visible. The anchor is set
    // when the press begins and the caret follows the pointer, which selects by dragging.
    const TextBlock block = state->LayOutTyping(box, text, plain);
    if (press->began) typing.anchor = block.NearestPlace(area.fromPixels.Apply(press->before));
    typing.caret = block.NearestPlace(area.fromPixels.Apply(press->position));
  }
  const bool edited = state->Type(text, maxLength, style.wrap, press && press->began);
  state->DrawTyping(rect, text, plain);
  return edited;
}

bool Gui::State::Type(std::string& text, int maxLength, bool multiline, bool reopen) {
  ui::TextEdit edit{text, StartOfSign(text, typing.anchor), StartOfSign(text, typing.caret)};
  edit.rules = {.multiline = multiline, .maxLength = maxLength};
  auto& keyboard = engine.panels.Service<ui::KeyboardLink>();
  if (const auto typed = keyboard.TakeChange(typing.id)) edit.TakeOver(typed->text, typed->caret);
  for (const InputEvent& event : input.typed) {
    if (event.kind == InputEvent::Kind::Text) edit.Type(event.text);
    if (event.kind != InputEvent::Kind::KeyDown) {
      if (event.kind != InputEvent::Kind::KeyUp)
        typing.composing = event.kind == InputEvent::Kind::Composing && !event.text.empty();
      continue;
    }
    // Keys pressed while composing belong to the composition and are skipped, Enter and Escape
    // too. Control together with Alt does not count as control, since some keyboard layouts type
    // characters with the pair.
    if (typing.composing || edit.Press(event.key, event.shift, event.control && !event.alt, engine.device.screen.get()))
      continue;
    if (event.key == Key::Enter || event.key == Key::KeypadEnter || event.key == Key::Escape) {
      // The remaining events of the frame are dropped, and no keyboard is offered below.
      input.focus = 0;
      break;
    }
  }
  typing.anchor = edit.anchor;
  typing.caret = edit.caret;
  if (input.focus != 0) keyboard.Offer(typing.id, KeyboardKind::Text, multiline, edit.text, edit.caret, reopen);
  // Stores the new text and compares the old one with it, so a letter typed and deleted within one
  // frame is no edit.
  return std::exchange(text, edit.text) != edit.text;
}

TextBlock Gui::State::LayOutTyping(const Rect& box, const std::string& text, const Style& style) const {
  TextBlock block;
  block.LayOut(engine.fonts, text, FormatOf(style), {box.width, INFINITY});
  block.PlaceScrolled(box, typing.scroll);
  return block;
}

void Gui::State::DrawTyping(const Rect& rect, const std::string& text, const Style& style) {
  const Rect box = Padded(rect, style);
  TextBlock block = LayOutTyping(box, text, style);
  // The new scroll depends on where the caret lies in the finished layout, hence the second
  // placing.
  typing.scroll = block.FitScroll(box, typing.scroll, typing.caret);
  block.PlaceScrolled(box, typing.scroll);
  GuiCanvas::Place place = Here();
  place.clip = ClipTo(rect);
  canvas.Add(place, [block = std::move(block), font = gui.skin.font, anchor = typing.anchor, caret = typing.caret,
                     color = Tinted(style.focused.text, gui.tint)](Painter& painter) {
    block.PaintSelection(painter, anchor, caret, true, color);
    block.Paint(painter, {color});
  });
}

}  // namespace engine::gui
