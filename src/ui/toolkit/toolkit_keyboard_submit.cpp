#include "ui/toolkit/toolkit_keyboard_submit.h"

#include "engine/device/soft_keyboard.h"
#include "engine/engine.h"
#include "engine/input/input.h"

namespace orvessa {
namespace {

constexpr double WatchSeconds = 0.04;

// Connects one field. The field takes over the keyboard's text by itself, so the typed text stays however the editing
// ends.
struct Binding {
  Ref<TextField> field;
  std::function<void()> submit;
  std::function<bool()> allowed;
  bool editing = false;
  bool dismissed = false;  // the keyboard reports Done only because the player tapped beside it

  void Commit() {
    if (!std::exchange(editing, false)) return;
    field->Blur();
    if (!allowed || allowed()) submit();
  }

  void WatchKeyboard() {
    SoftKeyboard* keyboard = editing ? field->Keyboard() : nullptr;
    const bool done = keyboard && keyboard->State() == KeyboardState::Done;
    dismissed = done && (dismissed || ToolkitKeyboardSubmit::TappedElsewhere());
    if (done && !dismissed) Commit();
  }

  // Some keyboards type a line break instead of reporting Done. The field has turned it into a blank.
  void CommitOnLineBreak() {
    SoftKeyboard* keyboard = editing ? field->Keyboard() : nullptr;
    if (!keyboard) return;
    const std::string typed = keyboard->Text(), line = ToolkitKeyboardSubmit::SingleLine(typed);
    if (line == typed) return;
    editing = false;  // this change of the text must not submit
    field->SetValue(line);
    editing = true;
    Commit();
  }
};

}  // namespace

void ToolkitKeyboardSubmit::Bind(const Ref<TextField>& field, std::function<void()> submit,
                                 std::function<bool()> allowed) {
  if (!field) throw NullArgumentError("field");
  if (!submit) throw NullArgumentError("submit");
  TextFieldOptions options = field->Options();
  options.multiline = false;
  field->Configure(std::move(options));

  const auto binding =
      std::make_shared<Binding>(Binding{field, std::move(submit), std::move(allowed), field->HasFocus()});
  field->On<FocusIn>([binding] { binding->editing = true; });
  field->On<FocusOut>([binding] { binding->editing = false; });
  field->On<Submit>([binding](Submit& event) {
    event.StopNow();
    if (!binding->field->IsComposing()) binding->Commit();
  });
  field->OnChange([binding](const std::string&, const std::string&) { binding->CommitOnLineBreak(); });
  field->Every(WatchSeconds, [binding] { binding->WatchKeyboard(); });
}

void ToolkitKeyboardSubmit::Close(const Ref<TextField>& field) {
  if (field) field->Blur();
}

std::string ToolkitKeyboardSubmit::SingleLine(std::string_view text) {
  std::string line(text);
  std::erase_if(line, [](char c) { return c == '\r' || c == '\n'; });
  return line;
}

bool ToolkitKeyboardSubmit::TappedElsewhere() {
  const Input& input = Engine::Current().input;
  return !input.Touches().empty() || input.Held(Key::MouseLeft);
}

}  // namespace orvessa
