#pragma once

#include <string>
#include <string_view>

#include "engine/ui/controls/value_element.h"

namespace engine {
class SoftKeyboard;
class TextBlock;
}  // namespace engine

namespace engine::ui {

struct TextEdit;

struct TextFieldOptions {
  bool password = false, multiline = false, readOnly = false;
  int maxLength = 0;  // in 16-bit units; 0: no limit
  std::string placeholder{};
  bool numberPad = false;  // which soft keyboard opens
};

// A field for entering text. OnChange is called for every edit, before the next key is handled. A handler that rejects
// an edit calls SetSilently(before) and Select. A field with several lines has the class "multiline".
class TextField : public ValueElement<std::string> {
 public:
  explicit TextField(TextFieldOptions options = {});
  // Wipes the text: it may be a password, also one that is shown.
  ~TextField() override;

  // Changes the options; may be called at any time. The text and the caret stay.
  void Configure(TextFieldOptions newOptions);
  const TextFieldOptions& Options() const { return options; }
  // Bytes into the text, always at the start of a sign.
  int Caret() const { return int(caret); }
  // The other end of the selection.
  int Anchor() const { return int(anchor); }
  // Clamped.
  void Select(int newAnchor, int newCaret);
  // True while an input method composes text.
  bool IsComposing() const { return !composition.empty() || keyboardComposes; }
  // Null unless the keyboard was opened for this field and is not closed.
  SoftKeyboard* Keyboard() const;

  std::string_view TypeName() const override { return "text-field"; }

 protected:
  std::string Accepted(std::string wanted) const override;
  void ShowValue(const std::string& before) override;
  Vec2 MeasureContent(Vec2 available) override;
  void PaintContent(PaintContext& context) override;
  std::any SaveFocusState() const override;
  void RestoreFocusState(const std::any& state) override;

 private:
  friend class FieldKeyboard;
  struct FocusState;

  void ListenToPointers();
  void ListenToFocus();
  void OnKey(KeyDown& event);
  bool MoveByLine(const KeyDown& event);
  TextEdit BeginEdit() const;
  void Commit(const TextEdit& edit);
  void Compose(std::string text, bool onKeyboard);
  void ShowCaret();
  void OfferToKeyboard(bool reopen);
  void TakeFromKeyboard();

  // The text as displayed, with ● for a password or with the running composition, and positions in it.
  std::string Displayed() const;
  std::size_t ToDisplayed(std::size_t place) const;
  std::size_t PlaceAt(Vec2 own) const;
  TextBlock& Broken(std::string_view text, float width) const;
  TextBlock& LaidOut(std::string_view text, const Rect& box) const;
  float ScrollLimit() const;

  TextFieldOptions options;
  std::size_t anchor = 0, caret = 0;
  std::string composition;
  bool keyboardComposes = false;
  bool succeeds = false;  // true while the field takes over the focus from the field that it replaces
  bool caretLit = true, caretMoved = true;
  Vec2 scroll{0, 0};
  Timer blinking;
};

}  // namespace engine::ui
