/*
 * Applies editing keys and typed, pasted or soft-keyboard text to a string with an anchor and a
 * caret; what lies between the two is the selection. Insertions and deletions both end in
 * TextEdit::Type, which enforces the rules, so that deleting is typing nothing over a selection.
 * Press tries caret movement first, then deletion, Enter and the Control shortcuts.
 */
#include "engine/ui/controls/text_edit.h"

#include <algorithm>

#include "engine/base.h"
#include "engine/device/screen.h"
#include "engine/draw/signs.h"
#include "runtime/text.h"

namespace engine::ui {
namespace {

constexpr char32_t LineSeparator = 0x2028, ParagraphSeparator = 0x2029, NextLine = 0x85;

// At the start of the text there is nothing before, so 0 stays 0; SignAfter likewise stays at the
// end.
std::size_t SignBefore(std::string_view text, std::size_t at) { return at > 0 ? StartOfSign(text, at - 1) : 0; }
std::size_t SignAfter(std::string_view text, std::size_t at) {
  return at < text.size() ? at + SignAt(text, at).length : at;
}
bool IsBlankAt(std::string_view text, std::size_t at) { return IsWhiteSpace(SignAt(text, at).code); }

// Steps to the previous character or word. In a password a word is the whole text, because its word boundaries are a
// secret, too.
std::size_t StepBack(const TextEdit& edit, bool byWord) {
  std::size_t at = edit.caret;
  if (!byWord) return SignBefore(edit.text, at);
  if (edit.rules.password) return 0;
  // Passes the blanks before the caret, then the word before them: in "ab cd " the caret goes from
  // 6 to 5 and on to 3, the start of "cd".
  for (const bool blank : {true, false}) {
    while (at > 0 && IsBlankAt(edit.text, SignBefore(edit.text, at)) == blank) at = SignBefore(edit.text, at);
  }
  return at;
}

std::size_t StepOn(const TextEdit& edit, bool byWord) {
  std::size_t at = edit.caret;
  if (!byWord) return SignAfter(edit.text, at);
  if (edit.rules.password) return edit.text.size();
  // The order is the reverse of StepBack, so the caret lands at the start of the next word: in "ab
  // cd" it goes from 0 to 2 and on to 3.
  for (const bool blank : {false, true}) {
    while (at < edit.text.size() && IsBlankAt(edit.text, at) == blank) at = SignAfter(edit.text, at);
  }
  return at;
}

std::optional<std::size_t> Destination(const TextEdit& edit, Key key, bool shift, bool control) {
  // Without Shift or Control, Left and Right only drop a selection, leaving the caret at its near
  // edge.
  const bool collapses = edit.anchor != edit.caret && !shift && !control;
  switch (key) {
    case Key::Left: return collapses ? std::min(edit.anchor, edit.caret) : StepBack(edit, control);
    case Key::Right: return collapses ? std::max(edit.anchor, edit.caret) : StepOn(edit, control);
    // If there is no line feed before the caret, rfind gives npos, and adding 1 wraps it to 0, the
    // start of the text. The test for caret 0 keeps caret - 1 from wrapping.
    case Key::Home: return control || edit.caret == 0 ? 0 : edit.text.rfind('\n', edit.caret - 1) + 1;
    case Key::End: return control ? edit.text.size() : std::min(edit.text.find('\n', edit.caret), edit.text.size());
    default: return std::nullopt;
  }
}

bool PressWithControl(TextEdit& edit, Key key, Screen* clipboard) {
  if (key == Key::A) {
    edit.anchor = 0;
    edit.caret = edit.text.size();
  } else if (key == Key::C || key == Key::X) {
    const auto [from, to] = std::minmax(edit.anchor, edit.caret);
    // The shortcut counts as handled even if there is nothing to copy, so the caller does not pass
    // the key on.
    if (from == to || edit.rules.password || !clipboard) return true;
    clipboard->Copy(edit.text.substr(from, to - from));
    // In a read-only text Type does nothing, so this cut is just a copy.
    if (key == Key::X) edit.Type({});
  } else if (key == Key::V) {
    const std::string pasted = clipboard ? clipboard->Paste() : "";
    if (!pasted.empty()) edit.Type(pasted);
  } else {
    return false;
  }
  return true;
}

}  // namespace

std::string CleanText(std::string_view text, bool multiline) {
  std::string clean;
  for (std::size_t at = 0; at < text.size(); at = SignAfter(text, at)) {
    const char32_t sign = SignAt(text, at).code;
    // Skips the carriage return; the line feed after it then adds the single break, so "a\r\nb"
    // becomes "a\nb", or "a b" on a single line.
    if (text.substr(at).starts_with("\r\n")) continue;
    if (sign == U'\n' || sign == U'\r' || sign == NextLine || sign == LineSeparator || sign == ParagraphSeparator)
      clean += multiline ? '\n' : ' ';
    else if (sign == U'\t')
      clean += ' ';
    else if (!IsControl(sign))
      AppendCodePoint(clean, sign);
  }
  return clean;
}

void TextEdit::Type(std::string_view typed) {
  if (rules.readOnly) return;
  const std::size_t from = std::min(anchor, caret);
  text.erase(from, std::max(anchor, caret) - from);
  const std::string clean = CleanText(typed, rules.multiline);
  // The selection is erased before the room is measured: with a limit of 5, replacing two letters
  // of "abcde" leaves room for 2. The room is held at 0 if the text is already over the limit.
  const std::string_view fitting =
      rules.maxLength > 0 ? Cut16(clean, std::max(0, rules.maxLength - Length16(text))) : std::string_view(clean);
  text.insert(from, fitting);
  anchor = caret = from + fitting.size();
}

void TextEdit::TakeOver(std::string_view other, std::size_t otherCaret) {
  const std::size_t from = std::min(anchor, caret), to = std::max(anchor, caret);
  otherCaret = StartOfSign(other, otherCaret);
  // Limits the common end of both texts to the part behind the caret, because typed text ends at the caret.
  std::size_t tail = 0;
  // Example: "cat" becomes "cart" with the caret at 3. The common end is "t", the heads are "ca"
  // and "car", and so "r" is typed at 2.
  const std::size_t longestTail = std::min(text.size(), other.size() - otherCaret);
  while (tail < longestTail && text[text.size() - 1 - tail] == other[other.size() - 1 - tail]) ++tail;
  while (StartOfSign(text, text.size() - tail) != text.size() - tail) --tail;
  const std::string_view oldHead = std::string_view(text).substr(0, text.size() - tail);
  const std::string_view newHead = other.substr(0, other.size() - tail);
  anchor = StartOfSign(text, std::size_t(std::ranges::mismatch(oldHead, newHead).in1 - oldHead.begin()));
  caret = oldHead.size();
  const std::string_view typed = newHead.substr(anchor);
  // Widening the range makes the typed text replace the selection too: with "bc" selected in
  // "abcd", a keyboard text of "abcxd" gives "axd". `typed` is taken before this, because it
  // starts at the first difference.
  if (from != to && text != other) {  // the keyboard knows of no selection
    anchor = std::min(anchor, from);
    caret = std::max(caret, to);
  }
  Type(typed);
  // The keyboard's caret fits only if the texts agree. Otherwise the caret stays where Type left
  // it, behind the inserted text.
  if (text == other) anchor = caret = otherCaret;
}

bool TextEdit::Press(Key key, bool shift, bool control, Screen* clipboard) {
  if (const std::optional<std::size_t> destination = Destination(*this, key, shift, control)) {
    caret = *destination;
    if (!shift) anchor = caret;
    return true;
  }
  if (key == Key::Backspace || key == Key::Delete) {
    // Without a selection, the sign or word to delete is selected first. In a read-only text the
    // anchor stays, so that no selection appears.
    if (anchor == caret && !rules.readOnly)
      anchor = key == Key::Backspace ? StepBack(*this, control) : StepOn(*this, control);
    Type({});
    return true;
  }
  if ((key == Key::Enter || key == Key::KeypadEnter) && rules.multiline) {
    Type("\n");
    return true;
  }
  return control && PressWithControl(*this, key, clipboard);
}

}  // namespace engine::ui
