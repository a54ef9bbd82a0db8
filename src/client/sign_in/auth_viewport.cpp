/*
 * Works out in every frame how far the sign-in form has to rise, and publishes it in
 * ui.keyboardLift. While a field marked by ConfigureAuthInput has the focus, Lift measures the
 * keyboard and stores the result. Once the focus is gone, the stored lift stays in force until
 * holdUntil, and then SuspendAuthInput clears it. The login viewport is switched on only while
 * such a field has the focus.
 */
#include "client/sign_in/auth_viewport.h"

#include <algorithm>
#include <cmath>

#include "engine/device/device.h"
#include "engine/device/login_viewport.h"
#include "engine/device/soft_keyboard.h"

namespace orvessa {
namespace {

constexpr std::string_view NativeInputClass = "auth-native-input", ImeClass = "auth-ime";

// Scrolls to the field and its label, after the next layout.
void RevealField(const Ref<TextField>& field) {
  field->Next([field] {
    if (const Ref<ScrollView> view = field->Closest<ScrollView>()) view->Reveal(field->Parent());
  });
}

}  // namespace

// Prefers the native measurement, then a positive and finite fallback height, then 0, and never
// goes below safeBottom. The native one is taken as a ratio, so its units need not match the
// screen's: with 600 of 1000 visible on a screen 2000 high, the keyboard covers 0.4 of it, which
// lifts the form by 800.
float AuthViewport::Bottom(float screenHeight, float safeBottom, float fallbackKeyboard, float renderHeight,
                           float visibleHeight, bool nativeIme) {
  if (screenHeight <= 0) return std::max(0.0f, safeBottom);
  float keyboard = 0;
  if (nativeIme && renderHeight > 0 && visibleHeight >= 0 && std::isfinite(visibleHeight))
    keyboard = std::clamp(1 - visibleHeight / renderHeight, 0.0f, 1.0f) * screenHeight;
  else if (fallbackKeyboard > 0 && std::isfinite(fallbackKeyboard))
    keyboard = fallbackKeyboard;
  return std::max(safeBottom, std::min(screenHeight, keyboard));
}

void AuthViewport::ConfigureAuthInput(const Ref<TextField>& field) {
  field->AddClass(NativeInputClass);
  field->On<FocusIn>([field] { RevealField(field); });
}

void AuthViewport::UpdateAuthViewport() {
  const Ref<Element> focused = document.panel->Focused();
  const Ref<TextField> field = focused ? focused->Closest<TextField>() : Ref<TextField>();
  if (field && field->HasClass(NativeInputClass)) return Lift(field, SwitchViewport(true));
  // Each lifted frame moves holdUntil on, so the wait starts when the focus is lost: a last lift
  // at second 10 holds the form until 10.45.
  if (liftBottom <= 0 || engine.frame.now >= holdUntil) return SuspendAuthInput();
  SwitchViewport(false);
  ui.keyboardLift = liftBottom;
  document.root->AddClass(ImeClass);
}

void AuthViewport::Lift(const Ref<TextField>& field, const std::optional<Vec3>& bounds) {
  const DeviceFacts& facts = engine.device.facts;
  const Vec3 measured = bounds.value_or(Vec3(0));
  // Without bounds the zero vector leaves this false, and Bottom then uses KeyboardHeight.
  const bool nativeIme = measured.z > 0;
  const float bottom =
      Bottom(float(facts.height), facts.safeArea.y, KeyboardHeight(), measured.x, measured.y, nativeIme);
  // A rise of one pixel or less over the safe area does not count as a lift, and neither stores a
  // value nor extends the hold.
  const bool lifted = bottom > facts.safeArea.y + 1;
  if (lifted) {
    liftBottom = bottom;
    HoldAuthLift();
  }
  document.root->ToggleClass(ImeClass, nativeIme || lifted);
  // A changed lift moves the visible area, so the field has to be scrolled into view again.
  if (std::exchange(ui.keyboardLift, bottom) != bottom) RevealField(field);
}

void AuthViewport::SuspendAuthInput() {
  SwitchViewport(false);
  liftBottom = 0;
  // In idle frames the lift is already empty, and the root element is left alone.
  if (std::exchange(ui.keyboardLift, std::nullopt)) document.root->RemoveClass(ImeClass);
}

std::optional<Vec3> AuthViewport::SwitchViewport(bool wanted) {
  const std::shared_ptr<LoginViewport>& viewport = engine.device.loginViewport;
  if (!viewport) return std::nullopt;
  try {
    // The state is recorded before the call, so a SetActive that throws is not repeated in each
    // frame, but tried again at the next change.
    if (std::exchange(active, wanted) != wanted) viewport->SetActive(wanted);
    return wanted ? viewport->Bounds() : std::nullopt;
  } catch (const std::exception&) {
    return std::nullopt;  // the keyboard's own area is used instead
  }
}

float AuthViewport::KeyboardHeight() const {
  const std::shared_ptr<SoftKeyboard>& keyboard = engine.device.keyboard;
  try {
    return keyboard && keyboard->State() == KeyboardState::Open ? keyboard->Area().height : 0;
  } catch (const std::exception&) {
    return 0;  // the interface pass reports a failing keyboard
  }
}

}  // namespace orvessa
