/*
 * Turns keys, pointers, input-method text and the soft keyboard into edits of one string, and
 * draws it with caret, selection and composition. Changes to the text by the user run through
 * BeginEdit, a TextEdit copy and Commit, which stores the result and then tells the handlers. The
 * composition stays outside the value and is merged in by Displayed, so places are converted by
 * ToDisplayed and PlaceAt between value and screen. ShowCaret marks the caret as moved, and the
 * next paint scrolls to it. SaveFocusState and RestoreFocusState carry the editing state over to a
 * successor.
 */
#include "engine/ui/controls/text_field.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/draw/signs.h"
#include "engine/engine.h"
#include "engine/ui/controls/keyboard_link.h"
#include "engine/ui/controls/text_edit.h"
#include "engine/ui/controls/text_style.h"
#include "runtime/crypto.h"
#include "runtime/text.h"

namespace engine::ui {
namespace {

constexpr std::string_view PasswordSign = "●";
constexpr double BlinkSeconds = 0.53, DoublePressSeconds = 0.4;
constexpr float CaretWidth = TextBlock::CaretWidth, PlaceholderAlpha = 0.5f, WheelNotch = 54;

KeyboardLink& Link() { return Engine::Current().panels.Service<KeyboardLink>(); }

Color Fainter(Color color, float share) {
  color.a *= share;
  return color;
}

bool IsHeldByFinger(const TextField& field) {
  for (int pointer = FirstTouchPointer; pointer < PointerCount; ++pointer) {
    if (field.HasPointer(pointer)) return true;
  }
  return false;
}

bool IsPressed(const TextField& field) { return field.HasPointer(MousePointer) || IsHeldByFinger(field); }

}  // namespace

// Keeps the focused field and the soft keyboard in step.
class FieldKeyboard : public PanelService {
 public:
  explicit FieldKeyboard(Engine& engine) : engine(engine) {}

  // Takes over what was typed on the keyboard after input, and offers the field's text back after
  // the update, when other code may have changed it.
  void AfterInput() override {
    if (const Ref<TextField> field = RefAs<TextField>(engine.panels.Focused())) field->TakeFromKeyboard();
  }
  void AfterUpdate() override {
    if (const Ref<TextField> field = RefAs<TextField>(engine.panels.Focused())) field->OfferToKeyboard(false);
  }

 private:
  Engine& engine;
};

// What a successor needs to go on with the editing. The text is not part of it, so the successor
// must have its value before the places are restored.
struct TextField::FocusState {
  std::size_t anchor, caret;
  std::string composition;
  bool keyboardComposes;
  Vec2 scroll;
};

TextField::TextField(TextFieldOptions initial) {
  // Both services are made here, so that none is added while the panels go through them.
  Link();
  Engine::Current().panels.Service<FieldKeyboard>();
  SetFocusable(true);
  Configure(std::move(initial));
  // Comes before ListenToFocus, because the FocusIn handlers added here read `succeeds`, and the
  // one added there clears it.
  ListenToPointers();
  ListenToFocus();
  On<GeometryChanged>([this] { caretMoved = true; });  // a narrower field has to scroll further
  On<KeyDown>([this](KeyDown& event) { OnKey(event); });
  On<Composition>([this](Composition& event) {
    if (!options.readOnly) Compose(CleanText(event.text, false), keyboardComposes);
  });
  On<TextInput>([this](TextInput& event) {
    // Ends the composition first; otherwise Displayed() would show it beside the text that was
    // typed.
    Compose({}, keyboardComposes);
    TextEdit edit = BeginEdit();
    edit.Type(event.text);
    Commit(edit);
  });
}

TextField::~TextField() { Wipe(StoredValue()); }

void TextField::ListenToPointers() {
  // The press that brings the focus to a number selects it, and so does the second half of a double press: typing
  // replaces the number.
  const auto selectsNumber = std::make_shared<bool>();
  // The flag keeps the rest of the same press from moving the caret and losing the selection. It
  // is set only during a press, because the release or cancel clears it; set without one, it would
  // spoil the next press.
  const auto selectNumber = [this, selectsNumber] {
    Select(0, int(Value().size()));
    *selectsNumber = IsPressed(*this);
  };
  On<FocusIn>([this, selectNumber] {
    if (!succeeds && options.numberPad) selectNumber();
  });
  // `last` starts far enough back that a first press just after time 0 is not taken for a second
  // one.
  On<PointerDown>([this, selectNumber, last = -DoublePressSeconds](PointerDown& event) mutable {
    // At a low frame rate, a press is reported late.
    const double now = Engine::Current().frame.now, began = now - Engine::Current().frame.delta;
    // Measures from the start of the frame: with frames of 0.3 s, a press seen at 1.0 after one at
    // 0.5 counts as 0.2 s apart, and so as a double press.
    if (event.button == 0 && options.numberPad && began - std::exchange(last, now) < DoublePressSeconds) selectNumber();
  });
  const auto placeCaret = [this, selectsNumber](Vec2 position) {
    const int place = int(PlaceAt(FromPanel(position)));
    if (!*selectsNumber) Select(place, place);
    // The keyboard is offered the text after the caret is set, so that it starts from the right
    // place.
    if (HasFocus()) OfferToKeyboard(true);
  };
  On<PointerDown>([this, placeCaret](PointerDown& event) {
    if (event.button == 0 && event.target.Get() == this && event.pointer == MousePointer) placeCaret(event.position);
  });
  // A finger may be about to scroll the surrounding view, so it counts when it is lifted. If it has scrolled, it leaves
  // the caret alone, and gives back the focus that it has brought.
  const auto bringsFocus = std::make_shared<bool>();
  On<FocusIn>([this, bringsFocus] { *bringsFocus = !succeeds && IsHeldByFinger(*this); });
  On<PointerUp>([placeCaret, bringsFocus, selectsNumber](PointerUp& event) {
    *bringsFocus = false;
    // The mouse has already set the caret when it was pressed.
    if (event.pointer != MousePointer) placeCaret(event.position);
    *selectsNumber = false;
  });
  On<PointerCancel>([this, bringsFocus, selectsNumber] {
    *selectsNumber = false;
    if (std::exchange(*bringsFocus, false)) Blur();
  });
  // Dragging the mouse selects text. Dragging a finger is left to the surrounding scroll view, unless the field itself
  // scrolls.
  On<PointerMove>([this, selectsNumber](PointerMove& event) {
    if (!HasPointer(event.pointer) || event.button != 0 || *selectsNumber) return;
    const bool selects = event.pointer == MousePointer;
    if (!selects && ScrollLimit() <= 0) return;
    event.Stop();
    const int place = int(PlaceAt(FromPanel(event.position)));
    // The mouse leaves the anchor, so the selection grows. A finger moves both ends together, and
    // the text scrolls along because the caret is kept in view.
    Select(selects ? Anchor() : place, place);
  });
  On<Wheel>([this](Wheel& event) {
    const float wanted = std::clamp(scroll.y - event.delta.y * WheelNotch, 0.0f, ScrollLimit());
    // At either end nothing moves and the event goes on, so a surrounding scroll view can take the
    // wheel.
    if (std::exchange(scroll.y, wanted) == wanted) return;
    event.Stop();
    Repaint();
  });
}

void TextField::ListenToFocus() {
  blinking = Every(BlinkSeconds, [this] {
    caretLit = !caretLit;
    Repaint();
  });
  blinking.Pause();
  On<FocusIn>([this] {
    ShowCaret();
    // A successor clears the mark and does not ask for the keyboard to be reopened.
    const bool reopen = !std::exchange(succeeds, false);
    // If a press brings the focus, the keyboard opens later, when the press has set the caret.
    if (!IsPressed(*this)) OfferToKeyboard(reopen);
  });
  On<FocusOut>([this] {
    blinking.Pause();
    // An unfinished composition is dropped here, not added to the value.
    Compose({}, false);
    Link().Withdraw(Id());
    Repaint();
  });
}

void TextField::Configure(TextFieldOptions newOptions) {
  const bool losesLines = options.multiline && !newOptions.multiline;
  options = std::move(newOptions);
  ToggleClass("multiline", options.multiline);
  // Passes the value through Accepted again, now under the new options, which turns its line feeds
  // into blanks.
  if (losesLines) SetSilently(Value());
  Remeasure();
  Repaint();
}

// ---- The text and the selection

std::string TextField::Accepted(std::string wanted) const { return CleanText(wanted, options.multiline); }

// A place at the end of the old text stays at the end: with 5 bytes becoming 8, a caret at 5 goes
// to 8, while one at 2 stays at 2, or at the start of the sign there.
void TextField::ShowValue(const std::string& before) {
  for (std::size_t* place : {&anchor, &caret})
    *place = *place >= before.size() ? Value().size() : StartOfSign(Value(), *place);
  Remeasure();
  ShowCaret();
}

void TextField::Select(int newAnchor, int newCaret) {
  anchor = StartOfSign(Value(), std::size_t(std::max(newAnchor, 0)));
  caret = StartOfSign(Value(), std::size_t(std::max(newCaret, 0)));
  ShowCaret();
}

// The edit works on a copy; the field does not change until Commit.
TextEdit TextField::BeginEdit() const {
  return {Value(), anchor, caret, {options.password, options.multiline, options.readOnly, options.maxLength}};
}

// Applies an edit. Handlers are called last, because they need the new caret and may rebuild the window.
void TextField::Commit(const TextEdit& edit) {
  const std::string before = Value();
  SetSilently(edit.text);
  // Comes after the text is stored, because the places are fitted to the new value, and replaces
  // those that ShowValue has chosen.
  Select(int(edit.anchor), int(edit.caret));
  TellChange(before);
}

void TextField::OnKey(KeyDown& event) {
  if (event.target.Get() != this) return;
  // During a composition, keys belong to the input method.
  if (!composition.empty() || MoveByLine(event)) return event.Stop();
  TextEdit edit = BeginEdit();
  // Control with Alt is how some layouts type further signs.
  if (!edit.Press(event.key, event.shift, event.control && !event.alt, Engine::Current().device.screen.get())) return;
  event.Stop();
  Commit(edit);
}

bool TextField::MoveByLine(const KeyDown& event) {
  if (!options.multiline || (event.key != Key::Up && event.key != Key::Down)) return false;
  // Aims one caret height above or below the middle of the caret and takes the nearest place: with
  // a height of 20 and a middle at 50, Up aims at 30 and Down at 70. From the last line, Down goes
  // to the end of the text.
  const Rect at = LaidOut(Displayed(), ContentRect()).CaretAt(ToDisplayed(caret));
  const int place = int(PlaceAt({at.x, at.Center().y + (event.key == Key::Up ? -at.height : at.height)}));
  Select(event.shift ? Anchor() : place, place);
  return true;
}

void TextField::Compose(std::string text, bool onKeyboard) {
  // A repeated call with the same state must not restart the blinking or scroll back to the caret.
  if (composition == text && keyboardComposes == onKeyboard) return;
  composition = std::move(text);
  keyboardComposes = onKeyboard;
  SetBusy(IsComposing());
  ShowCaret();
}

void TextField::ShowCaret() {
  // The restarted timer keeps the caret lit for a full interval after each move, so it does not
  // vanish during typing.
  caretLit = caretMoved = true;
  if (HasFocus()) blinking.Restart(BlinkSeconds);
  Repaint();
}

std::any TextField::SaveFocusState() const { return FocusState{anchor, caret, composition, keyboardComposes, scroll}; }

void TextField::RestoreFocusState(const std::any& state) {
  const auto* saved = std::any_cast<FocusState>(&state);
  if (!saved) return;
  Select(int(saved->anchor), int(saved->caret));
  Compose(saved->composition, saved->keyboardComposes);
  // Set after Select and Compose; the next paint starts from this offset and moves it as far as
  // the caret needs.
  scroll = saved->scroll;
  succeeds = true;
}

// ---- The soft keyboard

SoftKeyboard* TextField::Keyboard() const { return Link().KeyboardOf(Id()); }

void TextField::OfferToKeyboard(bool reopen) {
  if (options.readOnly) return;
  if (IsHeldByFinger(*this)) return Link().KeepOpen();
  const KeyboardKind kind = options.password    ? KeyboardKind::Password
                            : options.numberPad ? KeyboardKind::Digits
                                                : KeyboardKind::Text;
  Link().Offer(Id(), kind, options.multiline, Value(), caret, reopen);
}

void TextField::TakeFromKeyboard() {
  // The keyboard has begun or ended composing, so the flag flips while the composition text stays.
  if (Link().IsComposing(Id()) != keyboardComposes) Compose(composition, !keyboardComposes);
  // The change is taken even if the field is read-only, and is then dropped.
  const std::optional<KeyboardLink::Contents> typed = Link().TakeChange(Id());
  if (!typed || options.readOnly) return;
  TextEdit edit = BeginEdit();
  edit.TakeOver(typed->text, typed->caret);
  Commit(edit);
}

// ---- Showing it

std::string TextField::Displayed() const {
  const std::string whole = std::string(Value()).insert(caret, composition);
  if (!options.password) return whole;
  std::string hidden;
  for (std::size_t at = 0; at < whole.size(); at += SignAt(whole, at).length) hidden += PasswordSign;
  return hidden;
}

std::size_t TextField::ToDisplayed(std::size_t place) const {
  // A place at or behind the caret moves by the length of the composition: with "abcd", the caret
  // at 2 and "xy" composed, 1 stays 1, 2 becomes 4 and 3 becomes 5.
  const std::string before = Value().substr(0, place) + (place >= caret ? composition : "");
  if (!options.password) return before.size();
  std::size_t displayed = 0;
  for (std::size_t at = 0; at < before.size(); at += SignAt(before, at).length) displayed += PasswordSign.size();
  return displayed;
}

std::size_t TextField::PlaceAt(Vec2 point) const {
  // During a composition the caret stays put. Without finite coordinates or width no place can be
  // found, so it stays then, too.
  if (!composition.empty() || !std::isfinite(point.x + point.y + ContentRect().width)) return caret;
  const TextBlock& block = LaidOut(Displayed(), ContentRect());
  const bool isBelow = options.multiline && point.y > block.CaretAt(Value().size()).MaxY();
  const std::size_t displayed = isBelow ? Value().size() : block.NearestPlace(point);
  if (!options.password) return displayed;
  std::size_t place = 0;
  // Counts the signs shown and walks as many in the value: in a password "né", 6 displayed bytes
  // are 2 signs, which end at byte 3.
  for (std::size_t signs = displayed / PasswordSign.size(); signs > 0; --signs) place += SignAt(Value(), place).length;
  return place;
}

TextBlock& TextField::Broken(std::string_view text, float width) const {
  // Edited text is never shortened with an ellipsis, because each place in it must be reachable;
  // its height is unlimited, since the field scrolls.
  TextFormat format = FormatOf(ResolvedStyle(), PanelScale());
  format.wrap = options.multiline;
  format.ellipsis = false;
  TextBlock& block = TextBlock::Scratch();
  block.LayOut(Engine::Current().fonts, text, format, {width, INFINITY});
  return block;
}

TextBlock& TextField::LaidOut(std::string_view text, const Rect& box) const {
  TextBlock& block = Broken(text, box.width);
  block.PlaceScrolled(box, scroll);
  return block;
}

Vec2 TextField::MeasureContent(Vec2 available) {
  // A single line does not get its width from its text, because the field would grow during typing.
  const std::string text = options.multiline && !Value().empty() ? Displayed() : options.placeholder;
  return Broken(text, available.x).Size();
}

float TextField::ScrollLimit() const {
  const Rect box = ContentRect();
  return Broken(Displayed(), box.width).ScrollLimit(box).y;
}

void TextField::PaintContent(PaintContext& context) {
  const Rect box = ContentRect();
  const std::string text = Displayed();
  // The scroll follows the caret only after it has moved. Otherwise each blink would undo what the
  // wheel has scrolled.
  const bool follows = std::exchange(caretMoved, false);
  scroll = LaidOut(text, box).FitScroll(box, scroll, follows ? std::optional(ToDisplayed(caret)) : std::nullopt);

  DrawList picture;
  Painter painter(picture, context.painter.PixelsPerUnit());
  const TextInk ink = InkOf(ResolvedStyle());
  if (text.empty()) LaidOut(options.placeholder, box).Paint(painter, {Fainter(ink.color, PlaceholderAlpha)});
  // Laid out once more, because `scroll` may have changed and the placeholder may have used the
  // same block.
  const TextBlock& block = LaidOut(text, box);
  if (HasFocus()) {
    const std::size_t atCaret = ToDisplayed(caret);
    block.PaintSelection(painter, ToDisplayed(anchor), atCaret, caretLit && !options.readOnly, ink.color);
    // Underlines the composition, which in the displayed text runs from `caret` to `atCaret`. For
    // a password the range is empty.
    for (const Rect& composed : block.Cover(options.password ? atCaret : caret, atCaret))
      painter.Box({composed.x, composed.MaxY() - CaretWidth, composed.width, CaretWidth}, 0, ink.color);
  }
  block.Paint(painter, ink);

  // Leaves room for the caret behind the last character, and lets a single line use the padding above and below.
  const Rect& rows = options.multiline ? context.content : context.box;
  const Rect clip{context.content.x - CaretWidth, rows.y, context.content.width + 2 * CaretWidth, rows.height};
  context.painter.Target().Add(picture, {}, 1, clip);
}

}  // namespace engine::ui
