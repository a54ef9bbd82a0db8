/*
 * Keeps one soft keyboard in step with the field that offers its text. Offer opens or updates the
 * keyboard, TakeChange hands back what the player typed, and EndFrame closes the keyboard after a
 * frame without an offer. `seen` holds the text and caret last exchanged in either direction, and
 * `owner` keeps one field from taking the input of another.
 */
#include "engine/ui/controls/keyboard_link.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "runtime/crypto.h"
#include "runtime/log.h"

namespace engine::ui {
namespace {

// Catches exceptions of the soft keyboard, because the field still works with real keys.
template <class F>
void Call(F call) {
  try {
    call();
  } catch (const std::exception& error) {
    LogException("[SoftKeyboard] ", error);
  }
}

// False when installing has failed. It is then tried again when the keyboard next opens.
bool InstallEdits(SoftKeyboard& keyboard) {
  try {
    // A keyboard that cannot report edits still counts as installed; only an exception leads to
    // another try.
    if (!keyboard.InstallEdits()) LogWarning("[SoftKeyboard] It cannot report edits");
    return true;
  } catch (const std::exception& error) {
    LogWarning("SoftKeyEdits: ", error.what());
    return false;
  }
}

}  // namespace

KeyboardLink::KeyboardLink(Engine& engine)
    : engine(engine), frameEnd(engine.frameEnded.Subscribe([this] { EndFrame(); })) {}

void KeyboardLink::Offer(Owner who, KeyboardKind newKind, bool multiline, const std::string& text, std::size_t caret,
                         bool reopen) {
  offered = true;
  owner = who;
  const std::shared_ptr<SoftKeyboard>& keyboard = engine.device.keyboard;
  // The offer is already noted here, so TakesText works without a soft keyboard, too.
  if (!keyboard) return;
  Call([&] {
    if (opened == keyboard) {
      const bool knows = kind == newKind && severalLines == multiline && seen.text == text && seen.caret == caret;
      // An open keyboard is left alone if it already has all this; one that is not open needs
      // `reopen`.
      if (keyboard->State() == KeyboardState::Open ? knows : !reopen) return;
    }
    opened = keyboard;
    kind = newKind;
    severalLines = multiline;
    seen = {text, caret};
    if (prepared != keyboard && InstallEdits(*keyboard)) prepared = keyboard;
    keyboard->Open(kind, multiline, text, int(caret));
  });
}

void KeyboardLink::Withdraw(Owner who) {
  // Another field may have made its offer since, and that one must stand.
  if (owner == who) offered = false;
}

std::optional<KeyboardLink::Contents> KeyboardLink::TakeChange(Owner who) {
  std::optional<Contents> change;
  if (!opened || owner != who) return change;
  Call([&] {
    // Reads the text for Done, too, because the last character may arrive together with it.
    if (const KeyboardState state = opened->State(); state != KeyboardState::Open && state != KeyboardState::Done)
      return;
    Contents now{opened->Text(), std::size_t(std::max(0, opened->Caret()))};
    if (now != seen) change = seen = std::move(now);
  });
  return change;
}

bool KeyboardLink::IsComposing(Owner who) const {
  bool composing = false;
  if (opened && owner == who) Call([&] { composing = opened->State() == KeyboardState::Open && opened->Composing(); });
  return composing;
}

SoftKeyboard* KeyboardLink::KeyboardOf(Owner who) const {
  // The pointer is only borrowed: EndFrame may give up the link's share in the keyboard.
  return opened && owner == who && opened->State() != KeyboardState::Closed ? opened.get() : nullptr;
}

void KeyboardLink::EndFrame() {
  takesText = offered;
  if (std::exchange(offered, false) || !opened) return;
  Wipe(seen.text);
  seen = {};
  // Emptied before the call, so the link lets go of the keyboard even if Close throws.
  Call([&] { std::exchange(opened, {})->Close(); });
}

}  // namespace engine::ui
