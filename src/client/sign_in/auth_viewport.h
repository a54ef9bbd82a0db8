#pragma once

#include <optional>

#include "engine/engine.h"
#include "engine/ui/controls/text_field.h"
#include "ui/shell/interface_document.h"
#include "ui/ui_state.h"

namespace orvessa {

// Keeps the focused field of the sign-in form above the on-screen keyboard. A device with a login viewport measures the
// keyboard; without one, or when that fails, the keyboard's own area is used.
class AuthViewport {
 public:
  static constexpr double HoldSeconds = 0.45;

  // Returns the lift in pixels. The last three arguments are measured by the login viewport.
  static float Bottom(float screenHeight, float safeBottom, float fallbackKeyboard, float renderHeight,
                      float visibleHeight, bool nativeIme);
  static void ConfigureAuthInput(const Ref<TextField>& field);

  AuthViewport(Engine& engine, UiState& ui, InterfaceDocument& document) : engine(engine), ui(ui), document(document) {}
  ~AuthViewport() { SuspendAuthInput(); }

  // Call every frame, before the safe area is laid out.
  void UpdateAuthViewport();
  // Keeps the form in place while the focus moves from one field to another.
  void HoldAuthLift() { holdUntil = engine.frame.now + HoldSeconds; }
  void SuspendAuthInput();

 private:
  std::optional<Vec3> SwitchViewport(bool wanted);
  float KeyboardHeight() const;
  void Lift(const Ref<TextField>& field, const std::optional<Vec3>& bounds);

  Engine& engine;
  UiState& ui;
  InterfaceDocument& document;

  bool active = false;  // last state sent to the device
  float liftBottom = 0;
  double holdUntil = 0;
};

}  // namespace orvessa
